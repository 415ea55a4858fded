import { type Callback, instr_status_const, type LbmAnswer, TIMED_OUT, type TradeRow, userPostsOf } from '@ob/trade';
import { expect, test } from 'vitest';

import { type AdapterHost, OrderAdapter } from './order-adapter';

test('after a lost answer the rest of an instruction is free once its record shows what was ordered, and not before', async () => {
  const instr = { kid: '1', instrsno: 1, flowtype: '1', FN_EX_CURRENT_INSTROPERTYPE: '1', orderqty: 200 };
  const records = new Map<string, TradeRow>([['1', instr]]);
  const answers: Callback[] = [];
  const adapter = new OrderAdapter({
    ...{
      cache: { getInstr: () => records },
      posts: () => userPostsOf('assessor'),
      userId: () => 7,
      nextPerson: () => undefined,
    },
    requests: { batchOrder: (_rows: unknown, callback: Callback) => answers.push(callback) },
  } as unknown as AdapterHost);
  const settled = () => new Promise((resolve) => setImmediate(resolve));
  const order = () => void adapter.orderAdapter([records.get('1')!]);
  let refuse: (answer: LbmAnswer) => void = () => {};
  order();
  answers[0]!({ errcode: TIMED_OUT, later: new Promise((resolve) => (refuse = resolve)) });
  await settled();
  order();
  expect(answers).toHaveLength(1);
  // an earlier order was taken back
  records.set('1', { ...instr, orderqty: 100 });
  order();
  expect(answers).toHaveLength(1);
  records.set('1', { ...instr, orderqty: 500 });
  order();
  expect(answers).toHaveLength(2);
  // a refusal of the first says nothing about the second, whose record stands as it was
  refuse({ errcode: 5, errmsg: '柜台繁忙' });
  await settled();
  order();
  expect(answers).toHaveLength(2);
  // who has looked needs not wait for an answer that is lost, but for one that may still come
  const orderAgain = () => void adapter.orderAdapter([records.get('1')!], undefined, new Set(['1']));
  orderAgain();
  expect(answers).toHaveLength(2);
  answers[1]!({ errcode: TIMED_OUT, later: new Promise(() => {}) });
  await settled();
  orderAgain();
  expect(answers).toHaveLength(3);
});

test('a basket that somebody else gets next is refused as a whole, or not at all', async () => {
  const waits = { flowtype: '5', FN_EX_CURRENT_INSTROPERTYPE: '1', directoperid: 7 };
  const rows = [1, 1, 2].map(
    (instrsno, at): TradeRow => ({
      ...waits,
      kid: String(at),
      instrsno,
      FN_EX_INSTRSTATUS: instr_status_const.NotApprove,
    }),
  );
  const refused: unknown[] = [];
  const adapter = new OrderAdapter({
    ...{ cache: { getInstr: () => new Map(rows.map((row) => [row['kid'], row])) }, userId: () => 7 },
    posts: () => userPostsOf('assessor'),
    requests: {
      batchInstrRejectDispatch(sent: TradeRow[], callback: Callback) {
        refused.push(...sent.map(({ kid }) => kid));
        callback(null, { errcode: 0 });
      },
    },
  } as unknown as AdapterHost);
  const outcomes = await adapter.cancelOrderAdapter([rows[0]!, rows[2]!]);
  expect(outcomes.map(({ row, state }) => [row['kid'], state])).toEqual([
    ['2', 'done'],
    ['0', 'kept'],
  ]);
  await adapter.cancelOrderAdapter(rows);
  expect(refused).toEqual(['2', '0', '1', '2']);
});
