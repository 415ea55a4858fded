/*
 * Checks which status a securities contract of 100 gets from `atpContracts` when the firm's day is
 * 20270101, with a made-up counter that answers with a single short page.
 */
import { expect, test } from 'vitest';
import { contractStatus } from '../../core/common/vocabulary/codes';
import { atpContracts } from './atp-contracts';

const { no, parts, overdue, end } = contractStatus;

// A due day equal to today still counts as open, and 5 repaid of 100 matters only while the
// contract isn't overdue.
test.each([
  ['is open until its last day', { expiration_date: '20270101' }, no],
  ['is repaid in part', { expiration_date: '20270110', repayment_qty: 5 }, parts],
  ['is overdue, repaid in part or not', { expiration_date: '20261231', repayment_qty: 5 }, overdue],
  ['was repaid, however long ago it was due', { expiration_date: '20261231', repayment_qty: 100 }, end],
])('a contract that %s says so', async (_, told, status) => {
  const data = [{ credit_identification: '2', opening_qty: 100, ...told }];
  const ask = async () => ({ errcode: 0, errmsg: '', data, more: [] });
  expect(await atpContracts(ask, { fundacct: '1' }, { today: '20270101' })).toMatchObject([
    { contract_status: status },
  ]);
});
