/*
 * Checks AlgoOperations for one instruction: which presses reach the sender while others are under
 * way, and how long a fault is told. Each row is a plain object that a test may change between
 * calls, as a push would.
 */
import type { LbmAnswer, TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { AlgoOperations } from './algo-operations';

const answer = (errcode: number, errmsg = ''): LbmAnswer => ({ errcode, errmsg, data: [] }) as unknown as LbmAnswer;

test('nothing is said twice while its answer is awaited, and a pause waits for no push and for no other operation', async () => {
  const row: TradeRow = { kid: '1', fn_algo_status: '0' };
  const operations = new AlgoOperations();
  const sent: string[] = [];
  const press = (operation: string) =>
    operations.run(operation, [row], async () => {
      sent.push(operation);
      return [answer(0)];
    });
  // run notes its keys before it first waits, so the second 暂停 finds 暂停:1 taken and ends as kept,
  // while 修改:1 is another key.
  const outcomes = await Promise.all([press('修改'), press('暂停'), press('暂停')]);
  expect(outcomes.map(([outcome]) => outcome?.state)).toEqual(['done', 'done', 'kept']);
  // another terminal has let it go on: its record looks as it did
  await press('暂停');
  expect(sent).toEqual(['修改', '暂停', '暂停']);
});

test('what went wrong is told until it is read, and again when it happens again', async () => {
  const row: TradeRow = { kid: '1', fn_algo_status: '0' };
  const operations = new AlgoOperations();
  const refused = async () => [answer(-1, '算法不在执行中')];
  expect(operations.faultOf(row)).toBe('');
  await operations.run('暂停', [row], refused);
  expect(operations.faultOf(row)).toBe('算法不在执行中');
  operations.markRead([row]);
  row['algo_fail_status'] = 'D';
  expect(operations.faultOf(row)).toBe('');
  // The row still says D and the answer is good, but a new run takes away the read mark, so D is
  // told again.
  await operations.run('暂停', [row], async () => [answer(0)]);
  expect(operations.faultOf(row)).toBe('算法停止失败');
});
