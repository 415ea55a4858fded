/*
 * Feeds one answered request per table row to `ResultNotices`, with stubs for the sender and the
 * account cache, and checks the one notice, or none, that reaches `sendNotice`.
 */
import { expect, it } from 'vitest';
import { PB_LBM } from '../../core/common/vocabulary/function-ids';
import { TIMED_OUT } from './calls';
import { ResultNotices } from './result-notices';

it.each([
  ['a placed instruction', PB_LBM.INSTR_ORDER_MULTI, 0, {}, ['instr', '3', { title: '指令执行成功', fundid: 9 }]],
  ['a refused one', PB_LBM.INSTR_ORDER_MULTI, 5, {}, ['instr', '3', { title: '指令执行失败', remark: '余额不足' }]],
  ['an unanswered one', PB_LBM.DIRECT_ORDER, TIMED_OUT, {}, ['instr', '3', { title: '指令执行结果未知' }]],
  ['one with a title of its own', PB_LBM.HEDGE_INSTR_ORDER, 0, { title: '套保' }, ['instr', '3', { title: '套保' }]],
  ['a failed batch', PB_LBM.BATCH_ORDER, 5, {}, ['instr', 'jj', { title: '异常消息', remark: '余额不足' }]],
  ['a batch that succeeded', PB_LBM.BATCH_ORDER, 0, {}, undefined],
  ['a risk trial', PB_LBM.RISK_CHECK, 5, {}, undefined],
])('says the right thing after %s', (_what, funcid, errcode, more, expected) => {
  const sent: unknown[][] = [];
  const asset = () => ({ fundid: 9, isCreditAsset: () => false });
  const notices = new ResultNotices({ sendNotice: (...notice) => void sent.push(notice) }, { asset });
  // `more` is part of the first record, whose fields override the standard ones: with '套保' there,
  // the title is no longer '指令执行成功'.
  notices.sendMsgToNotice([{ projectid: 1, ...more }], { funcid, errcode, errmsg: errcode ? '余额不足' : '' });
  // `kid` is new for each notice, so only the named fields are compared.
  expect(sent).toEqual(expected ? [[expected[0], expected[1], expect.objectContaining(expected[2] as object)]] : []);
});
