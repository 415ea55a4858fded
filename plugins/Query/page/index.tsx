// The query plugin: what the firm knows of accounts, any day and in any detail.
import { host, MenuPages, type MenuPageTable, PB_MENU, type PluginPage } from '@ob/renderer';

/** The screen of each of its menus. */
const menuPages: MenuPageTable = {
  [PB_MENU.DATAQUERY_DETAILINFO_BANK]: () => import('../flows/page/bank-transfers-page'),
  [PB_MENU.DATAQUERY_CONTRACT_MINGLE]: () => import('../contracts/page/margin-contracts-page'),
  [PB_MENU.DATAQUERY_CONTRACT_PLEDGE]: () => import('../contracts/page/pledge-repos-page'),
  [PB_MENU.DATAQUERY_CONTRACT_SHREPURCHASE]: () => import('../contracts/page/shanghai-repos-page'),
  [PB_MENU.DATAQUERY_CONTRACT_SZREPURCHASE]: () => import('../contracts/page/shenzhen-repos-page'),
  [PB_MENU.DATAQUERY_CONTRACT_BONDLENDING]: () => import('../contracts/page/bond-loans-page'),
  [PB_MENU.FUNDS_FLOW]: () => import('../flows/page/fund-flows-page'),
  [PB_MENU.RECEIPT_SENDING_SETTING_WEB]: () => import('../receipts/page/receipt-tasks-page'),
  [PB_MENU.STATEMENT_MANAGEMENT_STATEMENT]: () => import('../statements/page/statements-page'),
  [PB_MENU.INVESTMENT_CALENDAR]: () => import('../calendar/page/calendar-page'),
  [PB_MENU.OUT_DELVERY_FLOW]: () => import('../flows/page/fund-deliveries-page'),
};

const Query: PluginPage = ({ route, isShown }) => (
  <MenuPages top={host.menus.find(PB_MENU.DATAQUERY)} pages={menuPages} route={route} isShown={isShown} />
);

host.pluginStore.register({ id: 'Query', title: '查询' }, Query);
host.router.addRoutes([{ moduleId: 'Query', menuid: PB_MENU.DATAQUERY }]).setReady('Query');
