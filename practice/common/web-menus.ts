/*
 * Holds the tree of web page menus, the ids flattened from it, and the addresses of pages by menu
 * id. The ids tie tree and addresses together; a menu that only groups others has no address.
 * siteParameters puts the server's origin before the paths it hands out, except for the shared
 * application, which stays a bare path.
 */
import { PB_MENU as M } from '../../base/core/common/vocabulary/menus';
import { SYS_PARAMS as P } from '../../base/core/common/vocabulary/sys-params';
import type { Tree } from './seed-menus';

// Menus that are web pages of the firm, and where these lie on its content server.

const STRAYS = '/sites/strays';
/** Pages with this in their address are one application. */
const SHARED = '/sites/research-desk';
export const webTerminalPath = '/sites/terminal/';
export const vendorSite = '/sites/t0';

/** Below 研报资讯 are pages that try what no page may. */
export const webMenus: Tree = [
  [
    M.STORE,
    '基金商城',
    [
      [M.WEB_HOME, '商城首页'],
      [M.TRADE_CENTER, '交易中心'],
      [M.PREMIUM_SELECTION_WEB, '优选基金'],
      [M.MANAGEMENT_CENTER_WEB, '管理中心'],
      [M.SHOPPING_CART, '购物车'],
    ],
  ],
  [
    M.FUND_RESEARCH,
    '基金投研',
    [
      [
        M.FUND_RESEARCH_WORK,
        '基金',
        [
          [97113011, '基金筛选'],
          [97113012, '基金经理'],
        ],
      ],
      [
        97113020,
        '组合',
        [
          [97113021, '组合分析'],
          [97113022, '组合对比'],
        ],
      ],
    ],
  ],
  [
    M.RESEARCH_REPORT,
    '研报资讯',
    [
      [M.RESEARCH_REPORT_NEWS, '研报首页'],
      [97111021, '跳转页面'],
      [97111022, '弹窗页面'],
      [97111023, '越界页面'],
      [97111024, '未开放页面'],
    ],
  ],
  [
    M.POST_INVESTMENT,
    '投后管理',
    [
      [M.POST_INVESTMENT_TAB, '投后分析', [[M.POST_INVESTMENT_ANALSYS, '绩效归因分析']]],
      [M.POST_ANALSYS_ALGO, '算法绩效', [[M.POST_ANALSYS_ALGO_PERSONAL_HISTORY, '母单绩效详情']]],
    ],
  ],
  [M.T0Trade, 'OrviaT0', [[M.JKGO_T0_STRATEGY, 'T0策略']]],
];

/**
 * Depth first, a menu before what lies below it, with groups listed as well as pages: the branch
 * 97113020 gives 97113020, 97113021, 97113022.
 */
const idsOf = (tree: Tree): number[] => tree.flatMap(([menuid, , below = []]) => [menuid, ...idsOf(below)]);
export const webMenuIds: readonly number[] = idsOf(webMenus);

/**
 * Covers two menus that are not in the tree as well, QUANTID and QXRESEARCHId. Not each page has
 * an entry: 97111024 has none, so a lookup may give undefined. 97113021 and 97113022 differ only
 * after the #, so to a browser they are one document.
 */
export const menuSites: Readonly<Record<number, string>> = {
  [M.QUANTID]: '/sites/quant',
  [M.QXRESEARCHId]: '/sites/research',
  [M.SHOPPING_CART]: '/sites/funds/search',
  [M.POST_INVESTMENT_ANALSYS]: '/sites/reports',
  [M.POST_ANALSYS_ALGO_PERSONAL_HISTORY]: '/sites/reports',
  97113011: '/sites/funds/search',
  97113012: '/sites/funds/managers',
  97113021: `${SHARED}#/analysis`,
  97113022: `${SHARED}#/comparison`,
  [M.RESEARCH_REPORT_NEWS]: '/sites/reports',
  97111021: `${STRAYS}/wanders`,
  97111022: `${STRAYS}/opens`,
  97111023: `${STRAYS}/escapes`,
};

/** What terminals are told of the sites on this server. */
export const siteParameters = (origin: string) => [
  { paramid: P.FUND_PRODUCTS_IFRAME_SRC, paramvalue: origin + webTerminalPath },
  { paramid: P.UQ_HOST, paramvalue: SHARED },
  { paramid: P.JKGO_T0_STRATEGY_SRC, paramvalue: origin + vendorSite },
  { paramid: P.ZURU_VIDE_ZEZU_DAV, paramvalue: `${origin}/sites/reports?RelayState=code={code}&status={prodstatus}` },
];
