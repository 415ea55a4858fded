/*
 * Plays pages that follow one another on the same day. Each `open` makes a new UntoldInstrs and a
 * new KeptOrders over one shared clock and store, so that only what was stored gets from one page
 * to the next. Disposing `keeping` stands for the break: it stops the turns without a last `keep`.
 */
import { isRecord, ManualClock, type TradeRow, toDataset } from '@ob/trade';
import { expect, it, vi } from 'vitest';
import { type DayStore, KeptOrders } from './kept-orders';
import type { TradeCacheStore } from './trade-cache-store';
import { UntoldInstrs } from './untold-instrs';

const columns = ['projectid', 'market', 'stkcode', 'bsflag', 'instrqty', 'ori_paramvalue'];
const request = { instrstk: toDataset(columns, [[1001, '1', '600036', '0B', 300, '{}']]) };

/** Pages of one day, each with what a cancel of all is for. */
function openDay() {
  const clock = new ManualClock();
  const kept = new Map<string, object>();
  const store: DayStore = {
    keys: () => [...kept.keys()],
    // Copied, so that what the page changes afterwards doesn't reach the store.
    keep: (key, what) => void kept.set(key, structuredClone(what)),
    kept: (key) => (isRecord(kept.get(key)) ? (kept.get(key) as TradeRow) : undefined),
    remove: (key) => void kept.delete(key),
  };
  const open = () => {
    const untold = new UntoldInstrs();
    const cache = { untold, getInstr: () => new Map(), on: () => ({ dispose() {} }) } as unknown as TradeCacheStore;
    const recent = { sending: vi.fn() };
    const orders = new KeptOrders({ clock, cache, store, recent, tellTrouble() {} });
    const keeping = orders.start();
    orders.takeOver();
    return { untold, keeping, recent };
  };
  return { clock, kept, open };
}

it('a page that breaks right after a press leaves what was sent to the next one, and nothing that was answered', () => {
  const { clock, kept, open } = openDay();
  const first = open();
  const send = (id: string) => first.untold.sending(id, request, clock.passed(), () => 100);
  send('1');
  // The turn at 2000 ms sees this order for the first time, so it gets no entry of its own yet and
  // stays among those just sent.
  clock.advance(3000);
  first.untold.answered('1', { errcode: 0, errmsg: '', results: [] }, clock.passed());
  clock.advance(3000);
  for (const id of ['2', '3']) send(id);
  // Enough for the quick entry: the last one was written more than 200 ms ago, so the delay is 0,
  // and both orders go into it together.
  clock.advance(1);
  first.keeping.dispose();

  const next = open();
  const unanswered = () => next.untold.unanswered(clock.passed()).map(({ id }) => id);
  expect(unanswered()).toEqual(['2', '3']);
  next.untold.release('2', '3');
  // `takeOver` has noted the ids as "2,3". The next turn finds none waiting, sees the difference
  // and removes the entry.
  clock.advance(3000);
  expect([...kept.keys()]).toEqual([]);
});

it('a cancel of all on the next page leaves a hedge alone that was being placed: its futures would stay', () => {
  const { clock, open } = openDay();
  const { untold, keeping } = open();
  untold.sending('1', { ...request, ishedgestategy: '1' }, clock.passed(), () => 100);
  untold.sending('2', request, clock.passed(), () => 100);
  clock.advance(1);
  keeping.dispose();
  const { recent } = open();
  // The hedge is announced by its id but with no rows, the plain order with its single row.
  expect(recent.sending.mock.calls.map(([id, rows]) => [id, rows.length])).toEqual([
    ['1', 0],
    ['2', 1],
  ]);
});
