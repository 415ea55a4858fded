/*
 * Checks the translation between the words of a sheet and the firm's requests, in both directions.
 * A row goes through `conditionCreation`, and the resulting `strategy_info` then plays a stored
 * order: `placedBefore` looks for repetitions of it, and `conditionWordsOf` turns it back into
 * words.
 */
import type { TradeRow } from '@ob/trade';
import { expect, it } from 'vitest';
import { conditionWords, conditionDesk as desk } from './condition-desk.testing';
import { conditionChange, conditionCreation, conditionWordsOf, getexPriceType } from './condition-requests';
import { type ConditionRow, conditionRowOf } from './condition-row';
import { placedBefore } from './placed-before';

/**
 * Starts from a complete set of words, so a case names just what it changes.
 */
const rowOf = (words: object) => conditionRowOf(desk.cache, { ...conditionWords, ...words });
/**
 * A fixed answer, so 100009 in a request shows that the next operator was asked for.
 */
const next = () => 100_009;

it.each([
  ['0.00', '2', { offset: '', offsettype: '', offset_desc: '' }],
  [
    '-0.5',
    '1',
    { offset: '-0.005', offsettype: '1', offset_desc: '{"TradePanel":{"FN_EX_PRICETYPE_S":"最新价(偏移-0.5%)"}}' },
  ],
  [
    '0.03',
    '2',
    { offset: '0.03', offsettype: '2', offset_desc: '{"TradePanel":{"FN_EX_PRICETYPE_S":"最新价(偏移+0.03元)"}}' },
  ],
])('an offset of %s of the type %s', (offset, type, sent) => {
  // A rate is divided by 100 for the firm, -0.5 to -0.005, while its description keeps the per
  // cent. An offset in yuan goes out as it is, and zero blanks all three fields.
  expect(getexPriceType(offset, type, 'M')).toEqual(sent);
});

it('asks for a new order in the words of the firm', () => {
  const followed = { price_mode: '3', price_type: 'M', price: '', offset_type: '1', offset_vol: '0.5' };
  const row = rowOf({ ...followed, stkid: '00700GG', valid_period: '1', effect_time: '93000-150000' });
  // The validity '1' goes out as its character code, 49, and the time span is split into two
  // numbers.
  expect(conditionCreation(row, next)).toMatchObject({
    cmd: 41001,
    strategy_info: {
      ...{ strategy_sno: 0, strategy_type: 20001, begin_time: 93000, end_time: 150000, valid_period: 49, price: 0 },
      ...{ stkid: '00700GG', stkname: '港湾控股', projectid: 1001, qty: 100, amt: 0, offset: '0.005', offsettype: '1' },
      ...{ param_value: 'LAST(600000SS)>=10.5', preinstr_flag: '1', transferoperid: 100_009 },
    },
    strategy_detail_record_list: [{ stkid: '00700GG', bsflag: '0B', market: 8, stkcode: '00700', qty: 100 }],
  });
  // 48 is the character code of '0'.
  expect(conditionCreation(rowOf({}), next)).toMatchObject({ strategy_info: { valid_period: 48, begin_time: 0 } });
});

it('buys for the amount alone at the upper limit', () => {
  const row = rowOf({ condition: 'TPAMT(600000SS)', qty: '', amt: '50000' });
  expect(conditionCreation(row, next)).toMatchObject({ strategy_info: { qty: 0, amt: 50_000, offset: '' } });
});

it('names an order that is there by its number', () => {
  const order = { strategy_sno: 7, projectid: 1001, bsflag: '0B', market: '1', qty: 5 };
  // `toEqual` allows no further fields: account, side and quantity of the order must not slip into
  // the request.
  expect(conditionChange('delete', order, next).strategy_info).toEqual({ strategy_sno: 7, transferoperid: 100_009 });
});

it('knows the rows that stand among the orders already, each order for one of them', () => {
  const followed = { price_mode: '3', price_type: 'M', price: '', offset_type: '1', offset_vol: '0.5' };
  // The first two rows differ only in how their price is written, so they count as equal.
  const rows = [
    rowOf({ price: '10.60' }),
    rowOf({ price: '10.6' }),
    rowOf({ ...followed, effect_time: '93000-150000' }),
  ];
  // Validity is put back as text, because the request holds its character code.
  const stored = rows.map((row) => ({
    ...Object(conditionCreation(row, next).strategy_info),
    ...{ strategy_status: '4', valid_period: row.valid_period },
  }));
  const found = (...orders: object[]) =>
    [...placedBefore(rows, orders as TradeRow[])].map((row) => rows.indexOf(row as ConditionRow));
  expect(found(...stored)).toEqual([0, 1, 2]);
  // One stored order accounts for one row: the second row is equal to the first but stays free.
  // State '8' counts as there, like '4'.
  expect(found({ ...stored[0], strategy_status: '8' })).toEqual([0]);
  // what it comes to may be filled in by the firm
  expect(found({ ...stored[0], amt: 1060 })).toEqual([0]);
  // these are other ones, or don't wait any more
  const others = [{ strategy_status: '5' }, { qty: 200 }, { begin_time: 100_000 }, { offset: '0.004' }];
  expect(found(...others.map((over) => ({ ...stored[2], ...over })))).toEqual([]);
});

// In the second case -0.55 per cent is stored as -0.0055 and has to come back as '-0.55' without a
// rounding error; its times return padded to six digits, as they are written here.
it.each([
  {},
  { price_mode: '3', price_type: 'M', price: '', offset_type: '1', offset_vol: '-0.55', effect_time: '093000-150000' },
  { condition: 'TPAMT(600000SS)', qty: '', amt: '50000' },
])('what is exported can be imported: %o', (words) => {
  const row = rowOf(words);
  const { strategy_info } = conditionCreation(row, next) as { strategy_info: object };
  const stored = { ...strategy_info, valid_period: row.valid_period };
  // Compares whole rows, so a field that is lost or written differently on the way back fails the
  // test.
  expect(conditionRowOf(desk.cache, conditionWordsOf(stored))).toEqual(row);
});
