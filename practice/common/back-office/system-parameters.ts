/*
 * Keeps parameter values in two layers, a company map filled from the seed and a sparse map of
 * organisations' overrides, and resolves a read by trying the override first. A static table says
 * how known parameters are named, grouped, edited and limited. That table feeds both the rows of
 * describe and the checks behind change, so the form and the validation rest on the same entry.
 * Values are held in memory as text, and change is the only method that writes them.
 */
import { type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { SYS_PARAMS as P, secretParams } from '../../../base/core/common/vocabulary/sys-params';
import { seedParameters } from '../base-info/parameters';

// The system's parameters: the company's values, and those that single organisations have instead. Administrators change them, and
// terminals get them with their next login.

const groups: readonly (readonly [groupid: number, parentgroupid: number, groupname: string, describe?: string])[] = [
  [1, 0, '系统设置'],
  [11, 1, '用户与密码', '新建用户和找回密码时使用'],
  [12, 1, '登录加载', '终端登录后加载的基础信息'],
  [13, 1, '连接与行情'],
  [2, 0, '交易设置'],
  [21, 2, '自动下单'],
  [22, 2, '文件单', '扫描和执行文件单的频率'],
  [23, 2, '数据导出'],
  [24, 2, '债券与基金'],
  [3, 0, '业务设置'],
  [31, 3, '功能开关'],
  [32, 3, '查询与账户'],
  [4, 0, '内部参数'],
  [41, 4, '程序配置'],
];

/**
 * Where ctrltype is left out it counts as "0", which has no check of its format, and a datalen
 * left out counts as 2000.
 */
interface Described {
  readonly name: string;
  /**
   * Has to be a groupid from groups: describe sends groups and parameters as two lists, and this
   * number alone ties them together.
   */
  readonly group: number;
  /** "2" a number, "3" a choice, "5" several, "6" yes or no, "1" a password. */
  readonly ctrltype?: string;
  readonly dictitem?: string;
  /**
   * The longest text accepted, not a bound on the number: with 8, "99999999" passes and
   * "100000000" is refused.
   */
  readonly datalen?: number;
  /**
   * Goes to the form as ctrlstyle and plays no part in checking a value.
   */
  readonly style?: string;
  /** Organisations may have a value of their own. */
  readonly isOwn?: boolean;
  /** Nobody changes it by hand. */
  readonly isFixed?: boolean;
}

/**
 * Pieces that the entries below spread in. A change here alters both the form and the check of
 * each parameter that uses the piece.
 */
const number = { ctrltype: '2', datalen: 8 } as const;
const yes = { ctrltype: '6' } as const;
const own = { isOwn: true } as const;
const seconds = 'suffixmsg=秒';
const milliseconds = 'suffixmsg=毫秒';

const described: Readonly<Record<number, Described>> = {
  [P.QXPBADMIN_DEFAULT_PWD]: { name: '用户默认密码', group: 11, ctrltype: '1', datalen: 32 },
  [P.USER_ROLE]: { name: '专业转非专业角色', group: 11, ctrltype: '3', dictitem: '@role' },
  [P.LOGIN_QUERY_BOND_INFO]: { name: '登录时加载债券信息', group: 12, ...yes },
  [P.LOGIN_QUERY_CW_STOCK_INFO]: { name: '登录时加载场外证券', group: 12, ...yes },
  [P.LOGIN_QUERY_FUTURES_INFO]: { name: '登录时加载期货信息', group: 12, ...yes },
  [P.LOGIN_QUERY_STOCK_OPTION]: { name: '登录时加载期权信息', group: 12, ...yes },
  [P.QUERY_BASE_INFO_FROM_CDN_TIMEOUT_DURATION]: {
    ...{ name: '基础信息文件下载时限', group: 12, ...number, style: milliseconds },
  },
  [P.CHECK_SPEED_PING_DUTATION]: { name: '站点测速间隔', group: 13, ...number, style: seconds },
  [P.BUSINESS_HEARTBEAT_DURATION]: { name: '业务心跳间隔', group: 13, ...number, style: milliseconds, isFixed: true },
  [P.HK_QUOTE_TIMEOUT]: { name: '港股行情超时', group: 13, ...number, style: seconds },
  [P.QUOTE_UNSUB_DELAY_TIME]: { name: '行情退订延迟', group: 13, ...number, style: milliseconds },

  [P.AUTO_ORDER_ENABLE]: { name: '启用自动下单', group: 21, ...yes, ...own },
  [P.AUTO_ORDER_INTERVAL_MIN_VALUE]: { name: '下单间隔下限', group: 21, ...number, style: seconds },
  [P.AUTO_ORDER_INTERVAL_MAX_VALUE]: { name: '下单间隔上限', group: 21, ...number, style: seconds },
  [P.AUTO_ORDER_INTERVAL_DEFAULT_VALUE]: { name: '下单间隔默认值', group: 21, ...number, style: seconds, ...own },
  [P.AUTO_ORDER_NUM_MIN_VALUE]: { name: '下单笔数下限', group: 21, ...number },
  [P.AUTO_ORDER_NUM_MAX_VALUE]: { name: '下单笔数上限', group: 21, ...number },
  [P.AUTO_ORDER_NUM]: { name: '下单笔数默认值', group: 21, ...number, ...own },
  [P.FILE_ORDER_PAGE_ENABLE]: { name: '启用文件单', group: 22, ...yes, ...own },
  [P.FILE_ORDER_AUTO_SCAN_ENABLE]: { name: '允许自动扫描', group: 22, ...yes, ...own },
  [P.FILE_ORDER_AUTO_EXEC_ENABLE]: { name: '允许自动执行', group: 22, ...yes, ...own },
  [P.FILE_ORDER_SCAN_INTERVAL_LOWER_LIMIT]: { name: '扫描间隔下限', group: 22, ...number, style: milliseconds },
  [P.FILE_ORDER_SCAN_INTERVAL_DEFAULT_VALUE]: { name: '扫描间隔默认值', group: 22, ...number, style: milliseconds },
  [P.FILE_ORDER_MAX_SEND_FILE_COUNTS]: { name: '每次发送文件数上限', group: 22, ...number },
  [P.FILE_ORDER_MAX_EXEC_FILE_COUNTS]: { name: '每次执行文件数上限', group: 22, ...number },
  [P.DATA_AUTO_EXPORT_ENABLE]: { name: '启用自动导出', group: 23, ...yes, ...own },
  [P.DATA_AUTO_EXPORT_LOWER_LIMIT]: { name: '导出间隔下限', group: 23, ...number, style: seconds },
  [P.DATA_AUTO_EXPORT_DEFAULT_VALUE]: { name: '导出间隔默认值', group: 23, ...number, style: seconds, ...own },
  [P.SH_SZ_BOND_NEW_RULE]: { name: '沪深债券新规则', group: 24, ...yes },
  [P.SZBOND_THIRD_RULE]: { name: '深圳债券三期规则', group: 24, ...yes },
  [P.SETTLE_TYPE_CONTROL_SWITCH]: { name: '控制结算方式', group: 24, ...yes },
  [P.ZCZ]: { name: '主板注册制', group: 24, ...yes },
  [P.RECEIPT_FUND_TYPES]: {
    ...{ name: '可查回执的产品类型', group: 24, ctrltype: '5', dictitem: '11|集合计划;12|单一计划;13|专项计划' },
  },

  [P.CONDITION_ORDER_PAGE_ENABLE]: { name: '启用条件单', group: 31, ...yes, ...own },
  [P.INVESTMENTCALENDAR_IS_ENABLED]: { name: '启用投资日历', group: 31, ...yes, ...own },
  [P.RISKENABLE]: { name: '启用风控试算', group: 31, ...yes },
  [P.QUERY_ALLOWED_ACCOUNTS_NUM]: { name: '单次查询账户数上限', group: 32, ...number },
  [P.ACCOUNT_BTN_REFRESH_COUNTDOWN]: { name: '账户刷新间隔', group: 32, ...number, style: seconds, ...own },
  [P.STRATEGY_FORBIDEN_TIME]: { name: '策略停止下单时间', group: 32, datalen: 6 },
};

/**
 * The vocabulary turned round, from id to key, so that a parameter without an entry above can
 * still show its key as a name.
 */
const keys = Object.fromEntries(Object.entries(P).map(([key, id]) => [id, key]));
const INTERNAL = 41;

/**
 * Gives a description for any id. The fallback has no isOwn, no isFixed and no ctrltype, so such a
 * parameter can be changed for the company only, and its length is the one thing checked.
 */
const descriptionOf = (id: number): Described => described[id] ?? { name: keys[id] ?? String(id), group: INTERNAL };

export class SystemParameters {
  /**
   * Object keys are text, and the ids are made numbers here because lookups use numbers. The set
   * of ids stays as seeded, since change refuses an id that is not in this map.
   */
  private readonly company = new Map(Object.entries(seedParameters).map(([id, value]) => [Number(id), value]));
  /** By organisation and parameter. */
  private readonly own = new Map<string, string>();

  constructor(
    private readonly organisations: () => readonly TradeRow[],
    /** What can be chosen, by the name of its dictionary or table. */
    private readonly choices: (dictitem: string) => readonly string[],
  ) {}

  /** What holds for the terminals of an organisation. */
  valueOf(id: number, orgid = ''): string | undefined {
    // Only a missing override falls through to the company's value; an override of "0" or ""
    // counts. With no organisation the key looks like "/12", which change never stores, so the
    // company's value is the answer.
    return this.own.get(`${orgid}/${id}`) ?? this.company.get(id);
  }

  /** What terminals of an organisation are told at the login. Secrets of administrators are for them alone. */
  valuesFor(orgid: string, isAdmin = false): TradeRow[] {
    // The company's ids are enough to go through, because an override can exist only for an id
    // that this map has.
    const told = [...this.company.keys()].filter((id) => isAdmin || id !== P.QXPBADMIN_DEFAULT_PWD);
    return told.map((paramid) => ({ paramid, paramvalue: this.valueOf(paramid, orgid) }));
  }

  /** The company's, as a table that others look up names in. */
  named(): TradeRow[] {
    // Secret parameters are left out whole, since these rows carry the value beside the name.
    return [...this.company]
      .filter(([id]) => !secretParams.has(id))
      .map(([paramid, paramvalue]) => ({ paramid, paramname: descriptionOf(paramid).name, paramvalue }));
  }

  /** Groups and parameters, the company's ("@" or nothing) or those that an organisation may have of its own. */
  describe(asked: string): TradeRow[][] {
    const orgid = asked === '@' ? '' : asked;
    // isOwn narrows the list only when an organisation is asked for. Its rows then show the value
    // in force, and useparentvalue tells whether that is an override.
    const ids = [...this.company.keys()].filter((id) => !orgid || descriptionOf(id).isOwn);
    return [
      groups.map(([groupid, parentgroupid, groupname, describe = '']) => ({
        ...{ groupid: String(groupid), parentgroupid: String(parentgroupid), groupname, describe },
      })),
      ids.map((id) => {
        // Defaults for the form. Here dictitem falls back to "0", but in faultOf to "", which
        // there means that no choices are looked up.
        const { name, group, ctrltype = '0', dictitem = '0', datalen = 2000, style = '', isFixed } = descriptionOf(id);
        // A number such as AUTO_ORDER_NUM comes out with datatype "I", allownull "0" and datalen
        // 8; any other ctrltype gives "S" and "1".
        return {
          ...{ paramid: String(id), paramname: name, paramvalue: this.valueOf(id, orgid), orgid },
          ...{ groupid: String(group), datatype: ctrltype === '2' ? 'I' : 'S', status: isFixed ? 2 : 0, ctrltype },
          ...{ ctrlstyle: style, dictitem, datalen, allownull: ctrltype === '2' ? '0' : '1' },
          useparentvalue: this.own.has(`${orgid}/${id}`) ? '1' : '0',
        };
      }),
    ];
  }

  /** Changes a value, or removes an organisation's own. Answers why not, or ''. */
  change(params: TradeRow): string {
    const [id, orgid, action] = [Number(params['paramid']), textOf(params['orgid']), textOf(params['action'])];
    const { name, isFixed, isOwn } = descriptionOf(id);
    if (!this.company.has(id)) return `没有此参数：${id}`;
    // Comes before the action is looked at, so a fixed parameter can be neither set nor removed.
    if (isFixed) return `【${name}】不可修改`;
    if (orgid && !this.organisations().some((one) => one['orgid'] === orgid)) return `没有此机构：${orgid}`;
    if (orgid && !isOwn) return `【${name}】不能按机构设置`;
    const key = `${orgid}/${id}`;
    // Removing an override lets the company's value show again. Without an organisation the key is
    // never found, so this refuses and the company's value stays.
    if (action === 'D') return this.own.delete(key) ? '' : `【${name}】没有该机构自己的值`;
    if (action !== 'U') return `操作类型${action}有误`;
    // The value that the caller last saw arrives in dictitem. It is compared with the value in
    // force: an organisation that inherits "30" must send "30" to set its first override.
    const [now, old, value] = [this.valueOf(id, orgid), textOf(params['dictitem']), textOf(params['paramvalue'])];
    if (now !== old) {
      // The refusal normally quotes the present value, which must not happen for a secret
      // parameter.
      const isSecret = secretParams.has(id);
      return `【${name}】已被他人修改${isSecret ? '' : `为“${now}”`}，本次未修改，请核对后重试`;
    }
    const fault = this.faultOf(id, value);
    if (fault) return fault;
    // An override equal to the company's value is stored all the same, and from then on the
    // company's changes no longer reach that organisation.
    if (orgid) this.own.set(key, value);
    else this.company.set(id, value);
    return '';
  }

  private faultOf(id: number, value: string): string {
    const { name, ctrltype = '0', dictitem = '', datalen = 2000 } = descriptionOf(id);
    if (value.length > datalen) return `【${name}】超过${datalen}位`;
    // Digits alone pass, so an empty value, "-1" and "12.5" are all refused.
    if (ctrltype === '2' && !/^\d+$/.test(value)) return `【${name}】应为整数`;
    if (ctrltype === '6' && !/^[01]$/.test(value)) return `【${name}】应为0或1`;
    if (ctrltype === '1' && value.length < 6) return `【${name}】至少6位`;
    const known = dictitem ? this.choices(dictitem) : [];
    // One choice and several are checked alike, by splitting at commas. Empty parts are skipped,
    // so an empty value passes, and so does any value when choices returns nothing.
    const unknown = known.length ? value.split(',').find((one) => one && !known.includes(one)) : undefined;
    return unknown ? `【${name}】没有选项${unknown}` : '';
  }
}
