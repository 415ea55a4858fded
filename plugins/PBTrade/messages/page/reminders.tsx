import { AppDispatcher, CacheStore, Events, firmClock, host, MsgManager, MsgRemindService, User } from '@ob/renderer';
import {
  ActionTypes,
  accountNameOf,
  PBDicts as F,
  isRecord,
  PB_LBM,
  systemClock,
  type TradeRow,
  textOf,
  toldOf,
  userPostsOf,
} from '@ob/trade';
import { ask, newIssues, pidDataReloader, tradeCacheStore } from '../../data/page/trade-data';
import { PBMsgPopupManager } from '../common/msg-popup-manager';
import { corner, offerCorner } from './corner';
import { offerMissingRecords } from './reload-card';
import { remind } from './remind-settings';
import { playSound } from './sounds';

const CARD = 'messages';
/** So long a message is seen, in ms. */
const SEEN = 6000;

const settings = new MsgRemindService();

const manager = new PBMsgPopupManager({
  ...{ clock: systemClock, firmClock, cache: tradeCacheStore, remind, playSound, showMsgPopup },
  userId: () => User.PB_USERINFO.uid,
  posts: () => userPostsOf(textOf(User.PB_USERINFO['utype'])),
  hasMenu: (menuid) => User.hasMenu(menuid),
  reminding(type) {
    const own = Object(settings.loadMsgRemind())[type] as unknown;
    return isRecord(own) ? { ispopup: own['ispopup'] === true, sound: textOf(own['sound']) } : undefined;
  },
  calendar: async () => toldOf(await CacheStore.qryTradeCalendar()),
  loadFutures: () => CacheStore.queryFuturesInfoAll(),
  expiryOf: (market, stkcode) => CacheStore.futuresInfo.get(market, stkcode)?.expiredate,
  loadAllotments: () => newIssues.loadAllotments(),
  loadIssues: async () => (await newIssues.getNewStkcodeQry()).datas,
  queryPutBackInfo: () => ask(PB_LBM.QUERY_PUT_BACK_INFO),
  sendNotice: (topic, subType, rows) => MsgManager.sendNotice(topic, subType, rows),
  sendMarqueeMsg: (msg, msgType, fnKid) =>
    AppDispatcher.handleViewAction({ type: ActionTypes.STATUSBAR_SEND_MARQUEE_MSG, msg, msgType, fnKid }),
  tellTips: (data) => AppDispatcher.handleViewAction({ type: Events.GetSystemTips, data }),
});

/** The last of them, and how many there are. What is urgent stays until he has seen it. */
function showMsgPopup(messages: readonly TradeRow[], isUrgent: boolean): void {
  const last = messages.at(-1)!;
  const account = tradeCacheStore.asset(last[F.FN_PROJECTID]);
  const text = textOf(last[F.FN_NOTICE_REMARK]) || textOf(last[F.FN_REMARK]);
  corner.show({
    ...{ id: isUrgent ? `${CARD}-urgent` : CARD, icon: isUrgent ? 'warning' : 'mail', isUrgent },
    ...(!isUrgent && { stays: SEEN }),
    title: textOf(last[F.FN_TITLE]) || '消息',
    content: (
      <>
        <p>{text}</p>
        {(account || messages.length > 1) && (
          <p className="weak">
            {account && accountNameOf(account)}
            {messages.length > 1 && ` 另有 ${messages.length - 1} 条消息`}
          </p>
        )}
      </>
    ),
    onOpen: () => void open(messages),
    onClose() {},
  });
}

async function open(messages: readonly TradeRow[]): Promise<void> {
  const { openMessages, showMessage } = await import('./messages');
  if (messages.length === 1) showMessage(messages[0]!);
  else openMessages();
}

/** They run as long as somebody is logged in. */
export function startReminders(): void {
  const follow = () => {
    if (host.loginInfo.getTradeLoginId()) return manager.init();
    manager.close();
    pidDataReloader.clear();
    corner.clear();
  };
  const owned = host.pluginStore.ownedBy('PBTrade');
  owned.add(offerCorner());
  owned.add(manager);
  owned.add(offerMissingRecords());
  owned.add(host.loginInfo.onTradeLoginChange(follow));
  follow();
}
