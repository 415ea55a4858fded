import { type Answer, getDatasetValue } from '../../core/common/dataset';
import { type TradeRow, textOf } from '../../core/common/trade/row';
import { type UserPosts, userPostsOf } from '../../core/common/trade/user-posts';
import { AdminAccount } from '../../core/common/vocabulary/enums';
import { PB_MENU } from '../../core/common/vocabulary/menus';

/** Common parameters: every call of the back end carries a copy. */
export interface CommonParams {
  g_reqmsgid: string;
  g_connetorIP: string;
  g_sysid: number;
  g_menuid: number;
  g_funcid: number | string;
  /** 0: nobody is logged in, and calls are refused. */
  g_userid: number;
  /** Handed out by the login; it is not what the user typed. */
  g_userpwd: string;
  g_userway: string;
  /** IP[address]MAC[address]LIP and more. */
  g_stationaddr: string;
  g_netaddr: string;
  g_sessionid: string;
  g_qxstr: string;
  g_orifuncid: number;
  g_chkuserid: number;
  g_checksno: number;
  g_confirmaction: string;
  g_confirmlevel: string;
  g_clientversion: string;
  g_clienttime: string;
  /** The page on show. */
  g_third_menuid: number;
  /** "I" for the investment terminal, "M" for administration. */
  g_apptype: string;
  g_checksum: string;
  lastloginfo: unknown;
  g_zipflag: string;
  g_zipkey: string;
  g_zipmd5: string;
  /** "1": large answers may come from the copy on disk. */
  g_zipstatus: string;
  g_ans_ver: string;
  opstation: string;
}

export interface UserInfo {
  uid: number;
  uname: string;
  phone1: string;
  email: string;
  utype: string;
  mac: string;
  ip: string;
  hdd: string;
  orgid: string;
  /** Separated by commas, as are `roleids`. "0" marks a free account. */
  userroletype: string;
  /** A second login does not end this one. */
  ignoreForceLogout: boolean;
  pwdmustmod: string;
  pwdmodrule: string;
  user_gradeid: string;
  icon_url: string;
  usercode: string;
  roleids: string;
  organ_type: string;
}

export type Menus = Record<string, TradeRow>;

/** How a call is to be handled by the back end. */
export const CALL_TYPE = { SYNC_SEND: 'syncSend', ASYNC_SEND: 'asyncSend' } as const;
export const PB_SUB_TOPIC = { SECURITY_CHALLENGE: 'security.challenge' } as const;

const SPECIAL_RIGHT = '22';
const SYSTEM_MANAGER = '8888';
/** Where the login answer lists the organisations, the id first and then the name. */
const ORGANISATIONS = 10;

/**
 * Who is logged in, and what the login told about them. One a window or worker, read in place by everyone there. The
 * message manager's `bind…` operations fill it; only a new page clears it.
 */
export class SessionRecord {
  PB_GPARAMS: CommonParams = {
    ...{ g_reqmsgid: '', g_connetorIP: '', g_sysid: 0, g_menuid: 0, g_funcid: 0, g_userid: 0, g_userpwd: '' },
    ...{ g_userway: '', g_stationaddr: '', g_netaddr: '', g_sessionid: '', g_qxstr: '', g_orifuncid: 0 },
    ...{ g_chkuserid: 0, g_checksno: 0, g_confirmaction: '0', g_confirmlevel: '3', g_clientversion: '' },
    ...{ g_clienttime: '', g_third_menuid: 0, g_apptype: 'I', g_checksum: '', lastloginfo: null, g_zipflag: '' },
    ...{ g_zipkey: '', g_zipmd5: '', g_zipstatus: '', g_ans_ver: '', opstation: '' },
  };
  PB_USERINFO: UserInfo = {
    ...{ uid: 0, uname: '', phone1: '', email: '', utype: '0', mac: '', ip: '', hdd: '', orgid: '', userroletype: '' },
    ...{ ignoreForceLogout: false, pwdmustmod: '', pwdmodrule: '', user_gradeid: '', icon_url: '', usercode: '' },
    ...{ roleids: '', organ_type: '' },
  };
  /** Menus that the user may use, by their number. */
  PB_USERMENU: Menus = {};
  ALL_MENU: Menus = {};
  /** Organisations that the user may see. */
  PB_USERORG: (TradeRow & { orgid?: unknown })[] = [];
  /** Codes of special rights. */
  PB_USERRIGHT: string[] = [];
  /** Projects that the user may trade. */
  PB_CANTRADEPID: unknown[] = [];
  /** The login's whole answer. */
  PB_LOGIN_CALLBACK: Answer = {};
  VELTA_SERVER_GROUP: { projectid: number | string; servergroup: number | string }[] = [];
  VELTA_SYS_INIT_STATUS: TradeRow = {};
  VELTA_PID_COUNTS: { isReadyOK: boolean; pidcounts: unknown } = { isReadyOK: false, pidcounts: '' };
  VELTA_FIX_USER_FILTER: unknown = null;
  /** The project of an instruction, by its number, "_" and modification number. */
  VELTA_INSTR_PROJECT_ID_MAP: Record<string, number | string> = {};
  /** Asset units whose pushed records must be loaded again, by receiver. */
  VELTA_PID_DATA_RELOAD: Record<string, unknown> = {};
  /** Receivers for which that is under way. */
  VELTA_RELOADING_PROJECT: unknown[] = [];
  VELTA_FIXED_INCOME_TRADE_INFO: TradeRow = {};
  /** A session that ended: calls that still carry it are refused. */
  logoutSessionId = '';

  posts(): UserPosts {
    return userPostsOf(textOf(this.PB_USERINFO.utype));
  }

  hasMenu(...menus: (number | string)[]): boolean {
    return menus.some((menu) => Boolean(this.PB_USERMENU[menu]));
  }

  isT0User(): boolean {
    return this.hasMenu(PB_MENU.FAST_INST) || this.isT0TradeUser();
  }

  isT0TradeUser(): boolean {
    return this.hasMenu(PB_MENU.T0_TRADE, PB_MENU.T0_TRADE_STANDARD);
  }

  isSimpleTradeUser(): boolean {
    return this.hasMenu(PB_MENU.SIMPLE_TRADE);
  }

  getIsSelfSplitOrder(): boolean {
    return this.hasMenu(PB_MENU.SELF_SPLIT_ORDER);
  }

  isFreeAccoutUser(): boolean {
    return items(this.PB_USERINFO.userroletype).includes('0');
  }

  isSystemManager(): boolean {
    return items(this.PB_USERINFO.roleids).includes(SYSTEM_MANAGER) || this.isAdministrator();
  }

  getIsSpecialRight(): boolean {
    return this.isAdministrator() || this.PB_USERRIGHT.includes(SPECIAL_RIGHT);
  }

  canViewAllOrg(): boolean {
    return this.isAdministrator() || this.PB_USERORG.length > 1;
  }

  /** The user's own organisation, or else the first. */
  getDefaultOrg(): (TradeRow & { orgid?: unknown }) | undefined {
    const own = this.PB_USERORG.find(({ orgid }) => String(orgid) === String(this.PB_USERINFO.orgid));
    return own ?? this.PB_USERORG[0];
  }

  getUserOrgName(): string {
    const rows = getDatasetValue(this.PB_LOGIN_CALLBACK, ORGANISATIONS).map((row) => Object.values(row));
    return String(rows.find(([id]) => String(id) === String(this.PB_USERINFO.orgid))?.[1] ?? '');
  }

  getServerGroupList(): (number | string)[] {
    return [...new Set(this.VELTA_SERVER_GROUP.map(({ servergroup }) => servergroup))];
  }

  /** What workers and embedded views need of it, as data. The login's answer stays here: it is large. */
  snapshot(): Record<string, unknown> {
    const { PB_LOGIN_CALLBACK: _, ...members } = this;
    return structuredClone(members);
  }

  /** Takes over what another place's record held. */
  restore(snapshot: unknown): void {
    const given = Object(snapshot) as Partial<Record<string, unknown>>;
    const known = Object.keys(this).filter((name) => given[name] !== undefined);
    Object.assign(this, Object.fromEntries(known.map((name) => [name, given[name]])));
  }

  private isAdministrator(): boolean {
    return String(this.PB_USERINFO.uid) === AdminAccount.id;
  }
}

function items(list: string): string[] {
  return String(list ?? '').split(',');
}
