// The trading plugin: what users trade with. Its records live in the window's page from here on, whatever is shown.
import { host, MsgManager, PB_MENU } from '@ob/renderer';
import { PBCacheStore, QXQUANTId } from '@ob/trade';
import { startTradeData, tradeCacheStore } from '../data/page/trade-data';
import { startLevel2 } from '../level2/page/level2';
import { startReminders } from '../messages/page/reminders';
import { offerStatusBar } from '../messages/page/status-bar';
import { offerSystemTips } from '../messages/page/system-tips';
import { followSmartInfo } from '../news/page/smart-info-store';
import { offerQuickOrders } from '../order-entry/page/offer-quick-orders';
import { startQuotes } from '../quote-workers/page/start-quotes';
import { offerReload } from '../screens/page/reload';
import { nameMenus, PBTradeIndex } from '../screens/page/root';
import { offerToolButtons } from '../screens/page/tool-buttons';
import { QuantWebPanel } from '../screens/page/web-panels';
import { startServices } from '../services/page/start';
import { offerSettings } from '../settings/page/offer-settings';

startTradeData();
startQuotes();
startLevel2();
offerReload();
offerSystemTips();
offerSettings();
offerStatusBar();
offerToolButtons();
offerQuickOrders();
startReminders();
followSmartInfo();
startServices();
host.pluginStore.ownedBy('PBTrade').add(MsgManager.on(MsgManager.event.loginFinish, nameMenus));
// A login that was over before the listener was added won't call it, so an id that is already
// there names the menus at once. A later login runs nameMenus again, so it has to bear being
// repeated.
if (host.loginInfo.getTradeLoginId()) nameMenus();
// The same instance that this plugin's own files import, so whoever gets it by this id shares
// their records.
host.pluginStore.register({ id: `PBTrade:${PBCacheStore}` }, tradeCacheStore);
// what the home page shows of the trade
host.pluginStore.register({ id: 'PBTrade:HomeParts' }, () => import('../messages/page/home-parts'));
// The code of this panel is loaded together with the plugin, while that of the home parts above
// waits until its function is called.
host.pluginStore.register({ id: 'PBTrade', title: '交易' }, PBTradeIndex);
host.pluginStore.register({ id: `PBTrade:${QXQUANTId}`, title: '量化' }, QuantWebPanel);
// Stays last: the store, the panels and the route should be registered before the plugin is
// reported ready.
host.router.addRoutes([{ moduleId: 'PBTrade', menuid: PB_MENU.PBTrade }]).setReady('PBTrade');
