/*
 * Checks how typed settings decide whether an order is split, and how the runner sends the pieces,
 * gives up an order and reports its outcomes. Time is a clock moved by hand, so the moment of a
 * piece can be compared exactly. Sending is played by functions that note what they get and answer
 * as the test needs. Outcomes arrive through promises, so these have to settle before a test looks
 * at them.
 */
import { ManualClock, type RowOutcome, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { SplitOrderRunner, StockOptionSplitOrderSettings, withAccounts } from './split-orders';

test('what is typed becomes a number within its range, is kept at once, and decides how an order is split', () => {
  const kept = new Map<string, unknown>();
  const store = { get: (key: string) => kept.get(key), set: (key: string, value: unknown) => kept.set(key, value) };
  const settings = new StockOptionSplitOrderSettings(store);
  expect(settings.activeFor('2', 1000)).toBeUndefined();
  settings.toggleChecked('2', true);
  const typed = (text: string) => {
    settings.onChangeUnit('2', text);
    settings.onChangeInterval('2', text);
    return [settings.config['2']?.unit, settings.config['2']?.interval];
  };
  // Text without digits counts as 0; 20000 fits the range of a piece but is cut to 10000 as an
  // interval; 99999999 is cut in both.
  expect([typed('abc'), typed('20000'), typed('99999999')]).toEqual([
    [0, 0],
    [20_000, 10_000],
    [1_000_000, 10_000],
  ]);
  // The comma is dropped and the digits join, so the unit is 50, which the second object reads
  // from the same store.
  settings.onChangeUnit('2', '5,0');
  const again = new StockOptionSplitOrderSettings(store);
  // one more than a piece is split; a followed price is a limit, and the market's has no setting of its own
  const isSplit = (mode: string, qty: number) => again.activeFor(mode, qty) !== undefined;
  expect([isSplit('2', 50), isSplit('2', 51), isSplit('3', 51), isSplit('1', 51)]).toEqual([false, true, true, false]);
  expect([again.isOn('2'), again.isOn('3')]).toEqual([true, false]);
});

test('pieces go out when they are due, each once, and the whole is told at its end', async () => {
  const clock = new ManualClock(1000);
  const runner = new SplitOrderRunner(clock);
  const sent: [number, unknown, unknown][] = [];
  const told: Record<string, string[]> = {};
  const place = (name: string, qty: number, interval: number) =>
    runner.doSplitOrder({
      rows: [{ projectid: name, qty }],
      setting: { unit: 50, interval },
      async send(rows) {
        for (const row of rows) sent.push([clock.now(), row['projectid'], row['qty']]);
        return rows.map((row: TradeRow): RowOutcome => ({ row, state: 'done', reason: '' }));
      },
      ended: (outcomes) => (told[name] = outcomes.map(({ state, row }) => `${state} ${row['qty']}`)),
    });
  place('a', 120, 250);
  clock.advance(100);
  place('b', 100, 250);
  place('c', 60, 0);
  // At 1100 four are out: the first of a, the first of b, and both of c, whose interval is 0. Two
  // of a and one of b wait.
  expect([sent.length, runner.taskSize]).toEqual([4, 3]);
  clock.advance(1000);
  expect(sent).toEqual([
    [1000, 'a', 50],
    ...[[1100, 'b', 50] as const, [1100, 'c', 50] as const, [1100, 'c', 10] as const],
    ...[[1250, 'a', 50] as const, [1350, 'b', 50] as const, [1500, 'a', 20] as const],
  ]);
  expect([runner.taskSize, clock.pending]).toEqual([0, 0]);
  await Promise.resolve().then(() => {});
  // Outcomes pass through several promises; setImmediate comes after these have settled.
  await new Promise((resolve) => setImmediate(resolve));
  expect(told['a']).toEqual(['done 50', 'done 50', 'done 20']);

  // who leaves, and a machine that slept, sends nothing more
  place('d', 200, 1000);
  runner.runnerEnd('已退出');
  place('e', 200, 1000);
  // The hour asleep makes the rest of e far more than 5 seconds late, so the next run keeps it
  // back; the rest of d was given up by runnerEnd.
  clock.sleep(3_600_000);
  clock.advance(1000);
  await new Promise((resolve) => setImmediate(resolve));
  expect([told['d'], told['e']]).toEqual(Array(2).fill(['done 50', 'kept 50', 'kept 50', 'kept 50']));
});

test('after a refused piece its account gets no more of the order, and the others go on', async () => {
  const nameOf = ({ projectid }: TradeRow) => (projectid === 1 ? '一号' : '二号');
  const clock = new ManualClock();
  const runner = new SplitOrderRunner(clock);
  const sent: unknown[] = [];
  let told: string[] = [];
  runner.doSplitOrder({
    rows: [
      { projectid: 1, qty: 150 },
      { projectid: 2, qty: 150 },
    ],
    setting: { unit: 50, interval: 250 },
    async send(rows) {
      sent.push(rows.map(({ projectid }) => projectid));
      return rows.map((row) => ({
        row,
        state: row['projectid'] === 1 ? 'refused' : 'done',
        reason: row['projectid'] === 1 ? '资金不足' : '',
      }));
    },
    ended: (outcomes) => (told = withAccounts(outcomes, nameOf).map(({ state, reason }) => `${state} ${reason}`)),
  });
  // The async advance lets an answer arrive before the next piece is due. Without that the refusal
  // wouldn't be known yet, and account 1 would be sent again.
  await clock.advanceAsync(1000);
  expect(sent).toEqual([[1, 2], [2], [2]]);
  const stopped = 'kept 一号：前一笔未成功：资金不足';
  // Within a piece the rows that were sent come before those kept back, so from the second piece
  // on account 2 stands before account 1.
  expect(told).toEqual(['refused 一号：资金不足', 'done ', 'done ', stopped, 'done ', stopped]);
});

test('while the firm says nothing the rest of an order is not piled up', async () => {
  const clock = new ManualClock();
  const runner = new SplitOrderRunner(clock);
  const sent: number[] = [];
  let answer = () => {};
  const silence = new Promise<void>((resolve) => (answer = resolve));
  let told: string[] = [];
  runner.doSplitOrder({
    rows: [{ projectid: 1, qty: 500 }],
    setting: { unit: 50, interval: 1000 },
    async send(rows) {
      sent.push(clock.passed());
      await silence;
      return rows.map((row) => ({ row, state: 'unknown', reason: '' }));
    },
    ended: (outcomes) => (told = outcomes.map(({ state }) => state)),
  });
  await clock.advanceAsync(60_000);
  // Ten pieces are due from 0 to 9000. At 5000 the first has waited exactly 5000, which is not yet
  // too long; at 6000 it is, and the four that are left are given up.
  expect([sent.at(-1), runner.taskSize]).toEqual([5000, 0]);
  answer();
  await clock.advanceAsync(1);
  expect(told).toEqual([...Array(6).fill('unknown'), ...Array(4).fill('kept')]);
});
