import { type LbmAnswer, riskLevel, TIMED_OUT, toDataset } from '@ob/trade';
import { expect, test } from 'vitest';
import { verdictIn } from './risk-trial';

const answered = (...results: readonly string[]) => {
  const lines = results.map((result) => [result, '', '']);
  const told = { ...toDataset(['result', 'summary', 'errmsg'], lines), rownum: lines.length, colnum: 3 };
  return { errcode: 0, data: [told] } as unknown as LbmAnswer;
};
const { ban, partBan, pass } = riskLevel;

test.each([
  [[pass, pass], pass],
  [[ban, pass], partBan],
  [[ban, ''], partBan],
  [[ban, ban], ban],
  [[pass, ''], ''],
])('a basket of which the rules say %j comes to "%s": silence is no pass', (results, level) => {
  expect(verdictIn(answered(...results)).level).toBe(level);
});

test('a trial without an answer is no order that may have been carried out', () => {
  const answer = { funcid: 1, errcode: TIMED_OUT, errmsg: '未收到应答，请求可能已执行' };
  expect(verdictIn(answer)).toMatchObject({ level: '', reason: '风控试算超时' });
});
