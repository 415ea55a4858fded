import type { LbmAnswer, TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { AlgoOperations } from './algo-operations';

const answer = (errcode: number, errmsg = ''): LbmAnswer => ({ errcode, errmsg, data: [] }) as unknown as LbmAnswer;

test('an algorithm is told something once, until the firm shows or says what became of it', async () => {
  const row: TradeRow = { kid: '1', fn_algo_status: '0' };
  const operations = new AlgoOperations(() => row);
  let sent = 0;
  const press = (errcode = 0) =>
    operations.run([row], async () => {
      sent++;
      return [answer(errcode, errcode ? '算法不在执行中' : '')];
    });
  await Promise.all([press(), press()]);
  await press();
  expect(sent).toBe(1);
  row['fn_algo_status'] = '9';
  await press(-1);
  await press();
  expect(sent).toBe(3);
});

test('what went wrong is told until it is read, and again when it happens again', async () => {
  const row: TradeRow = { kid: '1', fn_algo_status: '0' };
  const operations = new AlgoOperations(() => row);
  const refused = async () => [answer(-1, '算法不在执行中')];
  expect(operations.faultOf(row)).toBe('');
  await operations.run([row], refused);
  expect(operations.faultOf(row)).toBe('算法不在执行中');
  operations.markRead([row]);
  row['algo_fail_status'] = 'D';
  expect(operations.faultOf(row)).toBe('');
  await operations.run([row], async () => [answer(0)]);
  expect(operations.faultOf(row)).toBe('算法停止失败');
});
