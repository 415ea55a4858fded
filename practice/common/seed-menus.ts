/*
 * Flattens one nested tree of menus into the rows that a login answer carries, and picks from it
 * what a seeded user is granted. The tree is the single source: positions, the distinction between
 * groups and leaves, and the order of the flat list all follow from where an entry stands in it.
 * `place` and `placeAt` call each other to walk it, a parent coming before what lies below it.
 * `tradingMenus` adds the addresses of web pages to the result, `seedMenusOf` filters it by user,
 * and `menusFrom` cuts out a branch by comparing positions. The back office brings its own menus
 * but goes through the same `placeAt`.
 */
import type { LoginMenu } from '../../base/backend/common/login-answer';
import { PB_MENU as M } from '../../base/core/common/vocabulary/menus';
import { adminMenusWith } from './back-office/menus';
import type { SeedUser } from './seed-users';
import { menuSites, webMenuIds, webMenus } from './web-menus';

// The menus that the practice firm grants. The tree gives each its position: one character a level.

export type Tree = readonly (readonly [menuid: number, caption: string, below?: Tree])[];

/**
 * The order here is data. An entry's index among its siblings becomes its character in the
 * position, so putting one in the middle moves all siblings after it, and what hangs below them,
 * to other positions. `M.INSTR_EXEC` is the second child of the twelfth child of the first entry
 * and so gets "alb". The web menus are spread in last, so they take the letters from "e" on, and
 * adding one there leaves the positions above as they are.
 */
const menus: Tree = [
  [
    M.PBTrade,
    '交易',
    [
      [
        M.SINGLE_INST,
        '单券指令',
        [
          [M.SINGLE_INST_A, 'A股'],
          [M.SINGLE_INST_KCB, '科创板'],
          [M.SINGLE_INST_HK, '港股通'],
          [M.SINGLE_INST_RARQ, '融资融券'],
          [M.SINGLE_INST_LRHY, '融券还券'],
          [M.SINGLE_INST_LRDB, '担保品买卖'],
          [M.SINGLE_INST_GSXW, '配售'],
        ],
      ],
      [
        M.BASKET_INST,
        '篮子指令',
        [
          [M.BASKET_INST_COMMON, '普通篮子'],
          [M.BASKET_INST_RZRQ, '信用篮子'],
        ],
      ],
      [
        M.IPO_INST,
        '新股申购',
        [
          [M.IPO_PURCHASE, '新股'],
          [M.IPO_BONDPURCHASE, '新债'],
        ],
      ],
      [M.FUTURES_INST, '期货指令', [[M.FUTURES_INST_COMMON, '普通期货']]],
      [M.HEDGE_INST, '期现对冲'],
      [
        M.FUND_INST,
        '基金指令',
        [
          [M.FUND_INST_MM, '买卖'],
          [M.FUND_INST_SS, '申赎'],
        ],
      ],
      [
        M.MULTI_SHARE_HOLDER_FUND,
        '多股东卡基金',
        [
          [M.MULTI_SHARE_HOLDER_FUND_INST_MM, '买卖'],
          [M.MULTI_SHARE_HOLDER_FUND_INST_SS, '申赎'],
        ],
      ],
      [
        M.BOND_INST,
        '固收指令',
        [
          [M.BOND_INST_ZQMM, '债券买卖'],
          [M.BOND_INST_ZNHG, '质押回购'],
          [M.BOND_INST_CRK, '质押出入库'],
          [M.BOND_BLOCK_TRADE, '大宗交易'],
          [M.BOND_SH_FIXINCOME, '上海固收平台'],
          [M.BOND_SZ_FIXINCOME, '深圳固收平台'],
          [M.BOND_BJ_FIXINCOME, '北京固收平台'],
          [M.BOND_SH_REPURCHASE, '上海协议回购'],
          [M.BOND_SZ_REPURCHASE, '深圳协议回购'],
          [M.BOND_PUT_OPTION, '债券回售'],
          [M.BOND_SZ_LENDING, '债券借贷'],
        ],
      ],
      [M.FUND_MANAGEMENT, '场外基金'],
      [M.NEEQ_TRADE, '新三板交易', [[M.NEEQ_PREFERRED_STOCK_ASSIGN, '优先股协议转让']]],
      [
        M.STOCKOPTION,
        '股票期权',
        [
          [M.STOCKOPTION_TRADE, '期权交易'],
          [M.STOCKOPTION_EXECUTE, '期权行权'],
        ],
      ],
      [
        M.INSTR_MANAGE,
        '指令管理',
        [
          [M.INSTR_APPROVAL, '指令审批'],
          [M.INSTR_EXEC, '指令执行'],
        ],
      ],
      [
        M.FILE_TRADE,
        '文件交易',
        [
          [
            M.FILEORDER_INST_MAIN,
            '文件单',
            [
              [M.FILEORDER_INST, '文件单'],
              [M.FILEORDER_INST_AUTOSCAN, '自动扫描'],
              [M.FILEORDER_INST_AUTORUN, '自动执行'],
            ],
          ],
          [M.FILE_INSTR_IMPORT, '指令导入'],
          [M.FILE_FIXED_INCOME, '固收指令导入'],
          [M.REPURCHASE_INSTR_IMPORT, '协议回购指令导入'],
        ],
      ],
      [M.REVERSERREPO, '逆回购'],
      [M.FILE_INTERFACE_EXPORT, '接口导出'],
      [M.FILE_FILE_EXPORT, '文件导出'],
      [M.CONDITION_ORDER, '条件单', [[M.CONDITION_ORDER_IMPORT, '条件单导入']]],
      [M.LIMIT_UP_TRADE, '打板交易'],
      [M.AUTO_INST, '自动追单'],
      [M.SMARTINFO, '智能资讯'],
      [
        M.STRATEGY_PROXY,
        '策略平台',
        [
          [M.STRATEGY_MANAGE, '策略管理'],
          [M.STRATEGY_TRADE, '策略交易'],
        ],
      ],
      [M.QXRESEARCHId, '投研'],
      [M.ETF_ARBITRAGE, 'ETF套利'],
      [M.MUTI_INSTR, '多账户指令'],
      [M.TRADE_INTENTION, '交易意向'],
      [M.FAST_INST, '快速下单'],
      [M.SIMPLE_TRADE, '简易交易'],
      [
        M.T0_TRADE,
        'T0交易',
        [
          [M.T0_TRADE_STANDARD_LENDING, '融券头寸'],
          [M.T0_TRADE_STANDARD_ALLIN, '全仓下单'],
        ],
      ],
      [
        M.ACCOUNT_MANAGEMENT,
        '账户管理',
        [
          [M.ACCOUNT_ACTIVE, '账户激活'],
          [M.FUND_TRANSFER, '资金划拨'],
          [M.BANK_SECURITIES_T, '银证转账'],
          [M.PASSWORD_MANAGEMENT, '密码修改'],
        ],
      ],
      [
        M.COMPOSITE_TRADE,
        '综合交易',
        [
          [M.COMPOSITE_TRADE_PASSWORD_SERVICE, '密码服务'],
          [M.COMPOSITE_TRADE_UNIVERSAL, '议案投票'],
          [M.COMPOSITE_TRADE_COMMON, '通用交易'],
        ],
      ],
      [M.L2_PLUS_QUOTE, '极速行情Plus'],
      [M.L2_COMMON_QUOTE, '极速行情'],
    ],
  ],
  [
    M.DATAQUERY,
    '查询',
    [
      [
        M.DATAQUERY_DETAILINFO,
        '交易流水',
        [
          [M.DATAQUERY_DETAILINFO_STOCK, '现货'],
          [M.DATAQUERY_DETAILINFO_BLOCK, '大宗交易'],
          [M.DATAQUERY_DETAILINFO_FIXED, '固收平台'],
          [M.DATAQUERY_DETAILINFO_QUOTE_REPO, '报价回购'],
          [M.DATAQUERY_DETAILINFO_PROTOCOL, '协议回购'],
          [M.DATAQUERY_DETAILINFO_BOND, '质押库'],
          [M.DATAQUERY_DETAILINFO_FUTURES, '期货'],
          [M.DATAQUERY_DETAILINFO_DECLARE, '申报'],
          [M.DATAQUERY_DETAILINFO_BANK, '银证转账'],
          [M.DATAQUERY_DETAILINFO_OTCFUND, '场外基金'],
          [M.DATAQUERY_DETAILINFO_OPTIONS, '期权'],
        ],
      ],
      [
        M.DATAQUERY_STKHOLD,
        '持仓查询',
        [
          [M.DATAQUERY_STKHOLD_STOCK, '现货持仓'],
          [M.DATAQUERY_STKHOLD_FUTURES, '期货持仓'],
          [M.DATAQUERY_STKHOLD_OPTION, '期权持仓'],
          [M.DATAQUERY_STKHOLD_FUND, '基金理财持仓'],
        ],
      ],
      [
        M.DATAQUERY_SECURITYINFO,
        '证券信息',
        [
          [M.DATAQUERY_SECURITYINFO_BONDINFO, '债券信息'],
          [M.DATAQUERY_SECURITYINFO_NEWSTOCK, '新股信息'],
          [M.DATAQUERY_SECURITYINFO_NEWBOND, '新债信息'],
          [M.DATAQUERY_SECURITYINFO_BONDPUTBACK, '债券回售信息'],
          [M.DATAQUERY_SECURITYINFO_BONDCONVERTTOSTOCK, '债券转股信息'],
          [M.DATAQUERY_SECURITYINFO_STOCKALLOTMENT, '持仓配股信息'],
          [M.DATAQUERY_SECURITYINFO_BONDALLOTMENT, '债券配债信息'],
          [M.DATAQUERY_SECURITYINFO_CONVERTIBLEBONDFORCEREDEMPTION, '可转债强赎信息'],
          [M.DATAQUERY_SECURITYINFO_BONDDEFAULT, '债券违约信息'],
          [M.DATAQUERY_SECURITYINFO_STOCKALLOTMENTPAYMENT, '配股配债缴款信息'],
          [M.DATAQUERY_SECURITYINFO_WINNEWSTOCKORBOND, '新股新债中签信息'],
          [M.PREFERRED_STOCK_DIVIDEND, '股票分红送股信息'],
          [M.DATAQUERY_SECURITYINFO_STOCK_SUSPENSION_AND_RESUMPTION, '股票停复牌信息'],
          [M.DATAQUERY_SECURITYINFO_FIELDFUND, 'LOF基金信息'],
          [M.DATAQUERY_SECURITYINFO_ETFFUND, 'ETF基金信息'],
        ],
      ],
      [
        M.DATAQUERY_FUNDOVERVIEW,
        '产品总览',
        [
          [M.DATAQUERY_FUNDOVERVIEW_SUB, '产品总览'],
          [M.DATAQUERY_EXPORTQUERY, '一键查询导出'],
        ],
      ],
      [
        M.DATAQUERY_CONTRACT,
        '合约查询',
        [
          [M.DATAQUERY_CONTRACT_MINGLE, '两融合约'],
          [M.DATAQUERY_CONTRACT_SPECIAL, '专项合约'],
          [M.DATAQUERY_CONTRACT_PLEDGE, '质押式回购'],
          [M.DATAQUERY_CONTRACT_SHREPURCHASE, '上海协议回购'],
          [M.DATAQUERY_CONTRACT_SZREPURCHASE, '深圳协议回购'],
          [M.DATAQUERY_CONTRACT_SPECIALFLOW, '专项合约流水'],
          [M.DATAQUERY_CONTRACT_SPECIALSTOCKGAP, '专项证券缺口'],
          [M.DATAQUERY_CONTRACT_BONDLENDING, '债券借贷'],
        ],
      ],
      [
        M.DATAQUERY_ACCOUNTCHAINFO,
        '账户变动流水',
        [
          [M.STOCK_BOND, '兑息兑付'],
          [M.STOCK_FUND, '分红送股'],
          [M.NEW_STOCK_BOND, '申购配号'],
          [M.FUNDS_FLOW, '资金变动流水'],
          [M.DELVERY_FLOW, '场内证券交割流水'],
          [M.ASSET_FLOW, '期权清算流水'],
          [M.OUT_DELVERY_FLOW, '场外基金交割流水'],
          [M.RTGS_DAILY_FLOW, 'RTGS清算流水'],
        ],
      ],
      [
        M.STATEMENT_MANAGEMENT,
        '报表管理',
        [
          [M.STATEMENT_MANAGEMENT_ORDER, '委托确认单'],
          [M.STATEMENT_MANAGEMENT_MATCH, '成交确认单'],
          [M.STATEMENT_MANAGEMENT_STATEMENT, '对账单'],
        ],
      ],
      [
        M.DATAQUERY_ATP_TRADE,
        'ATP交易查询',
        [
          [M.DATAQUERY_ATP_TRADE_STOCK, '委托成交'],
          [M.DATAQUERY_ATP_TRADE_MARGIN, '两融合约'],
        ],
      ],
      [
        M.DATAQUERY_HTS_TRADE,
        'HTS交易查询',
        [
          [M.DATAQUERY_HTS_TRADE_STOCK, '委托成交'],
          [M.DATAQUERY_HTS_TRADE_MARGIN, '两融合约'],
        ],
      ],
      [
        M.DATAQUERY_DETAILSTATISTIC,
        '统计查询',
        [
          [M.DATAQUERY_STOCK, '现货统计'],
          [M.DATAQUERY_OPTION, '期权统计'],
          [M.PutBack_Result, '债券回售结果'],
        ],
      ],
      [M.DATAQUERY_MARGINACCOUNT, '两融账户信息'],
      [M.DATAQUERY_BONDS, '融券申请', [[M.DATAQUERY_EXT_APPLY, '融券申请查询']]],
      [
        M.TRADE_EXEC_PROGRESS,
        '交易任务',
        [
          [M.TRADE_EXEC_PROGRESS_TASK, '交易任务'],
          [M.TRADE_EXEC_PROGRESS_TRADE, '交易执行进展'],
          [M.TRADE_EXEC_PROGRESS_TRUTH, '信披助手'],
          [M.TRADE_EXEC_PROGRESS_PLAN, '计划进度'],
        ],
      ],
      [M.RECEIPT_SENDING_SETTING_WEB, '回单自动发送'],
      [M.INSTR_FLOW_LOG, '指令流程日志'],
      [M.DATAQUERY_LOG, '日志查询'],
      [M.INVESTMENT_CALENDAR, '投资日历'],
    ],
  ],
  [M.L2_QUOTE, '行情'],
  [M.QUANTID, '量化'],
  ...webMenus,
];

/** A user who holds one of these sees the terminal in another form, so only some users do. */
const special: readonly number[] = [
  ...[M.FAST_INST, M.T0_TRADE, M.T0_TRADE_STANDARD_LENDING, M.T0_TRADE_STANDARD_ALLIN, M.SIMPLE_TRADE],
  ...[M.QUANTID, M.QXRESEARCHId],
  ...webMenuIds,
];

/** They let a user do something on pages that have menus of their own. */
const rights: readonly number[] = [
  M.AUTO_INST,
  M.REVERSERREPO,
  M.FILE_INTERFACE_EXPORT,
  M.FILE_FILE_EXPORT,
  M.DATAQUERY_EXPORTQUERY,
];

/** Of those who only place instructions nobody handles them. */
const handlers: Readonly<Record<number, RegExp>> = {
  [M.INSTR_MANAGE]: /assessor|dealer/,
  [M.INSTR_APPROVAL]: /assessor/,
  [M.INSTR_EXEC]: /dealer/,
};

/**
 * Placing is the same for everybody, so `granted` is left out of the type. Grants are worked out
 * apart from it, as plain menu numbers.
 */
type Menu = Omit<LoginMenu, 'granted'>;

/** What a user of the firm's beginning may do: all but what only some have. */
export function seedMenusOf({ extraMenus = [], posts = '' }: Pick<SeedUser, 'extraMenus' | 'posts'>): number[] {
  // Both conditions must hold, so `extraMenus` can't give a menu of `handlers` to somebody whose
  // posts don't match. A menu without a pattern yields undefined and passes by `?? true`. With
  // posts "dealer" a user gets `INSTR_MANAGE` and `INSTR_EXEC` but not `INSTR_APPROVAL`; with the
  // default '' no pattern matches and all three are withheld. The patterns look for a part of the
  // text, so "im,assessor,dealer" matches without being split at its commas.
  const isGranted = (id: number) =>
    (!special.includes(id) || extraMenus.includes(id)) && (handlers[id]?.test(posts) ?? true);
  // The tree is filtered, not the user's list: numbers in `extraMenus` that the tree lacks have no
  // effect, and the result keeps the order of the tree. Parents and children are judged one by
  // one, so a special child doesn't bring its parent along, nor a special parent its children.
  // Whoever is to have the whole branch of `T0_TRADE` needs all three of its numbers.
  return tradingMenus().flatMap(({ menuid }) => (isGranted(menuid) ? menuid : []));
}

/** Of the trading terminal. Web pages lie at the firm's content server. */
export const tradingMenus = (origin = ''): Menu[] =>
  place(menus, '').map((menu) => ({
    ...menu,
    targeturl: menuSites[menu.menuid] ? origin + menuSites[menu.menuid] : '',
  }));

/** A menu with all that stands below it. */
export function menusFrom(top: number): number[] {
  // Built anew at each call. Addresses play no part here, so the origin keeps its default.
  const all = tradingMenus();
  // `top` has to be a number in the tree. For another one `find` gives undefined and the
  // destructuring throws, instead of answering with an empty list.
  const { menupos } = all.find(({ menuid }) => menuid === top)!;
  // A common beginning means descent only because a level takes exactly one character: from "al"
  // this finds "al", "ala" and "alb", but not its sibling "am". The top menu begins with its own
  // position and so is part of the answer.
  return all.flatMap((menu) => (menu.menupos.startsWith(menupos) ? menu.menuid : []));
}

/** Of the back office, with the pages that the firm has described besides. */
export const officeMenus = (described: Parameters<typeof adminMenusWith>[0] = []): Menu[] =>
  adminMenusWith(described).flatMap(([letter, menu]) => placeAt(menu, letter));

/**
 * 97 is the code of "a", so index 0 gives "a" and index 11 "l". Nothing stops at "z": the children
 * of `M.PBTrade` number more than 26, and the 27th gets "{", the next character code. It is still
 * a single character, different from those of its siblings, which is what comparing positions by
 * their beginnings relies on.
 */
const place = (tree: Tree, above: string): Menu[] =>
  tree.flatMap((menu, index) => placeAt(menu, above + String.fromCharCode(97 + index)));

/**
 * Takes the finished position of the entry itself, not that of its parent, so that the back office
 * can pass letters of its own choice for its topmost menus. A leaf has no third element; the
 * default [] then ends the recursion.
 */
function placeAt([menuid, menucaption, below = []]: Tree[number], menupos: string): Menu[] {
  // Rights are asked for first because they are leaves in the tree too and would otherwise come
  // out as '2'. So `AUTO_INST` gets '3', `INSTR_MANAGE`, which has children, '1', and `INSTR_EXEC`
  // '2'.
  const menutype = rights.includes(menuid) ? '3' : below.length ? '1' : '2';
  const linkplugins = menuid === M.MUTI_INSTR ? '1' : '0';
  // `targeturl` stays empty for menus of the back office; `tradingMenus` replaces it afterwards
  // for those that have a site.
  const menu = { menuid, menucaption, menupos, menutype, linkplugins, libname: '', targeturl: '' };
  // The entry goes before its descendants, and its position becomes the beginning of theirs.
  return [menu, ...place(below, menupos)];
}
