/*
 * Puts two files into FileTurns one after the other and counts what the later one waits for,
 * before and after the earlier one has ended. The name gives the kind, the row gives the task.
 */
import { expect, test } from 'vitest';
import { FileTurns } from './file-turns';

const fileOf = (name: string) => ({ name, moment: '', order: 0, owner: '' });

test.each([
  ['a change', 'a change that names nothing yet', 'task_modify.2.csv', 'task_modify.1.csv', '', 1],
  ['a stop', 'a change of its task', 'task_cancel.2.csv', 'task_modify.1.csv', '1001,T1', 0],
  ['a stop', 'what creates its task', 'task_cancel.2.csv', 'task_new.1.csv', '1001,T1', 1],
  ['a stop', 'what creates a task of another account', 'task_cancel.2.csv', 'task_new.1.csv', '1002,T1', 0],
])('%s waits for %s, or doesn’t', (_one, _other, later, earlier, row, count) => {
  const turns = new FileTurns();
  const [first, second] = [fileOf(earlier), fileOf(later)];
  // An empty row names no task, so in the first case only the kinds can make one wait.
  const text = (row: string) => Buffer.from(`projectid,local_task_no\n${row}`);
  turns.put(first, text(row));
  turns.put(second, text('1001,T1'));
  expect(turns.before(second)).toHaveLength(count);
  turns.end(first);
  expect(turns.before(second)).toEqual([]);
});
