/*
 * Checks how pushed contracts become rows to repay, and how one stock of money or securities is
 * shared out among them. Most tests read the same accounts, contracts and host, so a changed
 * contract alters the totals expected in several of them. The rows also go through `repayRequest`
 * and `UntoldInstrs`, to see that a repayment without an answer is recognised in rows built later.
 * The last test covers the value and the colours of contract cells.
 */
import { contractCellClass, liabilityOf, TIMED_OUT, type TradeRow, toDataset } from '@ob/trade';
import { expect, test } from 'vitest';
import type { CreditAccount } from '../../data/common/credit-counters';
import { UntoldInstrs } from '../../data/common/untold-instrs';
import { borrowedOf, type DebtHost, loansOf, moneyToRepay, quantitiesFor, repaymentsFor } from './pushed-debts';
import { repayRequest } from './repay';

const account = (projectid: number, pathtype = 'm') =>
  ({ projectid, fundid: 1, pathtype, isCreditAsset: () => true, isUnavailable: () => false }) as CreditAccount;
/**
 * The third differs by `pathtype` alone, and its contracts of 900 and 1 must not appear in an
 * offer.
 */
const accounts = [account(1), account(2), account(3, 'a')];

let last = 0;
const contract = (projectid: number, row: TradeRow): TradeRow => ({
  ...{ kid: String(++last), projectid, market: '1', contract_status: '0', cash_type: '1', stkcode: '600010' },
  ...row,
});
const short = (projectid: number, unrepaid_contract_qty: number, more: TradeRow = {}) =>
  contract(projectid, { contract_type: '1', unrepaid_contract_qty, ...more });
const loan = (projectid: number, total_unrepaid_contract_amt: number, more: TradeRow = {}) =>
  contract(projectid, { contract_type: '0', total_unrepaid_contract_amt, ...more });

/**
 * For account 1 the first two add up to 500, the 50 stays apart by its `cash_type`, and the 70 is
 * dropped as settled. Its loans make 5000.5 + 0.5 = 5001.
 */
const contracts = [
  ...[short(1, 300), short(1, 200), short(1, 50, { cash_type: '2' }), short(1, 70, { contract_status: '4' })],
  ...[short(2, 10, { stkcode: '600020' }), short(3, 900), loan(1, 5000.5), loan(1, 0.5), loan(2, 900), loan(3, 1)],
];
const host: DebtHost = {
  contracts: () => contracts,
  account: (projectid) => accounts.find((one) => one.projectid === projectid),
  money: () => 1000,
};

test('what is owed is offered once an account, security and kind of position, but for accounts whose counters are asked', () => {
  const told = (rows: readonly TradeRow[]) =>
    rows.map((row) => [row['projectid'], row['stkcode'], row['cash_type'], row['unrepaid_contract_qty']]);
  expect(told(borrowedOf(host))).toEqual([
    [1, '600010', '1', 500],
    [1, '600010', '2', 50],
    [2, '600020', '1', 10],
  ]);
  // The second contract named is a loan, so it adds nothing to the borrowed securities. Naming a
  // loan alone gives no rows, whereas naming nothing gives them all.
  expect(told(borrowedOf(host, [contracts[2]!, contracts[6]!]))).toEqual([[1, '600010', '2', 50]]);
  expect(borrowedOf(host, [contracts[6]!])).toEqual([]);
  // The most that can be repaid is the smaller of debt and money: 1000 of 5001, but 900 of 900.
  expect(loansOf(host).map(({ projectid, amt, max_repay_amount }) => [projectid, amt, max_repay_amount])).toEqual([
    [1, 5001, 1000],
    [2, 900, 900],
  ]);
});

test('what was paid back without an answer is known in the next offer, at once and before anybody has typed how much', () => {
  const untold = new UntoldInstrs();
  const told = (isReckoned?: boolean) => untold.doubtfulIn(offers(), isReckoned).map(({ kid }) => kid);
  // Built anew at each call, so a row is recognised only if its `kid` comes out the same again.
  const offers = () => [...loansOf(host), ...borrowedOf(host)];
  const [loan, , borrowed] = offers() as [TradeRow, TradeRow, TradeRow];
  // a security's other kind of position may be the same debt
  const doubtful = [loan['kid'], borrowed['kid'], borrowedOf(host)[1]!['kid']];
  const ids = [loan, borrowed].map((row) => {
    const [sent] = repayRequest({ ...row, qty: 100 })!.datas as [TradeRow];
    const id = String(row['kid']);
    untold.sending(id, { instrstk: toDataset(Object.keys(sent), [Object.values(sent)]) }, 0, () => 1);
    return id;
  });
  // Between sending and answer, only the call with `true` lists the rows. After the timeouts the
  // plain call lists them too.
  expect([told(true), told()]).toEqual([doubtful, []]);
  for (const id of ids) untold.answered(id, { errcode: TIMED_OUT }, 10_000);
  expect(told()).toEqual(doubtful);
});

test('an account that can repay nothing is not offered all its cash', () => {
  // A balance of 0 is an answer and stays 0. Only the detail without the field falls back to 9000.
  const details = [{ fin_enrepaid_balance: 0 }, { fin_enrepaid_balance: '300' }, {}];
  expect(details.map((detail) => moneyToRepay({ ...detail, t1insassetavl: 9000 }))).toEqual([0, 300, 9000]);
});

test('what is held of a security goes back only once, whichever of its contracts it is for', () => {
  const rows = borrowedOf(host);
  const wanted = (row: TradeRow) => Number(row['unrepaid_contract_qty']);
  // The first row takes 500 of 520 and leaves 20 for the second, which is the same security in the
  // same account. The third belongs to another account, has 520 of its own and needs 10.
  expect(quantitiesFor(rows, wanted, () => 520)).toEqual([500, 20, 10]);
});

test('the money of an account repays once, whichever of its loans it is for', () => {
  // Account 1 has 1000 for both loans: 800.1 goes to the first, and 199.9 remains for the 500 of
  // the second. Account 2 has its own 1000.
  const both = { ...host, contracts: () => [loan(1, 800.1), loan(1, 500, { cash_type: '2' }), loan(2, 900)] };
  expect(repaymentsFor(loansOf(both))).toEqual([800.1, 199.9, 900]);
});

test('borrowed securities are owed at what they cost now, and a profit is red, a loss green', () => {
  const owed = { contract_type: '1', unrepaid_contract_qty: 10, lastprice: 10.5, unrepaid_contract_interest: 1.25 };
  // 10 × 10.5 + 1.25 interest = 106.25.
  expect(liabilityOf(owed)).toBe(106.25);
  const classes = [0.01, -0.01, 0].map((floatprofit) => contractCellClass('floatprofit', { floatprofit }));
  expect(classes).toEqual(['red data', 'green data', 'white data']);
  const states = ['手工了结', '合约已过期', '部分归还', ''].map((contract_status) =>
    contractCellClass('contract_status', { contract_status }),
  );
  expect(states).toEqual(['green text-left', 'red text-left', 'yellow1 text-left', 'text-left']);
});
