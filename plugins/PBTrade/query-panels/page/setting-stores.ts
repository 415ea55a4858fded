import { CacheStore, host, User } from '@ob/renderer';
import { SYS_PARAMS } from '@ob/trade';
import {
  FuturesOrderSettingStore,
  PluginSettingsStore,
  PriceTypeSettingStore,
  type Settings,
} from '../common/setting-stores';

// Where the trading window keeps its users' choices, by type name.

const userId = () => User.PB_USERINFO.uid;
const privateStores = new Map<string, PluginSettingsStore>();

/** In the user's own storage: the same name holds other choices for another user. One store a type. */
export function pluginSettings(type: string): PluginSettingsStore {
  const { privateStorage } = host;
  const store =
    privateStores.get(type) ??
    new PluginSettingsStore(
      {
        userId,
        init: (id) => privateStorage.init(id),
        getItem: (key) => privateStorage.getItem(key),
        setItem: (key, value) => privateStorage.setItem(key, value),
      },
      type,
    );
  privateStores.set(type, store);
  return store;
}

/** For types whose name tells the user: `instApprove_100001`. */
export function configHelper(type: string): Settings {
  return host.configs.getInstance(type);
}

export function priceTypeSettings(panelType = '0', user: unknown = userId()): PriceTypeSettingStore {
  return new PriceTypeSettingStore(configHelper(PriceTypeSettingStore.typeOf(panelType, user)), () => ({
    interval: CacheStore.sysParamValue(SYS_PARAMS.AUTO_ORDER_INTERVAL_DEFAULT_VALUE),
    num: CacheStore.sysParamValue(SYS_PARAMS.AUTO_ORDER_NUM),
  }));
}

let futures: FuturesOrderSettingStore | undefined;

/** One for the window: it stays with the form and the user that asked first. */
export function futuresOrderSettings(panelType = '0', user: unknown = userId()): FuturesOrderSettingStore {
  futures ??= new FuturesOrderSettingStore(configHelper(FuturesOrderSettingStore.typeOf(panelType, user)));
  return futures;
}
