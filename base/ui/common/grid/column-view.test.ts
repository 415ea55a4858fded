/*
 * Checks which columns stay in place while a grid is scrolled sideways, and where the cells of the
 * others are drawn. Both tests lay columns side by side by plain widths and compare pixels worked
 * out by hand.
 */
import { expect, test } from 'vitest';
import type { PlacedColumn } from './column-layout';
import { seenColumns, stillColumns } from './column-view';

const columns = (...widths: number[]): PlacedColumn[] =>
  widths.map((width, index) => ({
    ...{ column: { title: `c${index}`, label: '' }, width },
    left: widths.slice(0, index).reduce((all, one) => all + one, 0),
  }));
const named = (placed: PlacedColumn[], ...brief: number[]) =>
  placed.map((one, index) => ({ ...one, column: { ...one.column, brief: brief.includes(index) } }));

// The limit is 0.4 of the room. Of 800 that is 320, and the marked columns end at 270, so all
// three stay; of 600 it is 240, where a second column ending at 400 no longer fits.
test.each([
  ['the columns that name a row stay', named(columns(100, 80, 90, 300, 300, 300), 0, 2), 800, 3],
  ['as far as they leave room for others', named(columns(200, 200, 200, 300), 0, 1, 2), 600, 1],
  ['without a name the first stay', columns(90, 90, 90, 300, 300), 600, 2],
  ['none, where the first is too wide', columns(500, 300), 600, 0],
])('%s', (_, placed, room, still) => {
  expect(stillColumns(placed, room)).toBe(still);
});

test('a value that an edge would cut stands in the room that is left', () => {
  const placed = columns(100, 120, 120, 120, 120, 120);
  const seen = (hscroll: number) =>
    seenColumns(placed, 1, { hscroll, lead: 30, room: 400 }).map(({ left, width, isCovered }) =>
      isCovered ? 'covered' : `${left}+${width}`,
    );
  // The visible strip runs from 100 to 400, so the fourth column, 340 to 460, keeps 60 pixels.
  expect(seen(0)).toEqual(['30+100', '130+120', '250+120', '370+60', '490+120', '610+120']);
  // the first stays, of the second 50 are left, of the fifth 10
  expect(seen(70)).toEqual(['100+100', '200+50', '250+120', '370+120', 'covered', '610+120']);
  // all of the second lies below the first
  expect(seen(300)).toEqual(['330+100', 'covered', 'covered', '430+60', '490+120', '610+120']);
});
