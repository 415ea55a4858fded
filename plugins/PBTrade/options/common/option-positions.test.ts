/*
 * Checks how holdings of options become rows for closing, exercising and locking, and how an
 * order's price is weighed and its request put together. Sample holdings come from one base row
 * with some fields replaced, and the rows that result are cut down to flag, quantity and price for
 * comparison. No state passes from one test to the next.
 */
import { type OptionContract, PBDicts, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { optionExercise } from './option-exercise';
import { closingRows, exerciseRows, lockingRows } from './option-positions';
import { interruptionRisk, optionRequest } from './option-requests';

/**
 * The amounts differ, 4 held, 3 available and 2 left to exercise, so an expected quantity shows
 * which of them was read.
 */
const held = (over: TradeRow): TradeRow => ({
  ...{ projectid: 5, market: '1', stkcode: '10001', direction: '0', stkholdqty: 4, t0stkavl: 3, opt_hedge_amount: 2 },
  ...over,
});
const shown = (rows: readonly TradeRow[]) => rows.map(({ bsflag, qty, price }) => [bsflag, qty, price]);

test('each side of a holding is closed in its own way, as far as it is available', () => {
  // Side 7 has no way of being closed and drops out, as does the holding with nothing available:
  // five go in, three come out.
  const sides = ['0', '1', '2', '7'].map((direction) => held({ direction, [PBDicts.FN_LASTPRICE]: 0.1 }));
  expect(shown(closingRows([...sides, held({ t0stkavl: 0 })]))).toEqual([
    ['7D', 3, 0.1],
    ['7B', 3, 0.1],
    ['7F', 3, 0.1],
  ]);
});

test('what was bought is exercised by its kind, as much as is left after both sides have met', () => {
  const contract = { exerciseprice: 2.5, callorput: 'C' } as OptionContract;
  const contracts: Readonly<Record<string, OptionContract>> = {
    10001: contract,
    10002: { ...contract, callorput: 'P' },
  };
  const holdings = [
    ...[held({}), held({ stkcode: '10002', opt_hedge_amount: '' }), held({ stkcode: '10003' })],
    ...[held({ direction: '1' }), held({ stkholdqty: 0 })],
  ];
  // 10003 has no contract and gives no row. An empty amount still gives one, with quantity 0.
  expect(shown(exerciseRows(holdings, (_market, code) => contracts[code]))).toEqual([
    ['7G', 2, 2.5],
    ['7J', 0, 2.5],
  ]);
});

test('a double click on a holding fills in as many as can be exercised, not what could be sold', () => {
  const filled = [held({}), held({ direction: '1' })].map((row) => optionExercise.endOf!(row, {} as never)['num']);
  expect(filled).toEqual(['2', '']);
});

test('only Shanghai’s shares are locked by hand', () => {
  const share = held({ stkcode: '510050', enable_lock_amount: 200, enable_unlock_amount: 100 });
  const { rows, hasOthers } = lockingRows([share, { ...share, market: '0' }, { ...share, stkholdqty: 0 }], true);
  expect([shown(rows), hasOthers]).toEqual([[['7H', 200, 0]], true]);
  expect(shown(lockingRows([share], false).rows)).toEqual([['7I', 100, 0]]);
});

test('an order says how it is filled and whether its user knows that it may interrupt the trade', () => {
  const quote = { opt_auctionPrice: 0.1, lastprice: 0.3 };
  // The auction's 0.1 is the reference, and the last price is not looked at. Half of it is 0.05:
  // 0.149 is 0.049 away and passes, 0.15 is 0.05 away and counts as a risk.
  expect([0.149, 0.15, 0.05, 0.051].map((price) => interruptionRisk(price, quote) !== '')).toEqual([
    false,
    true,
    true,
    false,
  ]);
  // a few steps of a cheap contract are no risk, and nothing is known without a quote
  expect([interruptionRisk(0.001, { closeprice: 0.0004 }), interruptionRisk(1, undefined)]).toEqual(['', '']);
  const { datas, params } = optionRequest({ ...held({}), isFOK: true, qty: 1 }, { remark: '对冲' }, true);
  const told = { isFOK: true, stockOptionPriceRisk: true };
  expect(JSON.parse(String(datas?.[0]?.['ori_paramvalue']))).toEqual({ StockOption: told, TradePanel: told });
  expect(params).toMatchObject({ investstrategy: '对冲', risk_precalc: '0', algoParam: {} });
});
