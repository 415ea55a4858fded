/*
 * Exercises both roles of `ToldAlgorithms`: laying the last told parameters over a record that
 * lags behind, and warning while an earlier change has no known result. The tests swap the
 * `record` variable, which the instance reads anew through its callback.
 */
import { type LbmAnswer, OriParamValue, TIMED_OUT, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { ToldAlgorithms } from './told-algorithms';

test('who changes one thing more before the record tells of the first change doesn’t take that back', () => {
  const recordOf = (TimeEnd: string, instrprice: number): TradeRow => ({
    ...{ kid: '1', instrprice, paramvaluestk: JSON.stringify({ StkAlgoParam: { TimeEnd } }) },
  });
  let record = recordOf('11:00', 10);
  const told = new ToldAlgorithms(() => record);
  const push = (next: TradeRow) => {
    record = next;
    told.heard(new Map([['1', record]]));
  };
  const shown = () => {
    const { instrprice, paramvaluestk } = told.latest(record);
    return [OriParamValue.getVal(paramvaluestk, OriParamValue.Module.StkAlgoParam)['TimeEnd'], instrprice];
  };
  // The trailing call says that the firm has taken the change; without it `latest` would still
  // show 11:00 and 10.
  told.telling([record], { TimeEnd: '14:00' }, 11)();
  // it trades on, and its record is from before
  push({ ...record, matchqty: 100 });
  expect(shown()).toEqual(['14:00', 11]);
  push(recordOf('14:00', 11));
  // another terminal has had it as it was
  push(recordOf('11:00', 10));
  expect(shown()).toEqual(['11:00', 10]);
  // the record was faster than the answer
  const isTold = told.telling([record], { TimeEnd: '14:30' });
  push(recordOf('14:30', 10));
  // The record has moved on from 11:00, so nothing is kept; otherwise 14:30 would cover the 11:00
  // pushed next.
  isTold();
  push(recordOf('11:00', 10));
  expect(shown()).toEqual(['11:00', 10]);
});

test('who changes it once more while nobody knows of the change before is asked, until that is answered or his records show it', async () => {
  let record: TradeRow = { kid: '1', instrprice: 10 };
  const told = new ToldAlgorithms(() => record);
  const asked: boolean[] = [];
  const look = async () => {
    // Lets the chained promises settle first, so that the doubt reflects the answer.
    await new Promise(setImmediate);
    asked.push(told.doubtAbout([record]) !== '');
  };
  let answer = (_: LbmAnswer) => {};
  const change = () => {
    const later = new Promise<LbmAnswer>((resolve) => (answer = resolve));
    // The answer is a timeout at once, while `later` stays open until `answer` is called.
    told.sending([record], Promise.resolve([{ errcode: TIMED_OUT, later }]));
  };
  await look();
  change();
  await look();
  answer({ errcode: 0 });
  await look();
  change();
  await look();
  // The price is now 11 against the 10 noted on sending, so the change counts as shown though it
  // is never answered.
  record = { ...record, instrprice: 11 };
  await look();
  expect(asked).toEqual([false, true, false, true, false]);
});
