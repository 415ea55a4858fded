/*
 * Asks findCentre with a row of prepared answers, one for each host in turn, and compares the
 * outcome. The number of queries is checked too, which shows that the search stops at the first
 * host that gives a usable answer.
 */
import { expect, it, vi } from 'vitest';
import { ManualClock } from '../../../core/common/clock';
import { findCentre } from './login-centre';

const hosts = [
  { host: 'https://a', center: 1 },
  { host: 'https://b', center: 2 },
] as const;
const all = '登录失败，所有接入点查询登录中心失败';
const found = (station: string) => JSON.stringify({ errorCode: 0, data: { station } });
const late = Symbol('no answer');
const broken = new Error('refused');

// '{}' has no errorCode and so counts as no answer, while "7" is one: it ends the search, and
// without a station it means the north.
it.each([
  ['the first answer counts', [found('southCentre')], { centre: 'southCentre' }],
  ['an unknown station is the north', [found('moon')], { centre: 'northCentre' }],
  ['a host without an answer is skipped', [late, found('southCentre')], { centre: 'southCentre' }],
  ['so is one that fails', [broken, found('southCentre')], { centre: 'southCentre' }],
  ['so is one that answers something else', ['<html>', found('southCentre')], { centre: 'southCentre' }],
  ['nobody answers', ['{}', late], { fault: all, isUnreachable: true }],
  ['the last one fails', ['{}', broken], { fault: '登录失败，所有接入点查询登录中心报错', isUnreachable: true }],
  ['a refusal', ['{"errorCode":"280300601","errorMsg":"密码错误"}'], { fault: '密码错误', isUnreachable: false }],
  ['any other error', ['{"errorCode":"7","errorMsg":"?"}'], { centre: 'northCentre' }],
])('%s', async (_case, answers, expected) => {
  const clock = new ManualClock();
  const query = vi.fn(async ({ query }: { query: { center: number } }) => {
    // Centres count from 1 and answers from 0: centre 2 gets answers[1].
    const answer = answers[query.center - 1];
    if (answer === broken) throw broken;
    return answer === late ? new Promise<never>(() => {}) : { status: 200, text: String(answer) };
  });
  const host = { clock, newId: () => 'id', services: { askLoginCentre: { query } } };
  const answer = findCentre(host, hosts, { custid: '101000000001', pwd: 'cipher' });
  // Each host may take 10 seconds, so 20 are enough even if both stay silent.
  await clock.advanceAsync(20_000);
  expect(await answer).toEqual(expected);
  // Rows with one answer prove that the second host was left alone.
  expect(query).toHaveBeenCalledTimes(answers.length);
});
