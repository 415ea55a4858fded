/*
 * Drives ExportControl through a host made of plain variables, with a clock that moves only when a
 * test advances it. Each request to the export thread is kept in a list and stays open until the
 * test answers it, so a test can look at the state before the answer, after it, or when it is
 * overdue. The variables are made anew before each test.
 */
import { ManualClock } from '@ob/trade';
import { beforeEach, expect, test, vi } from 'vitest';
import { ExportControl } from './export-control';
import { type ExportStore, type ExportUser, exportFlags } from './export-settings';
import type { ExportConfig, ExportSettings, LiveExportAnswer } from './live-exports';

/**
 * The flags are built from exportFlags, all with the same value, which the compiler can't follow;
 * hence the cast.
 */
const user = (fundId: string, isOn: boolean) =>
  ({
    fundId,
    fundName: `产品${fundId}`,
    ...Object.fromEntries(exportFlags.map(({ flag }) => [flag, isOn])),
  }) as ExportUser;

let clock: ManualClock;
let config: ExportConfig;
let store: ExportStore;
let users: readonly ExportUser[];
let isDiskFull: boolean;
let handed: { settings: ExportSettings; answer(answer?: LiveExportAnswer): Promise<void> }[];
let queriedFault: string;
let log: string[];
let control: ExportControl;

beforeEach(() => {
  clock = new ManualClock();
  config = { filePath: '/out', exportInterval: 60_000, handle: '' };
  store = { exportTime: { realTime: { isCheck: true }, after: { isCheck: false, time: 5000 } } };
  users = [user('1', true)];
  [isDiskFull, queriedFault, handed, log] = [false, '', [], []];
  // These functions read the variables when they are called, so a test may replace config, users
  // or store halfway and the control sees it.
  control = new ExportControl({
    ...{ clock, config: () => config, exportStore: () => store, users: () => [...users] },
    saveConfig: (part) => {
      config = { ...config, ...part };
    },
    saveExportStore: (next) => {
      store = next;
    },
    saveUsers: (next) => {
      users = next;
    },
    isSaved: async () => !isDiskFull,
    shortestInterval: () => 3000,
    handOver: (settings) =>
      new Promise((resolve) => {
        // Resolving only queues what waits for the answer, so settle runs before a test looks at
        // the result.
        const answer = async (given?: LiveExportAnswer) => {
          resolve(given);
          await settle();
        };
        handed.push({ settings, answer });
      }),
    follow: () => {},
    exportQueried: async () => queriedFault,
    log: (text) => log.push(text),
  });
});
const settle = async () => {
  // Promise callbacks need no timer, but each await in a chain takes further turns; twenty are
  // enough for the chains here.
  for (let count = 0; count < 20; count++) await Promise.resolve();
};
const started = { status: 'start', errmsg: '' } as const;
const ceased = { status: 'cease', errmsg: '' } as const;

test('an export runs once the thread has said so, and a second click is not sent before', async () => {
  void control.scanHandler();
  // The first call sets awaited before it first gives way, so this one returns at once.
  void control.scanHandler();
  expect([handed.length, control.exportState, control.awaited, config.handle]).toEqual([1, 'cease', 'start', 'start']);
  await handed[0]!.answer(started);
  expect([control.exportState, control.awaited, log]).toEqual(['start', undefined, ['启动文件单实时导出成功']]);
  // None of these three does anything while real-time export runs, so the ticks and the chosen
  // mode stay.
  void control.fullExport();
  control.toggleAllChecked('holdFlag', false);
  control.changeExportTime('after');
  expect([handed.length, users[0]!.holdFlag, store.exportTime.after.isCheck]).toEqual([1, true, false]);
});

test('a new start goes on with what runs by itself, and begins nothing for exports that were stopped', () => {
  const begun = (handle: ExportConfig['handle'], closeMarketTime: ExportConfig['closeMarketTime'] = []) => {
    const isTimed = closeMarketTime.length > 0;
    store = { exportTime: { realTime: { isCheck: !isTimed }, after: { isCheck: isTimed, time: 5000 } } };
    config = { ...config, handle, closeMarketTime };
    void control.begin();
    return handed.length;
  };
  // The counts add up over the calls. The first hands over nothing, as nothing was handed over
  // before and nothing is due.
  expect([begun('cease'), begun('start')]).toEqual([0, 1]);
  // what runs has to hear that it doesn't any more
  expect([begun('cease'), begun('cease', [{ hh: '15', mm: '05' }])]).toEqual([2, 3]);
});

test('a confirmation that never comes leaves no dead button, and one that comes late still counts', async () => {
  void control.scanHandler();
  // Ten seconds is the limit for a confirmation. The request itself stays open, which is why it
  // can still be answered below.
  clock.advance(10_000);
  await settle();
  expect([control.awaited, control.exportState]).toEqual([undefined, 'cease']);
  expect(control.exportError).toContain('启动尚未得到确认');
  // The late answer replaces the error only because the one shown is still the notice of the
  // delay.
  await handed[0]!.answer(started);
  expect([control.exportState, control.exportError]).toEqual(['start', '']);
});

test('what the thread refuses is told, and not begun by itself at the next start', async () => {
  void control.scanHandler();
  await handed[0]!.answer({ status: 'cease', errmsg: '导出文件夹不存在' });
  expect([control.exportError, control.exportState, config.handle, log]).toEqual([
    '导出文件夹不存在',
    'cease',
    'cease',
    [],
  ]);
  void control.scanHandler();
  // No answer at all stands for a thread that ended, and counts as a refusal: the stored handle
  // goes back to 'cease'.
  await handed[1]!.answer(undefined);
  expect([control.exportError, config.handle]).toEqual(['导出线程意外中断，请重试', 'cease']);
});

test.each([
  ['no folder', { filePath: '' }, true, '请选择导出文件夹'],
  ['nothing ticked', {}, false, '请至少勾选一个产品的一类数据'],
  ['pulses too fast', { hasExportTime: true, exportInterval: 2999 }, true, '最小脉冲间隔为3秒'],
])('nothing is started with %s', (_what, change, isTicked, fault) => {
  // The faults are found before the handle is saved, so it keeps its initial ''.
  config = { ...config, ...change };
  users = [user('1', isTicked)];
  void control.scanHandler();
  expect([control.exportError, control.awaited, handed.length, config.handle]).toEqual([fault, undefined, 0, '']);
});

test('"exported" is said when all files are written, and what is missing is named', async () => {
  void control.fullExport();
  await settle();
  expect([control.notice, control.awaited]).toEqual(['', 'full']);
  // The flag is set on a copy of the settings; the stored config must not have it.
  expect([handed[0]!.settings.exportConfig.isFullExport, config.isFullExport]).toEqual([true, undefined]);
  await handed[0]!.answer(ceased);
  expect([control.notice, control.awaited]).toEqual(['数据全量导出成功', undefined]);
  clock.advance(3000);
  expect(control.notice).toBe('');
  queriedFault = '专项证券缺口数据未导出：1003查询失败';
  void control.fullExport();
  // Both faults are told, joined by '；', the thread's first, since the firm is asked only after
  // the thread has answered.
  await handed[1]!.answer({ status: 'cease', errmsg: '磁盘空间不足' });
  expect([control.notice, control.exportError]).toEqual(['', `磁盘空间不足；${queriedFault}`]);
});

test('closing times are told as saved when they are on disk and taken', async () => {
  await control.submitCloseMarketTime([{ hh: '15', mm: '' }]);
  expect([control.afterExportErrMsg, config.closeMarketTime]).toEqual(['请填写完整的时间', undefined]);
  control.checkTime({ hh: '15', mm: '05' });
  const save = async () => {
    // '9' and '5' are filled up to '09' and '05', and the empty pair is dropped. The request is
    // already in the list when this call returns.
    const saving = control.submitCloseMarketTime([
      { hh: '9', mm: '5' },
      { hh: '', mm: '' },
    ]);
    await handed.at(-1)!.answer(ceased);
    await saving;
  };
  // The thread takes the times here, but that alone isn't enough for the notice of success.
  isDiskFull = true;
  await save();
  expect([control.notice, control.afterExportErrMsg]).toEqual(['', expect.stringContaining('未能保存到磁盘')]);
  isDiskFull = false;
  control.checkTime({ hh: '15', mm: '05' });
  await save();
  expect([control.notice, config.closeMarketTime]).toEqual(['保存成功', [{ hh: '09', mm: '05' }]]);
});

test('boxes that are ticked one after the other are handed over once', async () => {
  const spy = vi.fn();
  control.onChange(spy);
  control.toggleChecked('1', 'holdFlag', false);
  // Each tick starts the wait of 500 ms again, so one request carries both changes.
  control.toggleChecked('1', 'algoFlag', false);
  expect(handed).toEqual([]);
  clock.advance(500);
  expect(handed.map(({ settings }) => settings.exportUserConfig['1'])).toEqual([
    expect.objectContaining({ holdFlag: false, algoFlag: false, orderFlag: true }),
  ]);
});

test('a product that the user gets during the day is exported, as its settings say', async () => {
  void control.knowProducts();
  expect(handed.length).toBe(0);
  void control.scanHandler();
  await handed[0]!.answer(started);
  // The products are the same as those handed over last, so this sends nothing.
  void control.knowProducts();
  users = [...users, user('2', true)];
  void control.knowProducts();
  expect(handed.map(({ settings }) => Object.keys(settings.exportUserConfig))).toEqual([['1'], ['1', '2']]);
  await handed[1]!.answer(started);
  expect([control.exportState, control.exportError]).toEqual(['start', '']);
});

test('exports that are started just when a product comes are begun by themselves at the next start, too', async () => {
  void control.scanHandler();
  users = [...users, user('2', true)];
  void control.knowProducts();
  // The first answer is outdated by the second request and doesn't change the state, yet the
  // handle has to stay 'start'.
  for (const { answer } of handed) await answer(started);
  expect([handed.length, control.exportState, config.handle]).toEqual([2, 'start', 'start']);
});
