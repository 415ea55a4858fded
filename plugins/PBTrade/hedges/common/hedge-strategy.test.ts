/*
 * Checks what `setStatus` makes of the firm's answer, and that `byStory` restores the order in
 * which lines were numbered.
 */
import { createOBLogSno, type LbmAnswer } from '@ob/trade';
import { expect, test } from 'vitest';
import { byStory, HedgeStrategies } from './hedge-strategy';

test.each<[string, LbmAnswer, object]>([
  ['taken, whatever is said of it', { errcode: 0, errmsg: '操作成功' }, { state: 'done', reason: '' }],
  ['refused', { errcode: -1, errmsg: '期现单已结束' }, { state: 'refused', reason: '期现单已结束' }],
])('a step that was %s has a reason only where it was not done', async (_what, answer, outcome) => {
  const requests = { strategyModify: (_: unknown, answered: (answer: LbmAnswer) => void) => answered(answer) };
  // The host needs no `writeLog` or `serverTime`, because with no traces `trace` returns before
  // using them.
  const strategies = new HedgeStrategies({ requests } as never);
  const hedge = { uuid: 'h1', hedgeParams: {}, match: { spot: { FN_INSTRSNO: 1, FN_INSTRSNOMODI: 1 } } };
  expect(await strategies.setStatus(hedge as never, 3, [])).toEqual(outcome);
});

test('what a hedge came to within a moment is read in its order', () => {
  const at = new Date();
  const story = Array.from({ length: 12 }, () => ({ sno: createOBLogSno(at) }));
  // All twelve share one time. Reversing them first matters: sorting is stable, so a comparison
  // that saw ties would leave them reversed and fail.
  expect(story.toReversed().sort(byStory)).toEqual(story);
});
