/*
 * Checks the exact refusal texts of algorithmRefusal, and the moments and running sums of
 * slicesOf, against a fixed clock at ten in the morning, local time.
 */
import { expect, test } from 'vitest';
import { algorithmRefusal, slicesOf } from './algorithms';

const now = new Date(2024, 0, 5, 10).getTime();
const times = { TimeStart: '20240105-09:30:00', TimeEnd: '20240105-10:10:00' };
/**
 * The algorithm's id stands both on the row and inside the JSON; giving only the row another one
 * produces the mismatch case.
 */
const lineOf = (params: object, strategy_id: unknown = 8002) => ({
  ...{ instrsubtype: 'a', strategy_id },
  paramvaluestk: JSON.stringify({ StkAlgoParam: { strategy_id: '8002', hidden: [], ...params } }),
});

test.each([
  ['', lineOf(times)],
  ['未知的算法：7', lineOf(times, 7)],
  ['QX TWAP：未知的参数Speed', lineOf({ ...times, Speed: 1 })],
  ['QX TWAP：参数TimeEnd未填写', lineOf({ ...times, TimeEnd: '' })],
  ['QX TWAP：参数TimeStart有误（20240105-25:00:00）', lineOf({ ...times, TimeStart: '20240105-25:00:00' })],
  ['QX TWAP：参数TimeEnd已过', lineOf({ ...times, TimeEnd: '20240105-09:59:59' })],
  ['QX VWAP：参数属于另一算法8002', lineOf(times, 8001)],
  [
    'QX VWAP：参数ParticipationRate有误（0.6）',
    lineOf({ ...times, strategy_id: '8001', ParticipationRate: '0.6' }, 8001),
  ],
  ['指令类型不是算法指令，不能指定算法8002', { ...lineOf(times), instrsubtype: '1' }],
])('says "%s"', (refusal, line) => {
  expect(algorithmRefusal(line, now)).toBe(refusal);
});

test('slices are whole units, spread over the time that is left, and come to the whole', () => {
  // 350 in units of 100 allows three slices. The start has passed, so they share the ten minutes
  // left; 116.7 and 233.3 round down to 100 and 200, and the last takes the odd 50.
  const { slices, ends } = slicesOf({ ...lineOf(times), orderqty: 0 }, 350, 100, now);
  expect(slices.map(({ at, sum }) => [(at - now) / 60_000, sum])).toEqual([
    [0, 100],
    [expect.closeTo(10 / 3), 200],
    [expect.closeTo(20 / 3), 350],
  ]);
  expect(ends - now).toBe(600_000);
});
