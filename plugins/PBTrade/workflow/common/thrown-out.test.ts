import { Emitter, ManualClock, type RowOutcome, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { heardOfExchange } from './thrown-out';

const [FAILED, ORDERED] = ['10', '08'];

test('what the exchange throws out is no success, also when its record comes behind the answer or it failed before', async () => {
  const clock = new ManualClock();
  const pushes = new Emitter<void>();
  const records: Record<string, TradeRow> = {
    // it was thrown out once before
    again: { order_counts: 1, FN_EX_INSTRSTATUS: FAILED, remark: '昨日的原因' },
    ...{ late: { order_counts: 0 }, good: { order_counts: 0 }, silent: { order_counts: 0 } },
  };
  const rows = Object.keys(records).map((kid) => ({ kid }));
  const host = { clock, record: (kid: unknown) => records[String(kid)], onInstrs: pushes.event };
  const send = async () => {
    records['again'] = { order_counts: 2, FN_EX_INSTRSTATUS: ORDERED };
    return rows.map((row): RowOutcome => ({ row, state: 'done', reason: '' }));
  };
  const heard = heardOfExchange(host, rows, send, () => '可重新执行');
  await clock.advanceAsync(100);
  records['late'] = { order_counts: 1, FN_EX_INSTRSTATUS: FAILED, remark: '价格超出涨跌幅限制' };
  records['good'] = { order_counts: 1, FN_EX_INSTRSTATUS: ORDERED };
  pushes.fire();
  await clock.advanceAsync(2000);
  expect((await heard).map(({ row, state, reason }) => [row['kid'], state, reason])).toEqual([
    ['again', 'done', ''],
    ['late', 'refused', '价格超出涨跌幅限制，委托已作废；可重新执行'],
    ['good', 'done', ''],
    ['silent', 'done', ''],
  ]);
});
