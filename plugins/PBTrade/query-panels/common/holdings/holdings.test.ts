/*
 * Checks the lists of stock, futures and short holdings, and the way from a holding to the order
 * that is sent. Rows made by `holding` pass through the list tests or become order rows, whose
 * quantities are then cut by a ratio or typed over and rounded to what can be sent. Hosts, caches,
 * prices and clocks are plain stubs. Where a test changes a local such as `last`, `gap` or `held`,
 * the stub reads it anew at its next call, so the order of assignments and calls is part of the
 * test.
 */
import {
  allHoldings,
  bsFlagConst,
  PBDicts as F,
  holdingTest,
  holdingWorth,
  ManualClock,
  OriParamValue,
  type TradeRow,
} from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { Confirmation } from '../../../confirm-popups/common/confirmation';
import type { RulesCache } from '../../../rules/common/order-form';
import { futuresHoldings } from './futures-holdings';
import { type HoldingDeal, holdingOrderRequest, holdingOrderRows, quantityRemark } from './holding-orders';
import { OTHER, ReduceHoldRatioStore, ReduceTerms, reducedQuantity } from './reduce-ratio';
import { ShortPositions } from './short-positions';

/**
 * `more` is spread last, so a case overrides just the fields it names. Without it the row is 100
 * shares of an account that belong to no scheme, as `schemeid` is 0.
 */
const holding = (more: TradeRow): TradeRow => ({
  ...{ kid: '1', projectid: 1, fundid: 5, market: '1', stkcode: '600000', stktype: '0', schemeid: 0, baseqty: 100 },
  ...{ buyqty: 0, saleqty: 0, targetqty: 0, schemestatus: '0' },
  ...more,
});
/**
 * '888880' has no entry here, so the cases below that use it also cover a code that the lookup
 * doesn't know.
 */
const stocks: Readonly<Record<string, { stktype: string; trdid: string }>> = {
  ...{
    600000: { stktype: '0', trdid: '0' },
    730001: { stktype: '0', trdid: '1' },
    10006001: { stktype: 'c', trdid: '0' },
  },
};
const host = { stock: (_market: string, stkcode: string) => stocks[stkcode], filter: () => true };
const sold = { baseqty: 0 };

// The two booleans are what the account list and the scheme list are expected to answer for one
// row. A `baseqty` of 0 alone doesn't decide: a sale today, a scheme's target, an allotment or a
// `stkholdqty` still brings the row in.
test.each<[string, TradeRow, boolean, boolean]>([
  ['the whole of an account', {}, true, false],
  ['the part of a scheme', { schemeid: 7 }, false, true],
  ['nothing that was never there today', sold, false, false],
  ['what was sold out today', { ...sold, saleqty: 100 }, true, false],
  ['what a scheme still wants', { ...sold, schemeid: 7, targetqty: 100 }, false, true],
  ['a scheme that was ended', { schemeid: 7, schemestatus: '9' }, false, false],
  ['what was allotted and has to be paid for', { ...sold, stkcode: '730001' }, true, false],
  ['standard bonds, which come with what is in pledge', { ...sold, stkcode: '888880', stkholdqty: 90 }, true, false],
  ['an option, which has lists of its own', { stkcode: '10006001', stktype: 'c' }, false, false],
])('%s', (_what, more, inAll, inSchemes) => {
  const row = holding(more);
  expect([holdingTest(host, false)(row), holdingTest(host, true)(row)]).toEqual([inAll, inSchemes]);
});

test('a list that is given nothing to show shows nothing, and one of an account only what that has', () => {
  // Here the host has no `filter` at all, and in the next line a `filterFunc` that refuses. Both
  // must hide a row that the full host shows.
  expect(holdingTest({ stock: host.stock }, false)(holding({}))).toBe(false);
  expect(holdingTest({ ...host, filterFunc: () => false }, false)(holding({}))).toBe(false);
  // The row belongs to `projectid` 1, so a list bound to 1 takes it and one bound to 2 doesn't.
  expect([1, 2].map((projectid) => holdingTest({ ...host, projectid }, false)(holding({})))).toEqual([true, false]);
});

const security = (more: object = {}) => ({
  ...{ stktype: '0', trdid: '0', buyunit: 100, minbuyqty: 100, saleunit: 1, isSTI: () => false, isCDR: () => false },
  ...more,
});
/**
 * Three securities with different lots: units of 100, units of 1 from 200 upwards, and a bond in
 * units of 10. The double cast is needed because this is just a part of a `RulesCache`; code under
 * test that reads another member finds undefined.
 */
const cache = {
  stock: (_market: string, code: string) =>
    ({
      600000: security(),
      688001: security({ buyunit: 1, minbuyqty: 200, isSTI: () => true }),
      '019501': security({ stktype: '1', buyunit: 10 }),
    })[code],
  ...{ getInstr: () => new Map(), placedInstrs: () => [], quote: () => undefined, asset: () => undefined },
} as unknown as RulesCache;
const SELL = '0' as HoldingDeal;
const TARGET = '2' as HoldingDeal;

// Expected are the side and the quantity. With 1250 held and a target of 1000, the surplus of 250
// goes whole, odd lot included, since 1000 stays. With a target of 1030 the surplus is 220 and 200
// is sold. A buy is rounded down as well: 250 too little becomes 200, and 50 gives no row.
test.each<[string, HoldingDeal, TradeRow, string, number | undefined]>([
  ['all that can be sold, odd lots too', SELL, { t0stkavl: 1250 }, '0S', 1250],
  ['a bond has a side of its own', SELL, { t0stkavl: 50, stkcode: '019501', stktype: '1' }, '3S', 50],
  ['a security that is not traded', SELL, { t0stkavl: 100, stkcode: '888880' }, '', undefined],
  ['Beijing’s exchange', SELL, { t0stkavl: 100, market: '9' }, '', undefined],
  ['too much: whole units stay', TARGET, { stkholdqty: 1250, t0stkavl: 1250, targetqty: 1000 }, '0S', 250],
  ['too much: no more than whole units', TARGET, { stkholdqty: 1250, t0stkavl: 1250, targetqty: 1030 }, '0S', 200],
  ['too much: only what is there', TARGET, { stkholdqty: 1000, t0stkavl: 300, targetqty: 0 }, '0S', 300],
  ['too little', TARGET, { stkholdqty: 1000, targetqty: 1250 }, '0B', 200],
  ['too little for one unit', TARGET, { stkholdqty: 1000, targetqty: 1050 }, '', undefined],
])('%s', (_what, deal, more, bsflag, qty) => {
  // A holding that can't be ordered yields no row, so `row` may be undefined. The fallback to ''
  // lets such cases stand in the same table.
  const [row] = holdingOrderRows(cache, [holding({ schemeid: 7, ...more })], deal);
  expect([row?.['bsflag'] ?? '', row?.['qty']]).toEqual([bsflag, qty]);
});

// The holding is 500 below its target, so with complete records it would give a buy.
// `lacksRecords` must stop the deal by target alone; a plain sale doesn't depend on what is under
// way and still gives its row.
test('nothing is brought to its target while instructions may be missing: what is under way would be ordered twice', () => {
  const rows = [holding({ schemeid: 7, stkholdqty: 1000, t0stkavl: 1000, targetqty: 1500 })];
  const loading = { ...cache, lacksRecords: () => true };
  expect([TARGET, SELL].map((deal) => holdingOrderRows(loading, rows, deal).length)).toEqual([0, 1]);
});

// Half of 1250 is 625, cut to 600. Half of 50 bonds is 25 and gives 20, because a bond's least
// quantity is its own unit and not `minbuyqty`. For a STAR share 150 is below 200 and gives 0,
// while 231.5 gives 231. A ratio of 100 returns what is available before units or minimums are
// looked at, hence 1250 and 300.
test.each<[string, string, number, TradeRow, number]>([
  ['the whole with its odd lot', '100', 1250, {}, 1250],
  ['a part in whole units', '50', 1250, {}, 600],
  ['less than one unit', '50', 150, {}, 0],
  ['in exact figures', '29', 10_000, {}, 2900],
  ['a bond by its own unit', '50', 50, { stkcode: '019501' }, 20],
  ['a STAR share below its least order', '50', 300, { stkcode: '688001' }, 0],
  ['a STAR share to the last one', '50', 463, { stkcode: '688001' }, 231],
  ['the whole of a STAR share', '100', 300, { stkcode: '688001' }, 300],
])('a ratio sells %s', (_what, ratio, t0stkavl, more, qty) => {
  expect(reducedQuantity(cache, { market: '1', stkcode: '600000', t0stkavl, ...more }, ratio)).toBe(qty);
});

test('a ratio holds for all rows, also for those that were typed over; what it leaves nothing of stays here', () => {
  const store = new ReduceHoldRatioStore();
  // Terms that leave rows and refusals as they are, so the quantities below come from the ratio
  // and nothing else.
  const asItIs = { applied: (row: TradeRow) => row, refusal: '', tips: '', choice: '', agreed() {} };
  const terms = new ReduceTerms(cache, store, asItIs);
  const rows = [300, 1200].map((t0stkavl, index) => ({
    ...{ kid: String(index), market: '1', stkcode: index ? '600000' : '688001', t0stkavl, price: 10, pricemode: '2' },
    opType: 'Sale',
  }));
  const confirmation = new Confirmation(rows, { clock: new ManualClock(), cache, terms });
  // `untype` drops the typed quantities, so that the new ratio reaches those rows too. A refusal
  // is returned in place of the quantities, which lets one list of texts cover both outcomes.
  const choose = (ratio: string) => {
    store.choose(OTHER);
    store.type(ratio);
    confirmation.untype('qty');
    return confirmation.refusal || confirmation.chosen.map(({ row }) => row['qty']).join();
  };
  // The store starts at the full ratio, so both rows begin with what is available.
  expect(confirmation.chosen.map(({ row }) => row['qty'])).toEqual([300, 1200]);
  confirmation.edit(confirmation.lines[1]!, 'qty', '700');
  // At 50 per cent the first row comes to 150, under the STAR minimum, and drops out; the second
  // gives 600 in spite of the typed 700. At 1 per cent they come to 3 and 12, so nothing is left
  // to order. An empty ratio and 101 are refused by the store itself.
  expect([choose('50'), choose('1'), choose(''), choose('101')]).toEqual([
    ...['600', '没有可下达的指令', '请输入自定义减持比例值。', '减持比例不能超过100%。'],
  ]);
  // The ratio chosen last was refused, so a valid one has to be set again before the remark is
  // read. The row that comes to 0 is missing from `chosen` but remains in `lines`, where the user
  // sees why it isn't sent.
  choose('50');
  expect(confirmation.lines[0]!.row['remark']).toContain('减持卖出数量为0');
});

test('a typed quantity goes out as it can, and the user reads it before', () => {
  const [row] = holdingOrderRows(cache, [holding({ schemeid: 7, t0stkavl: 1200, targetqty: 900 })], SELL);
  // Gives the remark the user reads together with the quantity in the request, so that the two
  // can't drift apart unnoticed.
  const sent = (qty: number) => {
    const typed = { ...row!, qty, price: 10, pricemode: '2', pricetype: '' };
    const [order] = holdingOrderRequest(cache, typed, SELL)?.datas ?? [];
    return [quantityRemark(cache, typed), order?.['qty']];
  };
  // With 1200 available, 350 is cut to 300 and 9000 to 1200. 50 is less than one unit and produces
  // no order, which is why the quantity is undefined.
  expect([sent(500), sent(350), sent(9000), sent(50)]).toEqual([
    ['', 500],
    ['按 300 下达', 300],
    ['按 1200 下达', 1200],
    ['不足一个单位', undefined],
  ]);
  // Units of 1 make 201 valid as it is, and 350 is all there is. 100 is refused by the minimum of
  // 200, not by the unit.
  const star = (qty: number) => quantityRemark(cache, { ...row!, stkcode: '688001', t0stkavl: 350, qty });
  expect([star(100), star(201), star(350)]).toEqual(['少于最小数量200', '', '']);
  expect(quantityRemark(cache, { ...row!, stkcode: '019501', bsflag: '3S', qty: 50 })).toBe('');
  const large = { ...row!, t0stkavl: 3_000_000, qty: 3_000_000, pricemode: '2' };
  // The limit for one order depends on the security: the same 3,000,000 draws a remark for the
  // share and none for the bond code.
  expect(quantityRemark(cache, large)).toContain('超过交易所单笔上限');
  expect(quantityRemark(cache, { ...large, stkcode: '019501' })).toBe('');
  // A deal by target sends the target itself, 900, and not the 1200 that the row carries as its
  // quantity.
  expect(holdingOrderRequest(cache, { ...row!, price: 10, pricemode: '2' }, TARGET)).toMatchObject({
    ...{ datas: [{ projectid: 1, schemeid: 7, applyqty1: 900 }] },
    params: { bsflagctrl: '1', targettype: 'w', risk_precalc: '0' },
  });
  // The result of a check made earlier travels inside `ori_paramvalue`, under the trade panel's
  // module, and has to come out with the same status and serial number.
  const checked = { ...row!, price: 10, pricemode: '2', serialNum: 'S1', pellmarStatus: '2' };
  const [order] = holdingOrderRequest(cache, checked, SELL)?.datas ?? [];
  expect(OriParamValue.getVal(order?.['ori_paramvalue'], OriParamValue.Module.TradePanel)).toEqual({
    pellmar: { status: '2', serialNum: 'S1' },
  });
});

test('what has no price yet is neither lost nor worth nothing, and a gain counts against what was paid', () => {
  let last: number | undefined;
  // The bond has a valuation of 100 but no last price, so it can be valued while its price columns
  // stay empty.
  const bond = () => ({ [F.FN_BOND_ANAL_FULLPRICE_CNBD]: 100, [F.FN_BOND_ANAL_NETPRICE_CNBD]: 100 });
  const prices = { ...cache, quote: () => ({ lastprice: last }), asset: () => undefined, bond };
  const list = allHoldings({
    ...{ account: () => undefined, accounts: () => [], dict: () => '', netAsset: () => 20_000, actions: [], open() {} },
    ...{ stock: () => undefined, source: {} as never, worth: (row) => holdingWorth(prices as never, row) },
  });
  const row = holding({ stkholdqty: 1000, costprice: 10 });
  const fields = [F.FN_STKMKTVALUE_S, F.FN_EX_FLOATPROFIT_S, F.FN_PROFITRATE, F.FN_COST_S];
  // Puts the row through its own cells and through the group's sum, built from the list's `sums`
  // as for a group of one. Both must agree on whether there is a price.
  const shown = () => {
    const sums = Object.fromEntries(Object.entries(list.sums!).map(([name, of]) => [name, Number(of(row))]));
    return [fields.map((field) => list.values[field]!(row)), list.groupValues!([row], sums)[F.FN_EX_FLOATPROFIT_S]];
  };
  // The cost, 1000 at 10, is known without a price. The rest has to show '--', as a 0 would read
  // as a total loss.
  expect(shown()).toEqual([['--', '--', '--', 10_000], '--']);
  // while another holding may still get a price the sum is none
  const whole = list.groupValues!([row], { value: 5000, profit: -5000, priced: 1, awaited: 1 });
  // 5000 is known already, but `awaited` is 1, so a partial sum must not pass for the whole.
  expect(whole[F.FN_STKMKTVALUE_S]).toBe('--');
  const valued = holding({ stkholdqty: 10, costprice: 90, stkcode: '019501', stktype: '1' });
  const ofBond = [F.FN_STKMKTVALUE_S, F.FN_LASTPRICE, F.FN_RISEDOWNRATE].map((field) => list.values[field]!(valued));
  // 10 bonds at a full price of 100 make 1000, even with no last price.
  expect(ofBond).toEqual([1000, '--', '--']);
  // From here the quote has a price: 1000 at 5 is 5000, against a cost of 10,000 a loss of 5000 or
  // 50 per cent of what was paid.
  last = 5;
  expect(shown()).toEqual([[5000, -5000, '-50.00%', 10_000], -5000]);
});

test('accounts are sorted by what their holdings come to, as these are by what they are worth', () => {
  const host = {
    ...{ account: () => undefined, accounts: () => [], dict: () => '', netAsset: () => 1000, actions: [], open() {} },
    ...{ stock: () => undefined, source: {} as never, worth: () => ({ value: 5, profit: 5, cost: 5 }) as never },
  };
  const shown = [F.FN_STKMKTVALUE_S, F.FN_EX_FLOATPROFIT_S, F.FN_COST_S, F.FN_EX_HOLDQRY_RATIO_S];
  const { groupValues, orders } = allHoldings(host);
  // The same sort function gets both group rows and single holdings, so it has to find its number
  // in either.
  const order = (field: string, row: TradeRow) => (orders![field] as (row: TradeRow) => number)(row);
  const account = groupValues!([holding({})], { value: 250, profit: -30, cost: 280, priced: 1 });
  // The ratio is taken against net assets of 1000: 250 makes 25 per cent, and the single holding's
  // 5 makes 0.5.
  expect(shown.map((field) => order(field, account))).toEqual([250, -30, 280, 25]);
  expect(shown.map((field) => order(field, holding({})))).toEqual([5, 5, 5, 0.5]);
  const ofFutures = futuresHoldings(host).orders![F.FN_STKMKTVALUE] as (row: TradeRow) => number;
  expect(ofFutures(account)).toBe(250);
});

test('short positions: what contracts owe and what counters want back are one row, until nothing is left', async () => {
  const contract = (more: TradeRow): TradeRow => ({
    ...{ projectid: 1, market: '1', stkcode: '600000', contract_type: '1', cash_type: '1', unrepaid_contract_qty: 100 },
    ...more,
  });
  // The first three make up one row of 450. Just the first counts as due by contract: the second
  // ends later, and for `cash_type` '2' the counter's gap tells. The fourth has another contract
  // type and makes no row.
  let contracts = [
    contract({ end_date: 20240105 }),
    contract({ end_date: 20240301, unrepaid_contract_qty: 300 }),
    contract({ cash_type: '2', end_date: 20240105, unrepaid_contract_qty: 50 }),
    contract({ contract_type: '0', stkcode: '600001' }),
  ];
  // The stubs below put the real listeners into these variables while `ShortPositions` is
  // constructed. Called before that, they would do nothing.
  let tell = (_changed: Iterable<TradeRow>) => {};
  let tellHolding = (_changed: Iterable<TradeRow>) => {};
  let tellInstr = (_changed: Iterable<TradeRow>) => {};
  const clock = new ManualClock(0);
  let [error, held, gap, note] = ['', 20, 50, ''];
  let accounts = [{ projectid: 1, fundname: '云舟', projectname: '信用' }];
  let tellNote = (_isAnew: boolean) => {};
  const shorts = new ShortPositions({
    accounts: () => accounts as never,
    contracts: {
      all: () => contracts,
      note: () => note,
      onNote: (listener) => {
        tellNote = listener;
        return { dispose() {} };
      },
      onChange: (listener) => {
        tell = listener;
        return { dispose() {} };
      },
    },
    ...{ heldQty: () => held, stockName: () => '名称', today: () => 20240105 },
    holdings: {
      onChange: (listener) => {
        tellHolding = listener;
        return { dispose() {} };
      },
    },
    clock,
    instrs: {
      onChange: (listener) => {
        tellInstr = listener;
        return { dispose() {} };
      },
    },
    queryGaps: async () => ({ rows: [{ stock_code: '600000', exchange_type: '1', short_amount: gap }], error }),
  });
  // Gaps are known only after the counters were asked. The 150 due is 100 from the contract and 50
  // from the gap.
  await shorts.refresh();
  expect([...shorts.all()]).toMatchObject([
    {
      ...{ [F.FN_EX_SHORT_HOLD_QTY]: 450, [F.FN_EX_CONTRACT_EXPIRE_QTY]: 100, [F.FN_SHORT_AMOUNT]: 50 },
      ...{ [F.FN_EX_SHORT_EXPIRE_QTY]: 150, [F.FN_EX_STK_HOLD_QTY]: 20 },
    },
  ]);
  // other loans fall due in the morning
  gap = 80;
  // `renew` asks only because the refresh before it left gaps; on a fresh object it would return
  // at once. The new answer replaces the old one, so the result is 80 and not 130.
  await shorts.renew();
  expect([...shorts.all()]).toMatchObject([{ [F.FN_SHORT_AMOUNT]: 80 }]);
  gap = 50;
  await shorts.renew();
  held = 320;
  // No short row exists for this security, so the event is ignored and the row keeps 20 although
  // `held` is already 320. The event for 600000 then brings the new figure in.
  tellHolding([{ projectid: 1, market: '1', stkcode: '600001' }]);
  const shown = () => [...shorts.all()][0]![F.FN_EX_STK_HOLD_QTY];
  expect(shown()).toBe(20);
  tellHolding([{ projectid: 1, market: '1', stkcode: '600000' }]);
  expect(shown()).toBe(320);
  error = '柜台超时';
  // The stub still returns rows along with the error. They must not be used: the gap known before
  // stays and the account is named in the note.
  await shorts.refresh();
  expect(shorts.note()).toContain('云舟/信用');
  contracts = [];
  // Without contracts the row lives on from the kept gap of 50 alone.
  tell([]);
  // its counter still wants something back
  expect([...shorts.all()]).toMatchObject([{ [F.FN_EX_SHORT_HOLD_QTY]: 0, [F.FN_SHORT_AMOUNT]: 50 }]);
  // until it was bought back: nobody is to buy it twice
  [error, gap] = ['', 0];
  // The account has gaps on record and the flag is one of those that give securities back, so a
  // new query is due after 1000 ms on the manual clock.
  tellInstr([{ projectid: 1, bsflag: bsFlagConst.ZXMQHQ }]);
  clock.advance(1000);
  // Taken before the query started by the clock has resolved, while the row is still listed. The
  // timer doesn't wait for its refresh, hence the `waitFor` below.
  const [row] = shorts.all();
  await vi.waitFor(() => expect([...shorts.all()]).toEqual([]));
  // sold once more it is the row that lists and prices know
  gap = 50;
  await shorts.refresh();
  // `toBe` is meant literally: the ended row was kept and is filled again, not replaced by an
  // equal one.
  expect([...shorts.all()][0]).toBe(row);
  // the line is down, and then somebody else has the account
  note = '连接中断';
  accounts = [];
  // True makes the positions be worked out anew. The gap of 50 is still stored, but it is read
  // only for accounts in the list, so the row ends. The contracts' own note comes through
  // unchanged.
  tellNote(true);
  expect([shorts.note(), ...shorts.all()]).toEqual([note]);
});

test('futures: a short position is green, and counts against the long ones when sorted by value', () => {
  const list = futuresHoldings({
    ...{ account: () => undefined, accounts: () => [], dict: () => '', netAsset: () => 0, actions: [], open() {} },
    ...{ stock: () => undefined, source: {} as never, worth: () => ({ value: 5000 }) as never },
  });
  // The market decides whether the futures list takes a row: the same position with market '1' is
  // refused.
  const short = { market: 'F', stkcode: 'IF2406', direction: 'S', hedgeflag: '1', ft_holdprice: 4100, baseqty: 1 };
  expect([list.accepts!(short), list.accepts!({ ...short, market: '1' })]).toEqual([true, false]);
  const view = Object.fromEntries(Object.entries(list.values).map(([field, of]) => [field, of(short)]));
  expect([F.FN_EX_CONTRACT_NAME, F.FN_DIRECTION_S, F.FN_HEDGEFLAG_S].map((field) => view[field])).toEqual([
    ...['IF2406', '空头', '保值'],
  ]);
  expect(list.cellClass!(F.FN_DIRECTION_S, short)).toBe('green text-left');
  const value = list.orders![F.FN_STKMKTVALUE] as (row: TradeRow) => number;
  // `worth` gives 5000 for both directions; the sign comes from the sort function, so shorts sort
  // below longs.
  expect([value(short), value({ ...short, direction: 'B' })]).toEqual([-5000, 5000]);
});
