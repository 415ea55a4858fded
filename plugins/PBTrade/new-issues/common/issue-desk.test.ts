/*
 * Tries out the desk's quantities and plans, the memory of what was already subscribed to, and the
 * figures of the lists. `open` joins a real `IssueDesk` to a real `Subscribed`, over test accounts
 * and an array of instructions that a test may go on filling. The date and the unknown answers
 * come from the shared `day`, which is changed in place, so a change outlasts its test.
 */
import { PBDicts as F, type RowOutcome, type TradeRow, textOf } from '@ob/trade';
import { expect, test } from 'vitest';
import { TestAccount, testRules } from '../../rules/common/rules.testing';
import { IssueDesk, type IssueKind } from './issue-desk';
import { allotmentRows, allotments, issuedNotListed } from './issue-lists';
import { Subscribed } from './subscribed';

/**
 * `more` is spread last, so it can replace a default such as the type. The cap of 9000 is what the
 * expected quantities below rest on.
 */
const issue = (market: string, code: string, more: TradeRow = {}) => ({
  ...{ market, stkcode: code, stkname: code, stktype: '0', linkstkid: `${code}SS`, applyqtymax: '9000' },
  ...{ lowerprice: '10', ...more },
});
/**
 * One for each rule: markets 1 and 0 go by 500, market 9 is treated as Beijing and goes by 100,
 * and type Z makes the last a bond.
 */
const today = [
  issue('1', '730001'),
  issue('0', '300001'),
  issue('9', '880001'),
  issue('1', '754001', { stktype: 'Z' }),
];

const day = { now: '20260610', isUnknown: false };

function open(kind: IssueKind, accounts: TestAccount[], instrs: TradeRow[] = []) {
  const { rules } = testRules({ accounts });
  const subscribed = new Subscribed({
    instructions: () => instrs,
    today: () => day.now,
    // Asked again at each `look`, so flipping `isUnknown` works on the next plan. The entry has to
    // be spelt as `sidesOf` spells the row of account 1.
    unknown: () => new Set(day.isUnknown ? ['1,1,730001,0D'] : []),
  });
  const selection = { accounts: accounts.map((asset) => ({ asset })) };
  const desk = new IssueDesk(kind, { issues: { today }, accounts: selection, rules: rules.ipo, subscribed });
  const tick = (...codes: string[]) => desk.tick(codes.map((code) => `${code}SS`));
  return { desk, subscribed, tick };
}
/**
 * A quota left out stays undefined, which the desk takes as not known yet, and not as 0.
 */
const account = (projectid: number, sh?: number, sz?: number) =>
  new TestAccount({ projectid }, { t1insassetavl: 1e6, FN_EX_LIMIT_QTY_SH: sh, FN_EX_LIMIT_QTY_SZ: sz });

test.each<[IssueKind, string, string | undefined, string]>([
  ['ipo', '880001', undefined, '请输入需要申购的数量。'],
  ['ipo', '880001', '150', '北交所代码新股申购需为100股或其整数倍。'],
  ['ipo', '880001', '200', ''],
  ['ipo', '730001', '600', '沪深代码新股申购需为500股或其整数倍。'],
  ['ipo', '730001', '0', '沪深代码新股申购需为500股或其整数倍。'],
  ['ipo', '730001', undefined, ''],
  // too much isn't taken, and letters are none
  ['ipo', '730001', '9500', '请输入需要申购的数量。'],
  ['ipo', '730001', '1,5x00', ''],
  ['ipo_bond', '754001', '15', '申购数量需为10张整数倍，请输入正确的证券数量'],
  ['ipo_bond', '754001', '20', ''],
  ['ipo_bond', '754001', '', '申购数量需为10张整数倍，请输入正确的证券数量'],
])('%s %s with %s: %s', (kind, code, typed, tip) => {
  const { desk, tick } = open(kind, []);
  // Nothing is ticked yet, so no check has an issue to fail on.
  expect(desk.tip).toBe('');
  tick(code);
  // Without typing, the proposal stands: 9000 is 18 times 500 and passes, while Beijing starts
  // empty. 9500 is above the cap and doesn't begin with 9000, so it is stored as ''. '1,5x00'
  // becomes 1500.
  if (typed !== undefined) desk.changeQty(`${code}SS`, typed);
  expect(desk.tip).toBe(tip);
});

test('a key beyond the most does nothing, and a number from elsewhere leaves no old one in its place', () => {
  const { desk } = open('ipo', []);
  desk.changeQty('730001SS', '9000');
  // 90000 begins with the 9000 already there, so it counts as one key too many and is ignored.
  // 50000 doesn't, and empties the field.
  desk.changeQty('730001SS', '90000');
  expect(desk.qtyOf('730001SS')).toBe('9000');
  desk.changeQty('730001SS', '50000');
  expect(desk.qtyOf('730001SS')).toBe('');
});

test('accounts without any quota stay out, unless Beijing has an issue; unknown quotas keep nobody back', () => {
  const { desk, tick } = open('ipo', [account(1, 0, 0), account(2, 1000, 0), account(3)]);
  // No Beijing issue is ticked, so account 1 with two quotas of 0 is left out and makes up `left`.
  // Account 2 is cut from 9000 to 1000, which gives the note.
  tick('730001', '300001');
  const planned = () => desk.plan().rows.map((row) => [row.projectid, row.stkcode, row.qty]);
  expect(planned()).toEqual([
    [2, '730001', 1000],
    [3, '730001', 9000],
    [3, '300001', 9000],
  ]);
  expect([desk.plan().left, desk.plan().rows[0]!['note']]).toEqual([1, '可用额度不足，减为1000']);
  // The Beijing issue lifts the filter, and account 1 gets a row for it alone. Its quantity has to
  // be typed, as none is proposed there.
  tick('730001', '880001');
  desk.changeQty('880001SS', '100');
  expect(planned()).toEqual([
    [1, '880001', 100],
    [2, '730001', 1000],
    [2, '880001', 100],
    [3, '730001', 9000],
    [3, '880001', 100],
  ]);
});

test('an account subscribes once to an issue, whatever was heard of it', async () => {
  const instrs: TradeRow[] = [];
  const { desk, tick, subscribed } = open('ipo', [account(1)], instrs);
  tick('730001');
  const [row] = desk.plan().rows;
  // Each call makes a new plan, which reads the records and the unknown ones again. `isHasError`
  // is asked first because a held row can't go out at all.
  const state = () => {
    const { isHasError, isDoubtful } = desk.plan().rows[0]!;
    return isHasError ? 'held' : isDoubtful ? 'asked' : 'free';
  };
  /** Sends it once more. What is heard of it later is told by what comes back. */
  const send = async (...heard: RowOutcome['state'][]) => {
    // Each teller gives one late answer. An answer's own follower is made only when it is told, so
    // `tellers[1]` doesn't exist before `tellers[0]` has run.
    const tellers: (() => Promise<void>)[] = [];
    const outcomeOf = ([state, ...others]: RowOutcome['state'][]): RowOutcome => {
      if (!others.length) return { row: row!, state: state!, reason: '' };
      const later = new Promise<RowOutcome>((resolve) => {
        tellers.push(async () => {
          resolve(outcomeOf(others));
          await settled();
        });
      });
      return { row: row!, state: state!, reason: '', later };
    };
    const outcomes = await subscribed.follow([row!], async () => [outcomeOf(heard)]);
    await settled();
    return { tellers, outcomes };
  };
  // A timer fires after the waiting promise callbacks, so the register has heard the answer before
  // a state is read.
  const settled = () => new Promise((resolve) => setTimeout(resolve));
  const instr = { projectid: 1, market: '1', stkcode: '730001', bsflag: '0D', instrqty: 9000, matchqty: 0 };
  const book = (status: string, more: TradeRow = {}) =>
    instrs.push({ ...instr, [F.FN_EX_INSTRSTATUS]: status, [F.FN_EX_CURRENT_INSTROPERTYPE]: '1', ...more });

  const first = await send('unknown', 'unknown', 'done');
  expect(state()).toBe('held');
  // nothing was heard for long: who has looked may try again
  day.isUnknown = true;
  await first.tellers[0]!();
  expect(state()).toBe('asked');
  // a refusal of the second says nothing of the first
  await send('refused');
  expect(state()).toBe('asked');
  // the user has looked, and said that it never arrived
  day.isUnknown = false;
  expect(state()).toBe('free');
  // it has an answer after all
  await first.tellers[1]!();
  // No record exists yet, so the attempt that ended as `done` holds the row by itself.
  expect(state()).toBe('held');
  book('08');
  expect(state()).toBe('held');
  // Now final with nothing matched, the record is out of force. The attempt was made at 0 records
  // and there is 1, so it no longer counts either.
  instrs[0]![F.FN_EX_INSTRSTATUS] = '3';
  expect(state()).toBe('free');

  // what was taken back says nothing of what is sent after it, whose push is late
  await send('done');
  // This attempt began with 1 record and there is still 1, so it holds until the next record
  // comes.
  expect(state()).toBe('held');
  // the computer's clock was on the next day for a moment
  for (const [now, known] of [
    ['20260611', 'free'],
    ['20260610', 'held'],
  ] as const) {
    // Attempts count only on the day they were made, and they aren't dropped, so the hold is back
    // once the date is.
    day.now = now;
    expect(state()).toBe(known);
  }
  book('3');
  expect(state()).toBe('free');
  // another terminal was faster
  book('08');
  // `follow` looks at the records again before sending. The row is kept, so this sender, which
  // would reject, is never called.
  const outcomes = await subscribed.follow([row!], () => Promise.reject(new Error('it went out')));
  expect(outcomes).toMatchObject([{ state: 'kept', reason: '已申购，不能重复申购' }]);

  // another day is another issue
  day.now = '20260611';
  // Records without a date count as today's, so they need one to belong to the day before.
  for (const one of instrs) one[F.FN_DIRECTDATE] = 20260610;
  expect(state()).toBe('free');
});

test('what was won says until when it is to be paid, and issues how large they are', () => {
  const won = { projectid: 1, stkcode: '730981', market: '1', secuid: 'B1', busidate: 20260609, orderprice: 12.4 };
  // 500 at 12.4 makes 6200 to pay. The record with 0 won is dropped.
  const rows = allotmentRows([
    { ...won, hitqty: 500, t3paydate: '20260612' },
    { ...won, hitqty: 0 },
  ]);
  const source = { open: () => ({ dispose() {} }) };
  const host = { source, account: () => undefined, accounts: () => [], dict: () => '' };
  const shown = (list: Pick<ReturnType<typeof allotments>, 'values'>, row: TradeRow, ...fields: string[]) =>
    fields.map((field) => textOf(list.values[field]!(row)));
  expect(rows).toHaveLength(1);
  const fields = [F.FN_EX_FINAL_PAY_DATETIME, F.FN_SHOULD_PAY];
  expect(shown(allotments(host as never), rows[0]!, ...fields)).toEqual(['20260612 16:00:00', '6200']);
  // 12,000,000 and 8,000,000 make 20,000,000, shown as 2,000万; the online part alone is 1,200万.
  const unlisted = { linkstkid: '730991SS', netcirculation: '12000000', circulation: '8000000', stkcode: '' };
  const figures = ['linkstkid', 'stkcode', 'IssueShare', 'IssueShareOn'];
  expect(shown(issuedNotListed(source), unlisted, ...figures)).toEqual(['730991', '-', '2,000万', '1,200万']);
});
