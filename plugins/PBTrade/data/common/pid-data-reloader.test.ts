import { ManualClock } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { PidDataReloader } from './pid-data-reloader';

function running(isAutoReload = false) {
  const clock = new ManualClock(0);
  const here = new Set<string>();
  const [load, emit] = [vi.fn(), vi.fn()];
  const hasCome = (projectid: string) => here.has(projectid);
  const reloader = new PidDataReloader({ clock, load, emit, hasCome, isAutoReload: () => isAutoReload });
  return { clock, here, load, emit, reloader };
}

test('accounts without records are offered until they have come, however long it takes', () => {
  const { clock, here, load, emit, reloader } = running();
  expect(reloader.reloadMsgData()).toBe(false);
  reloader.miss(['1', '2']);
  clock.advance(3_600_000);
  reloader.reloadMsgData();
  here.add('1');
  clock.advance(59_000);
  expect([reloader.state, reloader.progress, reloader.reloadMsgData()]).toEqual(['loading', 0.5, false]);
  clock.advance(1000);
  expect([reloader.state, reloader.hasFailed, reloader.projects]).toEqual(['missing', true, ['2']]);
  reloader.reloadMsgData();
  // missed meanwhile: it is no failure of this attempt, and the next one begins at once
  reloader.miss(['3']);
  here.add('2');
  clock.advance(1000);
  expect([reloader.state, reloader.hasFailed]).toEqual(['loading', false]);
  here.add('3');
  clock.advance(1000);
  expect(reloader.state).toBe('done');
  clock.advance(3000);
  expect([reloader.state, reloader.projects, clock.pending]).toEqual(['complete', [], 0]);
  expect(load.mock.calls).toEqual([[['1', '2']], [['2']], [['3']]]);
  expect(emit.mock.calls.map(([, projects]) => projects)).toEqual([['1'], ['2'], ['3']]);
});

test('who has nobody to ask tries again by itself, and what comes after all is missed no longer', () => {
  const { clock, here, load, reloader } = running(true);
  reloader.miss(['1']);
  clock.advance(1000);
  expect(load).toHaveBeenCalledTimes(1);
  clock.advance(301_000);
  expect(load).toHaveBeenCalledTimes(2);
  clock.advance(60_000);
  expect([reloader.state, reloader.hasFailed]).toEqual(['missing', true]);
  here.add('1');
  clock.advance(1000);
  expect([reloader.state, load.mock.calls.length]).toEqual(['done', 2]);
});

test('what was taken from the user is missed no longer', () => {
  const { clock, load, reloader } = running(true);
  reloader.miss(['1', '2']);
  reloader.reloadMsgData();
  reloader.forget(['1']);
  expect([reloader.state, reloader.projects]).toEqual(['loading', ['2']]);
  reloader.forget(['2']);
  clock.advance(400_000);
  expect([reloader.state, load.mock.calls.length, clock.pending]).toEqual(['complete', 1, 0]);
});
