/*
 * Checks that table rows become records with columns, derived values and defaults readable as
 * properties, and that changing one yields a new record.
 */
import { expect, it } from 'vitest';
import { changed, recordOf, recordsOf, Stock } from './records';

const table = {
  columns: ['market', 'stkcode', 'stkname', 'stktype', 'stkblock', 'priceunit', 'more'],
  rows: [
    ['1', '688001', '华兴源创', '0', '1', '0.01', 'a'],
    ['0', '300750', '宁德时代', '0', '', 0.001, 'b'],
  ],
};

it('reads a row by the names of its columns, whatever their order', () => {
  const [star, next] = recordsOf(Stock, table) as [Stock, Stock];
  expect(star).toMatchObject({ market: '1', stkcode: '688001', name: '华兴源创', stkid: '688001SS', more: 'a' });
  expect([star.precision, next.precision]).toEqual([2, 3]);
  expect([star.isSTI(), star.isChiNext(), next.isSTI(), next.isChiNext()]).toEqual([true, false, false, true]);
  // Another column order gets its own layout, so `star` still reads its own places. A `stkid`
  // column wins over the computed one; absent `minbuyqty` falls back to 0.
  const other = recordOf(Stock, { stkname: '另一只', stkid: 'own', stkcode: '1', market: '9' });
  expect([other.name, other.stkid, other.minbuyqty, star.name]).toEqual(['另一只', 'own', 0, '华兴源创']);
});

it('travels as a plain record, and changes without touching the other', () => {
  const [star] = recordsOf(Stock, table) as [Stock];
  const renamed = changed(Stock, star, { stkname: '新名', fresh: 1 });
  // `toJSON` lists columns only, so getters such as `name` stay out.
  expect(JSON.parse(JSON.stringify(renamed))).toEqual({ ...star.toJSON(), stkname: '新名', fresh: 1 });
  expect(star.name).toBe('华兴源创');
});
