/*
 * Checks that a late answer to an earlier question can't replace the newest rows, and that a
 * failed question keeps the old rows with a note of their time. The test holds each promise open
 * and settles them in its own order.
 */
import { expect, test } from 'vitest';
import { ManualClock } from '../../core/common/clock';
import type { TradeRow } from '../../core/common/trade/row';
import { GridData } from '../../ui/common/grid/row-store';
import { queriedSource } from './queried-rows';

test('the latest question counts, and rows that could not be asked for again say of when they are', async () => {
  const answers: { resolve(rows: TradeRow[]): void; reject(error: Error): void }[] = [];
  const ask = () => new Promise<TradeRow[]>((resolve, reject) => answers.push({ resolve, reject }));
  const rows = new GridData(undefined, { noRenderLazy: true });
  let note = '';
  const tell = (text: string) => {
    note = text;
  };
  // Built from local date parts, so the expected 10:30:00 doesn't depend on the machine's time
  // zone.
  const clock = new ManualClock(new Date(2026, 0, 5, 10, 30).getTime());
  const source = queriedSource(ask, clock).open({ rows, accepts: () => true, tell });
  source.ask!({ condition: { text: '', params: [] }, sort: [] });
  expect(note).toBe('查询中...');
  source.reload!();
  // The second question is answered before the first.
  answers[1]!.resolve([{ kid: 'new' }]);
  answers[0]!.resolve([{ kid: 'old' }]);
  await new Promise((resolve) => setTimeout(resolve));
  expect([rows.keys, note]).toEqual([['new'], '']);
  source.reload!();
  answers[2]!.reject(new Error('系统繁忙'));
  await new Promise((resolve) => setTimeout(resolve));
  expect([rows.keys, note]).toEqual([['new'], '查询失败：系统繁忙，为10:30:00的记录']);
});
