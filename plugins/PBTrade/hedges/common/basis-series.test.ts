import type { CachedQuote } from '@ob/trade';
import { ManualClock, toDisposable } from '@ob/trade';
import { expect, test } from 'vitest';
import { BasisSeries } from './basis-series';

function seriesOf(clock: ManualClock) {
  const contract = { market: 'F', stkcode: 'IF2601' };
  let hear = (_quote: CachedQuote) => {};
  const follow = (_stock: unknown, onQuote: typeof hear) => {
    hear = onQuote;
    return toDisposable(() => {});
  };
  const series = new BasisSeries(contract, { follow }, clock);
  return { series, tell: (quote: object) => hear({ ...contract, ...quote }) };
}

test('a basis that holds no more is not shown as the last one', () => {
  const clock = new ManualClock(0);
  const { series, tell } = seriesOf(clock);
  const seen = ['0', '1', '0', '0', '1'].map((isvalidbasis, index) => {
    clock.advance(1000);
    tell({ isvalidbasis, basis: index });
    return series.last;
  });
  expect(seen).toEqual([undefined, 1, undefined, undefined, 4]);
  expect(series.points.map(({ basis }) => basis)).toEqual([1, undefined, 4]);
});

test('highest and lowest are those of the day, also for who stays on overnight', () => {
  const clock = new ManualClock(new Date(2027, 0, 4, 14, 59).getTime());
  const { series, tell } = seriesOf(clock);
  tell({ isvalidbasis: '1', basis: 90 });
  clock.advance(19 * 3_600_000);
  for (const basis of [3, 5]) {
    clock.advance(1000);
    tell({ isvalidbasis: '1', basis });
  }
  expect(series.range).toEqual({ low: 3, high: 5 });
});

test('a clock that is set back leaves no line that runs backwards', () => {
  const clock = new ManualClock(10_000);
  const { series, tell } = seriesOf(clock);
  for (const [basis, now] of [10_000, 11_000, 90_000, 12_000].entries()) {
    clock.setNow(now);
    tell({ isvalidbasis: '1', basis });
  }
  expect(series.points.map(({ time, basis }) => [time, basis])).toEqual([
    [10_000, 0],
    [11_000, 1],
    [12_000, 3],
  ]);
});
