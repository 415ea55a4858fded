/*
 * Checks the profit and the debt of a loan and of a short sale when the price moves away from the
 * one that was told.
 */
import { expect, test } from 'vitest';
import type { TradeRow } from '../../core/common/trade/row';
import { contractProfit, liabilityOf } from './credit-contracts';

/**
 * At 20 instead of 19 the loan gains 500 × 1 on top of 200, which makes 700.
 */
const loan = { contract_type: '0', matchqty: 500, total_unrepaid_contract_amt: 9300, lastprice: 19, floatprofit: 200 };
/**
 * The short loses 600 × 1 on top of -300, which makes -900: the 600 still owed count, not the 1000
 * sold.
 */
const short = { contract_type: '1', matchqty: 1000, unrepaid_contract_qty: 600, lastprice: 19, floatprofit: -300 };

test.each<[string, TradeRow, number, number]>([
  ['who has bought gains with the price', loan, 20, 700],
  ['who has sold short loses for what is still owed', short, 20, -900],
  ['what is paid back moves no more', { ...loan, total_unrepaid_contract_amt: 0 }, 20, 200],
  ['without a price what was told holds', short, 0, -300],
])('the profit of a contract is of the price that its debt is of: %s', (_what, row, price, profit) => {
  expect(contractProfit(row, price)).toBe(profit);
});

// At 19 it is 11400 - 300, at 20 it is 12000 - 900: both are 11100.
test('what is owed in shares and what it has cost since move by the same amount', () => {
  const moved = [liabilityOf(short, 19), liabilityOf(short, 20)].map(
    (debt, at) => debt + contractProfit(short, 19 + at),
  );
  expect(moved[0]).toBe(moved[1]);
});
