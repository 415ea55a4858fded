import { PBDicts as F, ManualClock, TIMED_OUT } from '@ob/trade';
import { expect, test } from 'vitest';
import { RecentRequests } from './recent-requests';

const instr = (kid: string, stkcode: string) => ({ kid, [F.FN_PROJECTID]: 1001, [F.FN_MARKET]: '1', stkcode });

test('orders may come for a minute, also where nobody has answered for them, but not where they were refused', () => {
  const clock = new ManualClock();
  const requests = new RecentRequests(clock);
  for (const id of ['taken', 'unknown', 'refused', 'refused in its row']) requests.sending(id, [instr('', '600000')]);
  requests.answered('taken', { errcode: 0, results: [[{ errmsg: '' }]], isHasConvert: true });
  requests.answered('unknown', { errcode: TIMED_OUT });
  requests.answered('refused', { errcode: 5, errmsg: '柜台繁忙' });
  requests.answered('refused in its row', { errcode: 0, results: [[{ errmsg: '停牌' }]], isHasConvert: true });
  expect([requests.of('1001'), requests.of(1002)]).toEqual([['taken:0', 'unknown:0'], []]);
  expect(requests.rowOf('taken:0')).toMatchObject({ stkcode: '600000' });
  clock.advance(60_000);
  expect([requests.of(1001), requests.rowOf('taken:0')]).toEqual([[], undefined]);
});

test('of a basket each order is waited for by itself', () => {
  const requests = new RecentRequests(new ManualClock());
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
  const came = requests.of(1001).map((line) => [line, requests.instrsOf(line)]);
  expect(came).toEqual([
    ['a:0', []],
    ['a:2', ['one']],
    ['a:3', ['other']],
  ]);
});
