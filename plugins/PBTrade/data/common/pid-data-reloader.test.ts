import { ManualClock } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { PidDataReloader } from './pid-data-reloader';

test('accounts without records are offered until they have come, however long it takes', () => {
  const clock = new ManualClock(0);
  const here = new Set<string>();
  const [load, emit] = [vi.fn(), vi.fn()];
  const reloader = new PidDataReloader({ clock, load, emit, hasCome: (projectid) => here.has(projectid) });
  expect(reloader.reloadMsgData()).toBe(false);
  reloader.miss(['1', '2']);
  clock.advance(3_600_000);
  reloader.reloadMsgData();
  here.add('1');
  reloader.miss(['3']);
  clock.advance(59_000);
  expect([reloader.state, reloader.progress, reloader.reloadMsgData()]).toEqual(['loading', 0.5, false]);
  clock.advance(1000);
  expect([reloader.state, reloader.hasFailed, reloader.projects]).toEqual(['missing', true, ['2', '3']]);
  here.add('2').add('3');
  reloader.reloadMsgData();
  clock.advance(1000);
  expect(reloader.state).toBe('done');
  clock.advance(3000);
  expect([reloader.state, reloader.projects, clock.pending]).toEqual(['complete', [], 0]);
  expect(load.mock.calls).toEqual([[['1', '2']], [['2', '3']]]);
  expect(emit.mock.calls.map(([event, projects]) => [event, projects])).toEqual([
    ['PIDLoseMsgReloadChange', ['1', '2']],
    ['PIDLoseMsgReloadChange', ['3']],
    ['PIDLoseMsgRecoverChange', ['1']],
    ['PIDLoseMsgRecoverChange', ['2', '3']],
  ]);
});
