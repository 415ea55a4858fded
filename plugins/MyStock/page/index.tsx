// The user's own securities: other plugins add to their list, take away from it, and ask what is on it.
import { AppDispatcher, host, type PluginPage, PluginPart } from '@ob/renderer';
import { textOf } from '@ob/trade';
import { changeOwn, readOwn } from '../list/common/own-list';

const getList = () => readOwn(host.privateStorage);
const Page: PluginPage = ({ isShown }) => isShown && <PluginPart part="StockQuote:MyStockPage" />;

host.pluginStore.register({ id: 'MyStock', title: '自选' }, Page);
host.pluginStore.register({ id: 'MyStock:getList', api: getList }, getList);
host.pluginStore.ownedBy('MyStock').add(
  AppDispatcher.register(({ action }) => {
    if (textOf(action.type).startsWith('MyStock:')) changeOwn(host.privateStorage, action);
  }),
);
host.router.addRoutes([{ moduleId: 'MyStock', pathname: 'MyStock' }]).setReady('MyStock');
