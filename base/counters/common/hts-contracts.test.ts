/*
 * Checks how `htsContract` picks a status on the business day 20270101, and that principal and
 * interest stay apart in a loan.
 */
import { expect, test } from 'vitest';
import { contractStatus } from '../../core/common/vocabulary/codes';
import { principalOf } from '../../lists/common/credit-contracts';
import { htsContract } from './hts-contracts';

const { overdue, userOwnEnd, parts, no } = contractStatus;

// The last case is past its due day and partly repaid as well, yet `zt` '3' decides, because
// settlement is tested before the other two.
test.each([
  ['is open before it is due', { dqrq: 20270110 }, no],
  ['is repaid in part', { dqrq: 20270110, ychje: 5 }, parts],
  ['is overdue, repaid in part or not', { dqrq: 20261231, ychje: 5 }, overdue],
  ['was repaid, however long ago it was due', { dqrq: 20261231, ychje: 500, zt: '3' }, userOwnEnd],
])('a contract that %s says so', (_, row, status) => {
  expect(htsContract({ hybh: '1', hylb: '0', zt: '0', ...row }, { projectid: 1 }, 20270101).contract_status).toBe(
    status,
  );
});

test('what was lent is told without its interest, which stands beside it', () => {
  // The total adds both: 9300 + 12.5 = 9312.5, while `principalOf` must still give 9300.
  const loan = htsContract({ hybh: '1', hylb: '0', sshyje: 9300, sslx: 12.5 }, { projectid: 1 }, 20270101);
  expect([principalOf(loan), loan.unrepaid_contract_interest, loan.total_unrepaid_contract_amt]).toEqual([
    9300, 12.5, 9312.5,
  ]);
});
