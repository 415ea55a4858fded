/*
 * Checks the reminders of expiring futures, payments for won issues and waiting instructions,
 * first as plain calculations and then through a popup manager on a hand-driven clock. The helper
 * that starts a manager joins real event and notice stores to a fake host, whose mocks record what
 * the user would be shown. Most steps follow one pattern: change data or emit an event, advance
 * the clock, let promises settle, then look at the recorded calls. Notices sent by the manager
 * reach the store only where a test feeds them back.
 */
import {
  PBDicts as F,
  ManualClock,
  order_status_const,
  type StoreEvent,
  storeEvent,
  type Told,
  type TradeRow,
} from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { Notices } from '../../data/common/notices';
import { StoreEvents } from '../../data/common/store-events';
import { PBMsgPopupManager, type PopupManagerHost } from './msg-popup-manager';
import { getPayAmountFundInfo, paymentLine, tradingDaysLeft, waitingNotice } from './reminders';

/**
 * An answer of the firm; an errcode other than 0 makes the manager ask again a round later.
 */
const told = (data: TradeRow[] = [], errcode = 0): Told => ({ errcode, errmsg: '', data, more: [] });
/** Friday to the Friday after. */
const calendar = ['01', '02', '03', '04', '05', '06', '07', '08'].map((day, index) => ({
  phydate: `202701${day}`,
  markets: index === 1 || index === 2 ? '' : '0,1,D,F',
}));

// Trading days are counted, not calendar days: the 2nd and 3rd have no markets, so Monday the 4th
// is 1 day away and Tuesday the 5th is 2. Today gives 1 as well. An expiry that is past or later
// than the last day of the calendar gives undefined, not a guess.
test.each([
  ['today', '20270101', 1],
  ['on Monday, the next trading day', '20270104', 1],
  ['on the second next', '20270105', 2],
  ['on the third', '20270106', 3],
  ['yesterday', '20261231', undefined],
  ['beyond the calendar', '20270115', undefined],
])('a contract that ends %s', (_when, expiry, days) => {
  expect(tradingDaysLeft(calendar, '20270101', expiry)).toBe(days);
});

test('an account owes what it has won less what is paid and given up, over all issues', () => {
  // 500 at 10.1 come to 5,050. With 50 paid, or 50 given up, 5,000 are left, and two such rows
  // make the 10,000 expected for account 1.
  const won = { fundacct: 'A', projectid: 1, payamt: 1, hitqty: 500, orderprice: 10.1, settlepayamt: 50, giveupamt: 0 };
  const accounts = [
    { fundacct: 'A', projectid: 1, projectname: '一号' },
    { fundacct: 'B', projectid: 2, projectname: '二号' },
    // of one number with the first
    { fundacct: 'A', projectid: 3, projectname: '三号' },
  ];
  const rows = [
    won,
    { ...won, settlepayamt: 0, giveupamt: 50 },
    { ...won, fundacct: 'B', projectid: 2, settlepayamt: 5050 },
  ];
  // The row of project 9 belongs to none of the accounts and must drop out. Account 2 has paid its
  // 5,050 in full and owes nothing, and project 3 must not inherit the debt of project 1 through
  // the fundacct they share.
  const due = getPayAmountFundInfo([...rows, { ...won, fundacct: 'nobody’s', projectid: 9 }], accounts);
  expect(due).toMatchObject([{ projectid: 1, payAmount: 10_000 }]);
  expect(paymentLine([...due, ...due])).toBe('2个账户新股中签，应缴款共20,000.00元');
});

const refusedOrder = (kid: string, instrsno = 7): TradeRow => ({
  ...{ kid, instrsno, projectid: 1, stkcode: '600000', orderstatus: order_status_const.wasteOrder },
  ...{ orderqty: 300, remark: '价格超出涨跌幅限制' },
});

/**
 * Starts a manager at 9:00 on 1 January 2027 with complete records, so its first round runs within
 * init. The put-back answers are used up in order, after which each answer is an empty success.
 * The manager keeps the host object itself, so a test may replace a function on it later and the
 * next round uses the new one.
 */
function running(calendarOf = async () => told(calendar), putBack: Told[] = []) {
  const clock = new ManualClock(new Date(2027, 0, 1, 9).getTime());
  const events = new StoreEvents();
  const notices = new Notices(events);
  const holding = { baseqty: 5, stkholdqty: 5, schemeid: 0, market: 'F' };
  // Only h1 and h2 are to be told: h3 expires long after the calendar ends, and h4 is of the same
  // contract but has a schemeid other than 0.
  const holdings = [
    { ...holding, kid: 'h1', projectid: 1, stkcode: 'IF2701' },
    { ...holding, kid: 'h2', projectid: 2, stkcode: 'IF2701' },
    { ...holding, kid: 'h3', projectid: 2, stkcode: 'IF2702' },
    { ...holding, kid: 'h4', projectid: 2, stkcode: 'IF2701', schemeid: 7 },
  ];
  const stored: TradeRow = {};
  const cache = {
    on: (event: StoreEvent, listener: (value: never) => void) => events.on(event, listener),
    ...{ notices, recordsState: 'complete', getStkhold: () => new Map(holdings.map((row) => [row.kid, row])) },
    getAsset: () => [],
    // This order is in the cache before the manager starts, so its refusal is not for the manager
    // to tell.
    getOrder: () => new Map([['old', refusedOrder('old')]]),
  };
  const host = {
    ...{ clock, firmClock: clock, cache: cache as unknown as PopupManagerHost['cache'] },
    ...{ userId: () => 9, posts: () => ({ isAssessor: true, isDealer: true }), hasMenu: () => false },
    reminding: () => ({ ispopup: true, sound: 'notify_1' }),
    remind: { get: () => stored, set: (value: object) => Object.assign(stored, value) },
    calendar: calendarOf,
    ...{ loadFutures: async () => true, loadAllotments: async () => [] },
    loadIssues: async (): Promise<TradeRow[]> => [],
    expiryOf: (_market: string, code: string) => (code === 'IF2701' ? '20270105' : '20270219'),
    queryPutBackInfo: async () => putBack.shift() ?? told(),
    ...{
      sendNotice: vi.fn(),
      sendMarqueeMsg: vi.fn(),
      showMsgPopup: vi.fn(),
      hideMsgPopup: vi.fn(),
      isMsgPopupOpen: vi.fn(() => true),
      playSound: vi.fn(),
      tellTips: vi.fn(),
    },
  };
  const manager = new PBMsgPopupManager(host as unknown as PopupManagerHost);
  manager.init();
  return { manager, clock, events, notices, host, stored };
}
/**
 * A real timer, which runs after the promise chains already under way; advancing the manual clock
 * alone would leave the answers of the host pending.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve));

test('one question to the calendar serves all holdings; each has its message, and each contract one place in the line', async () => {
  const calendarFails = vi.fn(async () => told(calendar)).mockResolvedValueOnce(told([], 7));
  const { clock, host } = running(calendarFails);
  await settle();
  expect(host.sendNotice).not.toHaveBeenCalled();
  // One round later the failed question is asked again. The ten rounds after it ask nothing,
  // because a finished duty isn't put back before the day or what is published changes.
  clock.advance(60_000);
  await settle();
  clock.advance(600_000);
  await settle();
  expect(calendarFails).toHaveBeenCalledTimes(2);
  expect(host.sendNotice.mock.calls.map(([topic, , rows]) => [topic, rows.length])).toEqual([['tips', 2]]);
  expect(host.sendMarqueeMsg.mock.calls.map(([text]) => text)).toEqual([
    '持仓期货合约[IF2701] 到期日为20270105，请注意进行平仓。',
  ]);
});

test('what was read yesterday is news today, also in a terminal that runs on', async () => {
  const { clock, host, stored } = running();
  await settle();
  stored['isReadNewStock'] = true;
  // An hour later it is still the same day, so the mark of what was read has to survive. A whole
  // day more passes midnight and resets it, and the tips, though again empty, are told for the new
  // day.
  clock.advance(3_600_000);
  expect(stored).toMatchObject({ today: 20270101, isReadNewStock: true });
  clock.advance(86_400_000);
  await settle();
  expect(stored).toMatchObject({ today: 20270102, isReadNewStock: false });
  expect(host.tellTips).toHaveBeenCalledTimes(2);
});

test('who stays on overnight hears in the morning what the day brings: at midnight the firm knew of nothing', async () => {
  const { clock, host } = running();
  await settle();
  const issues: TradeRow[] = [];
  host.loadIssues = async () => [...issues];
  // Advances to a time of January 2027, running the rounds in between; the clock can't go back, so
  // the calls must be in order of time.
  const until = (day: number, hour: number, minute: number) =>
    clock.advance(new Date(2027, 0, day, hour, minute).getTime() - clock.now());
  until(2, 0, 5);
  await settle();
  // One call for the 1st and one for the 2nd, both with empty tips. The issue added next is seen
  // only when the firm has published its day, and the rounds until 20:00 don't repeat it.
  expect(host.tellTips).toHaveBeenCalledTimes(2);
  issues.push({ stkcode: '730001', stktype: '0' });
  until(2, 8, 50);
  await settle();
  until(2, 20, 0);
  await settle();
  expect(host.tellTips.mock.calls.slice(2).map(([{ newStockList }]) => newStockList.length)).toEqual([1]);
});

test('who has read at midnight what an account owes hears in the morning that it is more', async () => {
  const { manager, clock, notices, host } = running();
  // Feeds what is sent back into the store, as a push would. Without it there would be no payment
  // notices to count, read or withdraw.
  host.sendNotice.mockImplementation((_topic, _subType, rows) => notices.receive(rows));
  const account = { fundacct: 'A', projectid: 1 };
  const won = { fundacct: 'A', projectid: 1, payamt: 1, hitqty: 500, orderprice: 10 };
  const news = () => [...notices.rows.keys()].filter((kid) => kid.startsWith('payment') && notices.isNews(kid)).length;
  let all = [won];
  Object.assign(host, { hasMenu: () => true, loadAllotments: async () => all });
  Object.assign(host.cache, { getAsset: () => [account] });
  const newsAt = async (day: number, hour: number, minute: number) => {
    clock.advance(new Date(2027, 0, day, hour, minute).getTime() - clock.now());
    await settle();
    return news();
  };
  // The first start saw no menu for issues and so planned no payment check. A new init forgets the
  // day and plans the duties again, now with the menu.
  manager.init();
  expect(await newsAt(2, 0, 5)).toBe(1);
  notices.read();
  all = [won, won];
  // Everything was read before, and a read kid stays read. One unread notice therefore means that
  // the larger debt came under another kid.
  expect(await newsAt(2, 8, 50)).toBe(1);
  // what was told before doesn't stay beside it
  all = [won];
  expect(await newsAt(3, 8, 50)).toBe(1);
  // With nothing owed, the notice left from the day before is marked as read and an empty line
  // clears the status bar. That is why the last text has no amount to find and gives undefined.
  all = [];
  expect(await newsAt(4, 8, 50)).toBe(0);
  const lines = host.sendMarqueeMsg.mock.calls.filter(([, kind]) => kind === 'hitIPO');
  expect(lines.map(([text]) => /[\d,]+\.\d\d/.exec(text)?.[0])).toEqual([
    '5,000.00',
    '10,000.00',
    '5,000.00',
    undefined,
  ]);
});

test('today’s issues are told though the firm doesn’t say what can be put back, and once more when it does', async () => {
  // The first failure still tells the issues, with an empty put-back list. The second is silent,
  // because the tips of this publication are out already; the third answer succeeds and is told
  // with 1 entry, and the later rounds don't ask any more.
  const { clock, host } = running(undefined, [told([], 7), told([], 7), told([{ stkid: 'x' }])]);
  for (let round = 0; round < 5; round++) {
    await settle();
    clock.advance(60_000);
  }
  expect(host.tellTips.mock.calls.map(([{ putOptionList }]) => putOptionList.length)).toEqual([0, 1]);
});

test('who approves and trades hears once of each instruction that waits for him, and no longer than it does', () => {
  const { clock, events, notices, host } = running();
  host.sendNotice.mockImplementation((_topic, _subType, rows) => notices.receive(rows));
  const change = (state: string, userid = 9) =>
    events.emit(
      storeEvent.CalcInstrChange,
      new Map([['i', { kid: 'i', [F.FN_EX_INSTRSTATUS]: state, [F.FN_AWAIT_LIST]: [{ userid }] }]]),
    );
  // Empties the record of calls as it reads it, so each use sees only what was sent since the last
  // one.
  const sent = () => host.sendNotice.mock.calls.splice(0).map(([, subType]) => subType);
  // The instruction waits for user 8 while user 9 is logged in, so nothing may be sent.
  change('03', 8);
  // Each state comes twice but is told once. Moving from '03' to '04' ends the wait for approval,
  // which marks its notice as read, and leaves 1 unread of the 2 sent.
  for (const state of ['03', '03', '04', '04']) change(state);
  expect([sent(), notices.unread]).toEqual([['gg', 'hh'], 1]);
  clock.advance(1000);
  expect(host.showMsgPopup.mock.calls.map(([kind, rows]) => [kind, rows.length])).toEqual([['waiting', 1]]);
  // somebody else carries it out, and it comes back
  change('04', 8);
  expect([notices.unread, host.hideMsgPopup.mock.calls]).toEqual([0, [['waiting']]]);
  // It waits for him a second time. The notice gets a kid with a running number, since under the
  // old one, already read, it would be no news.
  change('04');
  expect([sent(), notices.unread]).toEqual([['hh'], 1]);
});

// The same instruction under operation '3' must carry the withdrawal prefix before its usual name.
test('what is to be taken back isn’t told like an order', () => {
  const nameOf = (operation: string) =>
    waitingNotice({ [F.FN_BSFLAG]: '0B', [F.FN_EX_CURRENT_INSTROPERTYPE]: operation }, 'gg', 'i')[F.FN_BSNAME];
  expect(nameOf('3')).toBe(`撤单：${nameOf('1')}`);
});

test('what was done before its message came is no news', () => {
  const { clock, events, notices, host } = running();
  const change = (state: string) =>
    events.emit(
      storeEvent.CalcInstrChange,
      new Map([['i', { kid: 'i', [F.FN_EX_INSTRSTATUS]: state, [F.FN_AWAIT_LIST]: [{ userid: 9 }] }]]),
    );
  change('03');
  // The wait ends while its notice is still on the way. The manager remembers the kid as over, so
  // when the notice arrives it is marked as read at once and opens no popup.
  change('05');
  notices.receive(host.sendNotice.mock.calls[0]![2]);
  clock.advance(1000);
  expect([notices.unread, host.showMsgPopup.mock.calls]).toEqual([0, []]);
});

test('messages that come together are one popup of their kind, an error without a text is none, and nothing is shown twice', () => {
  const { manager, clock, notices, host } = running();
  const row = (kid: string, NOTICESUBTYPE: string, remark = '') => ({ kid, NOTICESUBTYPE, remark });
  const shown = () => host.showMsgPopup.mock.calls.splice(0).map(([kind, rows]) => [kind, rows.length]);
  notices.receive([row('a', 'b', '成交')]);
  // Comes before the 20 ms of the first message have passed and joins it: 'a' and 'b' make one
  // popup, 'd' another. The error 'c' has no remark and is dropped.
  notices.receive([row('b', 'b', '成交'), row('c', 'jj'), row('d', 'gg')]);
  clock.advance(20);
  // The same text under the same kid is not told again.
  notices.receive([row('a', 'b', '成交')]);
  clock.advance(1000);
  expect(shown()).toEqual([
    ['waiting', 1],
    ['other', 2],
  ]);
  // what he hasn't seen yet counts with what comes
  notices.receive([row('f', 'gg')]);
  clock.advance(1000);
  expect(shown()).toEqual([['waiting', 2]]);
  // Reading one of two shrinks the open popup at once, without waiting for the clock; reading the
  // last one hides it.
  notices.read(['f']);
  expect(shown()).toEqual([['waiting', 1]]);
  notices.read(['d']);
  expect(host.hideMsgPopup.mock.calls).toEqual([['waiting']]);
  // a second login doesn't double them
  manager.init();
  notices.receive([row('e', 'dd', '涨停')]);
  clock.advance(1000);
  expect(shown()).toEqual([['urgent', 1]]);
});

test('no trade takes the place of a failure, and who wants no messages hears of it all the same', () => {
  const { clock, notices, host } = running();
  // Switches popups off for every type; failures and urgent messages must ignore that.
  host.reminding = () => ({ ispopup: false, sound: 'none' });
  const tell = (...rows: TradeRow[]) => {
    notices.receive(rows);
    clock.advance(1000);
    return host.showMsgPopup.mock.calls.splice(0).map(([kind, shown]) => [kind, shown.map(({ kid }: TradeRow) => kid)]);
  };
  const refused = { kid: 'a', NOTICESUBTYPE: 'c', remark: '价格超出涨跌幅限制' };
  // Its title alone makes it a failure. Once the late answer changes the title it leaves the
  // failures, and the popup is shown again with 'a' only.
  const unknown = { kid: 'b', NOTICESUBTYPE: '3', title: '指令结果未知，请核对后再操作', remark: '未收到应答' };
  expect(tell(refused, { kid: 'm', NOTICESUBTYPE: 'b', remark: '成交' })).toEqual([['failed', ['a']]]);
  expect(tell({ kid: 'n', NOTICESUBTYPE: 'b', remark: '成交' })).toEqual([]);
  expect(tell(unknown)).toEqual([['failed', ['a', 'b']]]);
  // more of them have failed for the same reason
  expect(tell({ ...refused, remark: '价格超出涨跌幅限制（共3笔）' })).toEqual([['failed', ['b', 'a']]]);
  // its answer has come late
  expect(tell({ ...unknown, title: '应答已到', remark: '应答已到' })).toEqual([['failed', ['a']]]);
});

test('a refused order whose message was lost with the line is told all the same, and no other one twice', () => {
  // Messages are matched with refusals by instruction. Instruction 7 has refusals 'a' and 'b' but
  // one message, so one refusal, 'b', is left to tell. The message for 'c' of instruction 8 comes
  // after the order itself and must still count, so telling has to wait a while.
  const { clock, events, notices, host } = running();
  const message = (kid: string) => ({ ...refusedOrder(kid), NOTICESUBTYPE: 'c' });
  // two orders of one instruction: the firm's message of the second came, in whichever order
  notices.receive([message('m1')]);
  events.emit(
    storeEvent.OrderChange,
    ['old', 'a', 'b'].map((kid) => refusedOrder(kid)),
  );
  events.emit(storeEvent.OrderChange, [refusedOrder('c', 8), refusedOrder('a')]);
  notices.receive([{ ...message('m2'), instrsno: 8 }]);
  clock.advance(3000);
  expect(host.sendNotice.mock.calls.map(([topic, type, rows]) => [topic, type, rows.length])).toEqual([
    ['instr', 'c', 1],
  ]);
  const [told] = host.sendNotice.mock.calls[0]![2];
  expect(told).toMatchObject({ kid: 'refused-b', title: '委托废单', instrqty: 300, remark: '价格超出涨跌幅限制' });
  // The manager's own message comes back like any other. It must not be taken for the firm's word
  // on 'd', a further refusal of instruction 7.
  notices.receive([{ ...told, NOTICESUBTYPE: 'c' }]);
  // a cancellation that was refused leaves its order at the exchange
  events.emit(storeEvent.OrderChange, [{ ...refusedOrder('e'), cacelflag: 'T' }, refusedOrder('d')]);
  clock.advance(3000);
  expect(host.sendNotice.mock.calls[1]![2]).toMatchObject([{ kid: 'refused-d' }]);
});

test('in a rain of trades what is urgent comes through, and each popup can be read', () => {
  const { clock, notices, host } = running();
  // The messages span 3,000 ms. Popups open at 20, 1,020 and 2,020 ms, as each waits until the one
  // before has had its 1,000 ms. The urgent message of turn 50 arrives at 500 ms and is shown at
  // 1,020, ahead of the trades gathered with it.
  for (let turn = 0; turn < 300; turn++) {
    notices.receive([{ kid: `${turn}`, NOTICESUBTYPE: turn === 50 ? 'dd' : 'b', remark: '成交' }]);
    clock.advance(10);
  }
  const kinds = host.showMsgPopup.mock.calls.map(([kind]) => kind);
  expect(kinds).toEqual(['other', 'urgent', 'other', 'other']);
});
