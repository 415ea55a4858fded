/*
 * Drives the tap, scroll and selection gestures without a browser. Time comes from a clock that
 * moves only when told, so pauses, long presses and gliding take exact lengths and no real
 * waiting. Each test records what a gesture tells and compares it with what is expected.
 */
import { ManualClock } from '@ob/trade';
import { expect, it } from 'vitest';
import { ScrollGesture } from './scroll-gesture';
import { Selection } from './selection';
import { TapGesture } from './tap-gesture';

const here = { x: 10, y: 10 };

// Each press is a pause before it and its length, in milliseconds. The single tap is told late, as
// a second press may still make it a double one: 250 is soon enough, 450 isn't.
it.each([
  ['a press', [[0, 100]], 'tap sgltap'],
  ['a long press', [[0, 800]], ''],
  [
    'two soon after each other',
    [
      [0, 50],
      [250, 50],
    ],
    'tap tap dbltap',
  ],
  [
    'two with a pause',
    [
      [0, 50],
      [450, 50],
    ],
    'tap sgltap tap sgltap',
  ],
])('takes %s for what it is', (_what, presses, told) => {
  const clock = new ManualClock(1_000_000);
  const heard: string[] = [];
  // push returns the new length, so this records the name and answers false.
  const gesture = new TapGesture({ clock, tell: (name) => heard.push(name) < 0 });
  for (const [pause, length] of presses as [number, number][]) {
    clock.advance(pause);
    gesture.start(here);
    clock.advance(length);
    gesture.end(here, undefined);
  }
  // Lets a single tap that is still waiting come out before the comparison.
  clock.advance(1000);
  expect(heard.join(' ')).toBe(told);
});

it('takes a press that has moved for none', () => {
  const gesture = new TapGesture({ clock: new ManualClock(1), tell: () => true });
  gesture.start(here);
  // 18 pixels from the start is too far for a tap, 17 is not.
  expect([gesture.end({ x: 28, y: 10 }, undefined), gesture.end({ x: 27, y: 10 }, undefined)]).toEqual([false, true]);
});

it('scrolls with the finger, glides on and comes to rest', () => {
  const clock = new ManualClock(1_000_000);
  const events: string[] = [];
  let place = 0;
  const gesture = new ScrollGesture({
    clock,
    // Frames run on the same clock, 16 milliseconds apart, so advancing it also moves the glide.
    nextFrame: (run) => clock.after(16, run),
    scrollBy: (distance) => {
      place += distance;
      return false;
    },
    scrollHorizontalBy: () => true,
  });
  gesture.onScrollStart(() => events.push('start'));
  gesture.onScrollEnd(() => events.push('end'));
  const drag = (...ys: number[]) => {
    gesture.start({ x: 0, y: ys[0]! });
    for (const y of ys.slice(1)) {
      clock.advance(10);
      gesture.move({ x: 0, y });
    }
    gesture.end();
  };
  // A press without a move must start no scrolling.
  drag(100);
  clock.advance(1000);
  expect(events).toEqual([]);
  drag(100, 90, 80);
  expect(place).toBe(20);
  // The finger left at 10 pixels in 10 milliseconds. At that speed 400 milliseconds would add 400
  // pixels; slowing down, the glide adds between 40 and 70.
  clock.advance(400);
  // one pixel a millisecond, and less with each
  expect(place).toBeGreaterThan(60);
  expect(place).toBeLessThan(90);
  // This drag catches the list while it still glides, so both drags count as one scroll with one
  // start and one end.
  drag(100, 90);
  clock.advance(2000);
  expect(events).toEqual(['start', 'end']);
});

it('selects one row, several, or a range instead of the range before', () => {
  let order = [...'abcdef'];
  const selection = new Selection({
    keyAt: (place) => order[place],
    placeOf: (key) => order.indexOf(key),
    changed() {},
  });
  selection.choose('b');
  selection.extend('d');
  // The range from b to d gives way to the one from a to b, as b stays the fixed end.
  selection.extend('a');
  expect(selection.all).toEqual(['a', 'b']);
  selection.toggle('f');
  // The order turns round under the selection. The range now runs from f over e to d, while a and
  // b stay selected from before.
  order = [...'fedcba'];
  selection.extend('d');
  expect(selection.all.toSorted().join('')).toBe('abdef');
  selection.choose('c');
  expect(selection.all).toEqual(['c']);
});
