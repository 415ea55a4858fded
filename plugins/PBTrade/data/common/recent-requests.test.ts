import { ManualClock, TIMED_OUT, toDataset } from '@ob/trade';
import { expect, test } from 'vitest';
import { RecentRequests } from './recent-requests';

test('the orders of a request may come for a minute, also where nobody has answered it, but not where it was refused', () => {
  const clock = new ManualClock();
  const requests = new RecentRequests(clock);
  const request = { instrstk: toDataset(['projectid', 'stkcode'], [[1001, '600000']]) };
  for (const id of ['taken', 'unknown', 'refused', 'refused in its row']) requests.sending(id, request);
  requests.answered('taken', { errcode: 0, results: [[{ errmsg: '' }]], isHasConvert: true });
  requests.answered('unknown', { errcode: TIMED_OUT });
  requests.answered('refused', { errcode: 5, errmsg: '柜台繁忙' });
  requests.answered('refused in its row', { errcode: 0, results: [[{ errmsg: '停牌' }]], isHasConvert: true });
  expect([requests.of('1001'), requests.of(1002)]).toEqual([['taken', 'unknown'], []]);
  expect(requests.rowsOf('taken')).toMatchObject([{ stkcode: '600000' }]);
  requests.arrived('taken', 'instr');
  requests.arrived('of another terminal', 'other');
  expect([requests.instrsOf('taken'), requests.instrsOf('of another terminal')]).toEqual([['instr'], []]);
  clock.advance(60_000);
  expect([requests.of(1001), requests.rowsOf('taken')]).toEqual([[], []]);
});
