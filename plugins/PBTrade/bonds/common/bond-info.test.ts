import { expect, test } from 'vitest';
import { platformsOf } from './bond-info';

test.each([
  ['1', '2H2I', false, '集中竞价平台、上海固定收益平台'],
  ['1', '2H2I', true, '集中竞价平台、综合金融服务平台'],
  ['1', '2H', true, '综合金融服务平台'],
  ['1', '2I', false, ''],
  ['0', '0U0W', false, '深圳固收收益平台、集中竞价平台、综合金融服务平台'],
  ['0', '0V0U', false, '集中竞价平台、综合金融服务平台'],
  ['0', '0V', false, '综合金融服务平台'],
  ['9', '2H0U', false, ''],
  // no mark, but the end of one and the beginning of the next
  ['0', '200W10', false, '深圳固收收益平台'],
  ['0', '10U1', false, ''],
])('in market %s a bond marked %s (directed: %s) is traded on "%s"', (market, marks, isDirected, platforms) => {
  expect(platformsOf(market, marks, isDirected)).toBe(platforms);
});
