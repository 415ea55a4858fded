/*
 * Checks the place that fitView works out from layered insets, the zoom and a view's own size.
 */
import { expect, it } from 'vitest';
import { fitView } from './view-bounds';

// At zoom 1.25 the insets are 12.5 and 25, and 1000 - 25 - 12.5 = 962.5 rounds to 963; from an x
// already rounded to 13 it would be 962.
it.each([
  // the width is worked out before anything is rounded
  ['insets grow with the zoom', 1.25, { x: 10, right: 20 }, undefined, { x: 13, y: 0, width: 963, height: 600 }],
  [
    'a size of its own',
    1,
    { x: 53, y: 62, bottom: 28 },
    { width: 300, height: 200 },
    { x: 53, y: 62, width: 300, height: 200 },
  ],
  ['left and top win over x and y', 1, { x: 5, y: 5 }, { left: 8, top: 0 }, { x: 8, y: 5, width: 992, height: 595 }],
])('%s', (_name, zoom, stored, own, place) => {
  expect(fitView({ width: 1000, height: 600 }, zoom, [{ x: 0, y: 0, right: 0, bottom: 0 }, stored], own).place).toEqual(
    {
      ...place,
      zoom,
    },
  );
});
