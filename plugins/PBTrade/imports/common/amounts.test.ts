/*
 * Checks two rules of the account sums: a number shared by accounts is left out of the lookup, and
 * a missing price is reported before any shortage.
 */
import { expect, it } from 'vitest';
import { accountsByNumber, summaryOf } from './amounts';

it('finds no account by a number that two of them have', () => {
  const accounts = ['8801', '8802', '8801'].map((exfundacct, projectid) => ({ exfundacct, projectid }));
  expect([...accountsByNumber(accounts)]).toEqual([['8802', accounts[1]]]);
});

it('says of an account whose orders follow the market that nobody knows what they cost while there is no quote', () => {
  const cache = { asset: () => ({ detail: { t1insassetavl: 100 }, isCreditAsset: () => false }) } as never;
  const remarkAt = (price: number) => {
    const host = { cache, rules: { getPrice: () => price }, algorithm: () => undefined };
    return summaryOf(host, [{ projectid: 1, market: '0', stkcode: '000001', bsflag: '0B', qty: 100 }])[0]!.remark;
  };
  // With 100 available, price 0 means no quote, price 1 needs exactly 100 and leaves no gap, and
  // price 2 needs 200 and falls short by 100.
  expect([0, 1, 2].map(remarkAt)).toEqual(['000001等没有行情，金额未知', '', expect.stringContaining('资金不足')]);
});
