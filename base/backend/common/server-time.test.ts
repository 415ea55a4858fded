/*
 * Checks how far the time that `ServerClock` gives strays from the firm's when the computer's
 * clock is wrong, set anew or asleep, and when the firm is silent or slow. `ServerTime` gets a
 * stubbed question that returns the firm's date and time, and its answers correct the difference
 * that `ServerClock` holds. Both share one `ManualClock`, so time moves only where a test moves
 * it.
 */
import { expect, it } from 'vitest';
import { ManualClock } from '../../core/common/clock';
import { formatDate } from '../../core/common/date';
import { ServerClock } from '../../core/common/server-clock';
import { ServerTime } from './server-time';

const morning = new Date(2027, 0, 4, 9, 30, 5).getTime();
const MINUTE = 60_000;

/**
 * The firm's time is `morning` plus what has passed, whatever the computer's clock says; that
 * clock starts `ahead` ms off.
 */
function open(ahead: number) {
  const clock = new ManualClock(morning + ahead);
  const server = new ServerClock(clock);
  let asked = 0;
  const time = new ServerTime(clock, server, async () => {
    asked++;
    const now = new Date(morning + clock.passed());
    // Whole seconds as numbers: 09:30:05 on 4 January gives 20270104 and 93005. The fraction is
    // lost, so the expectations allow for up to a second.
    const row = { phydate: Number(formatDate('yyyyMMdd', now)), systime: Number(formatDate('hhmmss', now)) };
    return { req: null, jdata: null, data: [row], funcid: 0, errcode: 0, errmsg: '' };
  });
  const wrongBy = () => Math.abs(server.now().getTime() - morning - clock.passed());
  return { clock, server, time, wrongBy, asked: () => asked };
}

it.each([0, 400, 5 * MINUTE, -90 * MINUTE])(
  'shows the time of the firm with a clock that is %j ms ahead',
  async (ahead) => {
    const { clock, server, time, wrongBy, asked } = open(ahead);
    // Before the first answer the computer's own clock is all there is to go by.
    expect(server.now().getTime()).toBe(clock.now());
    await time.query();
    expect(wrongBy()).toBeLessThan(1000);
    // The difference has the opposite sign: five minutes ahead gives about -300000.
    expect(Math.abs(server.timeDiff + ahead)).toBeLessThan(1000);
    await clock.advanceAsync(MINUTE);
    expect(asked()).toBe(1);
    // set right by its user, it changes nothing, and the others are told what is true now
    clock.setNow(morning + clock.passed() + MINUTE);
    // This must hold at once, before another answer can have come.
    expect(wrongBy()).toBeLessThan(1000);
    await clock.advanceAsync(1000);
    // From 400 ms ahead to a minute ahead the clock jumps by 59600 ms, which is above 3000, so a
    // second question is expected.
    expect(asked()).toBe(Math.abs(ahead - MINUTE) > 3000 ? 2 : 1);
    expect(Math.abs(server.timeDiff + MINUTE)).toBeLessThan(1000);
  },
);

it('goes on with what it knows when the firm does not answer', async () => {
  const clock = new ManualClock(morning);
  const server = new ServerClock(clock);
  server.timeDiff = 5000;
  await new ServerTime(clock, server, async () => ({
    ...{ req: null, jdata: null, data: [], funcid: 0, errcode: -1, errmsg: '未发送' },
  })).query();
  // A failed answer brings no row, and the old difference must survive it.
  expect(server.timeDiff).toBe(5000);
});

it('asks until the firm answers when the clock was set forward while there was no line', async () => {
  const clock = new ManualClock(morning);
  const server = new ServerClock(clock);
  let hasLine = true;
  const time = new ServerTime(clock, server, async () => {
    // The firm's time goes by `counted` here, which leaves out what `sleep` adds to the computer's
    // clock.
    const now = new Date(morning + clock.counted());
    const row = { phydate: Number(formatDate('yyyyMMdd', now)), systime: Number(formatDate('hhmmss', now)) };
    return { req: null, jdata: null, data: hasLine ? [row] : [], funcid: 0, errcode: hasLine ? 0 : -1, errmsg: '' };
  });
  await time.query();
  const wrongBy = () => Math.abs(server.now().getTime() - morning - clock.counted());
  hasLine = false;
  // a stopwatch takes it for a sleep
  clock.sleep(24 * 60 * MINUTE);
  // nobody is on another day before the firm could be asked
  for (let seconds = 0; seconds < 5; seconds++) {
    expect(wrongBy()).toBeLessThan(1000);
    await clock.advanceAsync(1000);
  }
  hasLine = true;
  await clock.advanceAsync(15_000);
  expect(wrongBy()).toBeLessThan(1000);
  // where it says nothing the computer has slept, as far as anybody knows
  hasLine = false;
  clock.sleep(60 * MINUTE);
  expect(wrongBy()).toBeLessThan(1000);
  await clock.advanceAsync(16_000);
  // With no answer after 16 seconds the hour is taken as really gone by, which puts the time an
  // hour off against `counted`.
  expect(Math.abs(wrongBy() - 60 * MINUTE)).toBeLessThan(1000);
});

it('is not set back by an answer that a busy page hears late, and asks once more', async () => {
  const clock = new ManualClock(morning);
  const server = new ServerClock(clock);
  const waits = [0, 7000, 0];
  const time = new ServerTime(clock, server, async () => {
    const now = new Date(morning + clock.passed());
    const row = { phydate: Number(formatDate('yyyyMMdd', now)), systime: Number(formatDate('hhmmss', now)) };
    const wait = waits.shift();
    // The row was made before this wait, so the second answer is seven seconds old when it is
    // heard.
    if (wait) await new Promise<void>((resolve) => void clock.after(wait, resolve));
    return { req: null, jdata: null, data: [row], funcid: 0, errcode: 0, errmsg: '' };
  });
  await time.query();
  // Not awaited, as it can't end before the clock is advanced below.
  void time.query();
  await clock.advanceAsync(7000);
  // The computer's clock is right in this test; taking the late answer at its word would put the
  // time seven seconds back.
  expect(Math.abs(server.now().getTime() - clock.now())).toBeLessThan(1000);
  expect(waits).toHaveLength(1);
  await clock.advanceAsync(10_000);
  // The third question was asked without another `query` from the test.
  expect(waits).toHaveLength(0);
});

it('takes a day for the firm’s that its computer’s calendar is one away from, until the firm has told which it has', () => {
  const server = new ServerClock(new ManualClock(new Date(2027, 0, 5, 1, 30).getTime()));
  const days = () => ['20270103', '20270104', '20270105', '20270106'].filter((day) => server.mayBeToday(day));
  // The computer has 5 January, so a day either way is possible, while the 3rd is two days off.
  expect(days()).toEqual(['20270104', '20270105', '20270106']);
  const early = server.dayToKeep;
  server.tell(morning);
  expect(days()).toEqual(['20270104']);
  // what was kept before isn't forgotten then
  const kept = [early, server.dayToKeep];
  // One day was taken before the firm told its date and one after it; both must hold on that date,
  // and neither three days later.
  expect(kept.map((day) => server.mayBeToday(day))).toEqual([true, true]);
  server.tell(morning + 3 * 86_400_000);
  expect(kept.map((day) => server.mayBeToday(day))).toEqual([false, false]);
});
