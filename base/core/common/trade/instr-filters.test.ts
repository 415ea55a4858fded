/*
 * Checks which instructions, schemes and holdings an action is open to, and who takes part in a
 * workflow. A stub cache hands out one security that a case can alter, and many rows start from a
 * base that passes, with a field or two changed to show what turns the answer.
 */
import { describe, expect, test } from 'vitest';
import type { Security } from './cache';
import {
  filterAddOrderTargetNum,
  filterCancel,
  filterCancelData,
  filterMakeToTarget,
  filterNoFinalStatusScheme,
  isCanIssueOrder,
} from './instr-filters';
import type { TradeRow } from './row';
import { securityOf as security } from './security.testing';
import * as users from './workflow-users';

/**
 * Whatever market and code are asked for, the same security comes back, so only the overrides
 * matter.
 */
const cacheOf = (over?: Partial<Security>) => ({ stock: () => security(over) });
const unknown = { stock: () => undefined };

/**
 * Passes every check of filterCancel: in force, unmatched, and without orders while its status
 * says that none can be out.
 */
const open: TradeRow = { instrstkstatus: '1', instrqty: 100, matchqty: 0, order_counts: 0, FN_EX_INSTRSTATUS: '03' };

test.each<[string, TradeRow, boolean]>([
  ['waits for approval', open, true],
  ['has orders out', { ...open, order_counts: 1, FN_EX_INSTRSTATUS: '08' }, true],
  ['has orders that its status does not know yet', { ...open, order_counts: 1, FN_EX_INSTRSTATUS: '05' }, false],
  ['is matched', { ...open, matchqty: '100', order_counts: 1, FN_EX_INSTRSTATUS: '08' }, false],
  ['is canceled', { ...open, instrstkstatus: '3' }, false],
  ['belongs to a canceled whole', { ...open, instrstatus: '3' }, false],
])('cancelling an instruction that %s: %s', (_name, row, expected) => {
  expect(filterCancel(row)).toBe(expected);
});

// Ids are compared as text, so 7 and '7' are the same user. The algorithm's row needs no
// instrstkstatus, as filterCancelData accepts it before looking at that field. A quantity of 0
// with nothing matched means an instruction by amount, which stays open until its execution is
// complete.
test.each<[string, TradeRow, boolean]>([
  ['another user placed it', { ...open, directoperid: 8 }, false],
  ['it is an algorithm at work', { directoperid: 7, instrsubtype: 'a', instrqty: 5, FN_EX_INSTRSTATUS: '08' }, true],
  ['it is by amount', { ...open, directoperid: '7', instrqty: 0 }, true],
  [
    'a confirmed reservation',
    { ...open, directoperid: 7, bsflag: '9a', order_counts: 1, FN_EX_INSTRSTATUS: '08' },
    false,
  ],
])('a user cancelling an instruction: %s', (_name, row, expected) => {
  expect(filterCancelData(row, 7)).toBe(expected);
});

test('adds orders from the smallest quantity on', () => {
  const add = (bsflag: string, qty: number, over?: Partial<Security>) =>
    filterAddOrderTargetNum(cacheOf(over), { bsflag }, qty);
  expect([add('0B', 100, { minbuyqty: 200 }), add('0B', 200, { minbuyqty: 200 })]).toEqual([false, true]);
  // T0 has no side to trade on, so its smallest quantity is Number.MAX_VALUE and even 1e9 falls
  // short.
  expect([add('0S', 1, { minbuyqty: 1 }), add('7A', 1, { stktype: 'c' }), add('T0', 1e9)]).toEqual([true, true, false]);
  // Options pass without a look into the cache; the other two flags need a security and get none.
  expect(['0B', '7A', '7C', '7G'].filter((bsflag) => filterAddOrderTargetNum(unknown, { bsflag }, 1))).toEqual([
    ...['7A', '7C'],
  ]);
});

test('keeps schemes with instructions under way from being deleted', () => {
  const schemes = [
    { projectid: 1, schemeid: 5 },
    { projectid: 1, schemeid: 0 },
    { projectid: 1, schemeid: '6' },
  ];
  // The first instruction is unfinished and marks scheme 5, although the id is text here and a
  // number in the scheme, because the key joins both as text. A scheme with id 0 has no key and is
  // dropped.
  const instrs = [
    { projectid: 1, schemeid: '5', instrqty: 100, matchqty: 0 },
    { projectid: 1, schemeid: '5', instrqty: 100, matchqty: 100 },
  ];
  expect(filterNoFinalStatusScheme(schemes, instrs)).toEqual([
    { projectid: 1, schemeid: 5, FN_SCHEME_EXIST_NO_FINAL: true, remark: '该组合存在正在进行中的指令，不允许进行删除' },
    { projectid: 1, schemeid: '6', FN_SCHEME_EXIST_NO_FINAL: false },
  ]);
  expect(filterNoFinalStatusScheme(undefined)).toEqual([]);
});

test('places the rest of a canceled instruction again, once, for its owner', () => {
  // With 40 of 100 matched the ratio is 0.4, so there is a rest to place. The cases below each
  // change one condition.
  const canceled = { instrstkstatus: '3', instrqty: 100, matchqty: 40, bsflag: '0B', market: '1', directoperid: '7' };
  const can = (over: TradeRow, id = 7, cache = cacheOf()) => isCanIssueOrder(cache, { ...canceled, ...over }, id);
  expect(can({})).toBe(true);
  expect([can({}, 8), can({ matchqty: 100 }), can({ instrstkstatus: '1' }), can({ bsflag: 'RB' })]).not.toContain(true);
  // an ETF is made of the basket that was chosen
  expect(can({ bsflag: '01' })).toBe(false);
  expect([can({ paramvaluestk: '{"chased":"1"}' }), can({}, 7, cacheOf({ trdid: 'C' }))]).not.toContain(true);
});

// The difference decides: 100 more can be bought, 50 more can't, and on the STAR market selling
// 100 stays below the minimum of 200.
test.each<[string, TradeRow, Partial<Security>, boolean]>([
  ['below it by a unit', { targetqty: 1100 }, {}, true],
  ['below it by less', { targetqty: 1050 }, {}, false],
  ['there already', { targetqty: 1000 }, {}, false],
  ['above it', { targetqty: 500 }, {}, true],
  ['above it by less than the STAR market takes', { targetqty: 900 }, { minbuyqty: 200, isSTI: () => true }, false],
  ['without a scheme', { targetqty: 500, schemeid: 0 }, {}, false],
  ['a sum of holdings', { targetqty: 500, level: 0 }, {}, false],
  ['on a screen without sums', { targetqty: 500, level: undefined }, {}, true],
])('a holding can be brought to its target: %s', (_name, over, stock, expected) => {
  const holding = { level: 1, schemeid: 5, projectid: 1, stkholdqty: 1000, t0stkavl: 1000, market: '1', ...over };
  expect(filterMakeToTarget(cacheOf(stock), holding, [])).toBe(expected);
  // The holding doubles as an instruction of its own scheme with 100 unmatched, so even the cases
  // that passed above are now refused.
  const underWay = { ...holding, instrqty: 100, matchqty: 0 };
  expect(filterMakeToTarget(cacheOf(stock), holding, [underWay])).toBe(false);
});

describe('what a user has to do', () => {
  const lists = JSON.stringify({ doneList: [{ userid: 1 }], refuseList: [{ userid: 2 }], endList: [{ userid: '4' }] });
  const row = (flowtype: string, transfer_location: unknown): TradeRow => ({
    flowtype,
    transfer_location,
    instr_operate_list: lists,
    awaitlist: [{ userid: 3, username: '李四' }],
  });

  test('the user takes part in what was done, refused or awaited', () => {
    // User 4 stands only in endList, which filterOper doesn't count. Ids match whether they are
    // numbers or text.
    const part = [1, '2', '3', 4, '', undefined].map((uid) => users.filterOper(row('5', 1), uid));
    expect(part).toEqual([true, true, true, false, false, false]);
    expect(users.filterOper(undefined, 1)).toBe(false);
  });

  // User 3 is awaited in every row, so flow type and location alone decide between approver and
  // trader.
  test.each([
    ['on the way to traders', row('5', 1), true, false],
    ['at the traders', row('5', 10001), false, true],
    ['at the traders, the only step', row('2', -1), false, true],
    ['at the last approver', row('6', -1), true, false],
    ['at a place told as text', row('5', '-1'), true, false],
  ])('approves or trades %s', (_name, instr, approves, trades) => {
    expect(users.isAwaitApprover(instr, 3)).toBe(approves);
    expect(users.isAwaitTrader(instr, 3)).toBe(trades);
  });

  // User 4 ended both flows, and the flow type alone tells what that last step was.
  test('the end of a flow was a trade or an approval', () => {
    expect([users.isDoneTrader(row('5', -1), 4), users.isDoneApprover(row('5', -1), 4)]).toEqual([true, false]);
    expect([users.isDoneTrader(row('6', -1), 4), users.isDoneApprover(row('6', -1), 4)]).toEqual([false, true]);
  });
});
