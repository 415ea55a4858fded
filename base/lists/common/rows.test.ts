/*
 * Checks what list pages show, mark and sort by, calling their functions directly on small plain
 * rows instead of drawing a list. The shared `host` and `instr` supply a minimal account and
 * instruction, and a case overrides just what it is about. Value tests look up a field in the
 * tables that `instrValues`, `orderValues` and the like return and call it with a row. Sort tests
 * check the numbers or the row orders that the sort functions yield.
 */
import { expect, test } from 'vitest';
import { ManualClock } from '../../core/common/clock';
import type { TradeRow } from '../../core/common/trade/row';
import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';
import { bsFlagConst } from '../../core/common/vocabulary/trade-types';
import { formatWithDatatype } from '../../ui/common/grid/format-value';
import { type PageColumn, pageColumns } from './column-table';
import { otcFundInstrColumns } from './instr-columns';
import { adjustRepayment, instrKindOf, instrKinds } from './instr-kinds';
import { instrCellClass, instrGroupValues, instrValues } from './instr-rows';
import { gridConfigOf } from './list-look';
import { cardOrder, codeOrder, marketValueOrder, type OrderOf, remainingOrder, targetOrder } from './list-orders';
import { otcFundMatchColumns } from './match-columns';
import { matchCellClass } from './match-rows';
import { orderKinds } from './order-kinds';
import { orderCellClass, orderValues } from './order-rows';
import { holdQuery } from './query-pages';
import type { RecordTables } from './record-loader';

const account = { projectid: 1, fundname: '云舟', projectname: '一号', custid: '1234567890', exfundacct: '66' };
/**
 * `account` gives the same account for whatever id it is asked. `yuanFor` is left out, so `rateOf`
 * counts a unit of any amount as 1 until a test adds rates of its own.
 */
const host = {
  ...{ account: () => account, accounts: () => [account], dict: (name: string, code: string) => `${name}:${code}` },
  instruction: () => undefined,
};

const instr = (more: TradeRow): TradeRow => ({
  ...{
    [F.FN_BSFLAG]: '0B',
    [F.FN_MARKET]: '1',
    [F.FN_INSTRQTY]: 1000,
    [F.FN_MATCHQTY]: 0,
    [F.FN_EX_INSTRSTATUS]: '08',
  },
  ...more,
});

// 4 of 1000 is 0.4 percent, shown as 1 so that it can't be mistaken for nothing. 1200 ordered of
// 1000 would leave -200 and shows 0. The customer number gets a blank after four digits just where
// more follow, so there is none at its end.
test.each<[string, TradeRow, string, unknown]>([
  ['what has begun is not nothing', { [F.FN_MATCHQTY]: 4 }, F.FN_MATCHQTY_INSTRQTY, 1],
  ['nothing was asked for', { [F.FN_INSTRQTY]: 0 }, F.FN_MATCHQTY_INSTRQTY, 0],
  ['more was ordered than instructed', { [F.FN_ORDERQTY]: 1200 }, F.FN_EX_NO_EXEC_COUNT_S, 0],
  ['a number to be read aloud', {}, F.FN_CUSTID_S, '1234 5678 90'],
  ['no average price before the first trade', { [F.FN_AVG_MATCHPRIVE]: 0 }, F.FN_AVG_MATCHPRIVE, ''],
  ['the fund that a conversion ends in', { [F.FN_OTHERSTKCODE]: '000123' }, F.FN_EXCHANGECODE, '000123'],
  ['a security of the other connect', { [F.FN_STKNAME]: '海岳', [F.FN_MARKET]: 'G' }, F.FN_STKNAME, '海岳 (深)'],
])('an instruction shows %s', (_what, row, field, value) => {
  expect(instrValues(host)[field]!(instr(row))).toBe(value);
});

// With no account found, `accountValues` reads the row itself, so these lower-case fields have to
// be named as in `RowAccount`.
test('an instruction of an account that the user has no more names it itself', () => {
  const values = instrValues({ ...host, account: () => undefined });
  const row = instr({ projectid: 2, fundname: '云舟', projectname: '旧户', exfundacct: '77' });
  expect([F.FN_FUNDNAME_PROJECTNAME, F.FN_EX_FUNDACCT].map((field) => values[field]!(row))).toEqual([
    '云舟/旧户',
    '77',
  ]);
});

// 350 matched of 600 is 58.3 percent, shown as 58; the mean of the members' own 50, 0 and 100
// percent would be 50. The average price is 3500 / 350 = 10. The expected direction is a buy, as
// the members' flag 0B has it, although the panel that they carry says Sale.
test('a basket shows what its instructions come to, and no price', () => {
  const panel = JSON.stringify({ TradePanel: { opType: 'Sale', templetType: '' } });
  const members = [
    [100, 50],
    [200, 0],
    [300, 300],
  ].map(([wanted, matched]) =>
    instr({ [F.FN_INSTRQTY]: wanted, [F.FN_MATCHQTY]: matched, [F.FN_ORI_PARAM_VALUE_INSTR_STK]: panel }),
  );
  const sums = { [F.FN_INSTRQTY]: 600, [F.FN_MATCHQTY]: 350, [F.FN_MATCHAMT]: 3500, [F.FN_HS_CLEARAMT]: 0 };
  const group = instrGroupValues(host)(members, sums);
  expect(group).toMatchObject({
    ...{ [F.FN_STKCODE]: '0', [F.FN_STKNAME]: '总仓', [F.FN_INSTRPRICE]: '', [F.FN_MATCHQTY_INSTRQTY]: 58 },
    ...{ [F.FN_AVG_MATCHPRIVE]: 10, [F.FN_BSFLAG_S]: '证券买入' },
  });
});

// The sheet's group is in the JSON of the original parameters, the order file's in fields of the
// row itself. Both must end in the same two columns.
test.each([
  ['a sheet', { instrsource: 'I' }, { TradePanel: { local_group_no: '7', local_group_name: '红利' } }],
  ['an order file', { instrsource: 'F', local_group_no: '7', local_group_name: '红利' }, {}],
])('a basket from %s goes by the group that it was there', (_what, told, params) => {
  const member = instr({ ...told, [F.FN_ORI_PARAM_VALUE_INSTR_STK]: JSON.stringify(params) });
  const group = instrGroupValues(host)([member], {});
  expect([group[F.FN_STKCODE], group[F.FN_STKNAME]]).toEqual(['7', '红利']);
});

// Half of the 2000 in `sums` is in dollars: 1000 + 1000 × 0.9 = 1900, so the raw sum can't be
// shown as it is. With a rate of 0 one member is unrated, and the whole sum is left blank rather
// than told too low.
test.each([
  ['comes to yuan', 0.9, 1900],
  ['comes to nothing that could be told before the day’s rate is there', 0, ''],
])('a basket with shares from Hong Kong %s', (_what, rate, sum) => {
  const members = ['1', '8'].map((market) => instr({ [F.FN_MARKET]: market, [F.FN_INSTRAMT]: 1000 }));
  const yuanFor = (market: string) => (market === '8' ? rate : 1);
  const group = instrGroupValues({ ...host, yuanFor })(members, { [F.FN_INSTRAMT]: 2000 });
  expect(group[F.FN_INSTRAMT]).toBe(sum);
});

// A dollar at 0.9 and 0.92 counts as the middle of both, 0.91, so 1000 has cost 910. The same
// holding at market 1 stays 1000 in both cases, although this `yuanFor` takes no notice of the
// market.
test.each([
  ['between what a dollar costs and brings', { buy: 0.9, sale: 0.92 }, 910],
  ['nothing that could be told before the day’s rate is there', undefined, '--'],
])('holdings from Hong Kong have cost %s', (_what, rate, cost) => {
  const yuanFor = (_market: string, isSale: boolean) => (isSale ? rate?.buy : rate?.sale) ?? 0;
  const tables = () => new Map() as unknown as RecordTables;
  const missing = { stock: () => undefined, order: () => undefined, trader: () => ({}) };
  const { values } = holdQuery({ ...host, ...missing, yuanFor, tables, clock: new ManualClock(0) });
  const row = { [F.FN_MARKET]: '8', [F.FN_COST]: 1000 };
  expect([values![F.FN_COST_S]!(row), values![F.FN_COST_S]!({ ...row, [F.FN_MARKET]: '1' })]).toEqual([cost, 1000]);
});

// 1000 / 300 is rounded to three decimals, 3.333. For the option 5313 / 7 would give 759, and for
// the repo 100,000 / 1000 would give 100, so there the price that the order already carries is
// kept. The repayment with status 8 counts as 100 percent though its row has no quantities.
test.each<[string, TradeRow, string, unknown]>([
  ['money that was paid back', { [F.FN_BSFLAG]: '6B', [F.FN_ORDERSTATUS]: '8' }, F.FN_MATCHQTY_ORDERQTY, 100],
  ['a price that follows the market', { [F.FN_PRICETYPE]: '1', [F.FN_REALPRICE]: 9 }, F.FN_ORDERPRICE_S, 9],
  ['no price of what was given back', { [F.FN_BSFLAG]: '6S', [F.FN_ORDERPRICE]: 0 }, F.FN_ORDERPRICE_S, ''],
  ['the amount of a fund’s purchase', { [F.FN_MARKET]: 'W', [F.FN_ORDERQTY]: 5 }, F.FN_ORDERQTY, 0],
  ['what shares have cost', { [F.FN_MATCHQTY]: 300, [F.FN_MATCHAMT]: 1000 }, F.FN_AVG_MATCHPRIVE, 3.333],
  [
    'the price of an option, whose contract is about 10,000',
    { [F.FN_BSFLAG]: '7A', [F.FN_MATCHQTY]: 7, [F.FN_MATCHAMT]: 5313, [F.FN_AVG_MATCHPRIVE]: 0.0759 },
    ...([F.FN_AVG_MATCHPRIVE, 0.0759] as const),
  ],
  [
    'the rate of a repo, whose amount is that of the bonds behind it',
    { [F.FN_BSFLAG]: '0Q', [F.FN_MATCHQTY]: 1000, [F.FN_MATCHAMT]: 100_000, [F.FN_AVG_MATCHPRIVE]: 1.935 },
    ...([F.FN_AVG_MATCHPRIVE, 1.935] as const),
  ],
])('an order shows %s', (_what, row, field, value) => {
  const order = { [F.FN_BSFLAG]: '0B', [F.FN_ORDERPRICE]: 10, [F.FN_MARKET]: '1', ...row };
  expect(orderValues(host)[field]!(order)).toBe(value);
});

// 2064.79 - 2054.79 = 10. The interest is text within the JSON of the instruction, which is found
// by the order's `FN_INSTRKID`; another id finds nothing here.
test('the fee of a repo that is bought back has none of the interest that its instruction tells', () => {
  const terms = JSON.stringify({ Repurchase: { interest: '2054.79' } });
  const instruction = (kid: unknown) => (kid === '9_0' ? { [F.FN_ORI_PARAM_VALUE_INSTR_STK]: terms } : undefined);
  const order = { [F.FN_BSFLAG]: bsFlagConst.XYZHGGH, [F.FN_HS_CLEARFEE]: 2064.79, [F.FN_INSTRKID]: '9_0' };
  expect(orderValues({ ...host, instruction })[F.FN_HS_CLEARFEE]!(order)).toBe(10);
});

test('businesses change what follows from their flags', () => {
  // 30 pledged units come to 30 × 100 = 3000 in both amount fields, while the price shown is 0.
  const pledged = orderKinds(host).stock.adjust!({ [F.FN_BSFLAG]: '0n', [F.FN_MATCHQTY]: 30 });
  expect(pledged).toMatchObject({ [F.FN_ORDERPRICE_S]: 0, [F.FN_MATCHAMT]: 3000, [F.FN_MATCHAMT_S]: 3000 });
  expect(adjustRepayment({ [F.FN_BSFLAG]: '6B' })).toMatchObject({ [F.FN_STKCODE]: '', [F.FN_SCHEMENAME]: '' });
  expect([instrKindOf('futures', ''), instrKindOf('futures', 'sz_fixedincome')]).toEqual(['futures', 'fixedIncome']);
  const repo = (market: string) =>
    instrKinds(host).repurchase.adjust!(instr({ [F.FN_MARKET]: market, [F.FN_REPUR_EX_ENTRUST_PROP_INSTR]: 'BPH' }));
  expect(['0', '1'].map((market) => repo(market)[F.FN_REPUR_EX_ENTRUST_PROP_INSTR])).toEqual(['初始交易', '报价申报']);
  expect([{}, { [F.FN_SCHEMEID]: 3 }].map(targetOrder)).toEqual([-1, 100]);
});

test('a page’s columns are its own: what a switch takes away is there again for the next one', () => {
  const columns: PageColumn[] = ['a', 'b', 'c', 'd', 'e'].map((title) => ({
    title,
    label: title,
    hide: title === 'b',
  }));
  // Each call gets a new array but the same column objects, so a call that changed them would
  // spoil the next result. With false, b, c and d are gone; with true or no argument all five are
  // there. x hides itself and is in none.
  const titles = (has?: boolean) =>
    pageColumns([...columns, { title: 'x', label: '', isHide: () => true }], has)
      .map(({ title }) => title)
      .join('');
  expect([titles(false), titles(false), titles(true), titles()]).toEqual(['ae', 'ae', 'abcde', 'abcde']);
});

test('columns of figures are sorted by what they mean', () => {
  const cache = { stock: () => ({ buyunit: 100, minbuyqty: 100 }) } as unknown as Parameters<typeof remainingOrder>[1];
  const left = remainingOrder('left', cache) as Extract<OrderOf, (row: TradeRow) => number>;
  const row = { [F.FN_LIMITQTY]: -1, [F.FN_INSTRQTY]: 1000 };
  // 1000 - 250 = 750 is cut down to whole lots of 100, hence 700. 1000 - 950 = 50 is less than a
  // lot and counts as 0.
  expect([250, 950].map((matched) => left({ ...row, [F.FN_MATCHQTY]: matched }))).toEqual([700, 0]);
  const position = { [F.FN_MARKET]: 'F', [F.FN_STKMKTVALUE]: 5000 };
  expect(['B', 'S'].map((side) => marketValueOrder({ ...position, [F.FN_DIRECTION]: side }))).toEqual([5000, -5000]);
});

test('a column whose values no stored field holds is sorted by what it shows', () => {
  const values = {
    client: ({ id }: TradeRow) => `${String(id)} 号`,
    price: ({ price }: TradeRow) => `¥${String(price)}`,
  };
  const list = { columns: [], values } as unknown as Parameters<typeof gridConfigOf>[0];
  const sorted = (field: string) => {
    const sort = { levelLabel: field, levelAsc: true, leafLabel: field, leaftAsc: true };
    const rows = [
      { id: 3, price: 10.5 },
      { id: 1, price: 9.75 },
      { id: 2, price: 100 },
    ];
    // As text, ¥100 would stand before ¥9.75. The expected order of 9.75, 10.5 and 100 takes the
    // figures as numbers, which gives the ids 1, 3, 2.
    return rows.sort(gridConfigOf(list).sortHandler!(sort)!.leafSortFunc).map(({ id }) => id);
  };
  expect([sorted('client'), sorted('price')]).toEqual([
    [1, 2, 3],
    [1, 3, 2],
  ]);
});

test('codes are sorted by all of their characters, those of options too', () => {
  const codes = ['10006002', '~~~~~~~~', '10006001', '1', '0B', '00001', '08', '', '600000', 'IF2702', '~~~~~~~}'];
  const order = codeOrder('code');
  // Codes are compared through numbers, so different codes need different ones. Two codes of eight
  // characters that differ just in the last show that none of the eight may be dropped.
  expect([...codes].sort((a, b) => order({ code: a }) - order({ code: b }))).toEqual([...codes].sort());
});

test('shareholder cards are sorted by all of their characters, however many accounts there are', () => {
  // Two cards for each of 100 accounts, one with a leading 0 and one with a leading A. Within each
  // set just the last digits differ, so an order that drops the tail of a card would tie them.
  const cards = Array.from({ length: 100 }, (_, at) => [`0${100_000_001 + at}`, `A${100_000_001 + at}`]).flat();
  const order = (card: string) => cardOrder({ [F.FN_SECUID]: card });
  expect([...cards].sort((a, b) => order(a) - order(b))).toEqual([...cards].sort());
});

// Time alone would put 500000, shortly after midnight, last, so the day has to count first. The
// two times that differ by 1 must not tie either: an eight-digit day followed by nine digits of
// time is larger than what a number holds exactly.
test.each([
  [F.FN_DIRECTDATE, F.FN_DIRECTTIME],
  [F.FN_ORDERDATE, F.FN_ORDERTIME],
  [F.FN_TRDDATE, F.FN_MATCHTIME],
])('what comes after midnight stands above what came before it, by %s', (day, time) => {
  const list = { columns: [], values: {} } as unknown as Parameters<typeof gridConfigOf>[0];
  const sort = { levelLabel: time, levelAsc: false, leafLabel: time, leaftAsc: false };
  const rows = [
    [20240105, 93000000],
    [20240106, 500000],
    [20240105, 235959999],
    [20240105, 235959998],
  ].map(([date, at]) => ({ [day]: date, [time]: at }));
  const { leafSortFunc } = gridConfigOf(list).sortHandler!(sort)!;
  expect(rows.sort(leafSortFunc).map((row) => row[time])).toEqual([500000, 235959999, 235959998, 93000000]);
});

test.each([otcFundInstrColumns, otcFundMatchColumns])(
  'a fund keeps the zeros of its code, also one that a conversion ends in',
  (...columns) => {
    // Vitest spreads the array of columns over the arguments, and `...columns` gathers it again. A
    // page that lacks one of the two columns fails, as the result is then too short.
    const codes = columns.filter(({ title }) => title === F.FN_STKCODE || title === F.FN_EXCHANGECODE);
    expect(codes.map((column) => formatWithDatatype(column, '000123'))).toEqual(['000123', '000123']);
  },
);

test('amounts in Hong Kong’s dollars say so, but for those of a basket that is told in yuan', () => {
  const looks = [instrCellClass, orderCellClass, matchCellClass];
  const isMarked = (field: string, row: TradeRow) =>
    looks.map((look) => look(field, { [field]: 5, ...row }).includes('in-dollars'));
  const [dollars, yuan] = [{ [F.FN_MARKET]: '8' }, { [F.FN_MARKET]: '1' }];
  expect(isMarked(F.FN_MATCHAMT_S, dollars)).toEqual([true, true, true]);
  // Not marked are an amount in yuan, a quantity, a blank amount, and a basket with shares of both
  // markets, since `areInDollars` asks that all members are from Hong Kong.
  for (const [field, row] of [
    [F.FN_MATCHAMT_S, yuan],
    [F.FN_MATCHQTY, dollars],
    [F.FN_MATCHAMT_S, { ...dollars, [F.FN_MATCHAMT_S]: '' }],
    [F.FN_MATCHAMT_S, { ...dollars, instrDetail: [dollars, yuan] }],
  ] as const)
    expect(isMarked(field, row)).toEqual([false, false, false]);
});
