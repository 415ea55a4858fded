/*
 * Runs the calculation flow and the record cache together on a clock that is moved by hand, so
 * that the moment of an event can be checked to the millisecond. Records pushed into the cache
 * reach the flow, which works out groups, schemes and money and emits its events through the same
 * cache, where a listener notes them. The later tests turn to the cache itself: whether an
 * account's records are known while loads begin, end or break off.
 */
import { PBDicts as F, ManualClock, type StoreEvent, storeEvent, type TradeRow } from '@ob/trade';
import { expect, it, vi } from 'vitest';
import { CalcFlow } from './calc-flow';
import { type BaseInfo, TradeCacheStore } from './trade-cache-store';

const START = 1_700_000_000_000;

function open() {
  const clock = new ManualClock(START);
  const cache = new TradeCacheStore({ data: { asset: [], fund: [] } } as unknown as BaseInfo);
  const mustRestart = vi.fn();
  const instructionProjects = {};
  const flow = new CalcFlow({ clock, cache, mustRestart, instructionProjects });
  // The flow needs the cache in its constructor, so the cache can be given the flow only
  // afterwards. Without this, pushed records would not reach the calculations.
  cache.feed(flow);
  const heard: { at: number; event: StoreEvent; kids: string[]; rows: Map<string, TradeRow> }[] = [];
  for (const event of [
    ...[storeEvent.CalcInstrChange, storeEvent.CalcOrderChange, storeEvent.CalcInstrGroupHedgeNoDetailChange],
    ...[storeEvent.CalcStkholdChange, storeEvent.CalcFundProjectCombChange],
  ]) {
    // `kids` is copied when the event comes, while `rows` stays the very map that was emitted, so
    // a test can tell whether it was changed later.
    cache.on<Map<string, TradeRow>>(event, (rows) =>
      heard.push({ at: clock.now() - START, event, kids: [...rows.keys()], rows }),
    );
  }
  return { clock, cache, flow, heard, mustRestart, instructionProjects };
}

const instr = (kid: string, more: TradeRow = {}): TradeRow => ({ kid, instrsno: 7, instrsnomodi: 0, ...more });
const push = (cache: TradeCacheStore, topic: string, ...data: TradeRow[]) => cache.receive({ topic, data });

it('tells a burst once, 5 ms after its last change, and 80 ms after its first at the latest', () => {
  const { clock, cache, heard } = open();
  push(cache, 'instr', instr('a'));
  clock.advance(3);
  push(cache, 'instr', instr('b'));
  clock.advance(100);
  expect(heard).toMatchObject([{ at: 8, event: storeEvent.CalcInstrChange, kids: ['a', 'b'] }]);
  heard.length = 0;

  // Orders come every 4 ms, so the 5 ms of quiet don't pass before the last one. The first, at 0,
  // sets the limit at 80; the one pushed at 80 opens the next burst, until 160; the last comes at
  // 196 and is told at 201.
  for (let turn = 0; turn < 50; turn++) {
    push(cache, 'order', { kid: `o${turn}` });
    clock.advance(4);
  }
  clock.advance(10);
  // The clock stood at 3 + 100 = 103 when the orders began.
  const times = heard.map(({ at }) => at - 103);
  expect(times).toEqual([80, 160, 201]);
  expect(heard.flatMap(({ kids }) => kids)).toHaveLength(50);
  expect(new Set(heard.map(({ event }) => event))).toEqual(new Set([storeEvent.CalcOrderChange]));
});

it('gives each listener a whole map that stays as it was, also when it brings the next change itself', () => {
  const { clock, cache, heard } = open();
  const first = cache.on(storeEvent.CalcInstrChange, () => {
    first.dispose();
    // This push happens while the event for `a` is being emitted. The flow has put new maps in
    // place by then, so `b` lands in the next burst and not in the map that listeners already
    // hold.
    push(cache, 'instr', instr('b'));
  });
  push(cache, 'instr', instr('a'));
  clock.advance(100);
  expect(heard.map(({ rows }) => [...rows.keys()])).toEqual([['a'], ['b']]);
});

/**
 * Both the type and the hedge flag are needed for an instruction to be put into a group. The parts
 * share instrsno 7 and instrsnomodi 0, which makes the group's key 7_0.
 */
const hedge = (kid: string, more: TradeRow): TradeRow =>
  instr(kid, { instrtype: '2', ishedgestategy: '1', projectid: 1001, instrqty: 100, matchqty: 0, ...more });

it.each([
  ['one flag', ['0B', '0B'], '0B'],
  ['two that buy', ['0B', '0D'], '4444'],
  ['both sides', ['0B', '0S'], '9999'],
])('a hedge basket with %s', (_what, flags, expected) => {
  const { clock, cache, heard, instructionProjects } = open();
  push(cache, 'instr', ...flags.map((bsflag, index) => hedge(`d${index}`, { bsflag })));
  clock.advance(10);
  const group = cache.getInstrGroup().get('7_0')!;
  expect(group).toMatchObject({ kid: '7_0', bsflag: expected, instrqty: 200, projectid: 1001 });
  expect(instructionProjects).toEqual({ '7_0': 1001 });
  // The event carries a copy of the group without its parts. The cached group goes on changing,
  // which is why matchqty becomes 60 there and stays 0 in this copy.
  const told = heard.find(({ event }) => event === storeEvent.CalcInstrGroupHedgeNoDetailChange)!.rows.get('7_0')!;
  expect(told).toMatchObject({ bsflag: expected, instrDetail: null });

  // a change of one part changes the sums by what is new in it
  push(cache, 'instr', { kid: 'd1', matchqty: 60, [F.FN_EX_INSTRSTATUS]: '03' });
  clock.advance(10);
  expect(group).toMatchObject({ matchqty: 60, instrqty: 200, [F.FN_EX_INSTRSTATUS]: '03' });
  expect(told).toMatchObject({ matchqty: 0 });
});

it('sums the holdings of a scheme every 3 seconds, a short one against the others', () => {
  const { clock, cache, flow, heard } = open();
  const held = (kid: string, more: TradeRow): TradeRow => ({
    ...{ kid, fundid: 1, projectid: 2, combid: 0, schemeid: 5, schemename: '甲', direction: 'B', baseqty: 100 },
    ...more,
  });
  // Long holdings add and short ones subtract: 0.1 + 0.2 - 0.1 is expected to be exactly 0.2,
  // which plain floating point would miss. `d` has no quantity at all and was not in the scheme
  // before, so its 9 is left out, though the event still names it.
  push(cache, 'stkhold', held('a', { stkmktvalue: 0.1 }), held('b', { stkmktvalue: 0.2 }));
  push(cache, 'stkhold', held('c', { direction: 'S', stkmktvalue: 0.1 }), held('d', { baseqty: 0, stkmktvalue: 9 }));
  flow.runInstrCalcInterval();
  expect(cache.getSchemeGroup('1_2_0_5')).toMatchObject({ schemename: '甲', stkmktvalue: 0.2 });
  expect(heard).toMatchObject([{ event: storeEvent.CalcStkholdChange, kids: ['a', 'b', 'c', 'd'] }]);
  push(cache, 'stkhold', { kid: 'b', stkmktvalue: 1.2 }, held('e', { schemeid: 0, stkmktvalue: 4 }));
  clock.advance(2999);
  expect(cache.getSchemeGroup('1_2_0_5')).toMatchObject({ stkmktvalue: 0.2 });
  clock.advance(3001);
  // The new value of `b` replaces its old one: 0.1 + 1.2 - 0.1 = 1.2. The count is 3 because `a`,
  // `b` and `c` belong to the scheme and `d` never entered it.
  expect(cache.getSchemeGroup('1_2_0_5')).toMatchObject({ stkmktvalue: 1.2, [F.FN_EX_SCHEME_HOLD_CNT]: 3 });
  expect(cache.getSchemeGroup('1_2_0_0')).toMatchObject({ schemename: '无组合', stkmktvalue: 4 });
  push(cache, 'stkhold', { kid: 'b', schemename: '乙' });
  clock.advance(3000);
  // The row asked about still says 甲, so the answer 乙 must come from what the cache knows of the
  // scheme.
  const names = [cache.getSchemeGroup('1_2_0_5')![F.FN_SCHEMENAME], cache.schemeName(held('b', {}))];
  expect(names).toEqual(['乙', '乙']);
});

it("tells a day trader's money at once, everybody else's with the next cycle", () => {
  const { clock, cache, flow, heard } = open();
  flow.runInstrCalcInterval();
  push(cache, 'asset', { kid: 'x', projectid: 2, t1insassetavl: '5' });
  clock.advance(100);
  expect(heard).toEqual([]);
  clock.advance(2900);
  expect(heard).toMatchObject([{ at: 3000, event: storeEvent.CalcFundProjectCombChange }]);
  // The calculation writes into the cached record: the text '5' becomes a number, and a missing
  // amount becomes 0.
  expect(cache.getFundProjectComb(2)).toMatchObject({ t1insassetavl: 5, buybal: 0 });
  flow.setIsT0User(true);
  push(cache, 'asset', { kid: 'x', projectid: 2, t1insassetavl: 6 });
  // The clock has not moved since the push, so the second event came within the call itself.
  expect(heard).toHaveLength(2);
});

it('is started again when its pulse is away, and asks for a restart the third time in a row', () => {
  const { clock, flow, mustRestart } = open();
  // Each call adds to the time that the one before it made up, because `passed` is already mocked
  // then. The pulse's timer doesn't fire, so its last beat stays at 1000 ms throughout.
  const stall = (ms: number) => {
    // time goes by without a timer
    vi.spyOn(clock, 'passed').mockReturnValue(clock.passed() + ms);
    flow.validInterval();
  };
  // Before the pulse has beaten once there is nothing to measure from, so this must not count as a
  // stall.
  flow.validInterval();
  flow.runInstrCalcInterval();
  clock.advance(1000);
  stall(10_001);
  expect(flow.instrCalcErrInfo.errCnt).toBe(1);
  // A further stall counts only if it comes 7 to 13 seconds after the last one counted. 5 seconds
  // is outside that, so the count goes back to 0.
  stall(5000);
  expect(flow.instrCalcErrInfo.errCnt).toBe(0);
  stall(10_000);
  // what waited for a page that was busy comes all at once
  for (let late = 0; late < 5; late++) flow.validInterval();
  stall(10_000);
  expect(mustRestart).not.toHaveBeenCalled();
  // Stalls 10 seconds apart now bring the count from 1 over 2 to 3, the limit. After that the flow
  // no longer restarts itself, and later reports are ignored.
  stall(10_000);
  expect(mustRestart).toHaveBeenCalledOnce();
  stall(10_000);
  expect([mustRestart.mock.calls.length, flow.isCloseWebSocket]).toEqual([1, true]);
});

it('knows nothing of what an account held before its user lost it, and all that comes anew', () => {
  const { clock, cache, flow } = open();
  const held = (projectid: number, stkcode: string, stkholdqty: number) =>
    push(cache, 'stkhold', { kid: `${projectid}:${stkcode}`, projectid, market: '1', stkcode, stkholdqty, baseqty: 1 });
  const schemes = () =>
    [...cache.getSchemeGroup().values()].map((scheme) => [scheme['projectid'], Object(scheme['schemeDetail']).size]);
  held(1, '600000', 100);
  held(1, '600001', 100);
  held(2, '600000', 100);
  flow.runInstrCalcInterval();
  // The account is given as text here and as a number in the records; both must mean the same one.
  cache.forgetHoldings('1');
  const known = () =>
    [1, 2].map((projectid) => cache.holdingsOf(projectid, '1', '600000').map((row) => row['stkholdqty']));
  expect([known(), cache.holdingsIn(1), cache.getStkhold().size]).toEqual([[[], [100]], [], 1]);
  expect(schemes()).toEqual([[2, 1]]);
  held(1, '600000', 70);
  expect(known()).toEqual([[70], [100]]);
  clock.advance(3000);
  // Account 1 has one holding in its new scheme, not two: 600001 has not come again. It stands
  // last because its scheme was made anew.
  expect(schemes()).toEqual([
    [2, 1],
    [1, 1],
  ]);
});

it('doesn’t know what an account holds while its records are loaded by themselves, though its money is there', async () => {
  const { cache } = open();
  const isUnknown = () => [1, 2].map((projectid) => cache.lacksRecords(projectid));
  cache.setRecordsState('complete');
  push(cache, 'asset', { projectid: 1 });
  expect(isUnknown()).toEqual([false, true]);
  let end = (_isWhole: boolean) => {};
  const loading = cache.loadApart(['2'], () => new Promise((resolve) => (end = resolve)));
  // Lets `loadApart` call the loader, which puts the real resolver into `end`. Calling `end`
  // earlier would do nothing, and `loading` would not settle.
  await Promise.resolve();
  push(cache, 'asset', { projectid: 2 });
  expect(isUnknown()).toEqual([false, true]);
  end(true);
  await loading;
  expect(isUnknown()).toEqual([false, false]);
  // the line broke behind its money: the rest comes with all records
  const broken = cache.loadApart(['2'], async () => false);
  await new Promise(setImmediate);
  expect(isUnknown()).toEqual([false, true]);
  cache.setRecordsState('loading');
  await new Promise(setImmediate);
  cache.setRecordsState('complete');
  await broken;
  expect(isUnknown()).toEqual([false, false]);
});

it('tells once that an account’s money has come after all others', () => {
  const { cache } = open();
  const heard = vi.fn();
  cache.onOwnRecords(heard);
  push(cache, 'asset', { projectid: 1 });
  cache.setRecordsState('complete');
  expect([cache.lacksRecords(2), heard.mock.calls.length]).toEqual([true, 0]);
  // Account 1 was known before and the second record of 2 brings nothing new, so one call is left.
  for (const projectid of [1, 2, 2]) push(cache, 'asset', { projectid });
  expect([cache.lacksRecords(2), heard.mock.calls.length]).toEqual([false, 1]);
});

it('doesn’t know what an account holds that its user has just been given until a load that has begun since has ended', async () => {
  const { cache } = open();
  cache.setRecordsState('complete');
  let end = (_isWhole: boolean) => {};
  const load = () => cache.loadApart(['2'], () => new Promise((resolve) => (end = resolve)));
  const before = load();
  await new Promise(setImmediate);
  cache.forgetHoldings('2');
  // others are loaded first, and somebody trades it meanwhile
  push(cache, 'asset', { projectid: 2 });
  // This load began before the holdings were forgotten, so its end proves nothing about the
  // account, and neither does the money pushed meanwhile.
  end(true);
  await before;
  expect(cache.lacksRecords(2)).toBe(true);
  const anew = load();
  await new Promise(setImmediate);
  end(true);
  await anew;
  expect(cache.lacksRecords(2)).toBe(false);
});

it('loads an account that its user is given while all records load behind these: they may not have its own', async () => {
  const { cache } = open();
  const load = vi.fn(async () => true);
  const loading = cache.loadApart(['2'], load);
  await Promise.resolve();
  // The records have not been set to complete yet, so the load has to wait for that.
  expect(load).not.toHaveBeenCalled();
  cache.setRecordsState('complete');
  await loading;
  expect(load).toHaveBeenCalledOnce();
});
