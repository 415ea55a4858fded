/*
 * Drives a `ConditionTable` through the changes that a user makes and looks at what the rest of
 * the row becomes. Each test starts with a fresh table of one order, and the helpers act on that
 * first row. The cases at the end cover the formatting of typed prices and quantities and the
 * wording of faults in the form. One test also sends a reopened order through `conditionRowOf` and
 * `conditionFault`, which ties the table to the checks for sheets.
 */
import { beforeEach, expect, it, test } from 'vitest';
import { conditionDesk as desk } from './condition-desk.testing';
import { inWordsOfForm } from './condition-draft';
import { conditionFault, conditionRowOf } from './condition-row';
import { type ChosenStock, ConditionTable, formatPriceText, formatQuantityText } from './condition-table';

let table: ConditionTable;
beforeEach(() => {
  table = new ConditionTable({ cache: desk.cache, accounts: () => ['1001', '1002'] });
  table.addOrder();
});

/**
 * Read anew at each call, because the table replaces its rows instead of changing them; a row kept
 * in a variable would be out of date after the next step.
 */
const row = () => table.rows[0]!;
const stocks: Readonly<Record<string, ChosenStock>> = {
  share: { stkid: '600000SS', stkcode: '600000', market: '1', stkname: '海天股份' },
  repo: { stkid: '204001SS', stkcode: '204001', market: '1', stkname: '一天回购' },
  bond: { stkid: '127001SZ', stkcode: '127001', market: '0', stkname: '某某转债' },
  shenzhen: { stkid: '000001SZ', stkcode: '000001', market: '0', stkname: '深海股份' },
};
/**
 * Hands over the row as it stands now, since `handleChangeStock` compares its old security with
 * the new one to decide what begins anew.
 */
const choose = (name: keyof typeof stocks) => table.handleChangeStock(0, stocks[name]!, row());
const flags = () => table.flagsOf(row()).map(({ value }) => value);

it('begins with the first account, to buy at a limit', () => {
  expect(row()).toMatchObject({ projectid: '1001', instr_type: '1', bsflag: '0B', price_mode: '2', price: '' });
  // `toFixed(8)` keeps trailing zeros, so the pattern can count on eight decimals.
  expect(row().kid).toMatch(/^Order_Cdt_0\.\d{8}$/);
});

test('from a share to a repo all begins anew; from one bond to another the price mode stays', () => {
  choose('share');
  table.handleChangePriceMode(0, row(), '3');
  choose('repo');
  // Share and repo are different kinds, so mode 3 goes back to the limit, the price to 0.00 and
  // the side to the first that a repo has.
  expect([row().price_mode, row().price, row().bsflag, flags()]).toEqual(['2', '0.00', '0Q', ['0Q', '0R']]);
  table.handleChangePriceMode(0, row(), '3');
  choose('bond');
  // Repo and bond are different kinds too, but both count as bonds: mode 3 stays and only the side
  // is chosen again.
  expect([row().price_mode, row().bsflag]).toEqual(['3', '3B']);
});

test('a price that was typed for a share is none for a repo; one typed before any security stays', () => {
  table.save(0, { ...row(), price: '10.5' });
  choose('share');
  // The row had no security before, so 10.5 is taken to be meant for the one chosen now.
  expect(row().price).toBe('10.5');
  choose('repo');
  // The mode was 2 already, and `handleChangePriceMode` returns such a row untouched. The price is
  // cleared by the separate step for rows that have had a security.
  expect([row().price_mode, row().price]).toEqual(['2', '0.00']);
});

test('a market order takes the kinds of its market', () => {
  choose('share');
  table.handleChangePriceMode(0, row(), '1');
  expect(row().price_type).toBe('f');
  choose('shenzhen');
  // Both shares are of one kind, so the market order stays. Its type f isn't among those of
  // Shenzhen, and the first one there, d, takes its place.
  expect([row().price_mode, row().price_type]).toEqual(['1', 'd']);
});

test('how far a market order may go in Shanghai isn’t said of one in Shenzhen, which shows no such price', () => {
  choose('share');
  table.handleChangePriceMode(0, row(), '1');
  table.save(0, { ...row(), price: '9.9' });
  expect(table.wordsOf(row()).price).toBe('9.9');
  choose('shenzhen');
  // `wordsOf` leaves the price out by asking `isPriced`; what goes out is checked here, not what
  // the row still holds.
  expect(table.wordsOf(row()).price).toBe('');
});

test('who sells at the lower limit whatever he chooses in the orders does so from the beginning', () => {
  // The empty formula names no security, yet the row takes side and price mode from the condition
  // right away. The choice of a security afterwards must not bring the limit back.
  table.setStkInfo('TPDOWN', '');
  const star = { stkid: '688001SS', stkcode: '688001', market: '1', stkname: '星辰科技' };
  table.handleChangeStock(0, star, row());
  expect(row()).toMatchObject({ stkid: '688001SS', bsflag: '0S', price_mode: '3', price_type: 'M' });
});

test('a short sale follows a price', () => {
  // This account comes first because 1001 doesn't have the sides that begin with 4.
  table.handleChangeAsset('1002', 0, row());
  choose('share');
  table.handleChangePriceMode(0, row(), '1');
  table.handleChangeBsFlag(0, row(), '4S');
  // The side alone moves the order from market mode to a followed price, with M as its type.
  expect([row().price_mode, row().price_type]).toEqual(['3', 'M']);
});

test('another account keeps nothing of a side that it does not have', () => {
  table.handleChangeAsset('1002', 0, row());
  choose('share');
  table.handleChangeBsFlag(0, row(), '4B');
  table.handleChangeAsset('1001', 0, row());
  // Outside the conditions at a limit, another account empties the security, and the side falls
  // back to the default of the new account.
  expect([row().stkid, row().bsflag]).toEqual(['', '0B']);
});

test('a basket only follows prices, and has copies', () => {
  table.handleChangeInstrType(0, row(), '2');
  expect([row().price_mode, row().price_type, table.pricesOf(row()).PriceModeObjArr.length]).toEqual(['3', 'M', 1]);
  table.handleChangeInstrType(0, row(), '1');
  expect(row().price_mode).toBe('2');
});

test('orders at a limit are for what stands there, and forget it with the condition', () => {
  table.setStkInfo('TPAMT', '600000SS');
  // The first row got its security from `setStkInfo`, the second gets it when it is added; both
  // ways have to give the same order.
  table.addOrder();
  expect(table.rows.map(({ stkid, bsflag, price_mode }) => [stkid, bsflag, price_mode])).toEqual([
    ['600000SS', '0B', '2'],
    ['600000SS', '0B', '2'],
  ]);
  table.setStkInfo('TPDOWN', '000001SZ');
  expect(row()).toMatchObject({ stkid: '000001SZ', bsflag: '0S', price_mode: '3', price_type: 'M' });
  // Leaving a limit that named a security takes that security out of the row and sets the default
  // side, where TPDOWN had 0S.
  table.setStkInfo('LAST', '600000SS');
  expect(row()).toMatchObject({ stkid: '', bsflag: '0B' });
});

test('what is opened to be changed says what it said', () => {
  // A record has numbers where the table has texts, and a rate as a fraction: -0.005 is shown as
  // -0.5. It brings no market or code, which are read from `stkid`.
  const order = {
    ...{ kid: '7', projectid: 1001, instr_type: '1', stkid: '600000SS', stkname: '海天股份', bsflag: '0S' },
    ...{ price_mode: '3', price_type: 'M', price: 0, qty: 200, offsettype: '1', offset: -0.005 },
    ...{ valid_period: '0', param_value: 'LAST(600000SS)>=10', begin_time: 0, end_time: 0 },
  };
  table.open(order);
  expect(row()).toMatchObject({ market: '1', stkcode: '600000', qty: '200', offsettype: '1', offset: '-0.5' });
  // The table keeps condition and validity outside its rows, so `wordsOf` doesn't have them and
  // they are added before the check.
  const words = { ...table.wordsOf(row()), condition: 'LAST(600000SS)>=10', valid_period: '0' };
  expect(words).toMatchObject({ offset_vol: '-0.5', price: '' });
  expect(conditionFault(desk, conditionRowOf(desk.cache, words))).toBe('');
});

it.each([
  ['123456.789', {}, '12345'],
  ['12.345', {}, '12.34'],
  ['12.3456', { decimals: 3 }, '12.345'],
  ['007', {}, '0'],
  ['-1.5', {}, ''],
  ['-1.5', { hasSign: true }, '-1.5'],
  ['12a', {}, '12'],
])('%s with %o becomes %s', (typed, rules, left) => {
  // Characters go from the end until the rest can be a price: 123456.789 shrinks to 12345, as five
  // figures may stand before the point. Extra decimals are cut, not rounded, so 12.345 becomes
  // 12.34.
  expect(formatPriceText(typed, rules)).toBe(left);
});

it('takes whole quantities alone', () => {
  // What isn't a digit is dropped and the rest moves together, so 1e3 becomes 13 and not 1000;
  // leading zeros go afterwards.
  expect(['0120', '1e3', '一百'].map(formatQuantityText)).toEqual(['120', '13', '']);
});

it.each([
  ['请填入 stk_id 字段值', '请填入证券'],
  ['project_id 值不在条件单允许的产品范围内', '产品/账户不在条件单允许的产品范围内'],
  ['请填入price字段值', '请填入价格'],
  ['请填入正确的 stk_id 字段值（代码+后缀）', '请填入正确的证券'],
  ['请设置offset_vol', '请设置偏移量'],
])('%s reads in the form: %s', (fault, words) => {
  // The form shows the messages of the same checks, with its own labels in place of the column
  // names and without the hint about the suffix.
  expect(inWordsOfForm(fault)).toBe(words);
});
