/*
 * Checks what the confirmation popups show and how they react to typing. A stubbed cache and a few
 * sample rows are shared by the tests; most of them map one row through dataForRow of a popup kind
 * and look at a single field. The last two tests build a Confirmation, edit its line and read both
 * the refusal and the remark. Test rows are spread from the shared samples, so a change to a
 * sample can alter the expectations of many cases.
 */
import { bsFlagConst, PBDicts as F, MainFlag, ManualClock, marketFt, PriceMode, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { securityOf } from '../../../../base/core/common/trade/security.testing';
import { testBonds } from '../../rules/common/bond.testing';
import type { RulesCache } from '../../rules/common/order-form';
import { TestAccount } from '../../rules/common/rules.testing';
import { pledgeEditing } from './bond-pledge';
import { Confirmation } from './confirmation';
import { createConfig } from './popup-config';

// What each kind of confirmation says of its rows.

const cache = {
  // Only the cache methods that the popups under test call are stubbed. The cast hides what is
  // absent, so a popup that starts to use another method needs an entry here or fails at run time.
  asset: () => ({ fundname: '云舟一号', projectname: '普通', detail: { t1insassetavl: 5000 } }),
  stock: () => ({ ...securityOf(), stkname: '瑞兰酒业', precision: 2 }),
  bond: () => ({ dirtyprice: 12 }),
  futures: () => ({ precision: 1 }),
  getStockOption: () => ({ name: '50ETF购1月3000' }),
  // This card belongs to market '0' and is the main one, which is why the case with secuid A1 and
  // market '0' expects 'A1 深 主卡'.
  getStkholder: () => [{ secuid: 'A1', market: '0', mainflag: MainFlag.main }],
  getHKExchangeRate: () => ({ buy: 0.9, sale: 0.95, mid: 0.92 }),
  isRegistration: () => false,
} as unknown as RulesCache;
/**
 * Nothing is stored: getVal finds no setting and save drops what it is given, so the popups are
 * tested with their default configuration.
 */
const { pageConf } = createConfig({ getVal: () => undefined, save: () => {} });

const order = {
  ...{ projectid: 1, market: '1', stkcode: '600519', stkName: '瑞兰酒业', bsflag: '0B', opType: 'Buy' },
  ...{ pricemode: '2', pricetype: '9', price: 12.5, qty: 300, money: 3750, secuid: 'A1' },
};
const instr = {
  ...{ projectid: 1, market: '1', stkcode: '600519', stkname: '瑞兰酒业', bsflag: '0B', instrsno: 7, priceMode: '2' },
  ...{ instrprice: 12.5, instrqty: 1000, matchqty: 350, instramt: 12500, [F.FN_EX_INSTRSTATUS]: '08' },
};
const counter = {
  ...{
    projectid: 1,
    transact_time: '20260105093000123',
    security_id: '600519',
    security_symbol: '瑞兰酒业',
    side: '9',
  },
  ...{ order_price: 12.5, order_qty: 300, cum_qty: 0, ord_status: '2', cl_ord_no: 'N1' },
};
/**
 * These three samples supply the fields that orders and instructions do not have, so that one
 * merged row can feed every kind of popup.
 */
const held = { t0stkavl: 300, stkholdqty: 300, unrepaid_contract_qty: 500, due_amount: 100, short_amount: 100 };
const lockable = { enable_lock_amount: 500, enable_unlock_amount: 200 };
const debt = { amt: 1000, fin_enrepaid_balance: 800, max_repay_amount: 800 };
/** What has a value only for some rows. */
const optional = new Set<string>([F.FN_REMARK, F.FN_SECUID, F.FN_INSTR_CONTRACT_NUM, F.FN_CASH_TYPE]);

// Guards the link between columns and dataForRow: a title that the mapping does not fill is
// reported with its popupKey. An empty string or 0 passes; only undefined and NaN count as empty.
test('no column is left empty', () => {
  const empty = Object.values(pageConf).flatMap(({ popupKey, columns, dataForRow }) => {
    // Later samples win where fields coincide, so values of order replace those of instr and
    // counter.
    const row: TradeRow = {
      ...counter,
      ...instr,
      ...order,
      ...held,
      ...{ ...debt, ...lockable },
      typeName: '普通指令',
      shareCount: 3,
      nextProcessor: '秦书言',
      contrVal: 9,
    };
    // These come last and replace the earlier value too: t0stkavl is 5 in the mapped row, not the
    // 300 of held.
    const file = { t0stkavl: 5, group_no: 1, group_name: '一', hedgeflag: '0' };
    const view = dataForRow?.({ ...row, ...file }, 0, cache) ?? {};
    return columns
      .filter(({ title }) => !optional.has(title) && (view[title] === undefined || Number.isNaN(view[title])))
      .map(({ title }) => `${popupKey} ${title}`);
  });
  expect(empty).toEqual([]);
});

/**
 * Calls dataForRow directly, so no initIndexarray and no editing rule has touched the row. A
 * remark seen through this helper is either in the row already or made by the mapping itself.
 */
const view = (key: keyof typeof pageConf, row: TradeRow) => pageConf[key].dataForRow!(row, 0, cache);
const close = { ...order, bsflag: '1V', direction: '1' };
// The expected numbers follow from the samples. An instruction over 1000 with 350 matched leaves
// 1000 - 350 = 650 open, and 999 matched of 1000 is 99.9 percent but has to read 99, so that an
// unfinished instruction does not look complete.
test.each([
  ['a market order has no price to show', 'stockDoOrder', { ...order, pricemode: '1' }, F.FN_INSTRPRICE, 0],
  ['a limit order has no type', 'fundDoOrder', order, F.FN_INSTR_PRICE_TYPE_S, ''],
  ['the main card of Shenzhen', 'multiFundDoOrder', { ...order, market: '0' }, F.FN_SECUID, 'A1 深 主卡'],
  ['what is still open', 'stockCancelInstr', instr, F.FN_CANCELQTY, 650],
  [
    ...(['an amount that is taken back', 'stockCancelInstr'] as const),
    { ...instr, bsflag: '03', instrqty: 0, matchqty: 0, instramt: 5000 },
    ...([F.FN_CANCELQTY, '5,000.00元'] as const),
  ],
  [
    ...(['the name that stands for several bonds', 'stockCancelInstr'] as const),
    { ...instr, [F.FN_STKCODE]: '888888', [F.FN_STKNAME]: '多券质押' },
    ...([F.FN_STKCODE, '多券质押'] as const),
  ],
  ['how far it has come', 'instr_approv', { ...instr, matchqty: 999 }, F.FN_MATCHQTY_INSTRQTY, 99],
  ['a fund is given back in shares', 'fundCancel', { ...instr, bsflag: '04' }, F.FN_REDEEM_NUM, 1000],
  [
    'a fund that is sold on the exchange has an open quantity',
    'fundCancel',
    { ...instr, bsflag: '0S' },
    F.FN_CANCELQTY,
    650,
  ],
  [
    'one that is bought for an amount has none',
    'fundCancel',
    { ...instr, bsflag: '03', instrqty: 0 },
    F.FN_CANCELQTY,
    '',
  ],
  ['a counter’s own code', 'simpleDoCancel', counter, F.FN_BSFLAG_S, '9'],
  ['what is closed frees its margin', 'FuturesDoOrder', close, F.FN_PREMARGIN, 0],
  ['two sides agree on a finer price', 'fileFixedIncome', { ...order, price: 100.1234 }, 'digits', 4],
  ['nothing to close', 'FuturesDoOrder', { ...close, calcQty: 3, qty: 0 }, F.FN_REMARK, /^平仓合约数量为0/],
  [
    'an exchange without market orders',
    'futureHoldSale',
    { ...close, market: marketFt.SHFE, pricemode: PriceMode.MARKET_PRICE },
    ...([F.FN_REMARK, '上期所不支持市价委托'] as const),
  ],
  [
    'a hedge without a margin rate says so first',
    'hedgeOrder',
    { ...order, kid: 'ft_0', bsflag: '1U', inputQty: 12, calcQty: 12, avlQty: 10 },
    ...([F.FN_REMARK, /^未设置保证金率/] as const),
  ],
  [
    'a hedge beyond its margin',
    'hedgeOrder',
    { ...order, kid: 'ft_0', bsflag: '1U', inputQty: 12, calcQty: 12, avlQty: 10, ftMarginRate: 0.1 },
    ...([F.FN_REMARK, /取最大可开仓数量10手$/] as const),
  ],
] as const)('%s', (_name, key, row, field, expected) => {
  // A pattern is enough where the remark contains more text than matters; all other values must be
  // identical, type included, so 0 and '' are told apart.
  const value = view(key, row)[field];
  if (expected instanceof RegExp) expect(value).toMatch(expected);
  else expect(value).toBe(expected);
});

test('all that can be locked is, until the user types less; nothing of it is told and does not go out', () => {
  const config = pageConf.stockOptionLockHold;
  // The row arrives with qty 1, and initIndexarray replaces it with the 500 that can be locked.
  const rows = config.initIndexarray!([{ ...order, bsflag: '7H', qty: 1, enable_lock_amount: 500 }]);
  const confirmation = new Confirmation(rows, { clock: new ManualClock(), cache });
  const [line] = confirmation.lines;
  const shown = () => config.dataForRow!(line!.row, 0, cache);
  expect([line!.row['qty'], shown()[F.FN_REMARK]]).toEqual([500, '']);
  // Clearing the field sets qty to 0, which yields the remark about nothing to lock and a refusal
  // at the same time.
  confirmation.edit(line!, 'qty', '');
  expect([line!.row['qty'], shown()[F.FN_REMARK], confirmation.refusal]).toEqual([
    ...[0, '锁仓数量为0', '请输入正确的数量'],
  ]);
});

test('a bond is pledged as the rules allow, and says so where they do not', () => {
  const account = new TestAccount({ projectid: 1 });
  const bond = securityOf({ stktype: '1', market: '1', stkcode: '019501' });
  const held = { projectid: 1, market: '1', stkcode: '019501', t0stkavl: 100 };
  const { bond: rules } = testBonds({ securities: [bond], accounts: [account], holdings: [held] });
  const row = {
    projectid: 1,
    market: '1',
    stkcode: '019501',
    stkName: '国债',
    bsflag: bsFlagConst.ZQRZ,
    inputNum: 100,
  };
  // The pledge rules come with the editing hooks, so they run on each edit of the line rather than
  // in dataForRow.
  const editing = pledgeEditing(rules.pledge, () => account);
  const confirmation = new Confirmation([row], { clock: new ManualClock(), cache, ...editing });
  const [line] = confirmation.lines;
  // The edits build on each other, as all of them go to the same line. 15 is refused for its unit;
  // 200 is allowed but warned about, being more than the 100 held; 50 clears that warning; an
  // empty text leaves nothing to send, which is a refusal without a remark.
  const typed = (qty: string) => {
    confirmation.edit(line!, 'qty', qty);
    return [confirmation.refusal, line!.row['remark']];
  };
  expect(view('pledgeDoOrder', line!.row)['placeholder']).toBe('可入库100');
  expect([typed('15'), typed('200'), typed('50'), typed('')]).toEqual([
    ['债券数量非最小数量变动单位。', '债券数量非最小数量变动单位。'],
    ['', '指令入库数量超出账户最大可入库数量100张，请确认核实。'],
    ['', ''],
    ['没有可下达的指令', ''],
  ]);
});
