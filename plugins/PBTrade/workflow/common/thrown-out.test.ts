/*
 * Covers two ways to learn that an order was thrown out: waiting for the records after the answer,
 * and answering at once with a correction later. A manual clock and a hand-fired emitter stand for
 * time and for the firm's pushes, so each test decides what comes first.
 */
import { Emitter, ManualClock, type RowOutcome, type TradeRow, untilKnown } from '@ob/trade';
import { expect, test } from 'vitest';
import { correctedByExchange, heardOfExchange } from './thrown-out';

const [FAILED, ORDERED] = ['10', '08'];

test('what the exchange throws out is no success, also when its record comes behind the answer or it failed before', async () => {
  const clock = new ManualClock();
  const pushes = new Emitter<ReadonlyMap<string, TradeRow>>();
  const records: Record<string, TradeRow> = {
    // it was thrown out once before
    again: { order_counts: 1, FN_EX_INSTRSTATUS: FAILED, remark: '昨日的原因' },
    ...{ late: { order_counts: 0 }, good: { order_counts: 0 }, silent: { order_counts: 0 } },
  };
  const rows = Object.keys(records).map((kid) => ({ kid }));
  const host = { clock, record: (kid: unknown) => records[String(kid)], onInstrs: pushes.event };
  const send = async () => {
    // The count rises from 1 to 2, which marks a new order; its status replaces the earlier
    // failure.
    records['again'] = { order_counts: 2, FN_EX_INSTRSTATUS: ORDERED };
    return rows.map((row): RowOutcome => ({ row, state: 'done', reason: '' }));
  };
  const heard = heardOfExchange(host, rows, send, () => '可重新执行');
  await clock.advanceAsync(100);
  records['late'] = { order_counts: 1, FN_EX_INSTRSTATUS: FAILED, remark: '价格超出涨跌幅限制' };
  records['good'] = { order_counts: 1, FN_EX_INSTRSTATUS: ORDERED };
  pushes.fire(new Map());
  // `silent` never shows an order, so the wait lasts until its 1500 ms are over, and it stays
  // done.
  await clock.advanceAsync(2000);
  expect((await heard).map(({ row, state, reason }) => [row['kid'], state, reason])).toEqual([
    ['again', 'done', ''],
    ['late', 'refused', '价格超出涨跌幅限制，委托已作废；可重新执行'],
    ['good', 'done', ''],
    ['silent', 'done', ''],
  ]);
});

test('new orders are done when the firm has taken them, and what is thrown out before or after that is told as refused', async () => {
  const clock = new ManualClock();
  const pushes = new Emitter<ReadonlyMap<string, TradeRow>>();
  // The `msgid` in the parameter text has to equal the outcome's `requestId` for the two to be
  // matched.
  const push = (id: string, FN_EX_INSTRSTATUS: string) =>
    pushes.fire(
      new Map([[id, { FN_EX_INSTRSTATUS, remark: '停牌', ori_param_value_instr_stk: `{"Base":{"msgid":"${id}"}}` }]]),
    );
  const outcomes = await correctedByExchange({ clock, onInstrs: pushes.event }, async () => {
    // Pushed while the answer is still open, so the listener must be there before anything is
    // sent.
    push('early', FAILED);
    return ['early', 'late', 'good'].map((requestId) => ({ row: {}, state: 'done', reason: '', requestId }));
  });
  // `late` still counts as done here; its `later` brings the refusal.
  expect(outcomes.map(({ state }) => state)).toEqual(['refused', 'done', 'done']);
  const told: unknown[] = [];
  untilKnown(clock, outcomes, (known) => told.push(known.map(({ state, reason }) => `${state}${reason}`)));
  push('good', ORDERED);
  push('late', FAILED);
  await clock.advanceAsync(500);
  expect(told).toEqual([['refused停牌，委托已作废', 'refused停牌，委托已作废', 'done']]);
});
