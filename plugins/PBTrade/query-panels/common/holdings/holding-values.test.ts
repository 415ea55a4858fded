/*
 * Checks that a price which arrives while nobody watches is kept for the next watcher. The look
 * callback is answered by hand and time moves by a manual clock.
 */
import { ManualClock, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { HoldingValues } from './holding-values';

test('prices that come after a list was closed count as soon as it is opened again', async () => {
  const clock = new ManualClock();
  const row = { kid: '1', projectid: 1, market: '1', stkcode: '600000', stktype: '0', stkholdqty: 100, costprice: 10 };
  const answers: ((prices: readonly TradeRow[]) => void)[] = [];
  const values = new HoldingValues({
    clock,
    cache: {
      ...{ asset: () => undefined, stock: () => undefined, quote: () => undefined, bond: () => undefined },
    } as never,
    records: { all: () => [row], onChange: () => ({ dispose() {} }) },
    ...{
      onQuote: () => ({ dispose() {} }),
      query: async () => [],
      loadBonds: async () => {},
      loadFutures: async () => {},
    },
    look: () => new Promise((resolve) => answers.push(resolve)),
  });
  const first = values.watch();
  // The row already counts as awaited, but its profit stays 0 until a price is there.
  expect(values.of(row)).toMatchObject({ isPriced: false, isAwaited: true, profit: 0 });
  first.dispose();
  answers[0]!([{ market: '1', stkcode: '600000', lastprice: 12 }]);
  // Lets the promise callbacks run while the list is still closed.
  await new Promise((resolve) => setImmediate(resolve));
  values.watch();
  clock.advance(100);
  // 100 held at 12 are worth 1200, and their cost of 100 times 10 leaves 200.
  expect(values.of(row)).toMatchObject({ isPriced: true, value: 1200, profit: 200 });
});
