import { MsgManager } from '../../backend/page/backend';
import { writeDay } from '../../core/common/calendar';
import { systemClock } from '../../core/common/clock';
import type { Event } from '../../core/common/lifecycle';
import { isRecord, type TradeRow, textOf } from '../../core/common/trade/row';
import { host } from '../../host/page/host';
import { reminderStrip } from '../../renderer/page/main/reminder-strip';
import { firmToday } from '../../renderer/page/server-clock';
import { playSound } from '../../renderer/page/sounds';
import { formatHms } from '../common/event';
import { CalendarReminders, idOf } from '../common/reminders';
import { investmentCalendar, isCalendarEnabled, settings } from './calendar';
import { showCalendarEventDialog } from './event-dialog';

const STAYS = 60_000;
const AGAIN = 10_000;
/** What funds have to say. */
const fundKinds = new Set(['4114', '4115']);
const isOfFund = (message: TradeRow) => fundKinds.has(textOf(message['subeventtype']));
const cardOf = (msgid: string) => `calendar-${msgid}`;

/** He has seen it from then on. */
export function openMessage(message: TradeRow): void {
  void investmentCalendar.markRead(message);
  showCalendarEventDialog({ type: 'detail', data: message, title: '消息详情' });
}

/** As the user's settings have it for these messages now. */
const remindingOf = (message: TradeRow) => {
  const own = host.prefs.getPref('msgremind')[isOfFund(message) ? '8' : '6'];
  return isRecord(own) ? own : {};
};

/** Messages that stand in the title bar. */
const standing = new Set<string>();
const reminders = new CalendarReminders({
  ...{ today: firmToday, settings },
  isWanted: (message) => remindingOf(message)['ispopup'] !== false,
  ring(messages) {
    const sounds = messages.map((message) => textOf(remindingOf(message)['sound']));
    playSound(sounds.find((sound) => sound !== 'none') ?? '');
  },
  show(message, isNow) {
    const time = message['begintime'] ? formatHms(message['begintime']).slice(0, 5) : '';
    const begin = textOf(message['begindate']);
    // who is reminded a day before would take the hour for today's
    const day = begin > firmToday() ? writeDay(begin, 'MM-DD') : '';
    reminderStrip.show({
      ...{ id: cardOf(idOf(message)), icon: isOfFund(message) ? 'fund' : 'calendar', stays: STAYS },
      rank: isNow ? 2 : 1,
      ...{
        title: isOfFund(message) ? '基金消息' : '日历提醒',
        text: [day, time, textOf(message['title'])].filter(Boolean).join(' '),
      },
      onOpen: () => openMessage(message),
      onClose: () => void investmentCalendar.markRead(message),
    });
    standing.add(idOf(message));
  },
});

/**
 * For as long as the window lives: each user has his own calendar. `onReady` tells that pushes arrive, or don't any more:
 * nobody sends again what fell into an outage.
 */
export function startCalendar(onReady: Event<boolean>): void {
  let hasBegun = false;
  investmentCalendar.onMessages(() => {
    if (hasBegun) reminders.receive(investmentCalendar.todayMessages);
  });
  const learn = async (tries = 3): Promise<void> => {
    const isLearnt = await investmentCalendar.pushedMessage();
    // a reminder that isn't told in time is worth nothing
    if (!isLearnt && tries) systemClock.after(AGAIN, () => void learn(tries - 1));
  };
  const begin = async () => {
    reminders.clear();
    hasBegun = false;
    if (!host.loginInfo.getTradeLoginId() || !isCalendarEnabled()) return;
    investmentCalendar.begin();
    // months that somebody looks at by then stay
    await investmentCalendar.loadTypes();
    hasBegun = true;
    void learn();
  };
  host.loginInfo.onTradeLoginChange(() => void begin());
  MsgManager.on(MsgManager.event.calendarMsg, () => void learn());
  MsgManager.on(MsgManager.event.calendarEvent, (rows) => void investmentCalendar.pushedEvent(rows));
  MsgManager.on(MsgManager.event.lineBack, () => void (hasBegun && learn()));
  onReady((isReady) => void (isReady && hasBegun && investmentCalendar.pushedEvent(undefined)));
  reminderStrip.onChange(() => {
    for (const msgid of standing) {
      if (reminderStrip.has(cardOf(msgid)) || !standing.delete(msgid)) continue;
      reminders.closed(msgid);
    }
  });
  systemClock.every(60_000, () => {
    if (isCalendarEnabled() && investmentCalendar.turnDay()) void learn();
  });
}
