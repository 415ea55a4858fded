/*
 * Checks which finished statements are fetched, and what name and extension each gets on disk.
 */
import { expect, test } from 'vitest';
import { downloadsOf, fileIn } from './statement-download';
import type { StatementTask } from './statement-files';

const taskOf = (applyId: string, pty_name: string): StatementTask => ({
  ...{ applyId, pty_id: 'A', fileType: 'excel', assetDate: '20260501-20260529', row: { pty_name } },
  ...{ signStatus: '', fileStatus: 'generated', fault: '' },
});

test('fetches each file once, under a name that stays in the folder', () => {
  const tasks = ['1', '1', '2'].map((applyId) => taskOf(applyId, '../甲:乙'));
  const downloads = downloadsOf([...tasks, { ...taskOf('9', '丙'), fileStatus: 'generating' }]);
  expect(downloads.map(({ id }) => id)).toEqual(['1', '2']);
  // The slash has become an underscore and the colon a hyphen, so `../甲:乙` can't lead out of the
  // folder.
  const name = 'A-Quorvex证券.._甲-乙对账单Excel(无盖章版)-20260501至20260529';
  expect(fileIn({ fileBytes: 'AA==', zipFlag: 1 }, downloads[0]!)).toEqual({ name: `${name}.xlsx`, base64: 'AA==' });
  // The flag may come as a number or as text; here '0' means a packed file.
  expect(fileIn({ fileBytes: 'AA==', zipFlag: '0' }, downloads[0]!).name).toBe(`${name}.zip`);
});
