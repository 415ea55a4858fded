/*
 * Tests how `heardOfRecords` weighs a late or lost answer against pushed records. The hosts are
 * plain objects over one shared emitter, and answers come from a timer, so a push fired right
 * after the call is heard before them.
 */
import { Emitter, type RowOutcome, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { heardOfRecords } from './seen-answers';

const pushed = new Emitter<ReadonlyMap<string, TradeRow>>();
const rows = [{ kid: 'a' }, { kid: 'b' }];

const passed = (record: TradeRow) => record['isPassed'] === true;
/**
 * While there is still time it sees nothing, so a push can't end the wait; only the look after the
 * answer counts.
 */
const ordered = (record: TradeRow, isInTime: boolean) => !isInTime && passed(record);

test('what a record has shown before the press is no answer to it', async () => {
  // Both records show it from the start, so the push must not turn unknown into done.
  const host = { record: (kid: unknown) => ({ kid, isPassed: true }), onInstrs: pushed.event };
  const unknown = rows.map((row): RowOutcome => ({ row: { ...row }, state: 'unknown', reason: '' }));
  const heard = heardOfRecords(host, rows, passed, () => new Promise((resolve) => setTimeout(() => resolve(unknown))));
  pushed.fire(new Map());
  expect(await heard).toEqual(unknown);
});

// Columns: name, the `isSeen` used, the kids whose records come to show it, the state in the
// answer (undefined: none comes), the states expected.
test.each<[string, typeof ordered, string[], RowOutcome['state'] | undefined, RowOutcome['state'][]]>([
  ['all are seen, and no answer ever comes', passed, ['a', 'b'], undefined, ['done', 'done']],
  ['one is seen, and nobody has answered in time', passed, ['a'], 'unknown', ['done', 'unknown']],
  ['the firm has refused them', passed, [], 'refused', ['refused', 'refused']],
  ['the exchange has thrown out orders that were there', ordered, ['a', 'b'], 'refused', ['refused', 'refused']],
  ['orders are there when nobody has answered in time', ordered, ['a', 'b'], 'unknown', ['done', 'done']],
])('%s', async (_, isSeen, seen, state, told) => {
  const records = new Map<unknown, TradeRow>(rows.map((row) => [row.kid, row]));
  const host = { record: (kid: unknown) => records.get(kid), onInstrs: pushed.event };
  const answers = state && rows.map((row): RowOutcome => ({ row, state, reason: '' }));
  const send = () => new Promise<RowOutcome[]>((resolve) => setTimeout(() => answers && resolve(answers)));
  const heard = heardOfRecords(host, rows, isSeen, send);
  // Set only after the call, which notes at its start what the records show already; set sooner,
  // they would count as old.
  for (const kid of seen) records.set(kid, { kid, isPassed: true });
  pushed.fire(new Map());
  expect((await heard).map((outcome) => outcome.state)).toEqual(told);
});
