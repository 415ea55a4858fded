/*
 * Covers both ways a fraction becomes a percent: as text among an ETF's facts, and through the
 * scale of a grid column.
 */
import { expect, test } from 'vitest';
import { Dictionaries } from '../../common/dictionaries';
import { transValueByLbmout } from '../../forms/common/columns';
import { constituentsPage, etfFacts } from './fund-pages';

test('what the firm tells as fractions stands as percents where the caption says so', () => {
  const ratio = etfFacts({ maxcashratio: '0.5' }, () => '').find(({ field }) => field === 'maxcashratio');
  expect(ratio).toMatchObject({ label: '最大现金替代比例(%)', value: '50' });
  const premium = constituentsPage.lbmout['1']!.find(({ fieldname }) => fieldname === 'overpricerate')!;
  // Empty sources are enough, because `columns` gives overpricerate no dictionary.
  const dicts = new Dictionaries({ items: () => [], rows: () => [], stock: () => undefined });
  expect(Number(transValueByLbmout({ overpricerate: '0.1' }, premium, dicts))).toBe(10);
});
