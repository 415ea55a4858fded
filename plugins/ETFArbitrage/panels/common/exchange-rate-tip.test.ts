/*
 * Runs ExchangeRateTip on a clock moved by hand, with a host that counts how often the rate is
 * asked for and how often the user is told. The tests change the day of the rate between steps and
 * watch both counts, for the reminder and for the polling, within a day and into the next.
 */
import { ManualClock } from '@ob/trade';
import { expect, it } from 'vitest';
import { ExchangeRateTip } from './exchange-rate-tip';

const day = '20260610';
const at = (time: string) => new Date(`2026-06-10T${time}`).getTime();

/**
 * By default it is after 09:25 and the rate is a day old, so a reminder is due.
 */
function open({ time = '10:00:00', rateDay = '20260609', kept = '', isLast = false } = {}) {
  const clock = new ManualClock(at(time));
  const state = { rateDay, told: 0, asked: 0, saved: [] as unknown[] };
  const tip = new ExchangeRateTip({
    clock,
    channel: {
      async tradeQueryOrSaveClientSetting({ type, config_list }) {
        // Type 1 keeps the day of the user's choice, type 2 reads it back.
        if (type === 1) state.saved.push(config_list?.[0]?.paramvalue);
        return { errcode: 0, errmsg: '', data: type === 2 ? [{ paramvalue: kept }] : [] };
      },
    },
    now: () => new Date(clock.now()),
    isTradeDay: () => true,
    rateDay: () => state.rateDay,
    queryRate: async () => state.asked++,
    tell: async () => {
      state.told++;
      return isLast;
    },
  });
  return { clock, state, tip };
}

it('tells once for each ETF that the rate of the day is missing, and no more today where the user says so', async () => {
  const { state, tip } = open();
  // The empty code is passed over and the repeated one is already recorded, which leaves two.
  for (const code of ['', '510050', '510050', '510300']) await tip.show(code);
  expect(state).toMatchObject({ told: 2, saved: [] });

  const last = open({ isLast: true });
  for (const code of ['510050', '510300']) await last.tip.show(code);
  expect(last.state).toMatchObject({ told: 1, saved: [day] });

  const kept = open({ kept: day });
  await kept.tip.show('510050');
  expect(kept.state.told).toBe(0);
});

it('waits until the rate is due, for the ETF that is in front then', async () => {
  const { clock, state, tip } = open({ time: '09:20:00' });
  await tip.show('510050');
  // This replaces the wait of the first ETF, so one reminder comes at 09:25 and not two.
  await tip.show('510300');
  expect(state.told).toBe(0);
  await clock.advanceAsync(5 * 60_000);
  expect(state.told).toBe(1);
});

it('asks for the rate until it is there', async () => {
  const { clock, state, tip } = open();
  tip.startPolling();
  await clock.advanceAsync(30_000);
  // Once at the start and once after 30 seconds.
  expect(state.asked).toBe(2);
  state.rateDay = day;
  await clock.advanceAsync(90_000);
  // The third query finds the new day, and from then on the clock is only watched.
  expect(state.asked).toBe(3);
  await tip.show('510050');
  expect(state.told).toBe(0);
  tip.startPolling();
  expect(state.asked).toBe(3);
});

it('asks for the rate of the next day, too, once the firm may have it, and tells anew that it is missing', async () => {
  const { clock, state, tip } = open({ isLast: true });
  tip.startPolling();
  await tip.show('510050');
  state.rateDay = day;
  await clock.advanceAsync(60_000);
  const asked = state.asked;
  // From 10:01 to 07:59 of the next day, when the rate isn't counted as old yet.
  clock.advance(at('23:59:00') - clock.now() + 8 * 3_600_000);
  expect([state.asked, state.told]).toEqual([asked, 1]);
  await clock.advanceAsync(3_600_000);
  expect(state.asked).toBeGreaterThan(asked);
  // Now it is 09:59, past the due time. The new day has cleared the record and the choice of the
  // day before.
  await clock.advanceAsync(3_600_000);
  await tip.show('510050');
  expect(state.told).toBe(2);
});
