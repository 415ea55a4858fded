import { expect, test } from 'vitest';
import { hongKongRateDay } from './exchange-rate';

test.each([
  ['one connect has its rate of today, the other not yet', ['20270104', '20270101'], '20270101'],
  ['one tells no day', ['', '20270104'], '20270104'],
  ['there is none', [], ''],
])('the rates are as old as the older one: %s', (_name, days, day) => {
  expect(hongKongRateDay(days.map((sync_date) => ({ sync_date })))).toBe(day);
});
