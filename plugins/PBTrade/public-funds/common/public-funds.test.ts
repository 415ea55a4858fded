/*
 * Checks how funds are put into categories, how their limits, sizes and benchmarks are read, and
 * how a subscription store turns what is typed into an order. The first tests call plain functions
 * with small records. The later ones build a PublicFundSubscription from a few callbacks, fill its
 * form and read back its values and faults. Answers reach the store as promises, so a test that
 * depends on one waits before it looks. The last test reads two columns of the fund instructions
 * list.
 */
import { PBDicts as F, opTypeConst, type Told, type TradeRow, viewOf } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { todayInstructions } from '../../lists/common/today-instructions';
import { fundInstructions } from './fund-orders';
import { amountFault, customFundType, endFundAssetNav, errorFund, limitsOf, perfBen } from './fund-product';
import { PublicFundSubscription } from './public-fund-subscription';

/**
 * A key written after the spread replaces the one from here, so a row with secuType 7000 is still
 * tried with assetsType 2 and wealthType 22.
 */
const fund = { secuType: 2200, assetsType: 2, wealthType: 22 };

// The rows with psecuType 3302 and 3303 differ in that one field and still land in different
// categories. The last row fixes the fallback: a product that says nothing about itself counts as
// equities.
test.each([
  ['assetManage', { assetsType: 1, secuType: 7100 }],
  ['assetManage', { fundType: 'D' }],
  ['privateFund', { ...fund, secuType: 7000 }],
  ['equities', { assetsType: 4 }],
  ['equities', { fundType: 'K' }],
  ['equities', { ...fund, psecuType: 3302 }],
  ['equities', { assetsType: 6, secuType: 8000 }],
  ['fixedincome', { ...fund, psecuType: 3303 }],
  ['fixedincome', { assetsType: 6, secuType: 6010 }],
  ['equities', {}],
])('%s: %j', (category, product) => {
  expect(customFundType(product)).toBe(category);
});

// A minimum above a maximum is a contradiction, also between different kinds of limit: in the
// first row 1,000.00 for a first order can't fit under 500.00 a day. The comma has to be read as
// grouping. Phase 05 looks at the subscribe limits and 03 at the purchase limits.
test.each([
  [{ person_subscribe_first_min: '1,000.00', person_subscribe_day_max: '500.00' }, '05', true],
  // no ceiling is written as 0
  [{ person_subscribe_first_min: '1000', person_subscribe_day_max: '0' }, '05', false],
  [{ person_subscribe_single_min: '1000', person_subscribe_single_max: '999.99' }, '05', true],
  // of another phase, and of other investors
  [{ person_subscribe_single_min: '1000', person_subscribe_single_max: '1' }, '03', false],
  [{ organ_purchase_single_min: '1000', organ_purchase_single_max: '1' }, '03', false],
  [{ person_purchase_single_min: '1000', person_purchase_single_max: '1' }, '', false],
  [{ status: 0, person_purchase_single_min: '1000', person_purchase_single_max: '1' }, '03', false],
])('limits that contradict each other: %j in the phase %s: %s', (limits, phase, isWrong) => {
  // The status comes before the spread so that a row can replace it. The last row does so with 0,
  // and its 1000 over 1 then no longer counts as wrong.
  expect(errorFund({ status: 9999, ...limits }, phase, true)).toBe(isWrong);
});

test('limits that don’t count leave the general minimum', () => {
  // With status 1 the ceiling of 5 is passed over, and min_amount serves as the minimum of a first
  // order and of a single one.
  const limits = limitsOf({ status: 1, min_amount: '100.00', organ_purchase_single_max: '5' }, '03', false);
  expect(limits).toEqual({ singleLeast: '100.00', firstLeast: '100.00', singleMost: '-', dayMost: '-' });
  // As a first order 99 falls short of 100.00. A later order of 1e9 passes, because a limit of '-'
  // holds nothing back.
  expect([amountFault(99, limits, true), amountFault(1e9, limits, false)]).toEqual(['首次金额不得低于100.00元', '']);
});

test('sizes and benchmarks read as they are written', () => {
  // midnight in China
  const endDate = Date.UTC(2026, 2, 30, 16);
  const size = (endFundAssetNav_: unknown, more: TradeRow = {}, detail?: TradeRow) =>
    endFundAssetNav({ report: { endFundAssetNav: endFundAssetNav_, ...more }, detail });
  // From 100 million on the size is told in 亿 and from 10,000 on in 万, so 52,000 reads 5.20万元
  // while 800 stays in 元. The end date is 16:00 UTC on 30 March, which is already the 31st in
  // China. An empty size gives way to issSize, and without that to a dash.
  expect([size(250_000_000), size(52_000), size(800, { endDate }), size('', {}, { issSize: 5 }), size('')]).toEqual([
    ...['2.50亿元', '5.20万元', '800.00元 (2026-03-31)', '5.00元', '-'],
  ]);
  const range = { otcDetail: { minCompref: 0.03, maxCompref: 0.05 } };
  const texts = [
    { perfBen: 0.045 },
    { perfBen: '', benchmark: '0.045' },
    range,
    { perfBen: 0, ...range },
    { perfBen: 'x' },
    undefined,
  ];
  // An empty perfBen gives way to benchmark, and a perfBen of 0 to the range if there is one. Text
  // that isn't a number reads as a dash, like a missing product.
  expect(texts.map(perfBen)).toEqual(['4.50%', '4.50%', '3.00%-5.00%', '3.00%-5.00%', '-', '-']);
});

test('an order is for an amount or for shares, and what was told of another product isn’t held against it', async () => {
  // Keeps the resolvers in the order of asking, so that the test decides which question is
  // answered first.
  const waiting: ((told: Told) => void)[] = [];
  const store = new PublicFundSubscription({
    ask: () => new Promise((resolve) => waiting.push(resolve)),
    account: () => ({ detail: { t1insassetavl: 5000 } }) as never,
    holding: () => ({ t0stkavl: 300 }),
    ...{ serves: () => true, search: () => [], order: async () => {} },
  });
  const stock = (stkcode: string) => ({ market: 'W', stkcode, name: stkcode, stktype: 'W' });
  const { form } = store;
  form.set({ stock: stock('000011') as never, projectid: 1011 });
  form.set({ stock: stock('000012') as never });
  const told = (fundType: string): Told => ({ errcode: 0, errmsg: '', data: [{ fundType }], more: [[{}], [{}], [{}]] });
  // The latest question is answered before the oldest. If the late answer were taken in, fundType
  // A would replace D, and the category checked below would no longer rest on the chosen product.
  waiting.at(-1)!(told('D'));
  waiting[0]!(told('A'));
  // Promise callbacks run before a timer does, so both answers have been dealt with by then.
  await new Promise((resolve) => setTimeout(resolve));
  expect(store.customFundType).toBe('assetManage');
  // Just 0.01 above the 5000 that the account has available.
  form.set({ num: '5000.01' });
  expect(store.numberFault).toBe('可用资金不足');
  form.set({ num: '1000' });
  expect(store.value).toMatchObject({ bsflag: '03', instramt: 1000, market: 'W', stkcode: '000012' });
  form.set({ opType: opTypeConst.FundOrAssetManagementRedeem });
  form.set({ num: '301' });
  expect(store.numberFault).toBe('可赎回份额不足');
  form.set({ num: '300' });
  // A redemption carries its 300 as instrqty and leaves instramt undefined; the purchase above had
  // its number in instramt.
  expect([store.numberFault, store.value['bsflag'], store.value['instrqty'], store.value['instramt']]).toEqual([
    ...['', '04', 300, undefined],
  ]);
});

// What decides is stkholdqty, not what is available. Without a holding 500 is measured against the
// first minimum of 1000. With 300 held it is a further purchase, for which the single minimum of
// 100 is enough, even though t0stkavl is 0.
test.each([
  ['for the first time', {}, '首次金额不得低于1000.00元'],
  ['more, while all that is held is on its way back', { stkholdqty: 300, t0stkavl: 0 }, ''],
])('who buys %s; money that isn’t known yet holds nothing back', async (_what, holding, fault) => {
  const limits = { status: 9999, organ_purchase_first_min: '1,000.00', organ_purchase_single_min: '100.00' };
  // The limits travel in the third of the further results.
  const told: Told = { errcode: 0, errmsg: '', data: [{ prodStatus: '0' }], more: [[{}], [{}], [limits]] };
  const store = new PublicFundSubscription({
    ...{ ask: async () => told, account: () => ({}) as never, holding: () => holding },
    ...{ serves: () => true, search: () => [], order: async () => {} },
  });
  const stock = { market: 'W', stkcode: '000011', name: '', stktype: 'W' };
  store.form.set({ stock: stock as never, projectid: 1011 });
  store.form.set({ num: '500' });
  // The limits come with an asynchronous answer, so the fault is read after the store reports that
  // its query succeeded.
  await vi.waitFor(() => expect(store.queryQuetoSucceed).toBe(true));
  expect(store.numberFault).toBe(fault);
});

test('how much one account gives back of a fund isn’t what the next one does', async () => {
  let mayTrade = true;
  const stock = { market: 'W', stkcode: '000011', name: '', stktype: 'W' } as never;
  const store = new PublicFundSubscription({
    ...{ ask: async () => ({ errcode: 0, errmsg: '', data: [], more: [] }), account: () => ({}) as never },
    ...{ holding: () => undefined, search: () => [stock], order: async () => {} },
    // Read through a closure at the time of the call, so the test can withdraw the permission
    // later on.
    serves: () => mayTrade,
  });
  for (const projectid of ['1011', '1012']) {
    await store.redeem({ projectid, stkcode: '000011' });
    expect(store.form.values).toMatchObject({ projectid, num: '' });
    // Left in the form on purpose for the next round, whose redeem has to empty it for the other
    // account.
    store.form.set({ num: '500' });
  }
  // the field doesn't offer it
  mayTrade = false;
  await store.redeem({ projectid: '1013', stkcode: '000011' });
  expect(store.form.values.projectid).toBe('');
});

test('what a product takes on another day is asked for again where it didn’t come', async () => {
  const told: Told = { errcode: 0, errmsg: '', data: [{ prodStatus: '0' }], more: [] };
  const ask = vi.fn(async () => told);
  const store = new PublicFundSubscription({
    ...{ ask, account: () => ({}) as never, holding: () => undefined },
    ...{ serves: () => true, search: () => [], order: async () => {} },
  });
  // No product is chosen yet, and renewing must still resolve.
  await store.renew();
  store.form.set({ stock: { market: 'W', stkcode: '000011', name: '', stktype: 'W' } as never, projectid: 1011 });
  // Holds for a single call: this renewal rejects with the message of the answer, and the one
  // after it gets the good answer again.
  ask.mockResolvedValueOnce({ errcode: -1, errmsg: '没有应答', data: [], more: [] });
  await expect(store.renew()).rejects.toThrow('没有应答');
  await store.renew();
  expect(store.queryQuetoSucceed).toBe(true);
});

test('a purchase shows its amount, and no quantity before the issuer has told one', () => {
  const host = { uid: () => 7, account: () => undefined, accounts: () => [], dict: () => '', source: {} as never };
  const list = fundInstructions(
    todayInstructions({ ...host, actions: [], instruction: () => undefined, yuanFor: () => 1 }),
  );
  expect(list.columns.find(({ title }) => title === F.FN_INSTRAMT)!.hide).toBeUndefined();
  const quantity = (told: number) => viewOf(list)({ [F.FN_INSTRAMT]: 50_000, [F.FN_INSTRQTY]: told })[F.FN_INSTRQTY];
  expect([quantity(0), quantity(40_278)]).toEqual(['', 40_278]);
});
