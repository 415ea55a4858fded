import { Emitter, ManualClock, type TradeRow, toldOf } from '@ob/trade';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { AccountLoads } from '../../data/common/account-loads';
import { startFirm, type TestFirm } from '../../rules/node/firm.testing';
import { ExportScheduler } from '../common/export-scheduler';
import type { ExportSettings, QueriedData } from '../common/live-exports';
import {
  CollateralChangeExporter,
  CreditAssetExporter,
  type ExportTask,
  type QueriedExportHost,
  SpecialStockGapExporter,
} from '../common/queried-exports';

// Files whose rows the firm is asked for, held against its books. 1003, 1010 and 1015 are on credit; 1001 isn't.

const clock = new ManualClock(Date.now());
let firm: TestFirm;
let host: QueriedExportHost;
let sent: QueriedData[];
let log: string[];
/**
 * Lets a test choose which queries fail; by default none does.
 */
let refused: (funcid: number, params: TradeRow) => boolean;
let asked: TradeRow[];

beforeAll(async () => {
  firm = await startFirm(clock);
  const { cache, line } = await firm.open();
  const ask = async (funcid: number, params: object = {}) =>
    toldOf(await line.api.callLBMAsync(funcid, params, { isQuery: true }));
  const loads = new AccountLoads({
    ...{ clock, cache, ask, subscribeTopic: () => ({ dispose() {} }) },
    refreshAccounts: async () => ({ errcode: 0, errmsg: '' }),
    checkPushes() {},
    addAccounts() {},
    loseAccounts() {},
    barAccounts() {},
  });
  // Only credit accounts are loaded here. The host's loaded hands the exporters the promise of
  // these loads.
  await loads.setUp(cache.getAsset().filter((account) => account.isCreditAsset()));
  host = {
    accounts: () => cache.getAsset(),
    loaded: () => loads.settled,
    // Notes the params before it may refuse, so asked also has the queries that failed. A refusal
    // is an answer with an errcode, not a rejected promise.
    async ask(funcid, given = {}) {
      const params = given as TradeRow;
      asked.push(params);
      if (refused(funcid, params)) return { errcode: 5, errmsg: '柜台忙', data: [], more: [] };
      return ask(funcid, params);
    },
    timeouts: () => ({ creditAsset: 1000, stockGap: 1000 }),
    // A fixed time, so that the updatetime of a row can be compared exactly: 9:30:05 and 7 ms
    // become 093005.007.
    now: () => new Date(2027, 0, 4, 9, 30, 5, 7),
    async send(data) {
      sent.push(data);
      return '';
    },
    log: (text) => log.push(text),
  };
});
beforeEach(() => {
  // The host reads these variables when it is called, so new values take effect without building
  // it again.
  [sent, log, asked, refused] = [[], [], [], () => false];
});
afterAll(() => firm.stop());

const ticked = (...flags: string[]) => Object.fromEntries(flags.map((flag) => [flag, true]));
const full = (exportUserConfig: TradeRow) => ({ exportSource: 'full', exportUserConfig }) as never;

test('the money of credit accounts is what the books have, with two places', async () => {
  const books = firm.practice.exchange.accounts;
  // Read from the books anew at each comparison, because the values move with the prices.
  const values = () => [1003, 1010].map((id) => [id, Number(books.get(id)!.assetRow()['netasset']).toFixed(2)]);
  // prices move, also while it is asked
  await vi.waitFor(async () => {
    // Emptied for each attempt, so that sent[0] belongs to the attempt at hand. One where a price
    // moved between the query and the comparison fails and is repeated.
    sent = [];
    expect(await new CreditAssetExporter(host).export(full({ 501: ticked('assetFlag') }))).toBe('');
    expect(sent[0]!.data.map(({ projectid, net_asset }) => [projectid, net_asset])).toEqual(values());
  }, 10_000);
  const { data, exportFileName } = sent[0]!;
  expect(exportFileName).toBe('credit_asset');
  expect(data[0]).toMatchObject({ stib_client_conc_ratio: '', updatetime: '093005.007', fin_year_rate: '0.065' });
});

test('gaps of all accounts, or no file: the one that failed is named', async () => {
  const gaps = new SpecialStockGapExporter(host);
  const task = full({ 501: ticked('special.contractFlag'), 502: ticked('special.contractFlag') });
  expect(await gaps.export(task)).toBe('');
  const rows = sent[0]!.data;
  expect(new Set(rows.map(({ projectid }) => projectid))).toEqual(new Set([1003, 1010, 1015, 1022]));
  expect(rows.find(({ projectid }) => projectid === 1010)).toMatchObject({
    due_amount: '600',
    sipf_current_amount: '1000',
  });
  // One account out of four fails. A file lacking its gaps would look complete, so nothing at all
  // may be sent: sent still holds just the one from before.
  refused = (_funcid, { projectid }) => projectid === 1010;
  const told = await gaps.export(task);
  expect(told).toMatch(/^专项证券缺口数据未导出：.*信用二号（1010）查询失败，柜台忙$/);
  expect([sent.length, log]).toEqual([1, expect.arrayContaining(['全量导出,stk_position_gap, 文件-查询接口存在报错'])]);
});

test('products without accounts on credit have a file without rows, and none that is ticked has none', async () => {
  // The first two accounts have no credit among them. The product is ticked, so a file without
  // rows is sent, and the log says why it is empty.
  const credit = new CreditAssetExporter({ ...host, accounts: () => host.accounts().slice(0, 2) });
  await credit.export(full({ 501: ticked('assetFlag') }));
  expect([sent[0]!.data, log]).toEqual([[], ['全量导出,credit_asset文件-勾选的产品是普通账户或未激活的两融账户']]);
  // holdFlag doesn't ask for this file: nothing more is sent, and the firm isn't queried at all.
  await credit.export(full({ 501: ticked('holdFlag') }));
  expect([sent.length, asked]).toEqual([1, []]);
});

test('collateral is exported with its rate, once for a burst of changes, for the accounts that are ticked by then', async () => {
  const change = new Emitter<void>();
  const collateral = new CollateralChangeExporter(host);
  const scheduler = new ExportScheduler({
    ...{ clock, serverTime: () => new Date(), delay: () => 10_000, warn: (text) => log.push(text) },
    files: [{ every: () => 0, onChange: change.event, export: (task) => collateral.export(task) }],
  });
  const settings = (fundid: number) =>
    ({
      exportStore: { exportTime: { realTime: { isCheck: true }, after: { isCheck: false, time: 5000 } } },
      exportConfig: { filePath: '/out', exportInterval: '', handle: 'start' },
      exportUserConfig: { [fundid]: ticked('collateralFlag') },
    }) as ExportSettings;
  // Starting exports once right away, before any change has come.
  scheduler.start(settings(501));
  await vi.waitFor(() => expect(sent.length).toBe(1));
  expect(sent[0]!.data[0]).toMatchObject({ projectid: 1003, market: '1', pledgerate: expect.any(String) });
  // A second start replaces the settings and exports again, now for product 502.
  scheduler.start(settings(502));
  await vi.waitFor(() => expect(sent.length).toBe(2));
  // Each change follows the one before after nine seconds, sooner than the delay of ten. After the
  // loop the last change is nine seconds old, and the one second below completes its delay, giving
  // one export for all five.
  for (let count = 0; count < 5; count++) {
    change.fire();
    clock.advance(9000);
  }
  expect(sent.length).toBe(2);
  clock.advance(1000);
  await vi.waitFor(() => expect(sent.length).toBe(3));
  expect(new Set(sent[2]!.data.map(({ projectid }) => projectid))).toEqual(new Set([1015, 1022]));
  scheduler.dispose();
});

test('a file that is written when something changes, and was not when exports began, needs no change to come', async () => {
  // What the export answers, one entry per call: a fault first, then success. An empty list shows
  // that a second attempt was made.
  const faults = ['尚未加载', ''];
  const scheduler = new ExportScheduler({
    ...{ clock, serverTime: () => new Date(), delay: () => 10_000, warn: (text) => log.push(text) },
    files: [{ every: () => 0, export: async () => faults.shift()! }],
  });
  scheduler.start({
    exportStore: { exportTime: { realTime: { isCheck: true }, after: { isCheck: false, time: 5000 } } },
    exportConfig: { filePath: '/out', exportInterval: '', handle: 'start' },
    exportUserConfig: {},
  });
  await vi.waitFor(() => expect(log).toEqual(['实时导出：尚未加载']));
  // No onChange is given, so only the scheduler's own retry can cause the second call.
  clock.advance(30_000);
  await vi.waitFor(() => expect(faults).toEqual([]));
  scheduler.dispose();
});

test('a closing time is exported once, what it lacks until it is there, and what is over when exports begin spares files', async () => {
  // The server's time, which decides whether a closing time has come, is set by hand here; clock
  // only drives the timers.
  let now = new Date(2027, 0, 4, 15, 10);
  const tasks: unknown[] = [];
  let fault = '';
  const fileOf = (name: string) => ({
    every: () => 0,
    async export({ exportSource, isLate }: ExportTask) {
      tasks.push([name, exportSource, isLate]);
      return name === 'second' ? fault : '';
    },
  });
  const scheduler = new ExportScheduler({
    ...{ clock, serverTime: () => now, delay: () => 10_000, warn: (text) => log.push(text) },
    files: ['first', 'second'].map(fileOf),
  });
  scheduler.start({
    exportStore: { exportTime: { realTime: { isCheck: false }, after: { isCheck: true, time: 5000 } } },
    exportConfig: {
      filePath: '/out',
      exportInterval: '',
      handle: '',
      closeMarketTime: ['05', '30'].map((mm) => ({ hh: '15', mm })),
    },
    exportUserConfig: {},
  });
  // Goes in steps of five seconds and lets pending promises settle after each, since a single long
  // advance would leave no room for an export to finish. It returns the tasks since the last call
  // and empties the list.
  const pass = async (ms: number) => {
    for (let left = ms; left > 0; left -= 5000) {
      clock.advance(5000);
      await new Promise((resolve) => setTimeout(resolve));
    }
    return tasks.splice(0);
  };
  // At 15:10 the time 15:05 is over and 15:30 is not. Each file is asked for once with isLate set,
  // which tells it to spare what exists, and the later steps don't repeat it.
  expect(await pass(20_000)).toEqual(['first', 'second'].map((name) => [name, 'after', true]));
  now = new Date(2027, 0, 4, 15, 30);
  fault = '柜台忙';
  expect(await pass(20_000)).toEqual(['first', 'second'].map((name) => [name, 'after', false]));
  // Only the file that failed is tried again, twice in a minute; the first one is done for this
  // closing time.
  expect(await pass(60_000)).toEqual(Array(2).fill(['second', 'after', false]));
  fault = '';
  expect(await pass(60_000)).toEqual([['second', 'after', false]]);
  // Three failed attempts give one warning, and the success after them gives one more line.
  expect(log).toEqual([expect.stringContaining('柜台忙'), expect.stringContaining('已写出')]);
  scheduler.dispose();
});
