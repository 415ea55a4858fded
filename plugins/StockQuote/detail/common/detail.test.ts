import { expect, it } from 'vitest';
import { overlaysOf, withOverlays } from '../../overlay/common/overlays';
import { joinTrades } from '../../side/common/trades';
import { firstKind, nextPeriod } from './chart-kinds';

it('begins with what the user has chosen for the time of day', () => {
  const settings = { trade_time_index: 'mulday_kline', closed_time_index: 'week_kline' };
  expect([firstKind(settings, true), firstKind(settings, false)]).toEqual(['multi', 'week']);
  expect([firstKind({}, true), firstKind({ closed_time_index: 'gone' }, false)]).toEqual(['time', 'day']);
  expect([nextPeriod('time'), nextPeriod('month'), nextPeriod('60min')]).toEqual(['day', '1min', 'day']);
});

it('keeps the overlays of each security, and forgets those without any', () => {
  const [bank, maker] = [
    { market: 'sh', code: '600000' },
    { market: 'sz', code: '000001' },
  ];
  const index = { market: 'sh', code: '000001', name: '上证指数' };
  const table = withOverlays(withOverlays('broken', bank, [index]), maker, [index]);
  expect(overlaysOf(table, bank)).toEqual([index]);
  const rest = withOverlays(table, bank, []);
  expect([overlaysOf(rest, bank), overlaysOf(rest, maker), rest.length]).toEqual([[], [index], 1]);
});

it('puts new trades on top, and begins anew with an answer or another day', () => {
  const trade = (timevalue: string) => ({ timevalue });
  const all = Array.from({ length: 60 }, (_, at) => trade(`20240105${143000000 - at}`));
  const listed = joinTrades([], all);
  const next = trade('20240105143001000');
  expect([listed.length, joinTrades(listed, [next]).length, joinTrades(listed, [next])[0]]).toEqual([50, 50, next]);
  expect(joinTrades(listed, [trade('20240108093001000')])).toHaveLength(1);
  expect([joinTrades(listed, all.slice(5, 7)).length, joinTrades(listed, [])]).toEqual([2, listed]);
});
