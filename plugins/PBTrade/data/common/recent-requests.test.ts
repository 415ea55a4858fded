import { PBDicts as F, ManualClock, TIMED_OUT } from '@ob/trade';
import { expect, test } from 'vitest';
import { RecentRequests } from './recent-requests';

const instr = (kid: string, stkcode: string) => ({ kid, [F.FN_PROJECTID]: 1001, [F.FN_MARKET]: '1', stkcode });

test('orders may come for a minute, those that nobody has answered for until their user says that they never arrived, and none that were refused', () => {
  const clock = new ManualClock();
  const counted = new Set(['unknown']);
  const requests = new RecentRequests(clock, (id) => counted.has(id));
  for (const id of ['taken', 'unknown', 'refused', 'refused in its row']) requests.sending(id, [instr('', '600000')]);
  requests.answered('taken', { errcode: 0, results: [[{ errmsg: '' }]], isHasConvert: true });
  requests.answered('unknown', { errcode: TIMED_OUT });
  requests.answered('refused', { errcode: 5, errmsg: '柜台繁忙' });
  requests.answered('refused in its row', { errcode: 0, results: [[{ errmsg: '停牌' }]], isHasConvert: true });
  expect([requests.of('1001'), requests.of(1002)]).toEqual([['taken:0', 'unknown:0'], []]);
  expect(requests.rowOf('taken:0')).toMatchObject({ stkcode: '600000' });
  clock.advance(60_000);
  expect([requests.of(1001), requests.rowOf('taken:0')]).toEqual([['unknown:0'], undefined]);
  counted.clear();
  clock.advance(600_000);
  requests.sending('next', [instr('', '600001')]);
  expect(requests.of(1001)).toEqual(['next:0']);
  // who wanted it taken back wants that all the more
  requests.arrived('unknown', instr('late', '600000'));
  clock.advance(59_000);
  expect(['unknown:0', 'taken:0'].map((line) => requests.mayCome(line))).toEqual([true, false]);
  expect(requests.instrsOf('unknown:0')).toEqual(['late']);
  clock.advance(1000);
  expect(requests.mayCome('unknown:0')).toBe(false);
});

test('an order may come behind a late answer, too', () => {
  const clock = new ManualClock();
  const requests = new RecentRequests(clock, () => true);
  requests.sending('late', [instr('', '600000')]);
  requests.answered('late', { errcode: TIMED_OUT });
  clock.advance(600_000);
  requests.answered('late', { errcode: 0, results: [[{ errmsg: '' }]], isHasConvert: true });
  expect([requests.of(1001), requests.mayCome('late:0')]).toEqual([['late:0'], true]);
  clock.advance(60_000);
  expect([requests.of(1001), requests.mayCome('late:0')]).toEqual([[], false]);
});

test('of a basket each order is waited for by itself', () => {
  const requests = new RecentRequests(new ManualClock(), () => false);
  const codes = ['600000', '600001', '600002', '600002'];
  requests.sending(
    'a',
    codes.map((code) => instr('', code)),
  );
  const results = [['', '停牌', '', ''].map((errmsg) => ({ errmsg }))];
  requests.answered('a', { errcode: 0, results, isHasConvert: true });
  // pushes tell of each several times
  for (const kid of ['one', 'one', 'other']) requests.arrived('a', instr(kid, '600002'));
  requests.arrived('of another terminal', instr('strange', '600000'));
  expect(requests.of(1001, ({ stkcode }) => stkcode === '600000')).toEqual(['a:0']);
  const came = requests.of(1001).map((line) => [line, requests.instrsOf(line)]);
  expect(came).toEqual([
    ['a:0', []],
    ['a:2', ['one']],
    ['a:3', ['other']],
  ]);
});
