/*
 * Pins the exact text of the cache keys and of security ids, since two places that build a key
 * differently would miss each other's records. One shared row supplies the fields, and cases
 * spread it to change a single one. The ids are checked in both directions, built from market and
 * code and parsed back.
 */
import { expect, test } from 'vitest';
import { buildStkid, parseStkid } from './markets';
import * as keys from './record-keys';

/**
 * The empty schemeid matters: getSchemeKeyID turns it into 0, so this row has the same key as one
 * whose scheme is left out.
 */
const row = {
  fundid: 10,
  projectid: 20,
  combid: 30,
  schemeid: '',
  direction: 'B',
  hedgeflag: '0',
  market: '1',
  stkcode: '600000',
  stkid: '600000SS',
  instrsno: 7,
  instrsnomodi: 1,
  directdate: 20240105,
  directtime: 93005123,
  trddate: 20240105,
  matchsno: 5,
  orderdate: 20240105,
  ordersno: 6,
};

// The keys are built while this table is, before a case runs. As toBe is strict, the asset key
// must stay the number 20, not the text '20'.
test.each([
  [keys.getAssetKeyID(row), 20],
  [keys.getCombKeyID(row), '10_20_30'],
  [keys.getCombStkKeyID({ ...row, schemeid: 4 }), '20_B_0_600000SS_4'],
  [keys.getCombStkKeyID({ ...row, schemeid: 4 }, true), '20_B_0_600000SS_0'],
  [keys.getSchemeKeyID(row), '10_20_30_0'],
  [keys.getSchemeKeyID({ ...row, schemeid: 4 }), '10_20_30_4'],
  [keys.getSchemeKeyID({ ...row, schemeid: 4 }, true), '10_20_30_0'],
  [keys.getInstrKeyID(row), '7_1'],
  [keys.getInstrKeyIDWithDate(row), '20240105_93005123_7_1'],
  [keys.getInstrStkKeyID(row), '7_1_600000SS'],
  [keys.getMatchKeyID(row), '20240105_5'],
  [keys.getOrderKeyID(row), '20240105_6'],
  [keys.getStockKeyID(row), '1_600000'],
  [keys.getStkid(row), '600000SS'],
  [keys.getStkcodeMarketKeyID('600000', '1'), '600000:1'],
  [keys.getStkcodeMarketKeyID('600000', ''), ''],
  [keys.getInstrKeyID(undefined), ''],
  [keys.getAlgoParamUUID({ algoparam: '{"uuid":"a-1"}' }), 'a-1'],
  [keys.getAlgoParamUUID({}), undefined],
  [keys.getFileorderKid({ name: 'a1.csv', start_format: '20240102' }), 'process_a1_st20240102'],
  [keys.getFileorderKid({ name: 'D:\\orders\\a1.CSV', start_format: '20240102' }), 'process_a1.CSV_st20240102'],
  [keys.getFileorderKid('a1.csv'), undefined],
])('key %#', (key, expected) => {
  expect(key).toBe(expected);
});

test.each([
  ['0', '000001', '000001SZ'],
  ['1', '600000', '600000SS'],
  ['8', '00700', '00700GG'],
  ['G', '00700', '00700SG'],
  ['9', '430047', '430047NT'],
])('names and reads the securities of market %s', (market, stkcode, stkid) => {
  expect(buildStkid(market, stkcode)).toBe(stkid);
  expect(parseStkid(stkid)).toEqual({ market, stkcode });
});

// A futures code is its own id and names no market, so parseStkid has nothing to give back for
// sc2406.
test('keeps the code of futures alone', () => {
  for (const market of 'DFHZI') expect(buildStkid(market, 'x2406')).toBe('x2406');
  for (const stkid of ['600000.SH', '60000SH', '1600000SS', 'sc2406']) expect(parseStkid(stkid)).toBeUndefined();
});
