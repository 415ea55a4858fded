/*
 * Runs ConditionLoads against a real TradeRecords, a hand-moved clock and a fake firm. The firm
 * reads `orders`, `lastsno` and `failing` at each question, so what a test changes counts from the
 * next question on. Every test begins after one good load, with order 7 at status 4 and last
 * number 5, and an empty log of questions. Time passes only through advanceAsync, which sets off
 * the check that runs every ten seconds.
 */
import { ManualClock, PB_LBM, storeEvent, type Told, type TradeRow } from '@ob/trade';
import { beforeEach, expect, test, vi } from 'vitest';
import { ConditionLoads } from './condition-loads';
import { TradeRecords } from './trade-records';

const told = (data: TradeRow[] = [], errcode = 0): Told => ({ errcode, errmsg: '', data, more: [] });
const clock = new ManualClock();
let cache: TradeRecords;
let loads: ConditionLoads;
let orders: TradeRow[];
let lastsno: number;
/**
 * The function number that is answered with an error; 0 for none.
 */
let failing = 0;
let asked: number[];

beforeEach(async () => {
  cache = new TradeRecords();
  [orders, lastsno, failing, asked] = [[{ kid: '7', strategy_status: '4' }], 5, 0, []];
  const ask = async (funcid: number) => {
    asked.push(funcid);
    if (failing === funcid) return told([], 7);
    return told(funcid === PB_LBM.VERIFY_CONDITION_ORDER_DATA ? [{ lastsno }] : orders.map((row) => ({ ...row })));
  };
  loads = new ConditionLoads({ clock, cache, ask });
  loads.start();
  await loads.load();
  asked = [];
  // All tests share one clock, so checks left running would go on asking in later tests.
  return () => loads.dispose();
});

const push = (sno: number, row: TradeRow) => cache.receive({ topic: 'strategy.info', data: [row], sno });
const stateOf = (kid: string) => cache.getConditionOrder().get(kid)?.['strategy_status'];
const SECOND = 1000;

test('while all numbers are there the firm is asked for one alone, and not on a busy day', async () => {
  push(6, { kid: '7', strategy_status: '8' });
  lastsno = 6;
  // The push restarts the 30 quiet seconds, so the checks at 10 and 20 s ask nothing. The one at
  // 30 s is told 6, which is the number known, so no list is asked for.
  await clock.advanceAsync(29 * SECOND);
  expect(asked).toEqual([]);
  await clock.advanceAsync(2 * SECOND);
  expect(asked).toEqual([PB_LBM.VERIFY_CONDITION_ORDER_DATA]);
});

test('a push that was lost is found by the next one, however busy the day is', async () => {
  orders = [
    { kid: '7', strategy_status: '8' },
    { kid: '8', strategy_status: '4' },
  ];
  lastsno = 7;
  // 7 after 5 leaves a hole at 6, so the check at 10 s loads the list without waiting for quiet.
  push(7, { kid: '8', strategy_status: '4' });
  expect(stateOf('7')).toBe('4');
  await clock.advanceAsync(10 * SECOND);
  expect([stateOf('7'), cache.getConditionOrderLastSno()]).toEqual(['8', 7]);
});

test('a list that has none yet says so until all are told', async () => {
  loads.dispose();
  expect(loads.note).toBe('');
  loads.start();
  const notes: string[] = [loads.note];
  loads.onNote(() => notes.push(loads.note));
  await loads.load();
  expect(notes).toEqual(['条件单尚未加载完成，显示的可能不全', '']);
});

test('the first push after a load whose number nobody told is not taken for the next one', async () => {
  failing = PB_LBM.VERIFY_CONDITION_ORDER_DATA;
  await loads.load();
  failing = 0;
  expect(loads.note).not.toBe('');
  orders = [...orders, { kid: '8', strategy_status: '4' }, { kid: '9', strategy_status: '4' }];
  lastsno = 7;
  // A lone 7 has no hole and equals the firm's 7. Only the failure that is still noted makes renew
  // ask for the list, and so find order 8.
  push(7, { kid: '9', strategy_status: '4' });
  expect([await loads.renew(), stateOf('8'), loads.note]).toEqual([true, '4', '']);
});

test('a firm that counts anew is asked once, not again and again', async () => {
  lastsno = 1;
  // The load takes over 1 as the last number, so later checks compare 1 with 1 and leave the list
  // alone.
  push(1, { kid: '7', strategy_status: '8' });
  await clock.advanceAsync(60 * SECOND);
  expect(asked.filter((funcid) => funcid === PB_LBM.QUERY_CONDITION_ORDER_DATA)).toHaveLength(1);
});

test('orders of an account that was taken away may go on, and are there when its user has it back', async () => {
  push(6, { kid: '7', projectid: 1001, strategy_status: '4' });
  cache.setRecordsState('complete');
  orders = [];
  cache.loseRecords(['1001']);
  // The empty answer would mark order 7 as deleted, but ownRecords leaves out rows of an account
  // that the user has lost.
  await loads.load();
  expect(stateOf('7')).toBe('4');
  orders = [7, 8].map((kid) => ({ kid: `${kid}`, projectid: 1001, strategy_status: '8' }));
  await cache.loadApart(['1001'], async () => true);
  await loads.load();
  expect(['7', '8'].map(stateOf)).toEqual(['8', '8']);
});

test('orders that a firm has forgotten while it restarted are not shown as waiting', async () => {
  [orders, lastsno] = [[], 0];
  // At 30 s the firm says 0 where 5 is known. Lower counts as different too, so the list is loaded
  // and order 7, no longer in it, becomes deleted.
  await clock.advanceAsync(40 * SECOND);
  expect(stateOf('7')).toBe('a');
  asked = [];
  await clock.advanceAsync(60 * SECOND);
  expect(asked).not.toContain(PB_LBM.QUERY_CONDITION_ORDER_DATA);
});

test('the last push of the day is missed, too, and orders that the firm has forgotten go', async () => {
  orders = [];
  // The known numbers have no hole, so only the question after 30 quiet seconds shows that 6 was
  // missed.
  lastsno = 6;
  await clock.advanceAsync(40 * SECOND);
  expect(stateOf('7')).toBe('a');
});

test('what is pushed while the answer is on its way is newer', async () => {
  // Not awaited: load listens for pushes before its first question, so both rows below win over
  // the answer. Order 9 isn't in the answer, yet isn't taken for forgotten.
  const loading = loads.load();
  push(6, { kid: '7', strategy_status: '8' });
  push(7, { kid: '9', strategy_status: '4' });
  await loading;
  expect([stateOf('7'), stateOf('9')]).toEqual(['8', '4']);
});

test('lists say so while they could not be asked for, until they could', async () => {
  const notes = vi.fn();
  loads.onNote(notes);
  failing = PB_LBM.QUERY_CONDITION_ORDER_DATA;
  await loads.load();
  expect(loads.note).toContain('条件单未能更新');
  failing = 0;
  await clock.advanceAsync(10 * SECOND);
  // Two calls: one when the load fails, one when the check at 10 s succeeds.
  expect([loads.note, notes.mock.calls.length]).toEqual(['', 2]);
});

test('who needs all of them waits until they have come, and asks no more than the others', async () => {
  failing = PB_LBM.QUERY_CONDITION_ORDER_DATA;
  const complete = vi.fn();
  void loads.complete().then(complete);
  await clock.advanceAsync(5 * SECOND);
  // The two questions are those of the one failed load; complete() then only listens for the note
  // to change.
  expect([asked.length, complete.mock.calls.length]).toEqual([2, 0]);
  failing = 0;
  orders = [{ kid: '8', strategy_status: '4' }];
  await clock.advanceAsync(10 * SECOND);
  expect([stateOf('8'), complete.mock.calls.length]).toEqual(['4', 1]);
});

test('who listens hears of a load also when there are none', async () => {
  orders = [];
  const heard = vi.fn();
  cache.on(storeEvent.CalcConditionOrderChange, heard);
  // With no rows told and none known there is nothing to receive, so the load emits the event
  // itself, with an empty list.
  cache.clearRecords();
  await loads.load();
  expect(heard).toHaveBeenCalledOnce();
});
