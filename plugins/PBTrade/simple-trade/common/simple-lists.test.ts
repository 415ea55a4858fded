/*
 * Checks othersOf with one ticked order among five rows: of these, just the slice is open, of the
 * same instruction and not ticked itself.
 */
import { cancellableOrderStatuses, PBDicts as F, type TradeRow } from '@ob/trade';
import { expect, it } from 'vitest';
import { othersOf } from './simple-lists';

it('knows what else is taken back with an order: what is open of its instruction', () => {
  const order = (kid: string, instr: string, status: string): TradeRow => ({
    ...{ [F.FN_KID]: kid, [F.FN_INSTRKID]: instr, [F.FN_ORDERSTATUS]: status },
  });
  const [open = ''] = cancellableOrderStatuses;
  const [ticked, slice, done, other] = [
    order('1', 'a', open),
    order('2', 'a', open),
    order('3', 'a', 'ended'),
    order('4', 'b', open),
  ] as const;
  // Open and of the same instruction, with a number of its own: the flag 'T' alone keeps it out.
  const cancellation = { ...slice, [F.FN_KID]: '5', [F.FN_CACELFLAG]: 'T' };
  expect(othersOf([ticked], [ticked, slice, done, other, cancellation])).toEqual([slice]);
});
