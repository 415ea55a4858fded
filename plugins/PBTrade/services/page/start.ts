import { host, MsgManager } from '@ob/renderer';
import { startAutoChase } from './auto-chase';
import { followInstructions } from './instr-index';
import { checkFixUserFilter, checkInitFinished, guardWayOut } from './leave-guard';

/** What goes on while a user is logged in, whatever is shown. */
export function startServices(): void {
  followInstructions();
  startAutoChase();
  guardWayOut();
  const warn = () => {
    checkFixUserFilter();
    checkInitFinished();
  };
  host.pluginStore.ownedBy('PBTrade').add(MsgManager.on(MsgManager.event.loginFinish, warn));
  if (host.loginInfo.getTradeLoginId()) warn();
}
