/*
 * Follows instructions from being sent until their records show it. One map of records serves two
 * `Unsettled` objects, a page and the one after it, so a changed record is seen by both.
 */
import type { TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { Unsettled } from './unsettled';

test('what nobody has answered is held by the next page too, until its record shows it or its user has looked', () => {
  const records = new Map<string, TradeRow>(['a', 'b', 'done', 'lost'].map((kid) => [kid, { kid, orderqty: 0 }]));
  const newPage = () => new Unsettled((kid) => records.get(kid));
  const [before, next] = [newPage(), newPage()];
  const sending = before.sending([...records.values()]);
  // the line breaks: what is answered for 'lost' says nothing of it
  for (const [kid, state] of [
    ['done', 'done'],
    ['lost', 'unknown'],
  ] as const) {
    before.answered([{ row: records.get(kid)!, state, reason: '' }], sending);
  }
  const kept = JSON.parse(JSON.stringify(before.unanswered()));
  next.restore(kept);
  const held = () => [...records.values()].filter((row) => next.holds(row)).map(({ kid }) => kid);
  expect(held()).toEqual(['a', 'b', 'lost']);
  records.set('a', { kid: 'a', orderqty: 100 });
  expect([next.unanswered().map(([kid]) => kid), held()]).toEqual([
    ['b', 'lost'],
    ['b', 'lost'],
  ]);
  // The record of 'b' has not moved. A restored entry counts as overdue, though, and with that a
  // forced look is enough to free it.
  expect(next.holds(records.get('b')!, true)).toBe(false);
});

test('who passes an instruction on to himself can go on with it before the answer comes; an order is held until then', () => {
  const record: TradeRow = { kid: 'a', transfer_location: 1, orderqty: 0 };
  const unsettled = new Unsettled(() => record);
  unsettled.sending([record]);
  expect(unsettled.holds(record)).toBe(true);
  record['transfer_location'] = 10_001;
  expect(unsettled.holds(record)).toBe(false);
  unsettled.sending([record]);
  // This sending has noted 10001 as the place, so nothing has gone on since. The grown quantity
  // would settle it once it is answered or overdue.
  record['orderqty'] = 100;
  expect(unsettled.holds(record)).toBe(true);
});
