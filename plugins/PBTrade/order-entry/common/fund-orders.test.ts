/*
 * Checks the order forms of funds from what is typed to what would be sent, without a server or a
 * screen. `open` builds an `OrderModel` with the rules of `createOrderRules` around a small
 * hand-made cache. A test then fills the form, submits it and looks at its messages and at the
 * calls of `send`. `funds` and `quoted` are shared variables that the model is given through
 * `open`, so a test that needs other values sets them before that call. `beforeEach` puts back one
 * account, a `send` that succeeds and a `refusal` without objections.
 */
import type { CachedQuote } from '@ob/trade';
import { Asset, ManualClock, OriParamValue, PBDicts, type Security, toDisposable, userPostsOf } from '@ob/trade';
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { securityOf } from '../../../../base/core/common/trade/security.testing';
import { createOrderRules } from '../../rules/common/registry';
import * as issues from './fund-issue';
import { cardFundTrade, fundTrade } from './fund-orders';
import { previewRows } from './fund-preview';
import { fundIssueRequest, fundTradeRequest } from './fund-request';
import type { OrderBusiness } from './order-business';
import { OrderModel } from './order-model';
import type { OrderHost } from './order-price';

const named = (over: Partial<Security> & { fixprice?: string }) => ({
  name: '某基金',
  precision: 3,
  ...securityOf(over),
});
const etf = named({ stkcode: '510050', stktype: 'E' });
const lof = named({ stkcode: '160106', stktype: '4', market: '0' });
const issued = named({ stkcode: '160195', stktype: '4', market: '0', fixprice: '1' });
const inShanghai = named({ stkcode: '501095', stktype: '4', fixprice: '1' });
const account = new Asset({ projectid: 1, busiflag: '0', fundacctstatus: '0', prof_flag: '1' });
Object.assign(account, { detail: { t1insassetavl: 1_000_000 } });
const card = (secuid: string) => ({ asset: account, secuidInfo: { secuid, market: '1' } });

/**
 * Shares at hand by code, the same for each account, since `holding` ignores the id. A code
 * without an entry counts as 0. Both 500 and 100 fall short of the 600 that two baskets want, so
 * the replace flag decides what becomes of the gap.
 */
const held: Record<string, number> = { 600000: 500, 600001: 100 };
const share = (stkcode: string, replaceflag: string, applyreplaceamt = '0') => ({
  ...{ market: '1', stkcode, replaceflag, amount: '300', overpricerate: '0.1', applyreplaceamt },
});
/**
 * One share for each way to treat a gap: '0' has to be there in full, '1' may be made up in money
 * at the quote plus 10%, '2' is paid in money whatever is held, at a fixed 3000 a basket.
 */
const constituents = [share('600000', '0'), share('600001', '1'), share('600002', '2', '3000')];

const ways = [{ chaneltype: '0', tradeunit: '1000' }];
const issuers = { ways: () => ways, constituents: () => constituents, lof: () => undefined };
const fundRequest = issues.fundRequest(issuers);
const cardFundRequest = issues.cardFundRequest(issuers);

const send = vi.fn<OrderHost['send']>();
const refusal = vi.fn<NonNullable<OrderHost['algorithmRefusal']>>();
let funds: OrderHost['accounts']['accounts'];
let quoted: CachedQuote | undefined;

/**
 * The cast lets the cache hold just the calls listed here, so a rule that comes to call another
 * one needs an entry for it, or fails on undefined. The clock stands still until a test advances
 * it.
 */
function open(business: OrderBusiness): OrderModel {
  const clock = new ManualClock(1_000_000);
  const cache = {
    stock: (market: string, code: string) =>
      [etf, lof, issued, inShanghai].find((one) => one.market === market && one.stkcode === code),
    asset: () => account,
    holding: (_id: unknown, _market: string, code: string) => ({ t0stkavl: held[code] ?? 0 }),
    ...{ holdingsOf: () => [], quote: () => undefined, etf: () => ways[0], on: () => toDisposable(() => {}) },
    ...{ isRegistration: () => true, isContinuousAuction: () => true },
  } as unknown as OrderHost['cache'];
  const adapter = {} as never;
  const model = new OrderModel(business, {
    ...{ clock, cache, send, search: () => [], algorithmRefusal: refusal },
    rules: createOrderRules({
      ...{ cache, clock, adapter, requests: {} as never, userId: () => 7, isTrader: () => false },
      posts: () => userPostsOf('im'),
    }),
    accounts: { accounts: funds, onChange: () => toDisposable(() => {}), untick() {} },
    // The quote is told once, during the call itself, and none follows. Clearing `quoted` later
    // therefore keeps further subscriptions silent.
    watchQuote(_stock, onQuote) {
      if (quoted) onQuote(quoted);
      return toDisposable(() => {});
    },
    settings: { get: () => undefined, set: () => undefined },
  });
  model.watch();
  return model;
}

// `mockReset` also drops one-time answers that a test queued without using them, and the calls
// that the tests count.
beforeEach(() => {
  funds = [{ asset: account }];
  send.mockReset().mockResolvedValue([{ row: {}, state: 'done', reason: '' }]);
  refusal.mockReset().mockResolvedValue(undefined);
});

describe('what is asked of an issuer', () => {
  const { sides } = fundRequest;
  test.each([
    ['an ETF is bought', etf, 0, '01', '0.000', '数量'],
    ['an ETF is given back', etf, 1, '02', '0.000', '数量'],
    ['an ETF is subscribed to', etf, 2, '0I', '0.000', '金额'],
    ['a LOF is bought', lof, 0, '03', '0.000', '金额'],
    ['a LOF is given back', lof, 1, '04', '0.000', '数量'],
    ['a new LOF is subscribed to', issued, 2, '05', '1.000', '数量'],
    ['a new LOF of Shanghai is subscribed to', inShanghai, 2, '05', '1.000', '金额'],
  ])('%s', (_name, stock, side, bsflag, price, label) => {
    // `side` is a place in the list of sides: 0 buys, 1 gives back, 2 subscribes. Security and
    // side together decide whether `num` is shares or money: a LOF is bought for an amount but
    // given back by quantity. No price is typed; a new LOF shows its `fixprice` of 1, the others
    // show zero.
    const model = open(fundRequest);
    model.form.set({ stock, opType: sides[side]!.value });
    expect(model.value).toMatchObject({ bsflag, price });
    expect(model.form.$('num').label).toBe(label);
  });

  test('only professional investors buy, whenever their accounts were ticked; all others may give back', async () => {
    const layman = new Asset({ ...account, projectid: 2, projectname: '稳健二号', prof_flag: '0' });
    Object.assign(layman, { detail: { t1insassetavl: 1_000_000 } });
    funds = [{ asset: account }, { asset: layman }];
    const model = open(fundRequest);
    // The number is set after the security and the side, because a change of what is counted
    // empties the field. The count of calls runs on over both orders of the test.
    const order = async (side: number, num: string) => {
      model.form.set({ stock: lof, opType: sides[side]!.value });
      model.form.set({ num });
      await model.form.submit();
      return [model.form.errorMsg, send.mock.calls.length];
    };
    expect(await order(0, '5000')).toEqual([expect.stringContaining('账户"稳健二号"为非专业'), 0]);
    // The cache looks this up at each call, so the open model sees the new holding at once. Both
    // accounts now have 5000, enough to give back 1000.
    held[lof.stkcode] = 5000;
    expect(await order(1, '1000')).toEqual(['', 1]);
  });

  test('a number that was meant in shares is no amount', () => {
    const model = open(fundRequest);
    model.form.set({ stock: etf, num: '5000' });
    // No side is touched here: the change of security alone has to empty the field, or 5000 shares
    // would turn into 5000 yuan.
    model.form.set({ stock: lof });
    expect(model.form.values).toMatchObject({ templetType: 'LOF', num: '' });
  });

  test('the way that was chosen for one ETF is none of the next one’s', () => {
    const model = open(fundRequest);
    model.form.set({ stock: etf });
    model.form.set({ chaneltype: '1' });
    // who types the same code again goes on as he was
    model.form.set({ stock: undefined });
    model.form.set({ stock: etf });
    expect(model.form.values['chaneltype']).toBe('1');
    // A different code drops the choice, and the form goes back to '0', the `chaneltype` of the
    // one entry in `ways`.
    model.form.set({ stock: { ...etf, stkcode: '510300' } });
    expect(model.form.values['chaneltype']).toBe('0');
  });

  test('a basket is wanted whole, and has to be there as far as money does not replace it', async () => {
    const model = open(fundRequest);
    model.form.set({ stock: etf, num: '1500' });
    await model.form.submit();
    // 1500 is one and a half units of 1000. The 2000 that follow make two baskets with 600 of each
    // share, of which 600000 has 500, hence the 100 that are missing.
    expect(model.form.$('num').error).toContain('最小申赎单位1,000份的整数倍');
    model.form.set({ num: '2000' });
    await model.form.submit();
    expect(model.form.errorMsg).toContain('成份股600000缺少100股');
    expect(send).not.toHaveBeenCalled();
    const host = { accountName: () => '', available: (_id: unknown, _market: string, code: string) => held[code] ?? 0 };
    const rows = previewRows(model, { ...host, quote: () => ({ market: '1', stkcode: '', lastprice: 10 }) });
    const { FN_REDEMPTION_NUM, FN_REDEMPTION_REPLACE_QTY, FN_REDEMPTION_REPLACEAMT } = PBDicts;
    const figures = [FN_REDEMPTION_NUM, FN_REDEMPTION_REPLACE_QTY, FN_REDEMPTION_REPLACEAMT];
    // Each row is wanted, replaced and paid for two baskets. 600001 lacks 600 - 100 = 500 shares,
    // at 500 × 10 × 1.1 = 5500. 600002 is all money, 2 × 3000 = 6000 whatever the quote. 600000
    // shows no replacement although it is 100 short, since money can't stand in for it.
    expect(rows.map((row) => figures.map((field) => row[field]))).toEqual([
      [600, 0, 0],
      [600, 500, 5500],
      [600, 600, 6000],
    ]);
  });
});

test('an algorithm that the account may not use keeps the order back; who was led to its agreement is told nothing more', async () => {
  const model = open(fundTrade);
  model.form.set({ stock: etf, num: '100' });
  model.typePrice('1.4');
  // Three submits get three answers: a text holds the order back and is shown, an empty text holds
  // it back silently, and the undefined from `beforeEach` lets it go out.
  refusal.mockResolvedValueOnce('请联系客户经理').mockResolvedValueOnce('');
  await model.form.submit();
  expect(model.form.errorMsg).toBe('请联系客户经理');
  await model.form.submit();
  expect([model.form.errorMsg, send.mock.calls.length]).toEqual(['', 0]);
  await model.form.submit();
  expect(send).toHaveBeenCalledTimes(1);
});

test('who chooses the next security meanwhile is still asked who gets the order in the market of this one', async () => {
  const model = open(fundTrade);
  const vaildNextFlow = vi.fn(async () => false);
  Object.assign(model.host, { vaildNextFlow });
  model.form.set({ stock: etf, num: '100' });
  model.typePrice('1.4');
  // The form changes while the submit is waiting for this answer. The next security differs in its
  // market alone, so `model.bsflag`, read after the change, is still that of the order.
  refusal.mockImplementationOnce(async () => void model.form.set({ stock: { ...etf, market: 'next' } }));
  await model.form.submit();
  expect(vaildNextFlow).toHaveBeenCalledWith([account.projectid], model.bsflag, etf.market);
});

test.each([
  ['bought', cardFundTrade, { stock: etf, price: '1.4', num: '100' }, fundTradeRequest],
  ['asked of its issuer', cardFundRequest, { stock: inShanghai, num: '5000' }, fundIssueRequest],
])('each shareholder card has a request of its own: %s', (_name, business, values, requestOf) => {
  // Both cards belong to the same account, so `secuid` is what tells the two requests apart.
  funds = [card('A1'), card('A2')];
  const model = open(business);
  model.form.set(values);
  const requests = model.orderData.map((row) => requestOf(row, { remark: '建仓' }));
  expect(requests.map(({ datas }) => datas![0]!['secuid'])).toEqual(['A1', 'A2']);
  // The wishes hold no `isTrial`, which makes `risk_precalc` '0', and the remark travels as
  // `investstrategy`.
  expect(requests[0]!.params).toMatchObject({ investstrategy: '建仓', risk_precalc: '0' });
  const { TradePanel } = OriParamValue.parse(requests[0]!.datas![0]!['ori_paramvalue']);
  // no compliance service and no pool of borrowed money has to do with funds
  expect(Object.keys(TradePanel ?? {}).filter((name) => ['cash_type', 'pellmar'].includes(name))).toEqual([]);
});

// The limits are 3.6 and 4.4: 5 comes down to the upper one and 3 up to the lower one, both
// written with three decimals. 4.1 lies between them and stays as it was typed.
test.each([
  ['5', '4.400'],
  ['3', '3.600'],
  ['4.1', '4.1'],
])(
  'a price of %s that is typed for a fund becomes %s as its user goes on, and is read before it is sent',
  async (typed, kept) => {
    quoted = { market: '1', stkcode: '510050', lastprice: 4, closeprice: 4, maxrisevalue: 4.4, maxdownvalue: 3.6 };
    const order = open(fundTrade);
    order.form.set({ stock: etf, num: '100' });
    const watching = order.watch();
    quoted = undefined;
    order.enterPrice(true);
    order.typePrice(typed);
    expect(order.form.values.price).toBe(typed);
    order.enterPrice(false);
    expect(order.form.values.price).toBe(kept);
    // a click on the button is what has led out of the field
    await order.form.submit();
    // A price that was corrected on leaving the field is not sent by the click that led out of it,
    // so that the user can read it. After a second on the model's clock the next submit goes
    // through. A price that was kept goes out with the first.
    expect(send).toHaveBeenCalledTimes(typed === kept ? 1 : 0);
    (order.host.clock as ManualClock).advance(1000);
    if (typed !== kept) await order.form.submit();
    expect(send).toHaveBeenCalledOnce();
    watching.dispose();
  },
);

test('a price that is clicked goes out at once, also out of a field where one beyond the limits was typed', async () => {
  quoted = { market: '1', stkcode: '510050', lastprice: 4, closeprice: 4, maxrisevalue: 4.4, maxdownvalue: 3.6 };
  const order = open(fundTrade);
  order.form.set({ stock: etf, num: '100' });
  const watching = order.watch();
  order.enterPrice(true);
  order.typePrice('5');
  order.enterPrice(false);
  // The 5 has just been corrected to the limit, which would hold back a submit. Taking a price
  // from the quote ends that wait: the clock isn't advanced here, and the order still goes out.
  order.takePrice(4.1);
  order.sendClicked();
  await vi.waitFor(() => expect(order.form.isSubmitting).toBe(false));
  expect([order.form.errorMsg, send.mock.calls.length]).toEqual(['', 1]);
  watching.dispose();
});
