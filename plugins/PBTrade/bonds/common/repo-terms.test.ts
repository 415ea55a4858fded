/*
 * Feeds repoTerms a mixed list and reads back the groups.
 */
import { expect, test } from 'vitest';
import { repoTerms } from './repo-terms';

test('repos of the same length stand beside each other, whatever the exchanges call them', () => {
  const listed = [
    ['1', '204007', 'GC007'],
    ['0', '131810', 'R-001'],
    ['1', '204001', '回购001天'],
    ['0', '131990', '深圳标准券'],
  ].map(([market, stkcode, name]) => ({ market, stkcode, name, stktype: '' }) as never);
  // R-001 and 回购001天 both give 1 day, GC007 gives 7, and a name without digits is dropped.
  const told = repoTerms(listed).map(({ days, repos }) => [days, [...repos.values()].map(({ stkcode }) => stkcode)]);
  expect(told).toEqual([
    [1, ['131810', '204001']],
    [7, ['204007']],
  ]);
});
