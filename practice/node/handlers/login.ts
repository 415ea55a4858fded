import { randomBytes } from 'node:crypto';
import {
  type LoginAnswer,
  type LoginSession,
  loginDatasets,
  type PreLoginRow,
} from '../../../base/backend/common/login-answer';
import { formatDate } from '../../../base/core/common/date';
import { textOf } from '../../../base/core/common/trade/row';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import type { Employee } from '../../common/back-office/staff-records';
import { projectIds } from '../../common/seed-projects';
import { type Call, type Handlers, type OpenHandlers, type Reply, refuse, texts } from '../calls';
import type { Firm } from '../firm';

export const openLoginHandlers: OpenHandlers = {
  [PB_LBM.USER_PRE_LOGIN_CHECK](call, firm) {
    const user = checked(call, firm);
    return 'uid' in user ? { sets: [[preLoginRow(user)]] } : user;
  },

  [PB_LBM.USER_LOGIN](call, firm) {
    const user = checked(call, firm);
    if (!('uid' in user)) return user;
    const { mac, hdd } = texts(call.params, 'mac', 'hdd');
    const [MAC, HDD] = [mac, hdd].map((secret) => firm.logins.decrypt(secret) ?? 'NA');
    const session: LoginSession = {
      g_userid: user.uid,
      g_userpwd: randomBytes(16).toString('hex'),
      g_sessionid: firm.logins.open(user, call.line).id,
      g_stationaddr: `IP[${call.line.address}]MAC[${MAC}]LIP[${call.line.address}]HDD[${HDD}]`,
      g_userway: '0',
      g_qxstr: '',
    };
    return { sets: loginDatasets(loginAnswer(user, session, firm)) };
  },

  [PB_LBM.USER_AUTO_REGISTER](call, firm) {
    const { custid, pwd } = texts(call.params.body, 'custid', 'pwd');
    const user = firm.logins.find(custid, pwd);
    if (!user) return { body: { errorCode: '-1', errorMsg: '账户或密码错误', data: [] } };
    firm.logins.register(user);
    return { body: { errorCode: '0', errorMsg: '', data: ['核对账户信息', '开通交易权限', '注册完成'] } };
  },

  [PB_LBM.QUERY_CLIENT_VERSION](call, { updates }) {
    const { container_version, content_version } = texts(call.params, 'container_version', 'content_version');
    const data = updates.describe(container_version, content_version);
    return { sets: [[{ ob_version_info: JSON.stringify({ data }) }]] };
  },
};

export const loginHandlers: Handlers = {
  [PB_LBM.USER_LOGIN_OUT]({ session }, firm) {
    firm.logins.end(session);
    return {};
  },

  [PB_LBM.MODIFY_PWD]({ session, params }, firm) {
    const { uid, oldpwd, newpwd } = texts(params, 'uid', 'oldpwd', 'newpwd');
    if (Number(uid) !== session.user.uid || firm.logins.find(uid, oldpwd) !== session.user)
      return refuse(-1, '原密码错误');
    const password = firm.logins.decrypt(newpwd) ?? '';
    if (password.length < 6) return refuse(-1, '新密码至少6位');
    if (password === firm.logins.decrypt(oldpwd)) return refuse(-1, '新密码不能与原密码相同');
    firm.logins.changePassword(session.user, password);
    return { sets: [[{ newpwd: randomBytes(16).toString('hex') }]] };
  },

  [PB_LBM.OB_BUSI_HEARTBREAK]: ({ session }, { pushes }) => ({
    sets: [[{ userid: session.user.uid, switch_flag: String(pushes.currentServer()) }]],
  }),
};

/** The user whom the parameters name, or the refusal. */
function checked({ params, line }: Call, { logins }: Firm): Employee | Reply {
  const { uid, ucode, pwd, checkflags } = texts(params, 'uid', 'ucode', 'pwd', 'checkflags');
  return logins.check(uid || ucode, pwd, line, checkflags === '0');
}

function preLoginRow(user: Employee): PreLoginRow {
  return {
    uid: user.uid,
    usercode: user.account,
    processmode: '0',
    flashpush: '0',
    igninfoload: '0',
    tyuser: '0',
    userctrlstr: '',
    algoright: '1',
    ...user.preLogin,
  };
}

function loginAnswer(user: Employee, session: LoginSession, { clock, logins, staff }: Firm): LoginAnswer {
  const before = new Date(clock.now() - 24 * 3600 * 1000);
  const pids = projectIds(user.projects);
  return {
    session,
    user: {
      uid: user.uid,
      uname: user.name,
      usercode: user.account,
      utype: user.posts ?? 'im',
      orgid: user.orgid,
      organ_type: '0',
      userroletype: user.isAgent ? '0' : '1',
      roleids: [...user.roles].join(),
      user_gradeid: textOf(user.details['user_gradeid']),
      phone1: textOf(user.details['phone']),
      email: textOf(user.details['email']),
      icon_url: '',
      ignoreForceLogout: false,
      pwdmustmod: logins.mustChangePassword(user) ? '1' : '0',
      pwdmodrule: '',
    },
    menus: staff.menusOf(user),
    rights: staff.sprightsOf(user).map((rightid) => ({ rightid })),
    projects: pids.flatMap((pid) => (user.lookedAt.has(pid) ? [] : { pid })),
    serverGroups: pids.map((projectid) => ({ projectid, servergroup: 1 + (projectid % 3) })),
    status: { stkinitstatus: 1, tradedate: clock.today },
    markets: [...'018G9WDFHZ'].map((market) => ({ market })),
    businessFlags: [...'012356'].map((busiflag) => ({ busiflag })),
    lastLogin: {
      lastdate: Number(formatDate('yyyyMMdd', before)),
      lasttime: 91230,
      lastip: '127.0.0.1',
      lastmac: '02-00-00-00-00-01',
    },
    organisations: staff.organisationsOf(user).map(({ orgid, orgname }) => ({ orgid, orgname })),
  };
}
