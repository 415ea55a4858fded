/*
 * Runs AccountRefresh against a clock moved by hand and a fake sync that notes which accounts it
 * was asked for. Each press pushes the clock's time when the refresh callback runs, so a test can
 * check order, delay and number of refreshes.
 */
import { expect, test } from 'vitest';
import type { Told } from '../../backend/common/ask';
import { ManualClock } from '../../core/common/clock';
import { AccountRefresh } from './account-refresh';

const assets = [1, 2, 3].map((id) => ({ projectid: id, fundid: 9, fundacct: `88${id}` }));
/**
 * A real timer turn lets the awaited syncs finish before the clock moves; the settling delay is
 * only scheduled after them.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));

function start({ uid = 7, rights = [] as string[], errcode = 0 } = {}) {
  const clock = new ManualClock(0);
  const asked: unknown[] = [];
  const refreshed: number[] = [];
  const refresh = new AccountRefresh({
    ...{ clock, refreshInterval: () => 60, user: () => ({ uid, rights, orgs: [] }) },
    // the second has no counter that could be asked
    serverGroupOf: (id) => (id === 2 ? undefined : 5),
    async sync({ fundacct }) {
      asked.push(fundacct);
      return { errcode, errmsg: '', data: [], more: [] } satisfies Told;
    },
  });
  const press = () => refresh.run(assets, () => refreshed.push(clock.passed()));
  return { clock, asked, refreshed, refresh, press };
}

// Two good answers at 0 give 0 + 3000. A refusal ends the loop at 881 and leaves the ten-second
// fallback to fire at 10,000.
test.each([
  ['everybody’s counters are asked first', {}, ['881', '883'], 3000],
  ['the administrator has none', { uid: 8888 }, [], 0],
  ['nor has who sees accounts of others', { rights: ['26'] }, [], 0],
  ['a counter that fails keeps nobody from the firm’s figures', { errcode: -1 }, ['881'], 10_000],
])('%s', async (_, user, counters, when) => {
  const { clock, asked, refreshed, press } = start(user);
  void press();
  await settled();
  clock.advance(20_000);
  expect([asked, refreshed]).toEqual([counters, [when]]);
});

test('nobody asks twice within the countdown', async () => {
  const { clock, refreshed, refresh, press } = start({ uid: 8888 });
  await press();
  clock.advance(1000);
  await press();
  expect([refresh.waitTime, refreshed.length]).toEqual([59, 1]);
  // 1 + 59 seconds use up the 60, so the third press counts as new.
  clock.advance(59_000);
  await press();
  expect([refresh.waitTime, refreshed.length]).toEqual([60, 2]);
});
