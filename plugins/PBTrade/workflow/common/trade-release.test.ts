import { expect, test } from 'vitest';
import { isSZFixedIncomeTradeCancel, releaseOrderOf } from './trade-release';

test('a release goes the way of the trade that it ends, under the number of its match', () => {
  const instr = { kid: 'a', instrprice: '101.5', instrqty: '300' };
  const [bought, sold] = ['0B', '0S'].map((bsflag) => releaseOrderOf({ ...instr, bsflag }, [{ business_id: 'm7' }]));
  expect(bought).toMatchObject({ bsFlag: 'CE', business_id: 'm7', price: 101.5, num: 300 });
  expect(sold!['bsFlag']).toBe('CJ');
  expect(['CE', 'CJ', '0B'].map((bsflag) => isSZFixedIncomeTradeCancel({ bsflag }))).toEqual([true, true, false]);
});
