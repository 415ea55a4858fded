import { PB_MENU } from '../../../core/common/vocabulary/menus';
import { SYS_PARAMS } from '../../../core/common/vocabulary/sys-params';
import { host } from '../../../host/page/host';
import { CacheStore } from '../market';

const VISIBLE = 'Settings::HomePageVisible';

/** The page on which the day begins, for whom the firm has one. */
export const homePage = {
  get isThere(): boolean {
    const isGiven = Number(CacheStore.sysParamValue(SYS_PARAMS.HOMEPAGE_VISIBLE)) === 1;
    // the back office begins with its first menu
    return isGiven && host.market.getPlugins().some(({ menuId }) => menuId === PB_MENU.HOMEPAGE);
  },
  /** The user wants it after each login, as long as he hasn't said otherwise. */
  get isFirst(): boolean {
    return this.isThere && host.privateStorage.getItem(VISIBLE) !== false;
  },
  set isFirst(isFirst: boolean) {
    host.privateStorage.setItem(VISIBLE, isFirst);
  },
  /** With the login. Who never said anything has it so from now on. */
  begin(): boolean {
    if (this.isThere && typeof host.privateStorage.getItem(VISIBLE) !== 'boolean') this.isFirst = true;
    return this.isFirst;
  },
  open: () => host.router.navigateTo(PB_MENU.HOMEPAGE),
};
