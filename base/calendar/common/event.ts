import { type Day, dayOf, daysBetween, shiftDay } from '../../core/common/calendar';
import { formatDate } from '../../core/common/date';
import { splitList, type TradeRow, textOf } from '../../core/common/trade/row';

// An event of the investment calendar: how its times are written, what a new one begins with, and what is sent.

/** When users are reminded, by the value that the firm keeps. */
export const calendarReminderOptions = [
  { value: 'never', label: '从不 提醒' },
  { value: '0sec', label: '0分钟前 提醒' },
  { value: '5min', label: '5分钟前 提醒' },
  { value: '15min', label: '15分钟前 提醒' },
  { value: '30min', label: '30分钟前 提醒' },
  { value: '1hour', label: '1小时前 提醒' },
  { value: '2hour', label: '2小时前 提醒' },
  { value: '3hour', label: '3小时前 提醒' },
  { value: '4hour', label: '4小时前 提醒' },
  { value: '1day', label: '1天前 提醒' },
] as const;
const NEVER = 'never';

/** Who never wants to be reminded wants no reminder besides. */
export function pickReminder(chosen: readonly string[], picked: string): string[] {
  if (chosen.includes(picked)) return chosen.filter((one) => one !== picked);
  if (picked === NEVER) return [NEVER];
  const all = [...chosen, picked];
  return calendarReminderOptions.flatMap(({ value }) => (value !== NEVER && all.includes(value) ? [value] : []));
}

/** 93000 and 09:30:00 are 09:30:00. */
export function formatHms(time: unknown): string {
  const digits = textOf(time).replaceAll(':', '').padStart(6, '0');
  return `${digits.slice(0, 2)}:${digits.slice(2, 4)}:${digits.slice(4, 6)}`;
}

export const isWholeDay = (event: TradeRow) => textOf(event['allday']) === '1';

/** 全天, or from when to when. */
export function timeText(event: TradeRow): string {
  if (isWholeDay(event)) return '全天';
  return [event['begintime'], event['endtime']].map((time) => formatHms(time).slice(0, 5)).join('-');
}

const LAST = '23:59';

/** Every half hour of the day. */
export const timesOfDay = Array.from(
  { length: 48 },
  (_, at) => `${String(at >> 1).padStart(2, '0')}:${at % 2 ? '30' : '00'}`,
);

/** What a new event is proposed for: the next half hour. Late in the evening that is still today. */
export function proposedTimes(now: Date): { begin: string; end: string } {
  const at = timesOfDay.findIndex((time) => time > formatDate('hh:mm', now));
  return { begin: timesOfDay[at] ?? LAST, end: (at >= 0 && timesOfDay[at + 1]) || LAST };
}

export const isTimeOfDay = (text: string) => /^([01]\d|2[0-3]):[0-5]\d$/.test(text);

export interface EventDraft {
  title: string;
  day: Day;
  isWhole: boolean;
  begin: string;
  end: string;
  reminders: readonly string[];
  projectids: readonly string[];
  content: string;
}

export function newDraft(now: Date, day: Day = dayOf(now)): EventDraft {
  return {
    ...{ title: '', day, isWhole: false, ...proposedTimes(now), reminders: ['15min'], projectids: [], content: '' },
  };
}

export function draftOf(event: TradeRow, now: Date): EventDraft {
  const list = (name: string) => splitList(event[name]);
  const isWhole = isWholeDay(event);
  const [begin, end] = [event['begintime'], event['endtime']].map((time) => formatHms(time).slice(0, 5));
  return {
    ...{ title: textOf(event['title']), day: textOf(event['begindate']), isWhole, content: textOf(event['abstract']) },
    ...(isWhole ? proposedTimes(now) : { begin: begin!, end: end! }),
    // an event for whole days has none: the user chooses anew when it gets a time
    reminders: isWhole ? ['15min'] : list('notify_mode'),
    projectids: list('projectids'),
  };
}

/** How many days it goes on after the first one. */
export const lengthOf = (event: TradeRow | undefined): number =>
  event ? Math.max(0, daysBetween(textOf(event['begindate']), textOf(event['enddate'])) || 0) : 0;

/** What is wrong with it, by field. It may go on for some days after the first one. */
export function draftFaults(
  { title, day, isWhole, begin, end, reminders }: EventDraft,
  days = 0,
): Partial<Record<'title' | 'day' | 'time' | 'reminders', string>> {
  const faults: ReturnType<typeof draftFaults> = {};
  if (!title.trim()) faults.title = '请输入标题';
  if (!day) faults.day = '请选择日期';
  if (isWhole) return faults;
  if (!isTimeOfDay(begin) || !isTimeOfDay(end)) faults.time = '时间需形如 09:30';
  else if (!days && begin > end) faults.time = '开始时间不能晚于结束时间';
  if (!reminders.length) faults.reminders = '请选择提醒时间';
  return faults;
}

const blank = Object.fromEntries(
  [
    ...['parentid', 'indexid', 'subeventtype', 'recur_enddate', 'rule', 'msg_createdate', 'msg_createtime'],
    ...['msg_createstat', 'createdate', 'createtime', 'upddate', 'updtime', 'stat', 'details'],
  ].map((name) => [name, '']),
);

/** What the firm is sent. One that goes on for several days keeps its length. */
export function recordOf(draft: EventDraft, user: { uid: unknown; orgid: unknown }, edited?: TradeRow): TradeRow {
  const { title, day, isWhole, begin, end, reminders, projectids, content } = draft;
  const { subbusitype: _, ...kept } = edited ?? {};
  const compact = (time: string) => `${time.replace(':', '')}00`;
  return {
    ...{ ...blank, userid: user.uid, orgid: user.orgid, source: '3', voice: '2', series: '0' },
    ...kept,
    ...{ abstract: content, projectids: projectids.join(), allday: isWhole ? '1' : '0', title: title.trim() },
    ...{ action: edited ? 'U' : 'A', eventid: edited?.['eventid'] ?? '' },
    notify_mode: isWhole ? '' : reminders.join(),
    ...{ begindate: day, enddate: shiftDay(day, lengthOf(edited)) },
    ...(isWhole
      ? { begintime: '00:00:00', endtime: '23:59:59' }
      : { begintime: compact(begin), endtime: compact(end) }),
  };
}
