/*
 * Checks pager and scroll arithmetic without drawing anything; each offset from `scrollBar` is fed
 * into the next call, so the steps build on one another.
 */
import { expect, test } from 'vitest';
import { lowestOffset, needsArrows, scrollBar } from './data-bar';
import { pageItems } from './pages';

// Of seven slots, gaps included, half is 3: page 4 of 20 isn't above 7 - 3, so no gap opens on its
// left.
test.each([
  [1, 20, '1 2 3 4 5 … 20'],
  [4, 20, '1 2 3 4 5 … 20'],
  [10, 20, '1 … 9 10 11 … 20'],
  [18, 20, '1 … 16 17 18 19 20'],
  [20, 20, '1 … 16 17 18 19 20'],
  [5, 8, '1 … 4 5 6 7 8'],
  [3, 5, '1 2 3 4 5'],
  [1, 1, '1'],
  [1, 0, ''],
])('the pager offers on page %i of %i: %s', (current, last, expected) => {
  expect(pageItems(current, last, 7).join(' ').replaceAll('-1', '…')).toBe(expected);
});

test('a bar is scrolled by what can be seen of it, and never beyond its ends', () => {
  const widths = { bar: 440, content: 1000, arrows: 40 };
  expect([needsArrows(widths), lowestOffset(widths)]).toEqual([true, -600]);
  const places = [0];
  for (const to of ['right', 'right', 'right', 'left', 'left', 'left'] as const)
    places.push(scrollBar(widths, places.at(-1)!, to));
  expect(places).toEqual([0, -400, -600, -600, -200, 0, 0]);
  expect(scrollBar(widths, 0, 'right', 50)).toBe(-50);
  // 400 + 40 exactly fills the 440, and an exact fit needs no arrows.
  expect(needsArrows({ ...widths, content: 400 })).toBe(false);
});
