// The query plugin: what the firm knows of accounts, any day and in any detail.
import { host, MenuPages, type MenuPageTable, PB_MENU, type PluginPage } from '@ob/renderer';
import { questionSettings } from '../outside/page/question-settings';

/** Information on securities, which everybody sees who has the menu above. That on bonds needs a right of its own. */
const freeSecurityMenus = [
  ...[PB_MENU.DATAQUERY_SECURITYINFO_NEWSTOCK, PB_MENU.DATAQUERY_SECURITYINFO_NEWBOND],
  ...[PB_MENU.DATAQUERY_SECURITYINFO_BONDPUTBACK, PB_MENU.DATAQUERY_SECURITYINFO_BONDCONVERTTOSTOCK],
  ...[PB_MENU.DATAQUERY_SECURITYINFO_STOCKALLOTMENT, PB_MENU.DATAQUERY_SECURITYINFO_BONDALLOTMENT],
  PB_MENU.DATAQUERY_SECURITYINFO_CONVERTIBLEBONDFORCEREDEMPTION,
  ...[PB_MENU.DATAQUERY_SECURITYINFO_BONDDEFAULT, PB_MENU.DATAQUERY_SECURITYINFO_STOCKALLOTMENTPAYMENT],
  ...[PB_MENU.DATAQUERY_SECURITYINFO_WINNEWSTOCKORBOND, PB_MENU.PREFERRED_STOCK_DIVIDEND],
  PB_MENU.DATAQUERY_SECURITYINFO_STOCK_SUSPENSION_AND_RESUMPTION,
  ...[PB_MENU.DATAQUERY_SECURITYINFO_FIELDFUND, PB_MENU.DATAQUERY_SECURITYINFO_ETFFUND],
];
/**
 * Each entry is a pair of menu id and loader, ready for `Object.fromEntries` below. Bond
 * information is added here and not in the free list, so it gets the same page but isn't passed on
 * as free. A new menu that needs a right goes here in the same way.
 */
const securityPages = [PB_MENU.DATAQUERY_SECURITYINFO_BONDINFO, ...freeSecurityMenus].map((menuid) => [
  menuid,
  () => import('../securities/page/security-page'),
]);

/**
 * Nine menus share one module, which is fetched when a loader is called and then kept by the
 * module system, so the next of these menus doesn't fetch it again.
 */
const detailPages = [
  ...[PB_MENU.DATAQUERY_DETAILINFO_STOCK, PB_MENU.DATAQUERY_DETAILINFO_BLOCK, PB_MENU.DATAQUERY_DETAILINFO_FIXED],
  ...[PB_MENU.DATAQUERY_DETAILINFO_PROTOCOL, PB_MENU.DATAQUERY_DETAILINFO_FUTURES],
  ...[PB_MENU.DATAQUERY_DETAILINFO_DECLARE, PB_MENU.DATAQUERY_DETAILINFO_OPTIONS],
  ...[PB_MENU.DATAQUERY_DETAILINFO_QUOTE_REPO, PB_MENU.DATAQUERY_DETAILINFO_OTCFUND],
].map((menuid) => [menuid, () => import('../trades/page/details-page')]);
/**
 * The page tells these four apart by the menu id that it is given: the margin ones open contracts,
 * the stock ones open tabs. A menu added here must be known there too, or it is shown as the HTS
 * tabs.
 */
const outsidePages = [
  ...[PB_MENU.DATAQUERY_ATP_TRADE_STOCK, PB_MENU.DATAQUERY_ATP_TRADE_MARGIN],
  ...[PB_MENU.DATAQUERY_HTS_TRADE_STOCK, PB_MENU.DATAQUERY_HTS_TRADE_MARGIN],
].map((menuid) => [menuid, () => import('../outside/page/outside-page')]);

/** The screen of each of its menus. */
const menuPages: MenuPageTable = {
  ...Object.fromEntries(securityPages),
  ...Object.fromEntries(detailPages),
  ...Object.fromEntries(outsidePages),
  // Single entries come after the spreads, so one with the same menu id as a group's would replace
  // the group's page. Each path is written out in its own `import()`, which lets a bundler find
  // the module and split it off.
  [PB_MENU.DATAQUERY_FUNDOVERVIEW_SUB]: () => import('../overview/page/fund-overview-page'),
  [PB_MENU.DATAQUERY_DETAILINFO_BANK]: () => import('../flows/page/bank-transfers-page'),
  [PB_MENU.DATAQUERY_DETAILINFO_BOND]: () => import('../contracts/page/pledge-library-page'),
  // Unlike the groups above, each kind of holding has a module of its own.
  [PB_MENU.DATAQUERY_STKHOLD_STOCK]: () => import('../holdings/page/stock-holdings-page'),
  [PB_MENU.DATAQUERY_STKHOLD_FUTURES]: () => import('../holdings/page/futures-holdings-page'),
  [PB_MENU.DATAQUERY_STKHOLD_OPTION]: () => import('../holdings/page/option-holdings-page'),
  [PB_MENU.DATAQUERY_STKHOLD_FUND]: () => import('../holdings/page/fund-holdings-page'),
  [PB_MENU.DATAQUERY_CONTRACT_MINGLE]: () => import('../contracts/page/margin-contracts-page'),
  [PB_MENU.DATAQUERY_CONTRACT_SPECIAL]: () => import('../contracts/page/special-contracts-page'),
  [PB_MENU.DATAQUERY_CONTRACT_SPECIALFLOW]: () => import('../contracts/page/special-flows-page'),
  [PB_MENU.DATAQUERY_CONTRACT_SPECIALSTOCKGAP]: () => import('../contracts/page/special-gaps-page'),
  [PB_MENU.DATAQUERY_CONTRACT_PLEDGE]: () => import('../contracts/page/pledge-repos-page'),
  [PB_MENU.DATAQUERY_CONTRACT_SHREPURCHASE]: () => import('../contracts/page/shanghai-repos-page'),
  [PB_MENU.DATAQUERY_CONTRACT_SZREPURCHASE]: () => import('../contracts/page/shenzhen-repos-page'),
  [PB_MENU.DATAQUERY_CONTRACT_BONDLENDING]: () => import('../contracts/page/bond-loans-page'),
  // From here on several ids lack the DATAQUERY prefix, so a search for that prefix doesn't find
  // all menus of this table.
  [PB_MENU.STOCK_BOND]: () => import('../flows/page/interests-page'),
  [PB_MENU.STOCK_FUND]: () => import('../flows/page/dividends-page'),
  [PB_MENU.NEW_STOCK_BOND]: () => import('../flows/page/new-issues-page'),
  [PB_MENU.FUNDS_FLOW]: () => import('../flows/page/fund-flows-page'),
  [PB_MENU.DELVERY_FLOW]: () => import('../flows/page/deliveries-page'),
  // Opens the option flows, though its id speaks of assets; the fund flows belong to `FUNDS_FLOW`.
  [PB_MENU.ASSET_FLOW]: () => import('../flows/page/option-flows-page'),
  // Differs from `DELVERY_FLOW` by its prefix alone, and leads to the deliveries of funds.
  [PB_MENU.OUT_DELVERY_FLOW]: () => import('../flows/page/fund-deliveries-page'),
  [PB_MENU.RTGS_DAILY_FLOW]: () => import('../flows/page/settlements-page'),
  // Statistics, not to be confused with `DATAQUERY_STKHOLD_STOCK`, which opens the holdings.
  [PB_MENU.DATAQUERY_STOCK]: () => import('../statistics/page/spot-statistics-page'),
  [PB_MENU.DATAQUERY_OPTION]: () => import('../statistics/page/option-statistics-page'),
  [PB_MENU.PutBack_Result]: () => import('../statistics/page/put-backs-page'),
  [PB_MENU.DATAQUERY_MARGINACCOUNT]: () => import('../accounts/page/margin-accounts-page'),
  [PB_MENU.DATAQUERY_EXT_APPLY]: () => import('../lending/page/applications-page'),
  [PB_MENU.TRADE_EXEC_PROGRESS]: () => import('../tasks/page/trade-tasks-page'),
  [PB_MENU.INSTR_FLOW_LOG]: () => import('../logs/page/flow-log-page'),
  [PB_MENU.DATAQUERY_LOG]: () => import('../logs/page/risk-log-page'),
  [PB_MENU.RECEIPT_SENDING_SETTING_WEB]: () => import('../receipts/page/receipt-tasks-page'),
  // Of the three STATEMENT_MANAGEMENT menus, this one and the next open confirmations; only the
  // last opens statements.
  [PB_MENU.STATEMENT_MANAGEMENT_ORDER]: () => import('../confirmations/page/order-confirmations-page'),
  [PB_MENU.STATEMENT_MANAGEMENT_MATCH]: () => import('../confirmations/page/match-confirmations-page'),
  [PB_MENU.STATEMENT_MANAGEMENT_STATEMENT]: () => import('../statements/page/statements-page'),
  [PB_MENU.INVESTMENT_CALENDAR]: () => import('../calendar/page/calendar-page'),
};

/**
 * The top menu is looked up at each render, not once at load. `free` must be a part of `pages`,
 * which holds because the free list is also spread into `securityPages`.
 */
const Query: PluginPage = ({ route, isShown }) => (
  <MenuPages
    top={host.menus.find(PB_MENU.DATAQUERY)}
    {...{ pages: menuPages, free: freeSecurityMenus, route, isShown }}
  />
);

// These last statements run as soon as the module is imported. What `addFirst` returns is handed
// to the entry owned by 'Query', the same id that is registered next.
host.pluginStore.ownedBy('Query').add(host.settingsMenu.addFirst(questionSettings));
host.pluginStore.register({ id: 'Query', title: '查询' }, Query);
// Routes are added before the plugin is reported ready. The menu id is the one that `Query` looks
// up as its top, so both have to change together.
host.router.addRoutes([{ moduleId: 'Query', menuid: PB_MENU.DATAQUERY }]).setReady('Query');
