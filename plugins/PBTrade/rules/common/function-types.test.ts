/*
 * Pins down what a user may do with an instruction, given its flow, how far it has come and the
 * posts he holds. The table runs each case through `functionTypeOf` and `classify`; the last test
 * covers `isAllowApprove` for an instruction that is ordered in part.
 */
import { expect, test } from 'vitest';
import { classify, functionTypeOf, isAllowApprove } from './function-types';

const assessor = { isAssessor: true, isDealer: false, isOA: false };
const dealer = { isAssessor: false, isDealer: true, isOA: false };
const both = { isAssessor: true, isDealer: true, isOA: false };
const ORDER = '1';
const CANCEL = '3';
/**
 * With flow '5' a dealer gets nothing at the first place and 'order' at the second.
 */
const [UNDER_WAY, END] = [1, 10_001];
const instr = (flowtype: string, transfer_location: number, FN_EX_CURRENT_INSTROPERTYPE = ORDER) => ({
  ...{ flowtype, transfer_location, FN_EX_CURRENT_INSTROPERTYPE },
});

test.each<[string, Parameters<typeof functionTypeOf>, string | undefined]>([
  ['who orders for himself asks nobody', [instr('0', UNDER_WAY), both], undefined],
  ['the only approver orders', [instr('1', END), assessor], 'order'],
  ['the first of several hands on', [instr('5', UNDER_WAY), assessor], 'instrDispatch'],
  ['the last of several approvers orders', [instr('6', END), assessor], 'order'],
  ['a dealer waits for the approvers', [instr('5', UNDER_WAY), dealer], undefined],
  ['then orders', [instr('5', END), dealer], 'order'],
  ['also who has both posts', [instr('7', END), both], 'order'],
  ['an approved cancel cancels', [instr('1', END, CANCEL), assessor], 'discardOrder'],
  ['and so does a dealer’s', [instr('5', END, CANCEL), dealer], 'discardOrder'],
  ['what is asked for is unknown', [instr('1', END, ''), assessor], undefined],
])('%s', (_what, [row, posts], expected) => {
  expect(functionTypeOf(row, posts)).toBe(expected);
  // Only 'instrDispatch' is passed, so the list of orders stays empty even for rows whose type is
  // 'order'.
  expect(classify([row], posts, ['instrDispatch']).order).toEqual([]);
});

test('a dealer goes on with what was ordered in part, an approver is done with it', () => {
  const row = { ...instr('1', END), FN_EX_INSTRSTATUS: '08', directoperid: 7 };
  const ordered = { ...row, flowtype: '2' };
  // The id matches as number 7 and as text '7'.
  expect([isAllowApprove(row, assessor, 7), isAllowApprove(ordered, dealer, '7')]).toEqual([false, true]);
  // 17 contains a 7, so this fails if ids are compared by part.
  expect(isAllowApprove(ordered, dealer, 17)).toBe(false);
});
