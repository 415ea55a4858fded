import { PBDicts as F, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { takenText } from './locked-instructions';

const byColleague = (list: string): TradeRow => ({
  [F.FN_PREOPER_ID]: 100012,
  [F.FN_INSTR_OPERATE_LIST]: JSON.stringify({ [list]: [{ userid: 100012 }] }),
});
const [executed, refused] = ['endList', 'refuseList'].map(byColleague) as [TradeRow, TradeRow];

test.each([
  [[executed], '执行'],
  [[refused], '拒绝'],
  [[refused, executed], '处理'],
])('what a colleague has refused is not told as executed: %#', (rows, text) => {
  expect(takenText(rows, 'instr_exec')).toBe(text);
});
