/*
 * Answers the back office's requests about users, roles and rights, one function per function id.
 * Every request passes through `asked`, which wraps it in forAdmins and gathers the parameters,
 * the staff, the firm and the asking user. `ofUser` and `ofRole` build on that and look up the
 * user or role first, so their answers can count on having one. Changes go either to a staff
 * method, whose refusal text `told` turns into a reply (empty text means success), or straight to
 * the user object after the checks made here. Passwords and dismissals go through the firm's
 * logins.
 */
import { splitList, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { ADMIN_PAGE_LBM as A } from '../../../base/core/common/vocabulary/admin-function-ids';
import { rowsToObjects } from '../../../base/schema/common/convert';
import type { Staff } from '../../common/back-office/staff';
import {
  type Employee,
  networkPoints,
  type Role,
  SYSTEM_MANAGER,
  userStates,
} from '../../common/back-office/staff-records';
import { type Call, type Handlers, type Reply, refuse } from '../calls';
import type { Firm } from '../firm';
import type { Session } from '../logins';
import { forAdmins } from './back-office';

// Users, roles and rights, as the back office asks for them and changes them.

const told = (refusal: string, errmsg: string): Reply => (refusal ? refuse(-1, refusal) : { errmsg });

/**
 * What an answer gets to work with. `by` is the user of the session itself, so the checks against
 * changing oneself can compare objects.
 */
interface Asked {
  readonly params: TradeRow;
  readonly staff: Staff;
  readonly firm: Firm;
  /** Who asks. */
  readonly by: Employee;
}

const asked = (answer: (call: Asked) => Reply) =>
  forAdmins(({ params, session }: Call & { session: Session }, firm) =>
    answer({ params, staff: firm.staff, firm, by: session.user }),
  );

/** About one user, whom `by` sees. */
const ofUser = (answer: (user: Employee, call: Asked) => Reply, name = 'userid') =>
  asked((call) => {
    // `name` tells which parameter carries the user's number: most callers use userid, the product
    // queries pass targetuserid. A number that does not exist and a user whom `by` may not see get
    // the same refusal, so the reply does not tell the two apart.
    const { params, staff, by } = call;
    const user = staff.user(params[name]);
    return user && staff.sees(by, user.orgid)
      ? answer(user, call)
      : refuse(-1, `用户编号${textOf(params[name])}不存在`);
  });

/**
 * The counterpart of ofUser for roles. A role deleted while somebody still had it on screen ends
 * in the refusal here, so the answers behind it get one that exists.
 */
const ofRole = (answer: (role: Role, call: Asked) => Reply) =>
  asked((call) => {
    const role = call.staff.role(call.params['roleid']);
    return role ? answer(role, call) : refuse(-1, `角色${textOf(call.params['roleid'])}不存在，可能已被删除`);
  });

/**
 * Takes users and roles alike, as both carry `access`. The list of organisations goes out as one
 * text joined by commas.
 */
const accessRow = ({ access: { direct, many } }: Employee | Role) => ({
  ...{ orgid_direct: direct, orgid_many: many.join() },
});

const roleRow = (role: Role): TradeRow => {
  // Menus, access and isOffice are taken out so that they do not reach the client with the rest of
  // the row. The type is not stored but derived: a role with an organisation is '0', one without
  // is '1'.
  const { menus: _, access: __, isOffice: ___, spright, ...row } = role;
  return { ...row, spright: spright.join(), roletype: role.orgid ? '0' : '1' };
};

/** The clear text of a new password, or why it is none. */
function newPassword(params: TradeRow, { logins }: Firm): { password: string } | { refusal: string } {
  // The length can be judged only after decryption, as the parameter holds the encrypted text.
  // Five characters are refused, six pass. An undefined result is kept apart from a short
  // password, so each has its own message.
  const password = logins.decrypt(textOf(params['userpwd']));
  if (password === undefined) return { refusal: '密码未加密' };
  return password.length < 6 ? { refusal: '密码至少6位' } : { password };
}

export const staffHandlers: Handlers = {
  [A.QUERY_USER_LIST]: asked(({ params, staff, by }) => {
    // Rows outside these organisations are dropped whatever the other filters say, so naming a
    // foreign orgid in the request finds nothing.
    const seen = new Set(staff.organisationsOf(by).map(({ orgid }) => orgid));
    // An empty list sets no limit in the filter below.
    const [orgs, types, grades] = ['orgid', 'usertype', 'user_gradeid'].map((name) => splitList(params[name])) as [
      string[],
      string[],
      string[],
    ];
    const word = textOf(params['userid']);
    // The dashes go, so 2024-03-05 becomes 20240305 and compares as a number with user_validdate.
    // A text that is empty gives 0 and one that is no number gives NaN; both are falsy and leave
    // that end of the range open.
    const [from, until] = ['begindate', 'enddate'].map((name) => Number(textOf(params[name]).replaceAll('-', '')));
    const rows = staff.users.map((user) => staff.rowOf(user));
    // All conditions must hold together. A user may have several types, of which one in common
    // with the request is enough, and the search word may stand anywhere in the number, the code
    // or the name.
    const isAsked = (row: TradeRow) =>
      seen.has(textOf(row['orgid'])) &&
      (!orgs.length || orgs.includes(textOf(row['orgid']))) &&
      (!types.length || splitList(row['usertype']).some((type) => types.includes(type))) &&
      (!grades.length || grades.includes(textOf(row['user_gradeid']))) &&
      (!word || [row['userid'], row['usercode'], row['username']].some((one) => textOf(one).includes(word))) &&
      (!from || Number(row['user_validdate']) >= from) &&
      (!until || Number(row['user_validdate']) <= until);
    return { sets: [rows.filter(isAsked)] };
  }),
  [A.QUERY_USER_INFO]: ofUser((user, { staff }) => ({ sets: [[staff.rowOf(user)]] })),
  [A.GET_UESRID]: asked(({ params, staff }) => ({ sets: [[{ userid: staff.nextUserId(textOf(params['orgid'])) }]] })),
  [A.CHECK_USER_CODE]: asked(({ params, staff }) =>
    told(staff.codeTaken(textOf(params['usercode']), staff.user(params['userid'])), ''),
  ),
  [A.QUERY_USER_GRADES]: asked(({ staff }) => ({
    sets: [staff.roles.filter(({ role_category }) => role_category === '1').map(roleRow)],
  })),

  [A.ADD_MODIFY_USER]: asked(({ params, staff, firm, by }) => {
    const action = textOf(params['action']);
    if (action !== 'A' && action !== 'U') return refuse(-1, `操作类型${action}有误`);
    // whoever is changed keeps his password, unless there is a new one
    const isNew = action === 'A' || textOf(params['userpwd']) !== '';
    // Concerns passwords only: a change of this account without a new password still goes on to
    // setUser.
    if (isNew && Number(params['userid']) === SYSTEM_MANAGER) return refuse(-1, '不能重置8888账户的密码');
    // For 'U' with an empty userpwd there is no secret, and the old password stays. For 'A' the
    // check runs even on an empty one.
    const secret = isNew ? newPassword(params, firm) : undefined;
    // Must come before setUser, or a bad password would be refused after the user had been added
    // or changed.
    if (secret && 'refusal' in secret) return refuse(-1, secret.refusal);
    const refusal = staff.setUser(params, action, by);
    // The user is looked up only now because an added one does not exist before setUser. After a
    // refusal the password must not change either.
    if (!refusal && secret) firm.logins.changePassword(staff.user(params['userid'])!, secret.password);
    return told(refusal, action === 'A' ? '新增用户成功' : '修改用户成功');
  }),
  [A.SET_USERPWD]: ofUser((user, { params, firm }) => {
    if (user.uid === SYSTEM_MANAGER) return refuse(-1, '不能重置8888账户的密码');
    // The same check as for a new user, so both ways of setting a password keep the same rule.
    const secret = newPassword(params, firm);
    if ('refusal' in secret) return refuse(-1, secret.refusal);
    firm.logins.changePassword(user, secret.password);
    return { errmsg: '重置密码成功' };
  }),
  [A.SET_USER_STATUS]: ofUser((user, { params, firm, by }) => {
    const status = textOf(params['status']);
    // Compares objects, not numbers, so it relies on the session holding the very object that
    // staff.user returns.
    if (user === by) return refuse(-1, '不能修改自己的状态');
    if (user.uid === SYSTEM_MANAGER) return refuse(-1, '不能设置8888账户的状态');
    // The text is stored as it comes, so only the values of userStates may pass.
    if (!Object.values<string>(userStates).includes(status)) return refuse(-1, `用户状态不正确：${status}`);
    user.status = status;
    // Setting any status but normal also dismisses the user from the logins; setting normal leaves
    // them alone.
    if (status !== userStates.normal) firm.logins.dismiss(user);
    return { errmsg: '设置用户状态成功' };
  }),

  [A.QUERY_USER_NETADDR]: ofUser(({ centres, barredSites }) => ({
    sets: [
      networkPoints.map(({ name, centre }) => ({
        ...{ netaddr: name, centre, isallowed: centres.includes(centre) && !barredSites.has(name) ? '1' : '0' },
      })),
    ],
  })),
  [A.SET_USER_NETADDR]: ofUser((user, { params }) => {
    const allowed = splitList(params['netaddrs']);
    const points = networkPoints.filter(({ name }) => allowed.includes(name));
    // Names that match no point shorten the list: of two names with one unknown, one point is
    // left, and 1 < 2 refuses the request. Nothing is stored in part.
    if (!points.length || points.length < allowed.length) return refuse(-1, '请至少选择一个登录网点');
    // Points can share a centre, hence the set.
    user.centres = [...new Set(points.map(({ centre }) => centre))];
    // A centre alone would also admit its points that were not chosen, so the remaining points are
    // barred by name. QUERY_USER_NETADDR reads both: a point is allowed if its centre is listed
    // and its name is not barred.
    user.barredSites = new Set(networkPoints.flatMap(({ name }) => (allowed.includes(name) ? [] : name)));
    return { errmsg: '设置登录网点成功' };
  }),

  [A.QUERY_ORGID_PRODUCT_RIGHT]: ofUser((user) => ({ sets: [[accessRow(user)]] })),
  [A.SET_ORGID_RIGHT]: ofUser((user, { params, staff }) => told(staff.setAccess(user, params), '设置机构访问权限成功')),
  [A.QUERY_ROLEORGID_RIGHT]: ofRole((role) => ({ sets: [[accessRow(role)]] })),
  [A.SET_ROLEORGID_RIGHT]: ofRole((role, { params, staff }) =>
    told(staff.setAccess(role, params), '设置角色机构访问权限成功'),
  ),

  [A.QUERY_USER_RIGHT]: ofUser((user, { staff, by }) => ({ sets: [staff.rightsOf(user, by)] })),
  [A.SET_USER_RIGHT]: ofUser((user, { params, staff, by }) =>
    told(staff.setMenu(user, Number(params['menuid']), textOf(params['action']), by), '设置菜单权限成功'),
  ),
  /** Of a role, or of a user with this number. */
  [A.QUERY_ROLE_RIGHT]: asked(({ params, staff, by }) => {
    // The same parameter holds a role's number or, with the mark '@', a user's. rightsOf takes
    // either.
    const holder = params['exten_marks'] === '@' ? staff.user(params['roleid']) : staff.role(params['roleid']);
    return holder ? { sets: [staff.rightsOf(holder, by)] } : refuse(-1, `角色${textOf(params['roleid'])}不存在`);
  }),
  [A.SET_ROLE_RIGHT]: ofRole((role, { params, staff, by }) =>
    told(staff.setMenu(role, Number(params['menuid']), textOf(params['action']), by), '设置菜单权限成功'),
  ),
  [A.QUERY_MENU_USER]: asked(({ params, staff }) => ({ sets: [staff.usersWith(Number(params['menuid']))] })),

  [A.SET_SPRIGHT]: ofUser((user, { params, by }) => {
    if (user === by) return refuse(-1, '不能修改自己的业务权限');
    // Replaces the whole list, so the request must bring the rights that are to stay as well.
    user.spright = splitList(params['spright']);
    return { errmsg: '设置业务权限成功' };
  }),

  [A.QUERY_ROLES]: asked(({ params, staff }) => {
    // Without a user found, the filter lets all roles through.
    const user = staff.user(params['userid']);
    // roles of another organisation are nothing for him, unless he has one already
    const roles = staff.roles.filter((role) => !user || staff.isRoleFor(user, role) || user.roles.has(role.roleid));
    return { sets: [roles.map(roleRow)] };
  }),
  [A.QUERY_USER_ROLES]: ofUser((user, { staff }) => ({ sets: [staff.rolesOf(user).map(roleRow)] })),
  [A.SET_USER_ROLES]: ofUser((user, { params, staff, by }) => {
    const role = staff.role(params['roleid']);
    const action = textOf(params['action']);
    if (!role) return refuse(-1, `角色${textOf(params['roleid'])}不存在，可能已被删除`);
    // Holds for taking a role away as well as for giving it.
    if (!staff.mayGive(by, role)) return refuse(-1, `您没有角色【${role.rolename}】的授权权限`);
    // Asked only when adding, so a role of another organisation that the user already has can
    // still be taken from him.
    if (action === 'A' && !staff.isRoleFor(user, role)) return refuse(-1, `角色【${role.rolename}】属于其他机构`);
    // Adding a role he has, or deleting one he lacks, changes nothing and still counts as success.
    if (action === 'A') user.roles.add(role.roleid);
    else if (action === 'D') user.roles.delete(role.roleid);
    else return refuse(-1, `操作类型${action}有误`);
    return { errmsg: '用户角色设置成功' };
  }),
  [A.SET_ROLES]: asked(({ params, staff }) => told(staff.setRole(params, textOf(params['action'])), '角色设置成功')),
  [A.QUERY_MENU_TEMPLATES]: asked(({ staff }) => ({ sets: [staff.templates] })),
  [A.SET_MENU_INFO]: asked(({ params, staff }) =>
    told(staff.setTemplate(params, textOf(params['action'])), '菜单模板设置成功'),
  ),

  [A.QUERY_FUND_PRODUCT_RIGHT]: ofUser((user, { staff, by }) => {
    // A fund can appear on several product lines; the set leaves one row for each.
    const funds = new Set(staff.productLines(user, by).map(({ fundid }) => fundid));
    return { sets: [[...funds].map((fundid) => ({ fundid }))] };
  }, 'targetuserid'),
  [A.QUERY_USER_PRODUCT_RIGHT]: ofUser((user, { staff }) => ({ sets: [[...staff.productsOf(user).values()]] })),
  [A.QUERY_PROD_ASSET_COMB]: ofUser((user, { params, staff, by }) => {
    const funds = splitList(params['fundids']);
    // Same lines as in the fund query above, but here kept in full. Without fundids they all go
    // out.
    const lines = staff.productLines(user, by);
    return { sets: [lines.filter(({ fundid }) => !funds.length || funds.includes(textOf(fundid)))] };
  }, 'targetuserid'),
  [A.SET_OPRATE_RIGHT]: ofUser((user, { params, staff, by }) =>
    told(staff.setProducts(user, rowsToObjects(params['fundrightdata']), by), '设置产品操作权限成功'),
  ),
  [A.COPY_USER_RIGHT]: ofUser((user, { params, staff, by }) => {
    const from = staff.user(params['templateuserid']);
    if (user === by) return refuse(-1, '不能为自己复制权限');
    // The template must be another user whom the asker sees, as ofUser has checked only the one
    // who receives the rights.
    if (!from || from === user || !staff.sees(by, from.orgid)) return refuse(-1, '请选择其他用户作为模板');
    staff.copyRights(user, from, by);
    return { errmsg: '复制权限成功' };
  }),
};
