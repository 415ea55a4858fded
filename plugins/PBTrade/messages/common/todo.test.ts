/*
 * Checks the groups that the to-do list is made of: which instructions wait for a user, in what
 * order and under which text, and how payments and ending contracts become rows.
 */
import { PBDicts as F, instr_status_const, PB_MENU } from '@ob/trade';
import { expect, test } from 'vitest';
import { contractsEnding, paymentsDue, waitingInstructions } from './todo';

const { NotApprove, NotExec } = instr_status_const;
/**
 * Rows with the same sno are parts of one instruction. The await list names the one user for whom
 * it waits.
 */
const instr = (sno: number, time: number, state: string, userid: number, amount = 100.1) => ({
  ...{ [F.FN_INSTRSNO]: sno, [F.FN_DIRECTTIME]: time, [F.FN_EX_INSTRSTATUS]: state, [F.FN_AWAIT_LIST]: [{ userid }] },
  ...{ [F.FN_BSFLAG]: '0B', [F.FN_STKNAME]: '东岭银行', [F.FN_INSTRAMT]: amount, [F.FN_DIRECTOPERNAME]: '周明远' },
});

test('what waits for somebody is one line an instruction, the earliest first, by what he has to do', () => {
  // Number 3 stands before the earlier number 2, so the order expected below has to come from the
  // sort. Number 4 is earlier still, but waits for user 8 and may not set the hint.
  const rows = [
    instr(3, 93_600, NotApprove, 7),
    // one of two securities
    ...[instr(2, 93_100, NotApprove, 7), instr(2, 93_100, NotApprove, 7, 0.2)],
    instr(4, 93_000, NotApprove, 8),
    // its manager wants it back
    { ...instr(5, 100_000, NotExec, 7), [F.FN_EX_CURRENT_INSTROPERTYPE]: '3' },
  ];
  const posts = { isAssessor: true, isDealer: true };
  const groups = waitingInstructions(rows, 7, posts);
  expect(groups.map(({ title, menuid, hint }) => [title, menuid, hint])).toEqual([
    ['指令审批', PB_MENU.INSTR_APPROVAL, '最早 09:31 下达'],
    ['指令执行', PB_MENU.INSTR_EXEC, '最早 10:00 下达'],
  ]);
  // The two parts of number 2 are added up: 100.1 and 0.2 give 100.30.
  expect(groups[0]!.rows.map(({ when, text, value }) => [when, text, value])).toEqual([
    ['09:31', '周明远　组合指令 2 只', '100.30'],
    ['09:36', expect.stringContaining('东岭银行'), '100.10'],
  ]);
  expect(groups[1]!.rows[0]!.text).toMatch(/撤单：.* 东岭银行/);
  expect(waitingInstructions(rows, 7, { isAssessor: false, isDealer: false })).toEqual([]);
});

test('money is due for each account, and a contract that ends is named once', () => {
  const due = { payAmount: 1234.5, fundid: 501, fundname: '一号', projectname: '普通', projectid: 1001 };
  expect(paymentsDue([due])[0]!.rows[0]).toMatchObject({ text: '一号/普通', value: '1,234.50' });
  // Two holdings of m2702 become one row that counts 2.
  const ending = ['m2702', 'm2702', 'IF2701'].map((stkcode) => ({ holding: {}, stkcode, expiry: '20270104' }));
  expect(contractsEnding(ending)[0]!.rows.map(({ when, text, value }) => `${when} ${text} ${value}`)).toEqual([
    ...['01-04 m2702 2 笔持仓', '01-04 IF2701 1 笔持仓'],
  ]);
  expect([paymentsDue([]), contractsEnding([])]).toEqual([[], []]);
});
