// The user's own securities: other plugins add to their list, take away from it, and ask what is on it.
import { AppDispatcher, host, type PluginPage, PluginPart } from '@ob/renderer';
import { changed, ownListOf } from '../list/common/own-list';

const STORED = 'MyStock:list';
const getList = () => ownListOf(host.privateStorage.getItem(STORED));
const Page: PluginPage = ({ isShown }) => isShown && <PluginPart part="StockQuote:MyStockPage" />;

host.pluginStore.register({ id: 'MyStock', title: '自选' }, Page);
host.pluginStore.register({ id: 'MyStock:getList', api: getList }, getList);
host.pluginStore.ownedBy('MyStock').add(
  AppDispatcher.register(({ action }) => {
    const list = getList();
    const next = changed(list, action);
    if (next !== list) host.privateStorage.setItem(STORED, next);
  }),
);
host.router.addRoutes([{ moduleId: 'MyStock', pathname: 'MyStock' }]).setReady('MyStock');
