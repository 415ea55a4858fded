/*
 * Checks that sizes written as text survive a drag and come out as grid tracks, with pixel lengths
 * given by hand in place of a layout.
 */
import { expect, test } from 'vitest';
import { moveEdge, parsePanes, tracksOf } from './split';

test('a dragged edge moves the fixed pane beside it, or else shares the two weights anew', () => {
  // Sizes before, measured lengths, distance, sizes after. In the last case the pane of 99 stops
  // at 40: 40 / 396 of the weight 4 is 0.404.
  const cases: [string, number[], number, string][] = [
    ['1 1', [198, 198], 99, '1.5 0.5'],
    ['200px 1', [200, 196], 50, '250px 1'],
    ['1 200px', [196, 200], 50, '1 150px'],
    ['200px 100px', [200, 100], -20, '180px 100px'],
    ['1 3', [99, 297], -1000, '0.404 3.596'],
  ];
  for (const [before, lengths, distance, after] of cases) {
    const panes = moveEdge(parsePanes(before), lengths, 0, distance);
    expect(panes.map(({ size, isFixed }) => `${+size.toFixed(3)}${isFixed ? 'px' : ''}`).join(' ')).toBe(after);
  }
});

test('tracks leave room for the edges', () => {
  expect(tracksOf(parsePanes('200px 1 2'), 4)).toBe('200px 4px minmax(0, 1fr) 4px minmax(0, 2fr)');
});

test('a pane that gives way in a low window stays as the user has dragged it', () => {
  const panes = [
    { size: 404, isFixed: true, least: 336 },
    { size: 1, isFixed: false },
  ];
  expect(tracksOf(panes, 4)).toBe('clamp(336px, 50%, 404px) 4px minmax(0, 1fr)');
  // The drag starts from the measured 340, not from the stored 404, and the new size no longer has
  // a `least`.
  expect(tracksOf(moveEdge(panes, [340, 330], 0, 20), 4)).toBe('360px 4px minmax(0, 1fr)');
});
