/*
 * Runs one cancel row through `cancelRowOf`, `instrsMeant` and `instrsToCancel` against a small
 * handmade index.
 */
import { PBDicts as F, instr_status_const, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { cancelRowOf, instrsMeant, instrsToCancel } from './file-requests';

test('the cancel of a group takes back what is still open of it, also what has been changed since', () => {
  // All share one `startTime`, so `instrsMeant` drops none as an earlier reading.
  const instr = (kid: string, state: string, matched = 0): TradeRow => ({
    ...{ kid, projectid: '1', instr_filename: { name: 'basket.csv', startTime: '1' } },
    ...{ [F.FN_INSTRSTKSTATUS]: state, [F.FN_INSTRQTY]: 100, [F.FN_MATCHQTY]: matched },
  });
  const { valid, modifyied, canceled } = instr_status_const;
  // "matched" has a valid state, but 100 of 100 are filled, so the quantities alone rule it out;
  // "gone" falls by its state.
  const rows = [
    instr('open', valid),
    instr('changed', modifyied),
    instr('matched', valid, 100),
    instr('gone', canceled),
  ];
  const group = Object.fromEntries(rows.map((row) => [row['kid'], row]));
  const index = { proIdMap: { 1: { local_report_no: {}, local_group_no: { G: group } } } };
  // Without `group_flag` "1", "G" would be sought in the empty `local_report_no`.
  const row = cancelRowOf({ local_cancel_no: 'C', projectid: '1', local_no: 'G', group_flag: '1' });
  expect(instrsToCancel(instrsMeant(index, row)).map(({ kid }) => kid)).toEqual(['open', 'changed']);
});
