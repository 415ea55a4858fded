import { expect, test } from 'vitest';
import { type UsageEvent, UsageStats } from './usage-stats';

test('what happens before the start is told in its order, with the first event after it', () => {
  const sent: UsageEvent[] = [];
  const stats = new UsageStats({ send: (event) => sent.push(event), hash: () => '#PBTrade/1' });
  for (const name of ['one', 'two']) stats.customEvent(name, { ms: 5 });
  stats.setUserId(100001);
  stats.init('HOME');
  stats.trackQueryBoradClick(1, 2, '');
  stats.trackPV();
  expect(sent.map(({ properties }) => properties['Ombrel_page'])).toEqual(['HOME', 'PBTrade/1']);
  stats.customEvent('three');
  expect(sent.slice(2)).toEqual([
    { event: 'one', userId: '100001', properties: { Ombrel_event: 'one', ms: 5 } },
    { event: 'two', userId: '100001', properties: { Ombrel_event: 'two', ms: 5 } },
    { event: 'Ombrel_customEvent', userId: '100001', properties: { Ombrel_event: 'three' } },
  ]);
});

test('without a server nothing is kept for it', () => {
  const stats = new UsageStats({ send: undefined, hash: () => '' });
  stats.customEvent('one');
  stats.trackMenuClick(1);
  expect(stats.waitToReportCache).toEqual([]);
});
