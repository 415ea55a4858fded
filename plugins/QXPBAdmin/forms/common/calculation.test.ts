/*
 * Runs calculationLines over answers packed as JSON within JSON, over errors at each depth, and
 * over a text that isn't JSON, which must give the fallback line.
 */
import { expect, test } from 'vitest';
import { calculationLines } from './calculation';

const packed = (inner: object) => ({ data: { data: JSON.stringify({ data: JSON.stringify(inner) }) } });

test.each([
  [packed({ data: ['甲', '乙'] }), ['甲', '乙']],
  [packed({ data: '只有一行' }), ['只有一行']],
  [packed({ errorMsg: '证券不存在' }), ['证券不存在']],
  [{ data: { data: '{"errorMsg":"没有权限"}' } }, ['没有权限']],
  [{ errmsg: '超时' }, ['超时']],
  [{ data: { data: '<html>' } }, ['没有计算结果']],
])('%j is shown as %j', (answer, lines) => {
  expect(calculationLines(answer)).toEqual(lines);
});
