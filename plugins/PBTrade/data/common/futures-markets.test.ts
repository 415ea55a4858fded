/*
 * Drives FuturesMarkets with a clock that is moved by hand and a stub for the line, so that
 * faults, waiting and pushed rows come in an exact order. One test breaks and mends the line; the
 * other pushes rows of two days and looks at what was merged.
 */
import { ManualClock } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { FuturesMarkets } from './futures-markets';

test('who follows a contract hears why no price comes: first of the line, then of the contract', () => {
  const clock = new ManualClock(0);
  let tell = (_fault: string) => {};
  const markets = new FuturesMarkets({
    clock,
    subscribe(_market, onFault) {
      tell = onFault;
      return { dispose() {} };
    },
  });
  const faults: string[][] = [[], []];
  const onQuote = vi.fn();
  const follow = (at: number) => markets.follow('F', 'IF2701', onQuote, (fault) => faults[at]!.push(fault));
  follow(0);
  tell('未连接');
  follow(1);
  // The fault has ended the first follower's wait, and the second never got one, so a minute adds
  // nothing to what each was told.
  clock.advance(60_000);
  expect(faults).toEqual([['未连接'], ['未连接']]);
  // An empty fault starts the wait of 5000 ms anew for both.
  tell('');
  // a basis is no price, also for who comes later
  markets.receive('F', 'IF2701', { basis: '1.2', isvalidbasis: '1' });
  faults.push([]);
  follow(2);
  clock.advance(60_000);
  expect(faults.map((told) => told.at(-1))).toEqual(['没有行情', '没有行情', '没有行情']);
  expect(onQuote).not.toHaveBeenCalled();
  markets.receive('F', 'IF2701', { lastprice: '4000' });
  // One row reaches each of the three followers once.
  expect(onQuote).toHaveBeenCalledTimes(3);
});

test('a price of another day brings nothing of the day before: no limits, and no basis', () => {
  const markets = new FuturesMarkets({ clock: new ManualClock(0), subscribe: () => ({ dispose() {} }) });
  const onQuote = vi.fn();
  markets.follow('F', 'IF2701', onQuote, () => {});
  markets.receive('F', 'IF2701', { busidate: 20270104, updatetime: 145900, lastprice: 4000, maxrisevalue: 4400 });
  markets.receive('F', 'IF2701', { basis: 12, isvalidbasis: '1' });
  expect(onQuote.mock.lastCall).toMatchObject([{ lastprice: 4000, basis: 12, maxrisevalue: 4400 }]);
  // 20270105 is not 20270104, so nothing of the known quote is merged. The basis row told no day
  // and was.
  markets.receive('F', 'IF2701', { busidate: 20270105, updatetime: 92900, lastprice: 4100 });
  expect(Object.keys(onQuote.mock.lastCall![0]).filter((name) => /basis|max/.test(name))).toEqual([]);
});
