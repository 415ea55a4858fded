/*
 * Checks which accounts must sign an agreement again before an algorithm may have their orders.
 * Only account 66 can ever be named: 77 has a record too, but under another agreement id. So each
 * case needs just a count, 0 or 1.
 */
import type { BusinessType } from '@ob/trade';
import { expect, test } from 'vitest';
import { unsignedAccounts } from './agreements';

const accounts = [
  { projectid: 1, exfundacct: '66', fundname: '甲', projectname: '一号' },
  { projectid: 2, exfundacct: '77', fundname: '甲', projectname: '二号' },
];
const host = {
  cache: {
    asset: (id: unknown) => accounts.find(({ projectid }) => projectid === id),
    // An empty code finds no security, as for the basket rows below, whose securities are in
    // shares.
    stock: (_market: string, stkcode: string) => (stkcode ? { stktype: stkcode === '600000' ? '0' : 'R' } : undefined),
    getAgreementResignList: () => [
      { agree_id_type: '1076', fund_account: '66', sub_type: 'JN' },
      { agree_id_type: '9999', fund_account: '77', sub_type: 'JN' },
    ],
  } as never,
  providers: () => [{ dictitem: 'p', subitem: '8003', subitemname: 'JN' }],
};
const share = { projectid: 1, market: '1', stkcode: '600000' };
const reit = { ...share, stkcode: '508000' };

// The same share counts 0 for instr_trade, where a first row that is a share ends the question,
// and 1 for fund_trade, where all rows count. 8001 gives 0 because the provider offers only 8003,
// and instr_hk because it has no scope.
test.each<[BusinessType, string, object[], number]>([
  ['instr_trade', '8003', [share], 0],
  ['instr_trade', '8003', [reit, { ...reit, projectid: 2 }], 1],
  ['instr_trade', '8001', [reit], 0],
  ['instr_hk', '8003', [reit], 0],
  ['fund_trade', '8003', [share], 1],
  ['minstr_trade', '8003', [share, { ...reit, projectid: 2 }], 0],
  ['minstr_trade', '8003', [share, reit], 1],
  ['minstr_trade', '8003', [{ projectid: 1, market: '', stkcode: '', shares: [share] }], 0],
  ['minstr_trade', '8003', [{ projectid: 1, market: '', stkcode: '', shares: [share, reit] }], 1],
])('%s with %s: %o', (businessType, algoType, rows, count) => {
  const algorithm = { selectType: 'QXAlgo', selectStore: { type: 'QXAlgo', algoType } };
  const strategyTypeOf = () => 'B';
  const found = unsignedAccounts(host, { rows: rows as never, algorithm, businessType, strategyTypeOf });
  expect(found).toEqual(Array(count).fill('66 甲/一号'));
});
