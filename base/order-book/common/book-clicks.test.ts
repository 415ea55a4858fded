/*
 * Checks which price a press stands for, given when each price was drawn and when the press came.
 */
import { expect, test } from 'vitest';
import { SeenPrices } from './book-clicks';

test('who presses on a price that has just changed means the one that he saw', () => {
  const seen = new SeenPrices();
  seen.draw([0, 10], 0);
  seen.draw([9.9, 10], 4000);
  seen.draw([9.9, 10.5], 5000);
  seen.draw([9.9, 10.6], 5100);
  // At place 1, 10.6 replaces 10.5 at 5100: a press 60 later still means 10.5, one 200 later means
  // 10.6.
  const cases: [place: number, pressedAt: number, price: number | undefined][] = [
    [1, 5050, 10],
    [1, 5160, 10.5],
    [1, 5300, 10.6],
    [0, 5050, 9.9],
  ];
  expect(cases.map(([place, pressedAt]) => seen.at(place, pressedAt))).toEqual(cases.map(([, , price]) => price));
  // of another security he has seen none
  seen.clear();
  expect(seen.at(1, 5300)).toBe(undefined);
  seen.draw([0, 20], 5350);
  expect([seen.at(0, 5400), seen.at(1, 5400)]).toEqual([undefined, 20]);
});
