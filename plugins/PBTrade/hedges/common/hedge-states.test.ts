/*
 * Checks which entry of `hedgeStates` is found first for a given set of legs, and what it tells
 * the user. Each case changes a few fields of `ready`, which by itself leads to `order`.
 */
import { expect, test } from 'vitest';
import { type HedgeStep, hedgeStates, type KnownLegs } from './hedge-states';

const ready: KnownLegs = {
  ...{ status: 1, isWhole: true, lost: [], awaited: [], gone: 0, isToOrder: true, isOwn: true },
};

// Several cases fit more than one state, so they pin the order of the list: with rows missing and
// status 0 it is `wait`, not `declare`.
test.each<[string, Partial<KnownLegs>, HedgeStep, string]>([
  ['both legs are there and have passed', {}, 'order', ''],
  ['a share was taken back before', { gone: 1 }, 'order', '有1只证券已撤销或被拒绝'],
  ['some rows have not come back', { isWhole: false, status: 0 }, 'wait', ''],
  ['nobody has said that it is effective', { status: 0 }, 'declare', ''],
  ['it is effective by the records, whatever was answered', { status: 2 }, 'forget', ''],
  ['all shares were refused', { lost: ['stock'], gone: 10, status: 0 }, 'end', '现货已全部撤销或被拒绝'],
  ['nobody has said yes', { awaited: ['stock', 'futures'] }, 'wait', ''],
  ['the futures alone have passed', { awaited: ['stock'] }, 'wait', '现货尚未全部通过审批'],
  ['somebody else has passed the shares', { isOwn: false }, 'forget', '由其终端下单'],
  ['others will pass it', { isToOrder: false, awaited: ['stock', 'futures'] }, 'forget', ''],
])('%s', (_name, change, step, text) => {
  const legs = { ...ready, ...change };
  const state = hedgeStates.find(({ fits }) => fits(legs))!;
  // An empty text must match exactly; any other need only be contained.
  expect([state.step, state.says?.(legs) ?? '']).toEqual([step, text && expect.stringContaining(text)]);
});
