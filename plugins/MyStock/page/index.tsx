// The user's own securities: other plugins add to their list, take away from it, and ask what is on it.
import { AppDispatcher, host, type PluginPage, PluginPart } from '@ob/renderer';
import { textOf } from '@ob/trade';
import { changeOwn, isOfOwn, type OwnStock, readOwn } from '../list/common/own-list';

const { privateStorage } = host;
/** As it was read last: each star and each list asks for it. Settings that have yet to come aren't an empty list. */
let known: readonly OwnStock[] | undefined;
const getList = () => {
  if (!known?.length) known = readOwn(privateStorage);
  return known;
};
const forget = () => {
  known = undefined;
};
const Page: PluginPage = ({ isShown }) => isShown && <PluginPart part="StockQuote:MyStockPage" />;

host.pluginStore.register({ id: 'MyStock', title: '自选' }, Page);
host.pluginStore.register({ id: 'MyStock:getList', api: getList }, getList);
const owned = host.pluginStore.ownedBy('MyStock');
owned.add(privateStorage.onUserChange(forget));
owned.add(privateStorage.onChange((key) => isOfOwn(key) && forget()));
owned.add(
  AppDispatcher.register(({ action }) => {
    if (!textOf(action.type).startsWith('MyStock:')) return;
    changeOwn(privateStorage, action);
    forget();
  }),
);
host.router.addRoutes([{ moduleId: 'MyStock', pathname: 'MyStock' }]).setReady('MyStock');
