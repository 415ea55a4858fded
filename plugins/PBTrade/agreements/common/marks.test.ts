import { Emitter, ManualClock, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { byDay } from '../../lists/common/by-day';
import type { AgreementType, BusinessDays } from './contracts';
import { MatureCount } from './mature-count';
import { markOf, OperatedContracts, type OperatedMark } from './operated';

/**
 * The two numbers differ so that a test can tell which one was used: with market '1' the mark goes
 * by `trdmatchid`, with market '0' by `orig_report_id`.
 */
const contract = { projectid: 1, market: '1', bsflag: '0b', trdmatchid: 'M1', orig_report_id: 'R1' };

test('a contract is marked in every window, by the number that its exchange knows', async () => {
  const listeners: ((type: AgreementType, mark: OperatedMark) => void)[] = [];
  let scope = 'today';
  // Each call acts as one window. They share `listeners`, so a mark made in one reaches both, and
  // `scope` is read afresh through a function. The loaded project is the text '1' while the
  // contract has the number 1, and they still have to match.
  const open = () =>
    new OperatedContracts({
      scope: () => scope,
      load: async () => (scope === 'today' ? [{ projectId: '1', contractSno: 'M0' }] : []),
      mark: async (type, mark) => {
        for (const tell of listeners) tell(type, mark);
      },
      onMark: (listener) => void listeners.push(listener),
    });
  const [one, other] = [open(), open()];
  const changes: string[] = [];
  other.onChange((type) => changes.push(type));
  const has = (row: TradeRow) => other.has('sh_repurchase', row);
  // The loaded marks arrive through a promise, so the first answer is false and the same question
  // is true one await later.
  expect(has({ ...contract, trdmatchid: 'M0' })).toBe(false);
  await Promise.resolve();
  expect(has({ ...contract, trdmatchid: 'M0' })).toBe(true);
  await one.markOperatedAgreement('sh_repurchase', markOf(contract));
  expect([
    has(contract),
    other.has('sz_repurchase', contract),
    markOf({ ...contract, market: '0' }).contractSno,
  ]).toEqual([...[true, false], 'R1']);
  // Two changes by now: one for the loaded marks and one for the mark made in the other window.
  expect(changes).toEqual(['sh_repurchase', 'sh_repurchase']);
  scope = 'tomorrow';
  expect(has(contract)).toBe(false);
});

test('the count of what falls due follows the contracts until the user has looked', () => {
  const clock = new ManualClock();
  const changed = new Emitter<Iterable<TradeRow>>();
  const rows: TradeRow[] = [];
  const days: BusinessDays = { today: () => '20260105', settledOn: (day) => day };
  const due = new MatureCount('sh_repurchase', { all: () => rows, onChange: changed.event }, days, clock);
  const push = (...days: number[]) => {
    for (const bb_matchdate of days) rows.push({ ...contract, bb_matchdate, brp_contract_status: '1' });
    changed.fire(rows);
    clock.advance(1000);
  };
  expect(due.count).toBe(0);
  // Two of the three fall due on the 5th, hence 2. The clock has to advance after the event before
  // the count is read.
  push(20260105, 20260105, 20260106);
  expect(due.count).toBe(2);
  rows[0]!['brp_contract_status'] = '2';
  push();
  expect(due.count).toBe(1);
  // The row added next is due today too, yet the count stays 0: once looked at, new arrivals do
  // not bring it back that day.
  due.clearAgreementNum();
  push(20260105);
  expect(due.count).toBe(0);
});

test('what falls due on the next day is counted then, though nothing has happened to it', () => {
  const clock = new ManualClock();
  let today = '20260105';
  const rows = [{ ...contract, bb_matchdate: 20260106, brp_contract_status: '1' }];
  // Nothing keeps hold of this emitter, so it cannot fire. Any change in the count must come from
  // the clock.
  const records = byDay(
    { all: () => rows, onChange: new Emitter<Iterable<TradeRow>>().event },
    { clock, today: () => today },
  );
  const due = new MatureCount('sh_repurchase', records, { today: () => today, settledOn: (day) => day }, clock);
  due.clearAgreementNum();
  clock.advance(3_600_000);
  expect(due.count).toBe(0);
  today = '20260106';
  // Just over a minute into the new day the contract counts, even though the count was cleared the
  // day before.
  clock.advance(61_000);
  expect(due.count).toBe(1);
});
