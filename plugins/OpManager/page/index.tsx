// The operations of the back office. Each of its entries in the plugin bar has a component of its own; that for risks is also
// known as "Admin".
import { host, MenuPages, type MenuPageTable, type PluginPage } from '@ob/renderer';
import { ADMIN_MENU, MENU_PLUGINS_ID, PB_MENU } from '@ob/trade';
import { reminderSettings } from '../rules/page/reminders';

/** The screen of each of its menus. */
const menuPages: MenuPageTable = {
  // Each value is a function around import(), so the module of a screen is loaded once its
  // function is called, not when this plugin starts.
  [ADMIN_MENU.RISK_MANAGEMENT]: () => import('../rules/page/risk-management'),
  [ADMIN_MENU.STOCKCLASSIFY]: () => import('../classes/page/classify-list-screen'),
  [ADMIN_MENU.TRADE_DATA_MANAGE]: () => import('../intentions/page/trade-data'),
  [ADMIN_MENU.PRODUCT_ASSET_INFORMATION]: () => import('../shares/page/product-shares'),
  [ADMIN_MENU.TRANSACTION_REPORTS]: () => import('../reports/page/transaction-reports'),
  [PB_MENU.BILLS_MANAGEMENT]: () => import('../bills/page/bills'),
  [ADMIN_MENU.TRADE_TASKS_MANAGEMENT]: () => import('../tasks/page/trade-tasks'),
  [ADMIN_MENU.FREE_ACCOUT_MANAGEMENT]: () => import('../accounts/page/free-accounts-page'),
  [ADMIN_MENU.ETF_ARBITRAGE]: () => import('../etf-fees/page/etf-fees-page'),
  [ADMIN_MENU.STRATEGT_ARGS]: () => import('../strategy-limits/page/strategy-limits-page'),
  [ADMIN_MENU.TRADE_MONITOR_CONFIG]: () => import('../monitors/page/unusual-trades'),
  [ADMIN_MENU.High_Frequency_Trade_Monitor]: () => import('../monitors/page/high-frequency'),
  [ADMIN_MENU.High_Frequency_Trade_Monitor_QUERY]: () => import('../monitors/page/high-frequency-query'),
  [ADMIN_MENU.ACCOUNT_UNFREEZE]: () => import('../accounts/page/unfreeze-page'),
};

/**
 * Entries of both ids are registered below, and both ids are reported ready at the end.
 */
const own: readonly string[] = [MENU_PLUGINS_ID.OpManager, MENU_PLUGINS_ID.ADMIN];

for (const { id, title, menuId, pluginId } of host.market.getPlugins()) {
  if (!own.includes(pluginId) || !menuId) continue;
  // Made once for each entry, outside any render, so React gets the same component each time and
  // keeps its state. It holds on to its own menuId, and looks the menu up when it is rendered, not
  // at registration.
  const OpManagerIndex: PluginPage = ({ route, isShown }) => (
    <MenuPages top={host.menus.find(menuId)} pages={menuPages} {...{ route, isShown }} />
  );
  // The plugin's id is part of the key, so entries of the two plugins may share an id.
  host.pluginStore.register({ id: `${pluginId}:${id}`, title }, OpManagerIndex);
  host.router.addRoutes([{ moduleId: id, pluginId, menuid: menuId }]);
}
// Has to follow the loop: by then the components and routes are registered.
for (const pluginId of own) host.router.setReady(pluginId);
host.pluginStore.ownedBy(MENU_PLUGINS_ID.OpManager).add(host.settingsMenu.addFirst(reminderSettings));
