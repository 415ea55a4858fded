import { expect, it } from 'vitest';
import { ManualClock } from './clock';
import { departures, Transit } from './transit';

const NOON = 1_800_000_000_000;

function open() {
  const [page, worker] = [new ManualClock(NOON), new ManualClock(NOON - 70_000)];
  // it has run for longer
  worker.advance(70_000);
  const transit = new Transit(worker);
  const ways = (leave: ReturnType<typeof departures>, ...times: number[]) =>
    times.map((ms) => {
      const sent = leave();
      for (const clock of [page, worker]) clock.advance(ms);
      return transit.late(sent);
    });
  return { page, worker, ways };
}

it.each([3_600_000, -3_600_000])('the way is as long as ever while both ends disagree by %j ms', (step) => {
  const { page, worker, ways } = open();
  const leave = departures(page);
  expect(ways(leave, 5000, 0, 4000)).toEqual([5000, 0, 4000]);
  worker.setNow(worker.now() + step);
  expect(ways(leave, 1, 9000)).toEqual([1, 9000]);
  page.setNow(page.now() + step);
  expect(ways(leave, 1, 9000)).toEqual([1, 9000]);
  // loaded anew
  expect(ways(departures(page), 2000, 1)).toEqual([2000, 1]);
});

it('who first sends something while they disagree is heard as soon as they agree', () => {
  const { page, worker, ways } = open();
  worker.setNow(worker.now() + 60_000);
  const leave = departures(page);
  expect(ways(leave, 1)).toEqual([60_001]);
  page.setNow(worker.now());
  expect(ways(leave, 1, 3000)).toEqual([1, 3000]);
});
