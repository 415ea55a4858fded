import { ManualClock, type RecordTables, toDisposable } from '@ob/trade';
import { expect, it } from 'vitest';
import { TableRecords } from './table-records';

it('tells what has changed in the tables and what is gone, and reads nothing while nobody looks', async () => {
  let stored = [
    { kid: 'a', qty: 1 },
    { kid: 'b', qty: 1 },
  ];
  let reads = 0;
  const tables = {
    getKeys: { query: async () => stored.map(({ kid }) => kid) },
    getTradeRecord: {
      query: async () => {
        reads++;
        return stored.map((row) => ({ ...row }));
      },
    },
  } as unknown as RecordTables;
  let written = () => {};
  const clock = new ManualClock();
  const records = new TableRecords('stkhold', {
    ...{ clock, tables: () => tables },
    onWritten(listener) {
      written = listener;
      return toDisposable(() => {});
    },
  });
  const told: unknown[] = [];
  records.onChange((rows) => told.push([...rows].map(({ kid, qty }) => `${kid}${qty}`)));
  records.onNote((isAnew) => told.push(isAnew));
  written();
  expect(reads).toBe(0);
  records.see(true);
  await records.read();
  await expect.poll(() => told).toEqual([['a1', 'b1'], false]);
  const [first] = records.all();
  stored = [{ kid: 'a', qty: 2 }];
  written();
  clock.advance(2000);
  await expect.poll(() => told.slice(2)).toEqual([['a2'], true]);
  expect([...records.all()]).toEqual([{ kid: 'a', qty: 2 }]);
  expect([...records.all()][0]).toBe(first);
});
