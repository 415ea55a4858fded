/*
 * Runs the futures rules for one account against stubbed contract data and margin rates. The first
 * test feeds quantities through calcOrderData and compares limit, margin and remark of the row;
 * the second sends a row through instrOrderMulti and tryCheckRisk and reads what arrived in
 * `sent`; the last one takes the contract away.
 */
import { bsFlagConst as f, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import type { FuturesOrderInput } from './futures-rules';
import { TestAccount, testRules } from './rules.testing';

const account = new TestAccount({ projectid: 1, busiflag: '1' }, { projectid: 1, t1insassetavl: 1_000_000 });
const { rules, sent } = testRules({
  accounts: [account],
  holdings: [{ projectid: 1, market: 'F', stkcode: 'IF2601', direction: 'S', t0stkavl: 2 }],
  cache: {
    futures: () => ({ convertunit: 300, maxrisevalue: 4400 }),
    futuresMargin: () => ({ specu_buy: 0.1, specu_sell: 0.2, hedge_buy: 0, hedge_sell: 0, arbi_buy: 0, arbi_sell: 0 }),
  },
});
const order = (bsflag: string, qty: number): FuturesOrderInput => ({
  ...{ market: 'F', stkcode: 'IF2601', price: 4000, qty, bsflag, funds: [{ asset: account }] },
});

// A long lot needs 4000 × 300 × 0.1 = 120,000, so 1,000,000 opens 8; a short one needs 240,000 and
// opens 4. Closing takes no margin, hence money 0: MRPC finds the 2 lots held short, MCPC finds no
// long ones.
test.each<[string, number, TradeRow]>([
  [f.MRKC, 8, { calcQty: 8, contrVal: 9_600_000, money: 960_000, remark: '' }],
  [f.MCKC, 5, { calcQty: 4, money: 1_200_000, remark: '指令数量超出账户最大可开数量4手，请确认核实' }],
  [f.MRPC, 3, { calcQty: 2, money: 0, remark: '指令数量超出账户最大可平数量2手，请确认核实' }],
  [f.MCPC, 1, { calcQty: 0, money: 0 }],
])('flag %s of %i lots', (bsflag, qty, row) => {
  expect(rules.futures.calcOrderData(order(bsflag, qty)).datas).toMatchObject([{ qty, bsflag, ...row }]);
});

test('trials and orders are of the futures class', async () => {
  const { datas } = rules.futures.calcOrderData(order(f.MRKC, 1));
  await rules.futures.instrOrderMulti({ datas, params: { investstrategy: '对冲' } });
  await rules.futures.tryCheckRisk([
    { projectid: 1, market: 'F', stkcode: 'IF2601', bsflag: f.MRKC, price: 1, num: 1 },
  ]);
  expect(sent).toMatchObject([
    { businclass: '4', investstrategy: '对冲' },
    { businclass: '4', risk_precalc: 1 },
  ]);
});

test('an amount comes to no lots while nobody knows what a lot is worth', () => {
  const { rules } = testRules({
    accounts: [account],
    cache: { futures: () => undefined, futuresMargin: () => undefined },
  });
  // With no contract loaded a lot counts as worth 0, and lotsOf answers 0 lots instead of dividing
  // by it.
  const { datas } = rules.futures.calcOrderData({ ...order(f.MRKC, 100), numType: '2' });
  expect(datas).toMatchObject([{ qty: 0 }]);
});
