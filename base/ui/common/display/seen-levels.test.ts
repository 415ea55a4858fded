/*
 * Replays a book on made-up clock times against one shared `SeenLevels`, so the order of the draws
 * matters.
 */
import { expect, test } from 'vitest';
import { SeenLevels } from './seen-levels';

test('who presses on a price that has just changed means the one that he saw', () => {
  const seen = new SeenLevels();
  const draw = (prices: number[], now: number) =>
    seen.draw(
      prices.map((price) => ({ price })),
      now,
    );
  const at = (place: number, pressedAt: number) => seen.at(place, pressedAt)?.price;
  draw([0, 10], 0);
  draw([9.9, 10], 4000);
  draw([9.9, 10.5], 5000);
  draw([9.9, 10.6], 5100);
  // A press looks back 150 ms: 5050 becomes 4900 and finds the draw of 4000, 5160 becomes 5010 and
  // finds that of 5000.
  const cases: [place: number, pressedAt: number, price: number | undefined][] = [
    [1, 5050, 10],
    [1, 5160, 10.5],
    [1, 5300, 10.6],
    [0, 5050, 9.9],
  ];
  expect(cases.map(([place, pressedAt]) => at(place, pressedAt))).toEqual(cases.map(([, , price]) => price));
  // of another security he has seen none
  seen.clear();
  expect(at(1, 5300)).toBe(undefined);
  draw([0, 20], 5350);
  // No draw is 150 ms old yet, so the oldest one kept serves; its price of 0 counts as no level.
  expect([at(0, 5400), at(1, 5400)]).toEqual([undefined, 20]);
});
