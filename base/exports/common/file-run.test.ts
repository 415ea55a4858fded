/*
 * Checks how fetchFiles reports on files that arrive, fail, come too late or are cancelled. Each
 * test hands it a small source made by hand and collects the outcomes through tell. Promises that
 * stay open stand for a firm that doesn't answer, so a wrong wait would hang the test instead of
 * passing.
 */
import { expect, test } from 'vitest';
import { systemClock } from '../../core/common/clock';
import { type FileOutcome, fetchFiles } from './file-run';

const tasksOf = (...ids: string[]) => ids.map((id) => ({ id, name: id }));
const save = async ({ name }: { name: string }) => `/f/${name}`;

test('says of each file what became of it', async () => {
  const outcomes: FileOutcome[] = [];
  await fetchFiles(
    tasksOf('1', '2', '3'),
    {
      async fetchFile({ id }) {
        if (id === '2') throw new Error('文件已过期');
        // The third file arrives but is empty, which must count as a failure and not reach save.
        return { name: id, base64: id === '3' ? '' : 'AA==' };
      },
      ...{ save, atOnce: 2 },
    },
    { tell: (outcome) => outcomes.push(outcome), signal: new AbortController().signal, clock: systemClock },
  );
  // Two run at once and may end in any order, hence the sorting.
  expect(outcomes.sort((one, other) => Number(one.id) - Number(other.id))).toEqual([
    { id: '1', state: 'saved', path: '/f/1' },
    { id: '2', state: 'failed', error: '文件已过期' },
    { id: '3', state: 'failed', error: '服务器返回的文件没有内容' },
  ]);
});

test('who cancels waits for no answer; what is being written then is told as it ends', async () => {
  const stopping = new AbortController();
  const outcomes: FileOutcome[] = [];
  const fetched: string[] = [];
  await fetchFiles(
    tasksOf('1', '2', '3'),
    {
      fetchFile({ id }) {
        fetched.push(id);
        // The second request never settles; only the abort can end the wait for it.
        return id === '1' ? Promise.resolve({ name: id, base64: 'AA==' }) : new Promise(() => {});
      },
      async save() {
        // The abort comes while the first file is being written. Its outcome is still 'saved',
        // because the path is awaited and reported without another look at the signal.
        stopping.abort();
        return '/f/1';
      },
      atOnce: 2,
    },
    { tell: (outcome) => outcomes.push(outcome), signal: stopping.signal, clock: systemClock },
  );
  expect(outcomes.map(({ id, state }) => `${id} ${state}`).sort()).toEqual(['1 saved', '2 cancelled', '3 cancelled']);
  // The third task was still waiting for a place when the abort came, so it is cancelled without
  // being asked for.
  expect(fetched).toEqual(['1', '2']);
});

test('after one that never comes nothing more is asked for, and it is not written when it comes late', async () => {
  const outcomes: FileOutcome[] = [];
  const saved: string[] = [];
  let come = () => {};
  await fetchFiles(
    tasksOf('1', '2'),
    {
      fetchFile: ({ id }) =>
        new Promise((resolve) => {
          // Keeps the way to answer for later, so that the file can arrive after the limit of 10
          // milliseconds has passed.
          come = () => resolve({ name: id, base64: 'AA==' });
        }),
      async save({ name }) {
        saved.push(name);
        return name;
      },
      ...{ atOnce: 1, limit: 10 },
    },
    { tell: (outcome) => outcomes.push(outcome), signal: new AbortController().signal, clock: systemClock },
  );
  come();
  // Gives code that waits for the late answer a turn to run before the check that nothing was
  // saved.
  await Promise.resolve();
  // No sorting is needed: with one at a time, the second task starts after the first has timed out
  // and stopped the run.
  expect(outcomes.map(({ id, state }) => `${id} ${state}`)).toEqual(['1 failed', '2 cancelled']);
  expect(saved).toEqual([]);
});
