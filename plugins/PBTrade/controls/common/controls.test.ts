/*
 * Pins down how typed text is cleaned, how numbers are limited and joined, and when a promise
 * counts as timed out.
 */
import { ManualClock } from '@ob/trade';
import { expect, test } from 'vitest';
import { cleanInput, joinByHundreds, numberWhileTyping, positiveWhole, withinPercent } from './input-cleaners';
import { raceWithTimeout } from './promises';

// Decimals are cut, not rounded: 12.345 keeps 12.34. A lone 0 stays, while 00 as an int leaves
// nothing.
test.each([
  ['int', '0012', '12'],
  ['int', '0', '0'],
  ['int', '00', ''],
  ['float:2', '12.345', '12.34'],
  ['float:2', '-007.5.1', '7.5'],
  ['float:2', '1,000.5', '1000.5'],
  ['float:0', '12.3', '12.'],
  ['posInt', '000', ''],
  ['posInt', 'a10', '10'],
  ['string', ' 0a ', ' 0a '],
  ['date', '1', ''],
])('%s keeps of %j %j', (type, text, kept) => {
  expect(cleanInput(type, text)).toBe(kept);
});

test('numbers on their way, within limits and in parts', () => {
  expect(['0.5', '12.', '1a', '007', '1,000'].map(numberWhileTyping)).toEqual(['0.5', '12.', '1', '00', '1000']);
  expect([positiveWhole('01a2'), withinPercent(101), withinPercent('-100.5'), withinPercent(7)]).toEqual([
    '12',
    100,
    -100,
    7,
  ]);
  // 1 × 10000 + 2 × 100.
  expect(joinByHundreds([1, 2])).toBe(10200);
});

test('a promise that has won is no time-out', async () => {
  const clock = new ManualClock();
  let timeOuts = 0;
  const count = () => void timeOuts++;
  const won = await raceWithTimeout(Promise.resolve('answer'), 3000, count, clock);
  await Promise.resolve();
  // Goes well past the 3000 ms, so a timer that was still counting would show in `timeOuts`.
  clock.advance(5000);
  expect([won, timeOuts]).toEqual(['answer', 0]);
  const late = raceWithTimeout(new Promise(() => {}), 3000, count, clock);
  // Has to come before the await, as the promise never settles by itself. The time-out resolves
  // with an object and doesn't throw.
  clock.advance(3000);
  expect([await late, timeOuts]).toEqual([{ status: 'rejected', reason: '超时', timeOut: true }, 1]);
});
