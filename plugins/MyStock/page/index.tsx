// The user's own securities: other plugins add to their list, take away from it, and ask what is on it.
import { AppDispatcher, host, type PluginPage, PluginPart } from '@ob/renderer';
import { systemClock, textOf, throttle } from '@ob/trade';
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
/** Another window may have changed the list, or it comes only now: whoever shows it reads it anew. */
const tell = throttle(() => AppDispatcher.handlePluginAction({ type: 'MyStock:LIST_CHANGED' }), systemClock);
const readAnew = () => {
  forget();
  tell();
};
const Page: PluginPage = ({ isShown }) => isShown && <PluginPart part="StockQuote:MyStockPage" />;

host.pluginStore.register({ id: 'MyStock', title: '自选' }, Page);
host.pluginStore.register({ id: 'MyStock:getList', api: getList }, getList);
const owned = host.pluginStore.ownedBy('MyStock');
owned.add(privateStorage.onUserChange(readAnew));
owned.add(privateStorage.onChange((key) => isOfOwn(key) && readAnew()));
owned.add(
  AppDispatcher.register(({ action }) => {
    if (!textOf(action.type).startsWith('MyStock:')) return;
    changeOwn(privateStorage, action);
    forget();
  }),
);
host.router.addRoutes([{ moduleId: 'MyStock', pathname: 'MyStock' }]).setReady('MyStock');
