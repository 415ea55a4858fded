/*
 * Connects the popup manager, which decides what to tell, with the window's services: cards in the
 * reminder strip, sounds, the status bar's running line and the queries it needs. The manager
 * hands a kind and its messages to showMsgPopup, which makes a card; a press on the card leads to
 * the message, the failures or the list. startReminders ties all this to the login and to the
 * plugin's lifetime.
 */
import {
  AppDispatcher,
  CacheStore,
  Events,
  firmClock,
  host,
  MsgManager,
  playSound,
  reminderStrip,
  User,
} from '@ob/renderer';
import {
  ActionTypes,
  accountNameOf,
  PBDicts as F,
  fundNotice,
  PB_LBM,
  storeEvent,
  systemClock,
  type TradeRow,
  textOf,
  toldOf,
} from '@ob/trade';
import { ask, newIssues, pidDataReloader, tradeCacheStore } from '../../data/page/trade-data';
import { showInArbitrage } from '../../etf/page/answer-arbitrage';
import { PBMsgPopupManager, type PopupKind } from '../common/msg-popup-manager';
import { offerMissingRecords } from './reload-card';
import { remind, remindingOf } from './remind-settings';
import { followUnknownOrders } from './unknown-orders';

/** How long each kind of message is seen, in ms. What failed and what is urgent stay until somebody has read them. */
const looks = {
  failed: { icon: 'warning', rank: 4 },
  urgent: { icon: 'warning', rank: 3 },
  waiting: { icon: 'bell', rank: 2, stays: 30_000 },
  other: { icon: 'mail', stays: 6000 },
} as const;
/**
 * One card for each kind, as "messages-failed". Showing, asking and closing must all use this id,
 * or the manager would ask about another card than the one shown.
 */
const cardOf = (kind: PopupKind) => `messages-${kind}`;

const manager = new PBMsgPopupManager({
  ...{ clock: systemClock, firmClock, cache: tradeCacheStore, remind, playSound, showMsgPopup },
  isMsgPopupOpen: (kind) => reminderStrip.has(cardOf(kind)),
  hideMsgPopup: (kind) => reminderStrip.close(cardOf(kind)),
  userId: () => User.PB_USERINFO.uid,
  posts: () => User.posts(),
  hasMenu: (menuid) => User.hasMenu(menuid),
  reminding: remindingOf,
  calendar: async () => toldOf(await CacheStore.qryTradeCalendar()),
  loadFutures: () => CacheStore.queryFuturesInfoAll(),
  expiryOf: (market, stkcode) => CacheStore.futuresInfo.get(market, stkcode)?.expiredate,
  loadAllotments: () => newIssues.loadAllotments(),
  // The query answers with an object around the rows; the manager gets the bare rows.
  loadIssues: async () => (await newIssues.getNewStkcodeQry()).datas,
  queryPutBackInfo: () => ask(PB_LBM.QUERY_PUT_BACK_INFO),
  sendNotice: (topic, subType, rows) => MsgManager.sendNotice(topic, subType, rows),
  sendMarqueeMsg: (msg, msgType, fnKid) =>
    AppDispatcher.handleViewAction({ type: ActionTypes.STATUSBAR_SEND_MARQUEE_MSG, msg, msgType, fnKid }),
  tellTips: (data) => AppDispatcher.handleViewAction({ type: Events.GetSystemTips, data }),
});

/** The last of them, and how many there are. */
function showMsgPopup(kind: PopupKind, messages: readonly TradeRow[]): void {
  // Needs at least one message: with an empty list the next lines would fail on undefined.
  const last = messages.at(-1)!;
  const account = tradeCacheStore.asset(last[F.FN_PROJECTID]);
  const titleOf = (message: TradeRow) => textOf(message[F.FN_TITLE]) || '消息';
  const title = titleOf(last);
  const remark = textOf(last[F.FN_NOTICE_REMARK]) || textOf(last[F.FN_REMARK]);
  // texts that the terminal makes itself begin with it
  const text = remark.startsWith(`${title} `) ? remark.slice(title.length + 1) : remark;
  // Of five messages, three with the last one's title, more is 2 (the last isn't counted) and
  // others is 5 - 1 - 2 = 2. Zero counts drop out in the filter below, as does an empty text.
  const more = messages.filter((message) => titleOf(message) === title).length - 1;
  const others = messages.length - 1 - more;
  reminderStrip.show({
    ...{ id: cardOf(kind), ...looks[kind], title },
    text: [
      // of one instruction that waits and a hundred new shares nobody is to read that a hundred instructions wait
      more > 0 && `另有 ${more} 条`,
      others > 0 && `其他消息 ${others} 条`,
      ...[text, account && accountNameOf(account)],
    ]
      .filter(Boolean)
      .join(' · '),
    onOpen: () => void open(kind, messages),
    onClose() {},
  });
}

/**
 * A single message goes to the arbitrage page if that takes it, otherwise to its detail. Several
 * failures get their own table, several of another kind the whole list. The module with these
 * views is loaded on the first press that needs it.
 */
async function open(kind: PopupKind, messages: readonly TradeRow[]): Promise<void> {
  if (messages.length === 1 && showInArbitrage(messages[0]![F.FN_KID])) return;
  const { openMessages, showFailures, showMessage } = await import('./messages');
  if (messages.length === 1) showMessage(messages[0]!);
  else if (kind === 'failed') showFailures(messages);
  else openMessages();
}

/** They run as long as somebody is logged in. */
export function startReminders(): void {
  // Runs at the start and at each change of login. Without a login the manager is closed first,
  // and then the reloader and the strip are emptied, so no card of the last user stays.
  const follow = () => {
    if (host.loginInfo.getTradeLoginId()) return manager.init();
    manager.close();
    pidDataReloader.clear();
    reminderStrip.clear();
  };
  const owned = host.pluginStore.ownedBy('PBTrade');
  owned.add(manager);
  owned.add(offerMissingRecords());
  owned.add(followUnknownOrders());
  owned.add(host.loginInfo.onTradeLoginChange(follow));
  owned.add(
    tradeCacheStore.on<unknown>(storeEvent.InvestFundMsg, (table) => {
      // The notice is dated by the firm's clock, not the computer's. When fundNotice makes nothing
      // of the table, nothing is sent.
      const notice = fundNotice({ now: () => new Date(firmClock.now()) }, table);
      if (notice) MsgManager.sendNotice(notice.topic, notice.subType, notice.message);
    }),
  );
  // Somebody may be logged in already, and the listener above hears of changes only.
  follow();
}
