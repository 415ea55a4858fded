/*
 * Checks the calendar's rules for events, the tree of event types, the store that loads months and
 * messages, and the reminders. The pure functions are called directly. The store runs against
 * `calendar`, a small firm in memory whose events, messages, products, failures and date a test
 * can change between two steps. Settings are a plain object, so handing the same one to a second
 * store or a second CalendarReminders plays a restart. Unless a test moves the clock, today is 15
 * January 2027.
 */
import { expect, test, vi } from 'vitest';
import type { Told } from '../../backend/common/ask';
import type { TradeRow } from '../../core/common/trade/row';
import { PB_LBM } from '../../core/common/vocabulary/function-ids';
import { draftFaults, draftOf, formatHms, newDraft, pickReminder, proposedTimes, recordOf } from './event';
import { buildEventTypeTree } from './event-types';
import { CalendarReminders } from './reminders';
import { InvestmentCalendarStore } from './store';

/**
 * Months count from 0 in a Date, so this is 15 January.
 */
const at = (hours: number, minutes: number) => new Date(2027, 0, 15, hours, minutes);

// The first half hour strictly later than now is taken, so 10:30 gives 11:00. At 23:10 the begin
// is 23:30, the last entry of the list, and the end falls back to 23:59. At 23:40 no entry is
// later, so both fall back.
test.each([
  ['in the morning the next half hour', at(10, 5), '10:30', '11:00'],
  ['on the half hour the one after it', at(10, 30), '11:00', '11:30'],
  ['in the evening until the day ends', at(23, 10), '23:30', '23:59'],
  ['late in the evening still today', at(23, 40), '23:59', '23:59'],
])('a new event is proposed for %s', (_when, now, begin, end) => {
  expect(proposedTimes(now)).toEqual({ begin, end });
  expect(newDraft(now).day).toBe('20270115');
});

test('an event of several days keeps its length when it is changed, one for whole days has no reminder', () => {
  const event = {
    eventid: 7,
    title: '配股',
    begindate: '20270130',
    enddate: '20270202',
    allday: '1',
    subbusitype: '12',
  };
  const user = { uid: 1, orgid: 2 };
  const draft = draftOf(event, at(10, 0));
  expect(recordOf(draft, user, event)).toMatchObject({ action: 'U', begindate: '20270130', enddate: '20270202' });
  // From 30 January to 2 February the event goes on for 3 days after the first. Begun on 28
  // February 2027, which is no leap year, it therefore ends on 3 March.
  const moved = recordOf({ ...draft, day: '20270228', title: ' 缴款 ' }, user, event);
  expect(moved).toMatchObject({ title: '缴款', enddate: '20270303', notify_mode: '', endtime: '23:59:59' });
  // The edited row is copied into the record, except for this field.
  expect(moved).not.toHaveProperty('subbusitype');
  const timed = { ...newDraft(at(9, 0)), title: '会议', reminders: ['0sec', '1day'] };
  // At 9:00 the proposal is 09:30, which is sent without a colon and with seconds added. Whole
  // days are sent with colons, as 23:59:59 above.
  expect(recordOf(timed, user)).toMatchObject({ action: 'A', begintime: '093000', notify_mode: '0sec,1day' });
});

// Each row spoils one thing in a draft that is otherwise valid. The hour needs two digits, so 9:30
// is refused. In the last row neither the empty time nor the missing reminder counts, since a
// whole day returns before these checks.
test.each([
  [{ title: ' ' }, 'title'],
  [{ begin: '9:30' }, 'time'],
  [{ begin: '11:00', end: '10:00' }, 'time'],
  [{ reminders: [] }, 'reminders'],
  [{ reminders: [], begin: '', isWhole: true }, undefined],
])('what can’t be saved says why: %o', (values, field) => {
  expect(Object.keys(draftFaults({ ...newDraft(at(9, 0)), title: '会议', ...values }))[0]).toBe(field);
});

test('an event of several days may end earlier in the day than it began', () => {
  const draft = { ...newDraft(at(9, 0)), title: '路演', begin: '15:00', end: '10:00' };
  // With 2 more days the times lie on different dates and aren't compared. Without them, 15:00 to
  // 10:00 is a fault.
  expect([draftFaults(draft, 2), Object.keys(draftFaults(draft))]).toEqual([{}, ['time']]);
});

test('who never wants to be reminded has no other reminder; a time that lost its zero is read', () => {
  expect(pickReminder(['15min', '0sec'], 'never')).toEqual(['never']);
  expect(pickReminder(['never'], '1day')).toEqual(['1day']);
  // The result follows the order of the options, not the order of picking, so 5min comes before
  // 1day.
  expect(pickReminder(['1day'], '5min')).toEqual(['5min', '1day']);
  expect(formatHms(93000)).toBe('09:30:00');
});

/**
 * Three types in two categories. `translate` holds the titles under the same names as the codes.
 */
const types: TradeRow[] = [
  ['1', '股票', '11', '新股', '1101', '新股申购'],
  ['1', '股票', '12', '权益', '1201', '分红派息'],
  ['9', '自定义事件', '91', '自定义', '9101', '自定义事件'],
].map(([category, top, subbusitype, middle, subeventtype, title]) => ({
  ...{ category, subbusitype, subeventtype, translate: { category: top, subbusitype: middle, subeventtype: title } },
}));

const event = (eventid: number, begindate: string, enddate = begindate, more: TradeRow = {}): TradeRow => ({
  ...{ eventid, begindate, enddate, subeventtype: '1101', projectids: '', title: `事件${eventid}` },
  ...more,
});

/** A firm that tells what touches the days that it is asked for. */
function calendar(events: TradeRow[], stored: Record<string, unknown> = {}, answers = [types]) {
  // The first entry is what is known at the start, and each load takes the next. When none is
  // left, the last one stays.
  let known = answers.shift()!;
  const loadEventTypes = async () => {
    known = answers.shift() ?? known;
  };
  // Months as YYYYMM. A query that begins in one of them gets an error until the test clears it.
  const failing = new Set<string>();
  const products = [{ value: '1', label: '一号' }];
  const messages: TradeRow[] = [];
  // Messages are chosen by the day they were made, events by id or by days. The dates can be
  // compared as text because all have eight digits.
  const ask = vi.fn(async (funcid: number, params: object = {}): Promise<Told> => {
    const { begindate, enddate, eventid } = params as Record<string, string>;
    const told = (data: TradeRow[]) => ({ errcode: 0, errmsg: '', data, more: [] });
    if (funcid === PB_LBM.INVESTMENTCALENDAR_MESSAGE_QUERY) {
      return told(messages.filter(({ createdate }) => String(createdate) >= begindate!));
    }
    if (failing.has(String(begindate).slice(0, 6))) return { ...told([]), errcode: -1, errmsg: '超时' };
    if (eventid) return told(events.filter((one) => one['eventid'] === eventid));
    // Overlap, not containment: an event from 30 January to 2 February is told for January and for
    // February.
    return told(events.filter((one) => String(one['begindate']) <= enddate! && String(one['enddate']) >= begindate!));
  });
  const settings = {
    getItem: (key: string) => stored[key],
    setItem: (key: string, value: unknown) => (stored[key] = value),
  };
  const clock = { today: '20270115' };
  // The store gets functions for the day, the types and the products, so it sees what a test
  // changes after the start.
  const store = new InvestmentCalendarStore({
    ...{ ask, settings, today: () => clock.today, eventTypes: () => known, loadEventTypes },
    products: () => products,
  });
  store.begin();
  const ids = () => store.eventList.map(({ eventid }) => eventid);
  return { store, ask, failing, messages, ids, stored, products, clock };
}

test('an event over the end of a month is there once, and marks each of its days', async () => {
  const { store, ids } = calendar([
    event(1, '20270130', '20270202'),
    event(2, '20270105', '20270105', { projectids: '9' }),
  ]);
  await store.queryEventListByDate();
  // Both months bring event 1, yet it is listed once. Event 2 belongs to product 9, which this
  // user doesn't have, so it isn't listed, though its day is still marked below.
  expect(ids()).toEqual([1]);
  expect([...store.meaningfulDate.event]).toEqual([20270130, 20270131, 20270201, 20270202, 20270105]);
  expect(store.eventsOn('20270201')).toHaveLength(1);
});

test('a month that failed to load says so, and is asked for again', async () => {
  const { store, failing, ids } = calendar([event(1, '20270210'), event(2, '20270110')]);
  failing.add('202702');
  await store.queryEventListByDate();
  expect([ids(), store.failedMonths]).toEqual([[2], ['202702']]);
  // who looks elsewhere couldn't have it loaded
  store.selectDate('20270615');
  // The failure is hidden, not forgotten: back in January, whose neighbour February is, it is
  // named again.
  expect(store.failedMonths).toEqual([]);
  store.selectDate('20270115');
  expect(store.failedMonths).toEqual(['202702']);
  failing.clear();
  await store.queryEventListByDate();
  expect([ids(), store.failedMonths, store.isLoading]).toEqual([[2, 1], [], false]);
});

test('types of events that failed to load hide nothing for good', async () => {
  // The types are still empty after the first load and arrive with the second.
  const { store, ids, stored } = calendar([event(1, '20270110')], {}, [[], [], types]);
  await store.queryEventListByDate();
  expect([ids(), store.lacksTypes]).toEqual([[], true]);
  await store.queryEventListByDate();
  expect([ids(), store.lacksTypes]).toEqual([[1], false]);
  // A new store with the same settings selects all three types, so the time without types must not
  // be kept as a choice to hide everything.
  expect(calendar([], stored).store.selectedSubEventTypes).toHaveLength(3);
});

test('a change reaches the months that it touches; many at once load what is looked at, not today', async () => {
  const events = [event(1, '20270130', '20270202')];
  const { store, ask, ids } = calendar(events);
  await store.queryEventListByDate();
  // The event leaves February altogether, so the store has to clear it from the days where it used
  // to be, not just add the new one.
  events[0] = event(1, '20270110', '20270110', { title: '改期' });
  await store.pushedEvent([{ eventid: 1, stat: '1' }]);
  expect([store.eventsOn('20270201'), store.eventsOn('20270110')]).toMatchObject([[], [{ title: '改期' }]]);
  // The firm would still find this event by its id; it is the stat 4 that takes it off the list.
  await store.pushedEvent([{ eventid: 1, stat: '4' }]);
  expect(ids()).toEqual([]);
  store.selectDate('20270615');
  ask.mockClear();
  // Without a list of events, the months around the selected day are loaded: May to July for 15
  // June, not those around today.
  await store.pushedEvent(undefined);
  const months = ask.mock.calls.map(([, params]) => String((params as TradeRow)['begindate']).slice(0, 6));
  expect(months).toEqual(['202705', '202706', '202707']);
});

test('what changes while a month is on its way isn’t lost', async () => {
  const events = [event(1, '20270110')];
  const { store, ids } = calendar(events);
  // Not awaited on purpose: event 2 is added and pushed while the months are still loading, and
  // neither result may overwrite the other.
  const loading = store.queryEventListByDate();
  events.push(event(2, '20270111'));
  await Promise.all([store.pushedEvent([{ eventid: 2, stat: '1' }]), loading]);
  expect(ids()).toEqual([1, 2]);
});

test('types that are followed anew are shown, and what was hidden stays hidden', () => {
  const { store, stored } = calendar([]);
  const [stocks, own] = buildEventTypeTree(types);
  expect(stocks).toMatchObject({ value: 'category1', className: 'tree-node-stock', children: [{}, {}] });
  // The value of a type names its category but skips the business between them. The checked keys
  // below have this form.
  expect(own?.children?.[0]?.children?.[0]?.value).toBe('category9_subeventtype9101');
  // Leaves 1201 out, which makes it the hidden type for the rest of the test.
  store.selectSubEventTypes(['1101', '9101']);
  store.updateConcernedInfo({ evSettingCheckedKeys: ['category1_subeventtype1101', 'category1_subeventtype1201'] });
  // 9101 is gone because it is no longer followed. 1201 was followed before and stays hidden.
  expect(store.selectedSubEventTypes).toEqual(['1101']);
  store.updateConcernedInfo({
    evSettingCheckedKeys: ['category1_subeventtype1101', 'category1_subeventtype1201', 'category9_subeventtype9101'],
  });
  // 9101 is followed anew and so shown at once, while 1201 is still hidden.
  expect(store.selectedSubEventTypes).toEqual(['1101', '9101']);
  expect(calendar([], stored).store.selectedSubEventTypes).toEqual(['1101', '9101']);
});

test('a calendar that stays open goes on with the next day, unless its user looks at another', async () => {
  const { store, clock, ids } = calendar([event(1, '20270331')]);
  clock.today = '20270131';
  store.turnDay();
  await store.queryEventListByDate();
  clock.today = '20270201';
  // The selected day was today, so it moves along to 1 February. That brings March within reach,
  // and with it the event of the 31st.
  expect([store.turnDay(), store.selectedDate]).toEqual([true, '20270201']);
  // `turnDay` returns a boolean and no promise, so the load that it starts has to be waited for.
  await vi.waitFor(() => expect(ids()).toEqual([1]));
  store.selectDate('20270110');
  clock.today = '20270202';
  // The day did turn, hence true, but 10 January was the user's own choice and stays. A second
  // call on the same day returns false.
  expect([store.turnDay(), store.selectedDate, store.turnDay()]).toEqual([true, '20270110', false]);
});

test('who looks at one product is still told of the others, also of one that he got since the login', async () => {
  const { store, products, messages, ids } = calendar([event(1, '20270110', '20270110', { projectids: '2' })]);
  await store.queryEventListByDate();
  expect(ids()).toEqual([]);
  products.push({ value: '2', label: '二号' });
  messages.push({ msgid: 'M1', createdate: '20270115', subeventtype: '1101', projectids: '2' });
  await store.queryMsgListForLastMonth();
  // The event was hidden for want of product 2. After the messages are queried the new product
  // counts, and the event shows too.
  expect([ids(), store.msgList.length]).toEqual([[1], 1]);
  store.selectProjectIdOption([products[0]!]);
  // Choosing product 1 empties both lists, but `todayMessages` keeps the message of product 2.
  expect([ids(), store.msgList.length, store.todayMessages.length]).toEqual([[], 0, 1]);
});

/**
 * The eventid is what sets a reminder apart from market news such as M1.
 */
const reminder = (msgid: string, more: TradeRow = {}) => ({ msgid, eventid: 7, status: '1', ...more });

test('a reminder rings once, also after a start; the market’s morning news don’t', () => {
  const stored: Record<string, unknown> = {};
  // Each call makes a new host and new reminders over the same `stored`, as a restart would.
  const start = () => {
    const host = {
      ...{ today: () => '20270115', isWanted: () => true, show: vi.fn(), ring: vi.fn() },
      settings: {
        getItem: (key: string) => stored[key],
        setItem: (key: string, value: unknown) => (stored[key] = value),
      },
    };
    return { host, reminders: new CalendarReminders(host) };
  };
  const first = start();
  first.reminders.receive([{ msgid: 'M1', status: '1' }, reminder('R1')]);
  first.reminders.receive([{ msgid: 'M1', status: '1' }, reminder('R1'), reminder('R2', { status: '2' })]);
  // Of all these only R1 counts, and once: M1 has no eventid, R1 comes twice, and R2 has status 2.
  expect([first.host.show.mock.calls.length, first.host.ring.mock.calls.length]).toEqual([1, 1]);
  const second = start();
  second.reminders.receive([reminder('R1'), reminder('R3')]);
  // R1 was remembered in the settings, so only R3 is new. What comes with the first `receive`
  // after a start is shown with false.
  expect(second.host.show.mock.calls).toEqual([[reminder('R3'), false]]);
  // what others have to say can wait
  second.reminders.receive([reminder('R3'), reminder('R4'), { msgid: 'M2', status: '1' }]);
  // In a later `receive` the new reminder R4 is shown with true, and the news M2 with false.
  expect(second.host.show.mock.calls.slice(1).map(([, isNow]) => isNow)).toEqual([true, false]);
});

test('who was reminded on a day off of what comes today hears of it today, unless he has heard it', async () => {
  const { store, messages } = calendar([]);
  // All three were made yesterday. Only R1 is both a reminder and about an event that begins
  // today.
  const before = { createdate: '20270114', subeventtype: '9101', status: '1' };
  messages.push(
    { ...before, msgid: 'R1', eventid: 7, begindate: '20270115' },
    { ...before, msgid: 'R2', eventid: 8, begindate: '20270114' },
    { ...before, msgid: 'M1', begindate: '20270115' },
  );
  await store.queryMsgListForLastMonth();
  const start = (stored: unknown) => {
    const show = vi.fn();
    const settings = { getItem: () => stored, setItem() {} };
    const host = { settings, show, today: () => '20270115', isWanted: () => true, ring() {} };
    new CalendarReminders(host).receive(store.todayMessages);
    return show.mock.calls.map(([message]) => message.msgid);
  };
  // The second start has R1 among the ids heard on the 14th. Although that list is a day old, it
  // still keeps R1 quiet.
  expect([start(undefined), start({ day: '20270114', ids: ['R1'] })]).toEqual([['R1'], []]);
});

test('ten reminders are shown at once, and the next one when one is closed', () => {
  const show = vi.fn();
  const settings = { getItem: () => undefined, setItem() {} };
  const reminders = new CalendarReminders({
    ...{ settings, show, today: () => '20270115', isWanted: () => true, ring() {} },
  });
  reminders.receive(Array.from({ length: 11 }, (_, index) => reminder(`R${index}`)));
  expect(show).toHaveBeenCalledTimes(10);
  // R0 to R9 take the ten places and R10 waits. Closing any one that is shown, here R3, makes room
  // for it.
  reminders.closed('R3');
  expect(show).toHaveBeenLastCalledWith(reminder('R10'), false);
});
