/*
 * Joins the news store to the running client: questions and ratings go out to the firm, reminders
 * and faults come back to the user. One store is shared by the page and by the handlers that
 * followSmartInfo registers. Logins, restored lines and pushed messages each lead to a load, and
 * that decides whether anything is announced.
 */
import { api, host, MsgManager, playSound, reminderStrip, User } from '@ob/renderer';
import { ANSWER_LIMIT, isRecord, PB_MENU, SmartInfo, textOf, toldOf } from '@ob/trade';
import { toast } from '@ob/ui';
import { ask } from '../../data/page/trade-data';
import { remindingOf } from '../../messages/page/remind-settings';
import { SmartInfoStore } from '../common/smart-info';

export const CARD = 'smart-info';
const SEEN = 10_000;
/** Of messages, as the user's settings have it. */
const KIND = '7';

export const smartInfoStore = new SmartInfoStore({
  ask,
  send: async (funcid, params) => toldOf(await api.callLBMAsync(funcid, params, { timeout: ANSWER_LIMIT })),
  announce(info, count) {
    // Without settings for this kind there is neither sound nor card; with them the sound plays
    // even where the card is turned off.
    const reminding = remindingOf(KIND);
    if (reminding) playSound(reminding.sound);
    if (!reminding?.ispopup) return;
    reminderStrip.show({
      ...{ id: CARD, icon: 'paper', stays: SEEN, onClose() {} },
      title: textOf(info['title']),
      text: `${count > 1 ? `另有 ${count - 1} 条 · ` : ''}${textOf(info['roundup'])}`,
      onOpen() {
        // Selected before the page opens, so that it shows this item and not the first of the
        // list. The count in the text leaves this one out: 3 unread reads as 另有 2 条.
        smartInfoStore.selectedInfo(info);
        void host.router.navigateTo(PB_MENU.SMARTINFO);
      },
    });
  },
  tellFault: (content) => toast({ type: 'error', content }),
});

/** For users who have the menu. A push says that there is something new, and the firm is asked for it. */
export function followSmartInfo(): void {
  const owned = host.pluginStore.ownedBy('PBTrade');
  const follow = () => {
    // Clearing also outdates a question still under way, so an answer for the login before can't
    // fill the list of the next.
    smartInfoStore.clear();
    if (host.loginInfo.getTradeLoginId() && User.hasMenu(PB_MENU.SMARTINFO)) void smartInfoStore.load();
  };
  // Matters while no list is loaded: true then announces the newest item, false loads in silence.
  const renew = (isTold: boolean) => void (User.hasMenu(PB_MENU.SMARTINFO) && smartInfoStore.load(isTold));
  owned.add(host.loginInfo.onTradeLoginChange(follow));
  owned.add(MsgManager.on(MsgManager.event.lineBack, () => renew(false)));
  owned.add(
    MsgManager.addDataHandler(MsgManager.dataType.MSG_PUB, (message) => {
      if (isRecord(message) && message['topic'] === SmartInfo) renew(true);
    }),
  );
  // The user may be logged in already, and then no change would come to start the first load.
  follow();
}
