/*
 * Answers which events touch a span of days, from two sources: the market's, worked out from
 * corporate actions a month at a time and kept, and the users' own, held in memory. Writing an own
 * event checks the row, stores it, sets timers on the host's clock and tells the user. When a
 * timer fires, a reminder joins the list of sent ones, which `messages` returns together with the
 * market's events. Whether a message has been read is kept apart, by user and message number.
 * Pending timers last until the event is changed or removed, or the calendar is disposed of.
 */
import { dayOf, shiftDay, shiftMonth } from '../../base/core/common/calendar';
import type { Clock } from '../../base/core/common/clock';
import { formatDate, parseDate } from '../../base/core/common/date';
import type { Disposable } from '../../base/core/common/lifecycle';
import { numberOf, splitList, type TradeRow, textOf } from '../../base/core/common/trade/row';
import { type ActionKind, corporateActions } from './corporate-actions';
import type { Securities, Security } from './securities';

// What happens to securities, day by day, and what users write into the calendar themselves. Who wanted to be reminded
// is sent a message in time.

const OWN = '9101';
const MINUTE = 60_000;
/**
 * Minutes before the beginning. The keys are also the list of modes that `handle` accepts, apart
 * from 'never'.
 */
const leads: Readonly<Record<string, number>> = {
  ...{ '0sec': 0, '5min': 5, '15min': 15, '30min': 30 },
  ...{ '1hour': 60, '2hour': 120, '3hour': 180, '4hour': 240, '1day': 1440 },
};

/** What everybody is told of an issuer's doings. */
const marketEvents: Partial<Record<ActionKind, (row: TradeRow) => TradeRow>> = {
  newStock: ({ stkname, lowerprice }) => ({
    ...{ subeventtype: '1101', title: `新股申购：${plain(stkname)} ${textOf(lowerprice)} 元`, mustdo: '1' },
  }),
  newBond: ({ stkname, applyqtymax }) => ({
    ...{ subeventtype: '2101', title: `${textOf(stkname)}申购，上限 ${textOf(applyqtymax)} 张` },
  }),
  // Cash decides the wording: a row with a cash dividend is told as one, any other as a bonus of
  // shares.
  dividend: ({ stkname, cashdividend, bonusshare }) => ({
    subeventtype: '1201',
    title: `${textOf(stkname)}${cashdividend ? `分红派息，每 10 股派 ${textOf(cashdividend)} 元` : `送股，每 10 股送 ${textOf(bonusshare)} 股`}`,
  }),
  // These dates replace those of the action itself, so it is the first day of payment that decides
  // which month the event belongs to.
  allotment: ({ stkname, allotprice, paybegindate, payenddate }) => ({
    ...{ subeventtype: '1202', begindate: paybegindate, enddate: payenddate, mustdo: '1' },
    title: `${textOf(stkname)}配股缴款，配股价 ${textOf(allotprice)} 元，逾期视为放弃`,
  }),
};
/**
 * The title already begins with 新股申购, so a name that ends in 申购 would say it twice.
 */
const plain = (name: unknown) => textOf(name).replace(/申购$/, '');
/**
 * Comes back every month: `eventsOf` joins `day` to the month, so 202603 gives 20260315.
 */
const fundDividend = { day: '15', subeventtype: '4114', title: '远岫稳健增利每份分红 0.12 元，净值 -0.8%' };

export interface CalendarHost {
  readonly clock: Clock;
  readonly securities: Securities;
  /** Wherever the user is logged in. */
  tell(uid: number, topic: string, data?: unknown): void;
}

export class InvestmentCalendar implements Disposable {
  /**
   * By event number, for all users together, so whoever reads it has to compare `userid`.
   */
  private readonly own = new Map<number, TradeRow & { userid: number }>();
  /**
   * Reminders that have fired. They stay when their event is removed.
   */
  private readonly sent: (TradeRow & { userid: number })[] = [];
  /**
   * Keys are user and message number, since everybody gets the market's messages under the same
   * numbers.
   */
  private readonly read = new Set<string>();
  private readonly timers = new Map<number, Disposable[]>();
  private readonly months = new Map<string, readonly TradeRow[]>();
  /**
   * Counted up before use, so the first own event is 900001. The market's numbers are a month and
   * a position, seven digits or more, which keeps the two kinds apart.
   */
  private last = 900_000;

  constructor(private readonly host: CalendarHost) {}

  /** What touches these days, or the one event with this number. */
  events(uid: number, { begindate, enddate, eventid }: TradeRow): TradeRow[] {
    const mine = [...this.own.values()].filter(({ userid }) => userid === uid);
    if (eventid) {
      // The market's numbers begin with their month: 2026031 is looked for among the events of
      // 202603.
      const month = textOf(eventid).slice(0, 6);
      return [...mine, ...this.eventsOf(month)].filter((event) => numberOf(event['eventid']) === numberOf(eventid));
    }
    const [from, to] = [textOf(begindate), textOf(enddate)];
    const months: string[] = [];
    // Begins a month early to catch events that started then and reach into the span: 20260105 to
    // 20260210 reads 202512, 202601 and 202602. Months compare correctly as text because all have
    // six digits.
    for (let month = shiftMonth(from.slice(0, 6), -1); month <= to.slice(0, 6); month = shiftMonth(month, 1)) {
      months.push(month);
    }
    // what users write themselves must not drown in what everybody is told
    return [...mine, ...months.flatMap((month) => this.eventsOf(month))].filter(
      (event) => textOf(event['begindate']) <= to && textOf(event['enddate']) >= from,
    );
  }

  /** Writes an event of the user's, or answers why not. */
  handle(uid: number, row: TradeRow): string {
    // Every check comes before the first change, so a refused row leaves the stored event and its
    // timers as they were. Success is the empty string.
    const { action, eventid, title, begindate, enddate, begintime, endtime } = row;
    const known = this.own.get(numberOf(eventid));
    if (action !== 'A' && action !== 'U') return `操作类型不正确 action=${textOf(action)}`;
    // An event that doesn't exist has no owner and fails the same comparison as somebody else's.
    if (action === 'U' && known?.userid !== uid) return '事件不存在或不是您创建的';
    if (!textOf(title)) return '事件标题不能为空';
    if (!parseDate(textOf(begindate)) || !parseDate(textOf(enddate)) || textOf(begindate) > textOf(enddate)) {
      return `事件日期不正确 begindate=${textOf(begindate)} enddate=${textOf(enddate)}`;
    }
    const modes = splitList(row['notify_mode']);
    // `Object.hasOwn` keeps words that every object inherits, such as toString, from passing as
    // modes.
    const unknown = modes.find((mode) => mode !== 'never' && !Object.hasOwn(leads, mode));
    if (unknown) return `提醒方式不正确 notify_mode=${unknown}`;
    const isWhole = row['allday'] === '1';
    if (!isWhole && !(/^\d{6}$/.test(textOf(begintime)) && /^\d{6}$/.test(textOf(endtime)))) {
      return `事件时间不正确 begintime=${textOf(begintime)} endtime=${textOf(endtime)}`;
    }
    const { action: _, ...values } = row;
    // A change keeps the number but replaces the whole event: fields that the new row leaves out
    // are gone.
    const id = action === 'U' ? numberOf(eventid) : ++this.last;
    // The fixed fields come after the user's values, so a row can't set its own owner, number or
    // type.
    const event = { ...values, eventid: id, userid: uid, subeventtype: OWN, stat: '1' };
    this.own.set(id, event);
    this.remind(event, modes);
    this.host.tell(uid, 'customer.calendar.event', [{ eventid: id, stat: '1' }]);
    return '';
  }

  /** As if the user had taken it away elsewhere. */
  remove(eventid: number): void {
    const event = this.own.get(eventid);
    if (!event) return;
    this.own.delete(eventid);
    this.stop(eventid);
    this.host.tell(event.userid, 'customer.calendar.event', [{ eventid, stat: '4' }]);
  }

  /** The market's of today, which everybody gets in the morning, and what the user is reminded of. */
  messages(uid: number, { begindate, enddate }: TradeRow): TradeRow[] {
    const [from, to] = [textOf(begindate), textOf(enddate)];
    const all: TradeRow[] = [];
    for (let day = from; day <= to; day = shiftDay(day, 1)) {
      for (const event of this.eventsOf(day.slice(0, 6))) {
        // An event that lasts several days gives one message, on the day it begins.
        if (event['begindate'] !== day) continue;
        const { subeventtype, title, projectids } = event;
        const msgid = `M${textOf(event['eventid'])}`;
        all.push({ msgid, createdate: day, createtime: '083000', subeventtype, title, projectids });
      }
    }
    const own = this.sent.filter(({ userid, createdate }) => userid === uid && textOf(createdate) >= from);
    return [...all, ...own].map((row) => ({ ...row, status: this.read.has(`${uid} ${row['msgid']}`) ? '2' : '1' }));
  }

  markRead(uid: number, msgid: string): void {
    this.read.add(`${uid} ${msgid}`);
  }

  dispose(): void {
    for (const id of [...this.timers.keys()]) this.stop(id);
  }

  private remind(event: TradeRow & { userid: number; eventid: number }, modes: readonly string[]): void {
    // Comes before the return for whole days: an event that is moved must not ring at its old
    // time, and one that now takes the whole day must not ring at all.
    this.stop(event.eventid);
    if (event['allday'] === '1') return;
    const { clock } = this.host;
    const begins = parseDate(`${textOf(event['begindate'])}${textOf(event['begintime'])}`)!.getTime();
    const timers = modes.flatMap((mode) => {
      // For an event at 10:00 with '15min', written at 9:40, five minutes are left, 300,000 ms. A
      // lead that has already passed is negative and sets no timer. 'never' gives NaN, which fails
      // both comparisons.
      const left = begins - (leads[mode] ?? Number.NaN) * MINUTE - clock.now();
      // nobody lets a practice firm run for weeks
      return left >= 0 && left < 2 ** 31 ? [clock.after(left, () => this.send(event, mode))] : [];
    });
    this.timers.set(event.eventid, timers);
  }

  private send(event: TradeRow & { userid: number; eventid: number }, mode: string): void {
    const now = new Date(this.host.clock.now());
    const { userid, eventid, title, projectids, subeventtype } = event;
    // one that is moved to another time is a new reminder
    const times = `${textOf(event['begindate'])}${textOf(event['begintime'])}`;
    // Stored before the user is told, because the notice carries no content and `messages` reads
    // it from this list.
    this.sent.push({
      ...{ msgid: `R${eventid}-${mode}-${times}`, eventid, userid, title, projectids, subeventtype },
      ...{ createdate: dayOf(now), createtime: formatDate('hhmmss', now) },
      ...{ begindate: event['begindate'], begintime: event['begintime'] },
    });
    this.host.tell(userid, 'customer.calendar.msg');
  }

  private stop(eventid: number): void {
    for (const timer of this.timers.get(eventid) ?? []) timer.dispose();
    this.timers.delete(eventid);
  }

  /** What begins in a month. */
  private eventsOf(month: string): readonly TradeRow[] {
    const now = this.host.clock.now();
    // Today is part of the key because the actions are worked out as of now; the next day they are
    // worked out anew.
    const key = `${month} ${formatDate('yyyyMMdd', new Date(now))}`;
    const known = this.months.get(key);
    if (known) return known;
    const days = { from: `${month}01`, to: `${month}31` };
    // nobody reads of four thousand companies
    const isAsked = ({ code }: Security) => code.endsWith('07');
    const told = Object.entries(marketEvents).flatMap(([kind, told]) =>
      corporateActions(kind as ActionKind, { securities: this.host.securities, now, ...days, isAsked }).map(
        ({ begins, ends, row }): TradeRow => ({ begindate: begins, enddate: ends, ...told(row) }),
      ),
    );
    const { day, ...fund } = fundDividend;
    // Events are joined and filtered first and numbered last, so the third that remains in 202603
    // is 2026033. The defaults stand before `...event`, which lets a `mustdo` of '1' win over '0'.
    const events = [...together(told), { begindate: month + day, enddate: month + day, ...fund }]
      .filter(({ begindate }) => textOf(begindate).startsWith(month))
      .map((event, index) => ({
        ...{ eventid: Number(`${month}${index + 1}`), begintime: '00:00:00', endtime: '23:59:59', allday: '1' },
        ...{ notify_mode: '', projectids: '', stat: '1', source: '1', voice: '2', abstract: '', mustdo: '0' },
        ...event,
      }));
    this.months.set(key, events);
    return events;
  }
}

/** All shares that are issued on a day are one event: users' own ones have to stand beside it. */
function together(events: readonly TradeRow[]): TradeRow[] {
  const joined = new Map<string, TradeRow>();
  events.forEach((event, index) => {
    const { subeventtype, begindate, title } = event;
    // Other kinds get their position as key, which no other event shares, so they are never
    // joined.
    const key = subeventtype === '1101' ? textOf(begindate) : `${index}`;
    const known = joined.get(key);
    // Cuts what stands before the colon: 新股申购：甲 10 元 and 新股申购：乙 12 元 become 新股申购：甲 10 元、乙 12 元.
    // The other fields stay those of the first event, which was copied so that the caller's row
    // keeps its title.
    if (known) known['title'] = `${textOf(known['title'])}、${textOf(title).replace(/^.*：/, '')}`;
    else joined.set(key, { ...event });
  });
  return [...joined.values()];
}
