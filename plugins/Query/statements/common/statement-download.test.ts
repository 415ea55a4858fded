import { expect, test } from 'vitest';
import { type DownloadOutcome, downloadStatementFiles, downloadsOf } from './statement-download';
import type { StatementTask } from './statement-files';

const taskOf = (applyId: string, pty_name: string): StatementTask => ({
  ...{ applyId, pty_id: 'A', fileType: 'excel', assetDate: '20260501-20260529', row: { pty_name } },
  ...{ signStatus: '', fileStatus: 'generated', fault: '' },
});

test('fetches each file once, under a name that stays in the folder, and says of each what became of it', async () => {
  const tasks = ['1', '1', '2', '3', '4'].map((applyId) => taskOf(applyId, '../甲:乙'));
  const downloads = downloadsOf([...tasks, { ...taskOf('9', '丙'), fileStatus: 'generating' }], '/f');
  const outcomes: DownloadOutcome[] = [];
  const { failDetails } = await downloadStatementFiles(
    downloads,
    {
      async fetchFile({ applyId }) {
        if (applyId === '3') throw new Error('文件已过期');
        return { fileBytes: applyId === '4' ? '' : 'AA==', zipFlag: applyId === '2' ? '0' : 1 };
      },
      save: async (folder, name) => `${folder}/${name}`,
    },
    { tell: (outcome) => outcomes.push(outcome), signal: new AbortController().signal },
  );
  const name = 'A-Quorvex证券.._甲-乙对账单Excel(无盖章版)-20260501至20260529';
  expect(outcomes.sort((one, other) => Number(one.applyId) - Number(other.applyId))).toEqual([
    { applyId: '1', state: 'saved', path: `/f/${name}.xlsx` },
    { applyId: '2', state: 'saved', path: `/f/${name}.zip` },
    { applyId: '3', state: 'failed', error: '文件已过期' },
    { applyId: '4', state: 'failed', error: '服务器返回的文件没有内容' },
  ]);
  expect(failDetails.map(({ applyId }) => applyId).sort()).toEqual(['3', '4']);
});

test('who cancels waits for no answer; what is being written then is told as it ends', async () => {
  const stopping = new AbortController();
  const outcomes: DownloadOutcome[] = [];
  const fetched: string[] = [];
  await downloadStatementFiles(
    downloadsOf(
      ['1', '2', '3', '4', '5', '6'].map((applyId) => taskOf(applyId, '')),
      '/f',
    ),
    {
      fetchFile({ applyId }) {
        fetched.push(applyId);
        return applyId === '1' ? Promise.resolve({ fileBytes: 'AA==' }) : new Promise(() => {});
      },
      async save() {
        stopping.abort();
        return '/f/1';
      },
    },
    { tell: (outcome) => outcomes.push(outcome), signal: stopping.signal },
  );
  expect(outcomes.filter(({ state }) => state === 'saved')).toEqual([{ applyId: '1', state: 'saved', path: '/f/1' }]);
  expect(outcomes.filter(({ state }) => state === 'cancelled')).toHaveLength(5);
  expect(fetched).not.toContain('6');
});
