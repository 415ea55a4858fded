/*
 * Runs requests and answers through `noticesOf`, and a pushed table through `fundNotice`, and
 * compares the messages that come out. The cache, the ids and the clock are replaced by the fixed
 * `context`, so that lookups and times are the same in each run. `told` shortens notices to title
 * and remark where the other fields do not matter.
 */
import { expect, test } from 'vitest';
import { toDataset } from '../dataset';
import { PB_LBM } from '../vocabulary/function-ids';
import { fundNotice, type Notice, type NoticeContext, noticesOf } from './notice-messages';
import type { TradeRow } from './row';

let kids = 0;
const instr = { projectid: 20, stkcode: '600000', market: '1', bsflag: '0B', instrprice: 10, instrqty: 100 };
/**
 * The id of c2 has a dot and cannot be taken apart, so its message keeps the whole id as code and
 * has no market. The price modes differ because c1's price must be left out and c2's shown.
 */
const orders: Record<string, TradeRow> = {
  c1: { projectid: 20, stkid: '600000SS', price: 10, price_mode: '1', qty: 100 },
  c2: { projectid: 20, stkid: '600000.SH', price: 10, price_mode: '2', qty: 100 },
};
const context: NoticeContext = {
  cache: {
    asset: () => ({ fundid: 10, isCreditAsset: () => false }),
    // Number 7 alone is known; with another number, the search goes on to the condition orders.
    instruction: (instrsno) => (instrsno === 7 ? instr : undefined),
    conditionOrder: (sno) => orders[String(sno)],
  },
  newKid: () => `k${++kids}`,
  now: () => new Date(2024, 0, 5, 9, 30, 5),
};
const told = (notices: Notice[]) => notices.map(({ message }) => `${message['title']}: ${message['remark']}`);

const securities = toDataset(
  ['projectid', 'stkcode', 'market', 'bsflag', 'price', 'qty'],
  [
    [20, '600000', '1', '0B', 10, 100],
    [20, '000001', '0', '0B', 11, 200],
  ],
);

test('what is ordered for an amount says that it is one', () => {
  const instrstk = toDataset(
    ['projectid', 'stkcode', 'market', 'bsflag', 'instramt'],
    [[20, '000021', 'W', '03', 5000]],
  );
  // There is no quantity column, so the amount of 5000 fills `instrqty` and is repeated in
  // `instramt`, which marks it as money.
  const [notice] = noticesOf(context, { instrstk }, { funcid: PB_LBM.INSTR_ORDER_MULTI, errno: 0 });
  expect(notice!.message).toMatchObject({ instrqty: 5000, instramt: 5000 });
});

test('an order of all that there is names its security, however its market is written', () => {
  const refused = { funcid: PB_LBM.ALLIN_INSTR_ORDER, errno: -1, errmsg: '没有可下单的数量' };
  // 49 is the character code of '1', so both forms must end as the same market.
  const messages = ['1', 49].flatMap((market) => {
    const t0_allin_instr = { ...instr, market };
    return noticesOf(context, { t0_allin_instr, FN_BUSI_SOURCE: 't0AllinError' }, refused);
  });
  expect(messages.map(({ message }) => [message['market'], message['stkcode']])).toEqual(
    Array(2).fill(['1', '600000']),
  );
});

// The same two lines, once as a dataset and once as converted frames. The first has no error text,
// so only the second security is refused, although `errno` is 0 for the whole answer.
test.each([
  ['a text', { data: [{ ...toDataset(['errmsg'], [[''], ['资金不足']]), colnum: 1, rownum: 2 }] }],
  ['a frame', { results: [[{ errmsg: '' }, { errmsg: '资金不足' }]], isHasConvert: true }],
])('tells of each security whether it was placed, by an answer that came as %s', (_form, lines) => {
  // Two parts in `queryparam` make the second one the basket's id, 55. No scheme is given, so the
  // message says 0.
  const request = { instrstk: securities, instrtype: '2', queryparam: 'x,55' };
  const answer = { funcid: PB_LBM.INSTR_ORDER_MULTI, errno: 0, ...lines };
  const notices = noticesOf(context, request, answer);
  expect(told(notices)).toEqual(['指令下达成功: ', '指令下达失败: 资金不足']);
  expect(notices[1]).toMatchObject({ topic: 'instr', subType: '3' });
  const message = { fundid: 10, stkcode: '000001', instrqty: 200, bastketid: '55', schemeid: 0 };
  expect(notices[1]?.message).toMatchObject(message);

  // With futures beside stocks there is one message, for the future. It is refused although the
  // first line is empty, because any refusal counts.
  const futures = toDataset(['projectid', 'stkcode'], [[20, 'IF2406']]);
  const mixed = noticesOf(context, { ...request, ft_instrstk: futures }, answer);
  expect(mixed.map(({ message }) => [message['stkcode'], message['remark']])).toEqual([['IF2406', '资金不足']]);
});

test.each([
  [7, '', { stkcode: '600000', market: '1', instrprice: 10 }],
  [8, 'c1', { stkcode: '600000', market: '1', instrprice: '' }],
  [8, 'c2', { stkcode: '600000.SH', market: '', instrprice: 10 }],
])('finds what was submitted: instruction %s, condition order %j', (instr_no, strategy_sno, message) => {
  const funcid = PB_LBM.INSTR_SUBMIT;
  // The function's id is needed in the request as well: the answer's id picks the builder, the
  // request's id the way a submission is looked up.
  const data = [toDataset(['instr_no', 'strategy_sno'], [[instr_no, strategy_sno]])];
  const [notice] = noticesOf(context, { funcid, data }, { funcid, errno: 5, errmsg: '已停牌' });
  expect(notice?.message).toMatchObject({ ...message, title: '指令下达失败', remark: '已停牌' });
});

// A batch without error, a function without builder and an answer without id all leave nothing.
test.each([
  [{ funcid: PB_LBM.BATCH_ORDER, errno: 5, errmsg: 'x' }, ['异常消息: x']],
  [{ funcid: PB_LBM.BATCH_ORDER, errno: 0 }, []],
  [{ funcid: PB_LBM.ORDER_CANCEL, errno: 5 }, []],
  [{ errno: 5 }, []],
])('batches tell of failures only: %j', (answer, expected) => {
  expect(told(noticesOf(context, {}, answer))).toEqual(expected);
});

// Results replace the request's rows, so one result gives one message for two securities. After a
// failure they are ignored, and both securities get the error text.
test.each([
  ['no results', 0, [], ['风控试算成功', '风控试算成功']],
  ['results', 0, [{ projectid: 20, summary: '触发预警' }], ['触发预警']],
  ['a failure', 9, [{ projectid: 20, summary: '触发预警' }], ['超时', '超时']],
])('tells how a risk trial went, with %s', (_name, errno, results, expected) => {
  const answer = { funcid: PB_LBM.RISK_CHECK, errno, errmsg: errno ? '超时' : '' };
  const notices = noticesOf(context, { data: securities, combitype: '0' }, answer, results);
  expect(notices.map(({ message }) => message['notice_remark'])).toEqual(expected);
});

test('reminds of schemes, baskets, payments and funds', () => {
  const scheme = (action: number, errno = 0) => {
    const request = { action, schemeInfo: { schemename: '新', FN_SCHEME_ORIGIN_NAME: '旧' } };
    return told(noticesOf(context, request, { funcid: PB_LBM.SCHEME_MANAGER_FUNC, errno }));
  };
  // Action 4 has no text of its own and still gives a reminder, with an empty remark.
  expect([scheme(0, 5), scheme(1), scheme(4)].flat()).toEqual([
    '消息提醒: {新}组合删除失败',
    '消息提醒: {旧}组合重命名为{新}成功',
    '消息提醒: ',
  ]);
  const basket = (answer = {}) => told(noticesOf(context, {}, { funcid: PB_LBM.BATCH_CREATE_INDEX_INFO, ...answer }));
  expect(basket()).toEqual(['消息提醒: 导成篮子成功!']);
  // A negative `errcode` counts as an error even without `errno`.
  expect(basket({ errcode: -1, errmsg: '名称重复' })).toEqual(['消息提醒: 名称重复']);
  const fund = fundNotice(context, toDataset(['msg', 'msgId', 'code'], [['分红', 'm1', '000001']]));
  expect(fund).toMatchObject({ subType: 'fd', message: { code: '000001', kid: 'm1', topic: 'InvestFundMsg' } });
});
