/*
 * A fixed tree of administrators' menus, grouped under letters, is joined with pages described
 * elsewhere. adminMenusWith drops the pages that isIn already finds in the tree and hangs the rest
 * under one group. The result is a new list, so the fixed tree stays as written and repeated calls
 * don't pile pages up.
 */
import { ADMIN_MENU as A, ADMIN_PAGE as P } from '../../../base/core/common/vocabulary/menus';
import type { Tree } from '../seed-menus';

/** Of administrators. The letter is the place that the back office's plugin bar knows an entry by. */
const adminMenus: readonly (readonly [letter: string, menu: Tree[number]])[] = [
  [
    'A',
    [
      12000000,
      '用户管理',
      [
        [P.USER_MANAGER, '用户管理'],
        [P.ROLE_MANAGER, '角色管理'],
        [P.MENU_TEMPLATES, '菜单模板'],
        [P.MENU_AUTHORITY, '菜单权限'],
        [P.USER_BATCH, '用户批量管理'],
        [P.PRO_TO_NON_PRO, '专业转非专业'],
      ],
    ],
  ],
  [
    'B',
    [
      20000000,
      '产品管理',
      [
        [P.PRODUCT_MANAGER, '产品资产组合'],
        [P.OPEN_ACCOUNT, '账户开立'],
        [P.WORKFLOWS, '流程设置'],
        [
          P.RELATIONS,
          '产品账户关系',
          [
            [P.FUND_RELATIONS, '产品关系'],
            [P.ACCOUNT_RELATIONS, '资金账户关系'],
          ],
        ],
        [P.ASSET_BATCH, '资产账户批量管理'],
        [P.ETF_FUNDS, 'ETF与基金信息'],
        [P.INDEXES, '指数与篮子'],
        [P.BROKERS, '经纪商'],
        [P.PRODUCT_CONTACTS, '产品联系人'],
      ],
    ],
  ],
  [
    'G',
    [
      13020000,
      '业务参数',
      [
        [P.BUSINESS_PARAMETERS, '业务参数设置'],
        [P.BUSINESS_TIMES, '业务功能时限'],
      ],
    ],
  ],
  [
    'H',
    [
      18000000,
      '系统运营',
      [
        [P.DAY_END, '日终清算'],
        [P.SECURITY_INIT, '证券初始化'],
        [P.SECURITY_INIT_TASKS, '初始化任务'],
        [P.BACKUPS, '数据备份与恢复'],
        [P.ADJUSTMENTS, '资金证券调整'],
        [P.MANUAL_DEALS, '人工成交'],
        [P.LINK_CHECK, '内存链路检测'],
        [P.FILES, '文件管理'],
        [P.COMMON_QUERY, '通用查询'],
        [P.FEATURED_PRODUCTS, '精选产品上传'],
      ],
    ],
  ],
  [
    'I',
    [
      13000000,
      '系统',
      [
        [P.SYSTEM_PARAMETERS, '系统参数'],
        [P.MARKET_CALENDAR, '市场日历'],
        [P.ORGANISATIONS, '机构管理'],
        [P.DICTIONARIES, '数据字典'],
        [P.SERVICE_GROUPS, '服务组'],
        [P.SCHEDULED_JOBS, '定时任务'],
        [P.ONLINE_USERS, '在线用户'],
      ],
    ],
  ],
  [
    'K',
    [
      A.RISK,
      '风控',
      [
        [A.RISK_MANAGEMENT, '风控设置'],
        [A.STOCKCLASSIFY, '证券分类'],
      ],
    ],
  ],
  [
    'L',
    [
      A.INFORMANAGEMENT,
      '信息管理',
      [
        [A.TRADE_DATA_MANAGE, '交易意向'],
        [A.PRODUCT_ASSET_INFORMATION, '产品份额'],
        [A.TRANSACTION_REPORTS, '交易报告'],
        [67040000, '票据管理'],
        [A.TRADE_TASKS_MANAGEMENT, '交易任务'],
        [A.STRATEGT_ARGS, '策略参数'],
        [A.ETF_ARBITRAGE, 'ETF套利费率'],
        [A.FREE_ACCOUT_MANAGEMENT, '免密账户'],
      ],
    ],
  ],
  [
    'M',
    [
      A.TRADE_MONITOR,
      '交易监控',
      [
        [A.TRADE_MONITOR_CONFIG, '监控指标'],
        [A.High_Frequency_Trade_Monitor, '高频交易监控'],
        [A.High_Frequency_Trade_Monitor_QUERY, '高频交易查询'],
        [A.ACCOUNT_UNFREEZE, '账户解冻'],
      ],
    ],
  ],
];

/**
 * The `menus` of DescribedScreens fit this, though they are whole screens; just these two members
 * are read.
 */
type Page = { readonly menuid: number; readonly title: string };
/**
 * Goes down through the third element of each entry. An entry without one gets an empty list, for
 * which `some` is false, and that ends the descent.
 */
const isIn = (tree: Tree, menuid: number): boolean =>
  tree.some(([id, , below = []]) => id === menuid || isIn(below, menuid));

/** With the pages that the firm has described besides. They stand with those of the system. */
export function adminMenusWith(pages: readonly Page[]): typeof adminMenus {
  // A page that has its place keeps it, along with the tree's caption instead of its own title:
  // the contacts screen stays under 'B' by P.PRODUCT_CONTACTS. Wrapping the group as [menu] has
  // its own id compared, too. Pages aren't compared with one another, so each menuid should be
  // passed once.
  const others = pages.filter(({ menuid }) => !adminMenus.some(([, menu]) => isIn([menu], menuid)));
  const added = others.map(({ menuid, title }) => [menuid, title] as const);
  // Added pages come last in their group, in the order given. The other groups keep their entries,
  // and each group now has a third element, even if empty.
  return adminMenus.map(([letter, [id, caption, below = []]]) => [
    letter,
    [id, caption, letter === SYSTEM ? [...below, ...added] : below],
  ]);
}

/**
 * Has to be one of the letters in adminMenus; if none matched, the added pages would appear
 * nowhere, without an error. Standing below the function that reads it is fine as long as nobody
 * calls that function while this module is still loading.
 */
const SYSTEM = 'I';
