import { CacheStore, User } from '@ob/renderer';
import { customSettings } from '../common/custom-settings';

/** What the user finds in screens with a choice of algorithms (`QXAlgo`) or automatic chases (`AutoOrder`). */
export const AlgoCustomSettings = customSettings({
  isOn: (systemParamId) => CacheStore.isOn(systemParamId),
  hasMenu: (menuid) => User.hasMenu(menuid),
  splitsOrders: () => User.getIsSelfSplitOrder(),
});
