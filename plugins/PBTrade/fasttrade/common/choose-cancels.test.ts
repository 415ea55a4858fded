/*
 * Runs the choice of orders for a cancel key over three rows of two instructions, then the timing
 * that protects a key pressed just after its order was matched. Both parts run without a desk, on
 * plain rows and a clock moved by hand.
 */
import { ManualClock } from '@ob/trade';
import { expect, test } from 'vitest';
import { chooseCancels, MeantOrder } from './choose-cancels';

/** Two orders of one instruction, and one of another. */
const rows = [
  { kid: 'a1', instrkid: 'a', t0_batchsno: '7' },
  { kid: 'a2', instrkid: 'a', t0_batchsno: '7' },
  { kid: 'b', instrkid: 'b', t0_batchsno: '7' },
];

const batchOf = (row: object) => (row as (typeof rows)[0]).t0_batchsno;

// what else a cancel key takes is tried with the desk
test.each([
  ['no other in the place of one that stays with a locked one', 'one', null, 'a2', false, '', 1],
  ['all that went out with it, but for what is locked', 'one', 'b', 'a1', true, 'b', 1],
  ['all but those with a locked one', 'all', null, 'a1', false, 'b', 1],
] as const)('a cancel key takes back %s', (_, mode, selected, locked, byBatch, kids, left) => {
  const isLocked = (kid: string) => locked.split(' ').includes(kid);
  // With a2 locked and no focus, a1 is picked as the first open row, but instruction a is kept
  // whole: nothing is chosen and one is left.
  const chosen = chooseCancels({ rows, selected, isLocked, batchOf }, mode, byBatch);
  expect([chosen.orders.map(({ kid }) => kid).join(' '), chosen.left]).toEqual([kids, left]);
});

test.each([null, 'a1'])('the key that comes again before the answer takes back no other order', (selected) => {
  // Without a focus a1 is picked as the first row, so both cases meet the order already sent.
  const open = { rows, selected, isLocked: () => false, batchOf, isSent: (kid: string) => kid === 'a1' };
  expect(chooseCancels(open, 'one', false)).toMatchObject({ orders: [], underWay: [rows[0]] });
  expect(chooseCancels(open, 'all', false).orders).toHaveLength(2);
});

test('a key that comes a moment after its order was matched was meant for no other', () => {
  const clock = new ManualClock();
  const meant = new MeantOrder(clock);
  const open = new Set(['a', 'b']);
  const look = (next: string) => {
    meant.look(next, (kid) => open.has(kid));
    return meant.isJustGone;
  };
  expect(look('a')).toBe(false);
  open.delete('a');
  expect(look('a')).toBe(true);
  clock.advance(400);
  expect(look('b')).toBe(true);
  // 500 ms have now passed since a went, and the limit itself no longer counts as just gone.
  clock.advance(100);
  // the list may not have heard of it
  expect([look('b'), look('a')]).toEqual([false, false]);
});
