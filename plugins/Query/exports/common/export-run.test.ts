/*
 * Tests a run of `ExportQueryStore` over several lists: what each file reports, how the whole is
 * summed up, what cancelling leaves, and which day counts as today. `start` builds a store on a
 * false host whose disk is a map, with one list for each named answer. Signs in a list's name
 * steer it: 持仓 asks for one day, 拒 has a rule that refuses, and 满 makes the write fail.
 */
import { type ExportFileSpec, type ListDescription, ManualClock, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { askedQuery, type QueryValues } from '../../common/query-form';
import { type ExportContent, ExportQueryStore, ExportStatus } from './export-run';

const funds = { accountMode: 0, projectids: [1001], custids: [] } as const;
const choice = { funds, dates: { begin: '20260601', end: '20260614' }, intraday: false };

/** A firm that has these lists, and a disk that keeps what is written whole. */
function start(answers: Readonly<Record<string, () => Promise<TradeRow[]>>>, businessDate = () => '20260619') {
  // Keyed by file name and column titles, so a test can see which columns were written.
  const disk = new Map<string, TradeRow[]>();
  const asked: Record<string, QueryValues> = {};
  const host = {
    ...{
      clock: new ManualClock(Date.UTC(2026, 5, 19, 2)),
      assets: () => [{ projectid: 1001 }],
      mostAccounts: () => 100,
    },
    ...{ isTradeDay: (day: string) => !['20260613', '20260614'].includes(day), businessDate },
    async write({ fileName = '', getData, columns }: ExportFileSpec) {
      if (fileName.includes('满')) throw new Error('磁盘空间不足');
      const rows: TradeRow[] = [];
      // A part may be one row or an array of rows; wrapping and flattening takes both. The map is
      // set only after the last part, so a read that fails leaves no file.
      for await (const part of (await getData!())!) rows.push(...[part].flat());
      disk.set(`${fileName}:${columns.map(({ title }) => title)}`, rows);
      return fileName;
    },
  };
  const contents = Object.entries(answers).map(([name, answer]): ExportContent => {
    const list = {
      ...askedQuery<never>(host, {
        fields: ['funds', name.includes('持仓') ? 'date' : 'dates', 'intraday'],
        rules: name.includes('拒') ? ['两融账户不为空'] : ['查询日期为交易日'],
        question(values) {
          // Kept when the question is put, so a list refused by its rules leaves no entry.
          asked[name] = values;
          return async () => ({ rows: await answer() });
        },
      }),
      ...{
        name,
        columns: [
          { title: 'a', label: '甲' },
          { title: 'b', label: '图', isDrawn: true },
        ],
        values: {},
      },
    } as unknown as ListDescription;
    return { kid: name, text: name, groupText: name, menuId: 1, menuText: '查询', list };
  });
  const store = new ExportQueryStore(host);
  store.setPath('/folder');
  store.updateSelectedMenu(contents);
  const states = () =>
    Object.fromEntries(store.resultTableSourceData.map(({ kid, status, note }) => [kid, [status, note]]));
  return { store, disk, asked, states };
}

const row = async () => [{ a: 1 }];
/**
 * A function, so that the rejection arises only when the list is asked.
 */
const refused = () => Promise.reject(new Error('柜台忙'));

// The 13th and 14th are no trade days, so the single day asked up to the 14th becomes 20260612. A
// list without rows still gets its file, with 0 条.
test('each list is asked by its own rules, and one that fails keeps no other from its file', async () => {
  const { store, disk, asked, states } = start({ 持仓: row, 流水: async () => [], 忙: refused, 拒: row, 满: row });
  await store.handleExport(choice);
  expect(states()).toEqual({
    持仓: [ExportStatus.done, '20260612，1 条'],
    流水: [ExportStatus.done, '20260601 - 20260614，0 条'],
    忙: [ExportStatus.fail, '查询失败：柜台忙'],
    拒: [ExportStatus.fail, '所选账户中没有两融账户'],
    满: [ExportStatus.fail, '磁盘空间不足'],
  });
  expect([...disk.keys()].sort()).toEqual(['持仓:a', '流水:a']);
  expect(asked['持仓']!.funds).toEqual(funds);
  expect(store.outcome).toEqual({
    type: 'warning',
    text: '部分导出成功部分失败：已导出 2 个文件，3 个失败（忙、拒、满）',
  });
});

test.each([
  [[row, row], 'success', '所有文件全部导出成功'],
  [[refused, refused], 'error', '所有文件导出失败'],
])('the end is told as it was %#', async ([first, second], type, text) => {
  const { store } = start({ 一: first!, 二: second! });
  await store.handleExport(choice);
  expect(store.outcome).toEqual({ type, text });
});

// Three answers never come. 三 is done although 二 hangs, so lists run side by side; 六 would answer
// at once but is cancelled, so it was still waiting for a turn behind the three that hang.
test('whoever cancels waits for no answer, and hears of each file whether it is there', async () => {
  const { store, disk, states } = start({
    一: row,
    二: () => new Promise(() => {}),
    三: row,
    四: () => new Promise(() => {}),
    五: () => new Promise(() => {}),
    六: row,
  });
  const run = store.handleExport({ ...choice, intraday: true });
  // Gives 一 and 三 time to be written before the cancelling.
  await new Promise((resolve) => setTimeout(resolve, 5));
  // Emptying the selection during the run must not take away the results of its six files.
  store.updateSelectedMenu([]);
  store.cancel();
  await run;
  const { done, cancelled } = ExportStatus;
  expect(Object.values(states()).map(([status]) => status)).toEqual([
    done,
    cancelled,
    done,
    cancelled,
    cancelled,
    cancelled,
  ]);
  expect(disk.size).toBe(2);
  expect(store.outcome?.text).toBe('导出已取消：已导出 2 个文件，4 个因取消未导出');
});

// The day changes while the first lists are being answered. All files still ask for 20260618, but
// 四, told after the change, names it as a range and no longer as 当日.
test('all files of a run are about the day that was today when it began', async () => {
  let today = '20260618';
  const lateRow = async () => {
    today = '20260619';
    return [{ a: 1 }];
  };
  const { store, states } = start({ 一: lateRow, 二: lateRow, 三: lateRow, 四: row }, () => today);
  await store.handleExport({ ...choice, intraday: true });
  const { done } = ExportStatus;
  expect([states()['一'], states()['四']]).toEqual([
    [done, '当日 20260618，1 条'],
    [done, '20260618 - 20260618，1 条'],
  ]);
});
