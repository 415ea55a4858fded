import { type TradeRow, toDataset } from '@ob/trade';
import { expect, test } from 'vitest';
import { UntoldInstrs } from '../../data/common/untold-instrs';
import { isSZFixedIncomeTradeCancel, ReleaseTerms, releaseDoubt, releaseOrderOf } from './trade-release';

test('a release goes the way of the trade that it ends, under the number of its match', () => {
  const instr = { kid: 'a', instrprice: '101.5', instrqty: '300' };
  const [bought, sold] = ['0B', '0S'].map((bsflag) => releaseOrderOf({ ...instr, bsflag }, [{ business_id: 'm7' }]));
  expect(bought).toMatchObject({ bsFlag: 'CE', business_id: 'm7', price: 101.5, num: 300 });
  expect(sold!['bsFlag']).toBe('CJ');
  expect(['CE', 'CJ', '0B'].map((bsflag) => isSZFixedIncomeTradeCancel({ bsflag }))).toEqual([true, true, false]);
});

test('who releases a trade without its number or a reason reads that before he agrees', () => {
  const terms = new ReleaseTerms();
  expect(terms.tips).toBe('约定编号未填入，请您确认核实。');
  terms.set({ tradeCancelNo: '8899' });
  expect(terms.tips).toBe('解除原因未填入，请您确认核实');
  terms.set({ tradeCancelReason: '录入错误' });
  expect(terms.tips).toBe('');
});

const trade = { kid: 'a', projectid: 1001, market: '0', stkcode: '148002', bsflag: 'BO', instrqty: 300 };
const release = { ...trade, kid: 'r', bsflag: 'CJ', matchqty: 0 };
const match = (matchtype: string) => ({ business_id: 'm7', matchtype });

test.each<readonly [what: string, instrs: TradeRow[], matches: TradeRow[], isAsked: boolean]>([
  ['nobody has asked for it', [trade], [match('0')], false],
  ['a colleague’s wish waits for its approver', [trade, release], [match('0')], true],
  ['another trade is being released', [trade, { ...release, instrqty: 200 }], [match('0')], false],
  ['the other side has been asked', [trade], [match('H')], true],
  ['it is done', [trade, { ...release, matchqty: 300 }], [match('J')], true],
  ['the other side has refused, and nothing is under way', [trade, { ...release, matchqty: 300 }], [match('0')], false],
])('who releases a trade is asked first where it may be a repetition: %s', (_what, instrs, matches, isAsked) => {
  const records = new Map<unknown, TradeRow>();
  const cache = { getInstr: () => records, getMatchByInstrkid: () => matches, untold: new UntoldInstrs() } as never;
  const before = releaseDoubt(cache, [trade]);
  for (const instr of instrs) records.set(instr['kid'], instr);
  expect(releaseDoubt(cache, [trade]).text !== '').toBe(isAsked);
  // what comes while he reads holds it back, too
  if (matches[0]!['matchtype'] === '0') expect(before.cameSince([trade])).toEqual(isAsked ? [trade] : []);
});

test('who releases a trade once more is asked from when the first release leaves, also where he has said no as it arrived', () => {
  const untold = new UntoldInstrs();
  const records = new Map<unknown, TradeRow>();
  const cache = { getInstr: () => records, getMatchByInstrkid: () => [match('0')], untold } as never;
  const sent: TradeRow = { ...release, ori_paramvalue: '{}' };
  const isAsked = () => releaseDoubt(cache, [trade]).text !== '';
  untold.sending('1', { instrstk: toDataset(Object.keys(sent), [Object.values(sent)]) }, 0, () => 1);
  expect(isAsked()).toBe(true);
  untold.answered('1', { errcode: 0 }, 12_000);
  for (const at of [15_000, 30_000]) untold.wantsCheck(at);
  expect(isAsked()).toBe(true);
  records.set('r', release);
  untold.release('1');
  expect(isAsked()).toBe(true);
});
