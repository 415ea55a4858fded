/*
 * Checks the export column for algorithm parameters and the repeated loading of settings. The
 * loaders count their own calls, so the tests can tell how many rounds fetchAlgoComp made.
 */
import { expect, test } from 'vitest';
import { exportAlgoDetail, fetchAlgoComp } from './algo-detail';

test('writes the parameters of algorithms behind the status', () => {
  const columns = ['stkcode', 'FN_EX_INSTRSTATUS_S', 'remark'].map((title) => ({ title, label: title }));
  const rows = [{ instrsubtype: 'a' }, { instrsubtype: '1' }];
  const items = [
    { name: 'StartTime', label: '开始时间', value: '09:30' },
    { name: 'SoftLimitType', label: '限价单位', value: '‱' },
  ];
  // itemsOf offers items for both rows, so the undefined for the second shows that the row's kind
  // decides.
  const [shown, filled] = exportAlgoDetail(columns, rows, () => items);
  expect(shown.map(({ title }) => title)).toEqual(['stkcode', 'FN_EX_INSTRSTATUS_S', 'algoDetail', 'remark']);
  expect(filled.map((row) => row['algoDetail'])).toEqual(['开始时间：09:30|限价单位：万分比', undefined]);
  expect(exportAlgoDetail(shown, [], () => items)[0]).toHaveLength(4);
});

test('loads again what failed, and no more than it may', async () => {
  let tries = 0;
  const late = async () => {
    if (++tries < 3) throw new Error('busy');
    return 'late';
  };
  let refusals = 0;
  const never = async () => {
    refusals++;
    throw new Error('gone');
  };
  // The result follows arrival: late succeeds only in the third round, after first.
  expect(await fetchAlgoComp([late, async () => 'first'])).toEqual(['first', 'late']);
  expect(await fetchAlgoComp([never, async () => 'other'])).toEqual(['other']);
  // With 5 retries the counter runs from 5 down to -1, which makes seven rounds.
  expect(refusals).toBe(7);
});
