/*
 * Drives cancelInstructions with rules from createOrderRules, whose two request functions write
 * down what they were given and answer through a callback. `sent` holds the requests in order.
 * `answers` holds the replies to the coming ones, taken from the front; a request without one is
 * accepted at once. `records` is what the host knows of a row by now, and `pushed` tells that it
 * has changed. The last tests turn to AskedCancels and orderedAgainTips, which send nothing here.
 */
import {
  type Callback,
  Emitter,
  inTheEnd,
  ManualClock,
  READING,
  type RowOutcome,
  summaryOf,
  TIMED_OUT,
  type TradeRow,
} from '@ob/trade';
import { beforeEach, expect, test } from 'vitest';

import type { RulesHost } from '../../rules/common/order-rules-base';
import { createOrderRules } from '../../rules/common/registry';
import { AskedCancels } from './asked-cancels';
import { type CancelHost, cancelInstructions, orderedAgainTips, planStop } from './cancel';

const ME = 7;
/** An instruction whose order waits at the exchange. */
const instr = (instrsno: number, over: TradeRow = {}): TradeRow => ({
  ...{ kid: `${instrsno}_0_600000SS`, instrsno, projectid: 1001, market: '1', stkcode: '600000', bsflag: '0B' },
  ...{ directoperid: ME, flowtype: '0', instrstkstatus: '1', FN_EX_INSTRSTATUS: '08', order_counts: 1 },
  ...{ instrqty: 100, matchqty: 0, instrsubtype: '1', FN_EX_CURRENT_INSTROPERTYPE: '1' },
  ...over,
});
/**
 * Laid over instr, it makes the row a running automatic chase. With algostatus '4' instead,
 * planStop below finds nothing to stop.
 */
const chase = { instrsubtype: '2', algostatus: '2' };

let sent: [what: string, rows: number[], ...flags: unknown[]][];
let answers: ((callback: Callback) => void)[];
let records: Map<unknown, TradeRow>;
let nextPersons: boolean;
const good = (callback: Callback) => callback(null, { errno: 0 });
const numbersOf = (rows: readonly TradeRow[]) => rows.map(({ instrsno }) => Number(instrsno));
const requests = {
  batchCancelInstr(rows: TradeRow[], _flag: string, callback: Callback) {
    sent.push(['cancel', numbersOf(rows)]);
    (answers.shift() ?? good)(callback);
  },
  stopAutoAddOrder(rows: TradeRow[], approve: boolean, cancel: boolean, _flag: string, callback: Callback) {
    sent.push(['stop', numbersOf(rows), approve, cancel]);
    (answers.shift() ?? good)(callback);
  },
};
/**
 * The cast leaves out what these tests don't need. userId gives 7, the directoperid of instr, so
 * its rows count as the user's own.
 */
const rules = createOrderRules({ cache: {}, requests, userId: () => ME } as unknown as RulesHost).instr.common;
const pushed = new Emitter<Iterable<string>>();
/**
 * underWay and asked are shared by the tests. A cancel left unanswered would keep its key in
 * underWay and hold that row back in a later test.
 */
const host: CancelHost = {
  ...{ clock: new ManualClock(), rules, underWay: new Set(), asked: new AskedCancels(new ManualClock(), () => 0) },
  record: (kid) => records.get(kid),
  isResting: () => false,
  onRecords: pushed.event,
  sending() {},
  isSilent: () => true,
  checkNextPersons: async () => nextPersons,
  // A user who agrees. `allows` has to be asked first: when it says no, `confirmed` isn't called
  // and nothing is sent.
  confirm: async ({ rows, allows, confirmed }) => ((await allows(rows)) ? confirmed(rows) : undefined),
};

beforeEach(() => {
  [sent, answers, records, nextPersons] = [[], [], new Map(), true];
});

test('an automatic chase is stopped, and rows of its instruction get no second cancel', async () => {
  // The second row shares the number of the first chase and appears in no request. Instruction 3
  // has flowtype '2': its stop goes out with a last flag of false, apart from that of 1.
  const rows = [instr(1, chase), instr(1, { stkcode: '600001' }), instr(2), instr(3, { ...chase, flowtype: '2' })];
  await cancelInstructions(host, rows);
  expect(sent).toEqual([
    ['stop', [1], false, true],
    ['stop', [3], false, false],
    ['cancel', [2]],
  ]);
});

test('who ends chases cancels nothing else', async () => {
  await cancelInstructions(host, [instr(1, chase), instr(2)], planStop);
  expect(sent).toEqual([['stop', [1], false, true]]);
  // undefined tells that there was nothing to stop, unlike the empty list that comes back when
  // something was held back.
  expect(await cancelInstructions(host, [instr(2), instr(3, { ...chase, algostatus: '4' })], planStop)).toBeUndefined();
});

test('without a question too, a changed next person keeps everything back', async () => {
  nextPersons = false;
  expect(await cancelInstructions(host, [instr(1), instr(2, chase)])).toEqual([]);
  expect(await cancelInstructions({ ...host, isSilent: () => false }, [instr(1)])).toEqual([]);
  expect(sent).toEqual([]);
});

test('what pushes have changed while the user read it is cancelled all the same', async () => {
  // The rows come back as new objects with 50 of 100 matched, so comparing by object would lose
  // them.
  const confirm: CancelHost['confirm'] = ({ rows, confirmed }) =>
    confirmed(rows.map((row) => ({ ...row, matchqty: 50 })));
  const outcomes = await cancelInstructions({ ...host, isSilent: () => false, confirm }, [instr(1, chase), instr(2)]);
  expect(sent).toEqual([
    ['stop', [1], false, true],
    ['cancel', [2]],
  ]);
  expect(outcomes).toHaveLength(2);
});

test("others' instructions and what is over can't be cancelled", async () => {
  const rows = [instr(1, { directoperid: 17 }), instr(2, { matchqty: 100 }), instr(3, { instrstkstatus: '3' })];
  expect(await cancelInstructions(host, rows)).toBeUndefined();
});

test('who presses again before the answer takes back only what he has ticked since', async () => {
  let answer = () => {};
  answers = [(callback) => (answer = () => good(callback))];
  const first = cancelInstructions(host, [instr(1)]);
  expect(await cancelInstructions(host, [instr(1)])).toEqual([]);
  expect([...host.underWay]).toEqual([instr(1)['kid']]);
  // 1 is still under way, so just 2 goes out. After the answer the key of 1 is free and it can be
  // cancelled again, which makes the third request.
  await cancelInstructions(host, [instr(1), instr(2)]);
  answer();
  await first;
  await cancelInstructions(host, [instr(1)]);
  expect(sent).toEqual([
    ['cancel', [1]],
    ['cancel', [2]],
    ['cancel', [1]],
  ]);
});

test('what a chase that is being stopped takes back gets no cancel of its own, nor what was cancelled beside a question', async () => {
  let answer = () => {};
  answers = [(callback) => (answer = () => good(callback))];
  // The second row has a key of its own, so the instruction number is what ties it to the chase.
  const rows = [instr(1, chase), instr(1, { kid: '1_0_600001SS', stkcode: '600001' })];
  const first = cancelInstructions(host, rows);
  expect(await cancelInstructions(host, rows)).toEqual([]);
  const confirm: CancelHost['confirm'] = async ({ rows, confirmed }) => {
    // Not awaited until `confirmed` has run: the same row is then under way from elsewhere, and
    // `confirmed` has to notice that although it wasn't so when the question was put.
    const elsewhere = cancelInstructions(host, [instr(2)]);
    const outcomes = await confirmed(rows);
    await elsewhere;
    return outcomes;
  };
  await cancelInstructions({ ...host, isSilent: () => false, confirm }, [instr(2)]);
  answer();
  await first;
  expect(sent).toEqual([
    ['stop', [1], false, true],
    ['cancel', [2]],
  ]);
});

test('long baskets go in parts, and projects by themselves', async () => {
  // 2500 rows give 1000, 1000 and 500. They share one kid, so dropping duplicates by key would
  // lose nearly the whole basket.
  const basket = Array.from({ length: 2500 }, (_, index) => instr(1, { stkcode: String(600_000 + index) }));
  await cancelInstructions(host, [...basket, instr(1, { projectid: 1002 })]);
  expect(sent.map(([, rows]) => rows.length)).toEqual([1000, 1000, 500, 1]);
});

test('each row has its outcome, which is told once', async () => {
  const lost = { errcode: TIMED_OUT, errmsg: '未收到应答' };
  // errno 0 with a message in the table is a refusal too, as the third outcome shows.
  const line = (errmsg: string) => ({ errno: 0, data: [{ keys: ['errmsg'], rows: [[errmsg]], rownum: 1, colnum: 1 }] });
  // Instructions go out one by one here, so the answers fall to 1 to 5 in this order. The last one
  // doesn't call back.
  answers = [
    good,
    (callback) => callback({ errno: 5, errmsg: '柜台繁忙' }, null),
    (callback) => callback(null, line('指令已全部成交')),
    (callback) => callback(lost),
    () => {},
  ];
  const cancelling = cancelInstructions(
    host,
    [1, 2, 3, 4, 5].map((number) => instr(number)),
  );
  // a push tells of the one whose answer never comes
  await Promise.resolve();
  records.set('5_0_600000SS', instr(5, { instrstkstatus: '3' }));
  // A push carries keys alone, so the record has to be replaced before it fires.
  pushed.fire(records.keys() as Iterable<string>);
  const outcomes = await cancelling;
  expect(outcomes!.map(({ state }) => state)).toEqual(['done', 'refused', 'refused', 'unknown', 'done']);
  expect(summaryOf('撤单', outcomes!)).toEqual({
    kind: 'error',
    text: '撤单：成功 2 条；被拒 2 条（柜台繁忙、指令已全部成交）：600000；结果未知 1 条：600000，请以最新记录为准，核对后再操作',
  });
});

test('who takes back a chase that others carry out hears that its instruction stays, also late, unless the firm takes that back soon', async () => {
  const clock = new ManualClock();
  const row = instr(1, { ...chase, flowtype: '2' });
  const told = async (answer: (callback: Callback) => void) => {
    records.set(row['kid'], row);
    answers = [answer];
    const outcome = cancelInstructions({ ...host, clock }, [row]).then((outcomes) => inTheEnd(outcomes![0]!));
    await clock.advanceAsync(1000);
    return (await outcome).state;
  };
  const later = Promise.resolve({ errno: 0 });
  expect(await told((callback) => callback({ errcode: TIMED_OUT, later }))).toBe('kept');
  expect(await told(good)).toBe('kept');
  // 700 falls within the 1000 that `told` lets pass. No push is fired, so the change has to be
  // found in the record itself.
  clock.after(700, () => records.set(row['kid'], { ...row, instrstkstatus: '3' }));
  expect(await told(good)).toBe('done');
});

test('who has ticked a row beside a chase of its instruction hears that it stays, unless the firm takes that back, too', async () => {
  const clock = new ManualClock();
  const [chased, beside] = [instr(1, chase), instr(1, { kid: '1_0_600001SS', stkcode: '600001' })];
  for (const row of [chased, beside]) records.set(row['kid'], row);
  const told = async () => {
    const outcomes = cancelInstructions({ ...host, clock }, [chased, beside]);
    // Lets the request and its answer go through first, so that the wait for the firm has begun
    // when the clock moves.
    await new Promise(setImmediate);
    await clock.advanceAsync(1000);
    return (await outcomes)!.map(({ row, state }) => [row['stkcode'], state]);
  };
  expect(await told()).toEqual([
    ['600000', 'done'],
    ['600001', 'kept'],
  ]);
  clock.after(700, () => records.set(beside['kid'], { ...beside, instrstkstatus: '3' }));
  // Once the firm has ended the second row as well, it gets no outcome of its own and just the
  // chase is reported.
  expect(await told()).toEqual([['600000', 'done']]);
});

test('who has ticked a row beside a chase that the firm doesn’t stop isn’t told that it has stopped', async () => {
  const clock = new ManualClock();
  const rows = [instr(1, chase), instr(1, { kid: '1_0_600001SS', stkcode: '600001' })];
  for (const row of rows) records.set(row['kid'], row);
  answers = [(callback) => callback({ errno: 5, errmsg: '柜台繁忙' }, null)];
  const outcomes = cancelInstructions({ ...host, clock }, rows);
  await new Promise(setImmediate);
  await clock.advanceAsync(1000);
  const [chased, beside] = (await outcomes)!;
  expect([chased!.state, beside!.state]).toEqual(['refused', 'kept']);
  expect(beside!.reason).not.toContain('停止');
});

test('what was asked to be taken back is open until it has ended, and a refusal counts when it could be read', async () => {
  const clock = new ManualClock();
  const failures: unknown[] = [];
  // Counts one entry per refusal. `resting` starts with 1, which follow notes, so a count of 1
  // later on means nothing new.
  const asked = new AskedCancels(clock, (key) => failures.filter((kid) => kid === key).length);
  const rows = [1, 2, 3, 4, 5].map((number) => instr(number));
  const [taken, refused, late, unknown, resting] = rows as [TradeRow, TradeRow, TradeRow, TradeRow, TradeRow];
  // of a cancel before this one
  failures.push(resting['kid']);
  const outcome = (row: TradeRow, state: RowOutcome['state']): RowOutcome => ({ row, state, reason: '' });
  const ended = new Set<unknown>();
  const open = () => {
    const orders = asked.open(
      (key) => [{ kid: key }],
      ({ kid }) => !ended.has(kid),
    );
    return [orders.asked, orders.refused].map((some) => some.map(({ kid }) => kid));
  };
  const answers = [
    outcome(taken, 'done'),
    outcome(refused, 'refused'),
    { ...outcome(late, 'unknown'), later: Promise.resolve(outcome(late, 'refused')) },
    outcome(unknown, 'unknown'),
    outcome(resting, 'done'),
  ];
  asked.follow(rows, Promise.resolve(answers));
  expect(open()).toEqual([rows.map(({ kid }) => kid), []]);
  await new Promise((resolve) => setImmediate(resolve));
  expect(open()).toEqual([
    [taken['kid'], unknown['kid'], resting['kid']],
    [refused['kid'], late['kid']],
  ]);
  // its exchange takes nothing back at this time
  failures.push(resting['kid']);
  // 2 refusals less the 1 noted make 1, which reaches the 1 order left, so a cancel that was
  // accepted counts as refused from here on.
  expect(open()[1]).toContain(resting['kid']);
  // A refusal is dropped once its age reaches READING exactly; `taken` goes because its order has
  // ended. Neither is true of `unknown`, which stays.
  clock.advance(READING);
  ended.add(taken['kid']);
  expect(open()).toEqual([[unknown['kid']], []]);
});

test('a late refusal says nothing of a cancel that was sent since: an order would stand beside the one that leaves', async () => {
  const asked = new AskedCancels(new ManualClock(), () => 0);
  const row = instr(1);
  const outcome = (state: RowOutcome['state']): RowOutcome => ({ row, state, reason: '' });
  let refuse = (_: RowOutcome) => {};
  const later = new Promise<RowOutcome>((resolve) => (refuse = resolve));
  asked.follow([row], Promise.resolve([{ ...outcome('unknown'), later }]));
  // Following the row again puts a new entry under its key. The late refusal finds another entry
  // than its own and is ignored.
  asked.follow([row], new Promise(() => {}));
  refuse(outcome('refused'));
  await new Promise((resolve) => setImmediate(resolve));
  const open = asked.open(
    () => [row],
    () => true,
  );
  expect(open).toEqual({ asked: [row], refused: [] });
});

test('who takes back single orders hears which of them come again by themselves', () => {
  const rows = [instr(1), instr(2, chase)];
  records = new Map(rows.map((row) => [row['kid'], row]));
  // Orders point to their instruction by instrkid. The second belongs to a chase, hence one of
  // two; the first alone gives no tip.
  const orders = rows.map(({ kid }) => ({ instrkid: kid }));
  const record = (kid: unknown) => records.get(kid);
  expect([orderedAgainTips(orders, record), orderedAgainTips(orders.slice(0, 1), record)]).toEqual([
    expect.stringMatching(/^其中1条属于自动追单/),
    '',
  ]);
});
