import { instr_status_const, entrustProp as kinds, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { SentAnswers } from '../../rules/common/sent-answers';
import { doubtOfAnswer } from './answers';

const row = { projectid: 1002, exec_id: 'E1', cbpconfer_id: '5', entrust_prop: kinds.XYHGTQSB };
const taken = { projectid: 1002, exec_id: 'E1', cbpconfer_id: '5', entrust_prop: kinds.XYHGTQZZQR, instrqty: 100 };

test.each<[string, TradeRow, asked: string]>([
  ['taken by a colleague', taken, '接受'],
  ['whose answer was taken back', { ...taken, FN_EX_INSTRSTATUS: instr_status_const.canceled }, ''],
  ['that bears the number of another one', { ...taken, exec_id: 'E2' }, ''],
])('who answers a declaration %s is asked when it is answered', (_name, instr, asked) => {
  const { text } = doubtOfAnswer(new SentAnswers(), () => [instr], { type: 'sz_repurchase', rows: [row] });
  expect(text).toBe(asked && `已提交过对该申报的应答（${asked}），请先核对指令。确定再次应答？`);
});
