/*
 * Checks who is told when two users bring the same side to a target. A helper plays the record
 * cache with a map and an emitter, lets one order go out for user 7 and then delivers records in a
 * given sequence. What is compared is the list of instruction numbers reported as overtaken.
 */
import { Emitter, PBDicts as F, ManualClock, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { TargetOrders } from './target-orders';

const [ME, COLLEAGUE] = [7, 8];
const side = { projectid: 1, market: '1', stkcode: '600000', bsflag: '0B', instrqty: 100, matchqty: 0 };

/** One goes out for the target, and then these come, by number and who has placed them. */
function overtakenBy(...came: readonly (readonly [number, number, TradeRow?])[]): unknown[] {
  const instrs = new Map<string, TradeRow>();
  const changes = new Emitter<ReadonlyMap<string, TradeRow>>();
  // The event name is ignored, as this cache fires just one kind of event.
  const on = (_name: string, hear: (changed: ReadonlyMap<string, TradeRow>) => void) => changes.event(hear);
  const cache = {
    on,
    // Mirrors both uses of the real call: without a key the whole map, with one a single record.
    getInstr: (kid?: string) => (kid === undefined ? instrs : instrs.get(kid)),
    untold: { rows: [] },
  };
  // The clock is never moved on, so the time limit for late records plays no part here.
  const targets = new TargetOrders({ clock: new ManualClock(), cache: cache as never, userId: () => ME });
  const found: unknown[] = [];
  targets.onOvertaken((rows) => found.push(...rows.map(({ instrsno }) => instrsno)));
  const come = (instrsno: number, directoperid: number, more: TradeRow = {}) => {
    // Stored before it is announced, because the listener reads the records back from the cache.
    instrs.set(`${instrsno}`, { ...side, instrsno, directoperid, ...more });
    changes.fire(new Map([[`${instrsno}`, instrs.get(`${instrsno}`)!]]));
  };
  // This order is there before the own one goes out, so it counts as known and must never lead to
  // a report.
  come(1, COLLEAGUE);
  expect(targets.placedSince()([side])).toEqual([]);
  // All records come a second time below, so an expected list with a single 3 also shows that a
  // mere change isn't reported again.
  for (const one of came) come(...one);
  // records change all day
  for (const one of came) come(...one);
  return found;
}

test.each([
  [
    'whose order is later hears of it',
    [
      [2, COLLEAGUE],
      [3, ME],
    ],
    [3],
  ],
  [
    'also when the other record is late',
    [
      [3, ME],
      [2, COLLEAGUE],
    ],
    [3],
  ],
  [
    'whose order is earlier doesn’t',
    [
      [2, ME],
      [3, COLLEAGUE],
    ],
    [],
  ],
  [
    'nor who orders more later on',
    [
      [2, ME],
      [3, COLLEAGUE],
      [4, ME],
    ],
    [],
  ],
  [
    'nor who has bought alone, as the other one was taken back',
    [
      [2, COLLEAGUE, { [F.FN_EX_INSTRSTATUS]: '3' }],
      [3, ME],
    ],
    [],
  ],
  [
    'another share is another target',
    [
      [2, COLLEAGUE, { stkcode: '600001' }],
      [3, ME],
    ],
    [],
  ],
] as const)('two at one target: %s', (_what, came, found) => {
  expect(overtakenBy(...came)).toEqual(found);
});
