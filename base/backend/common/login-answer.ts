import { type Answer, type Dataset, getDatasetValue } from '../../core/common/dataset';
import type { TradeRow } from '../../core/common/trade/row';
import { names } from '../../core/common/vocabulary/names';

// What terminal and firm tell each other while a user logs in. Passwords, MAC addresses and disk ids travel as cipher
// texts everywhere (see login-cipher).

/** The login centre knows in which data centre a 12-digit account lives. It answers on every trade site's host. */
export const LOGIN_CENTRE_PATH = '/velta/main/login/getLoginStation';

/** `select` and `selectAtp`: the account lives in both, and the user chooses. */
export const ClientIdLoginStation = names('northCentre', 'southCentre', 'select', 'selectAtp');
export type ClientIdLoginStation = keyof typeof ClientIdLoginStation;

export interface LoginStationQuery {
  custid: string;
  pwd: string;
  center: 1 | 2;
}

export interface LoginStationAnswer {
  /** "0" is success. */
  errorCode: string;
  errorMsg: string;
  /** `tips`: what to call the north and the south centre when the user chooses. */
  data?: { station: ClientIdLoginStation; tips: string[] };
}

/** Parameters of the pre-login check and of the login, for which the account is `uid` or `ucode`. */
export interface LoginParams {
  uid?: string;
  ucode?: string;
  pwd: string;
  mac: string;
  hdd: string;
  qsid: string;
  version: string;
  /** "1": refuse when the user is logged in elsewhere. "0": end that other session. */
  checkflags: '0' | '1';
}

/** Why a login is refused. The answer's text is meant for the user. */
export const LoginErrno = {
  WRONG_PASSWORD: 922901,
  /** The text asks whether to log in anyway. */
  LOGGED_IN: 922902,
  /** The account must be registered online first (function 2803005). */
  NOT_REGISTERED: 922903,
  WRONG_CENTRE: 922904,
  /** Of any call: the session is unknown or has ended. */
  NO_SESSION: 922905,
} as const;

/** The only row of the pre-login check. Flags are "0" and "1". */
export interface PreLoginRow {
  uid: number;
  usercode: string;
  /** "1": pushes are received in a process of their own. */
  processmode: string;
  /** "1": the user may choose the speed mode of file orders. */
  flashpush: string;
  /** "0": base information is loaded at login. */
  igninfoload: string;
  /** "1": a research user, who does not trade. */
  tyuser: string;
  userctrlstr: string;
  algoright: string;
  trd_algoright?: string;
}

/** Common parameters that the login hands out for all later calls. */
export interface LoginSession {
  g_userid: number;
  /** Stands for the password; it is not the password. */
  g_userpwd: string;
  g_sessionid: string;
  /** IP[address]MAC[address]LIP and more. */
  g_stationaddr: string;
  g_userway: string;
  g_qxstr: string;
}

export interface LoginUser {
  uid: number;
  uname: string;
  usercode: string;
  utype: string;
  orgid: string;
  organ_type: string;
  /** Separated by commas, as are `roleids`. */
  userroletype: string;
  roleids: string;
  user_gradeid: string;
  phone1: string;
  email: string;
  icon_url: string;
  ignoreForceLogout: boolean;
  /** "1": nothing else may be done before the password is changed. */
  pwdmustmod: string;
  pwdmodrule: string;
}

export interface LoginMenu {
  menuid: number;
  menucaption: string;
  /** One character for each level. */
  menupos: string;
  /** "2" for a menu without others below it. */
  menutype: string;
  linkplugins: string;
  libname: string;
  targeturl: string;
  /** "1" when the user may use it. */
  granted: string;
}

export interface LoginAnswer {
  session: LoginSession;
  user: LoginUser;
  /** Every menu there is. */
  menus: LoginMenu[];
  /** Codes of special rights. */
  rights: { rightid: string }[];
  /** The projects that the user may trade. */
  projects: { pid: number }[];
  serverGroups: { projectid: number; servergroup: number }[];
  /** `stkinitstatus` 1: the firm has initialised the trading day. */
  status: { stkinitstatus: number; tradedate: number };
  markets: { market: string }[];
  businessFlags: { busiflag: string }[];
  /** The organisations that the user may see. Others read the first column as id and the second as name. */
  organisations: { orgid: string; orgname: string }[];
  /** None on the very first login. */
  lastLogin?: { lastdate: number; lasttime: number; lastip: string; lastmac: string };
}

/** The answer's result sets in their order. `organisations` must stay at 10, where others look for it. */
const order: readonly (keyof LoginAnswer)[] = [
  'session',
  'user',
  'menus',
  'rights',
  'projects',
  'serverGroups',
  'status',
  'markets',
  'businessFlags',
  'lastLogin',
  'organisations',
];
const single = new Set<keyof LoginAnswer>(['session', 'user', 'status', 'lastLogin']);

export function readLoginAnswer(answer: Answer): LoginAnswer {
  const sets = order.map((name, index) => {
    const rows = getDatasetValue(answer, index);
    return [name, single.has(name) ? rows[0] : rows];
  });
  const read: Partial<LoginAnswer> = Object.fromEntries(sets);
  if (!read.session?.g_sessionid || !read.user) throw new Error('the login answer names no session or no user');
  return read as LoginAnswer;
}

export function loginDatasets(answer: LoginAnswer): Dataset[] {
  return order.map((name) => {
    const rows = [answer[name]].flat().filter((row) => row !== undefined) as TradeRow[];
    const keys = Object.keys(rows[0] ?? {});
    return { keys, rows: rows.map((row) => keys.map((key) => row[key])), colnum: keys.length, rownum: rows.length };
  });
}
