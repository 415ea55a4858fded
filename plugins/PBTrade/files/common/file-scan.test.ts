/*
 * Runs the bridge to the file thread, the scan control and the connection log against stubs, with
 * no worker and no folder. openBridge plays the thread: it notes each topic it is sent or asked,
 * answers from a table that tests may change midway, and leaves a question without an answer open
 * until end() gives it up. The scan tests put a ScanControl on that bridge and read its status and
 * fault. The log test fires events by hand and collects the lines.
 */
import { Emitter, ManualClock, WK_SUBTOPIC } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { ConnectionLog, type ConnectionLogHost } from './connection-log';
import type { ResultMessage, ScanStart } from './file-orders';
import { type FoScanConfig, ScanControl, scanFault, speedModeRefusal } from './scan-control';
import { type BridgeHost, WorkerTaskBridge } from './worker-task-bridge';

const { WKFileOrder } = WK_SUBTOPIC;

/** A thread that answers as told, and may end at any time. */
function openBridge(answers: Record<string, unknown> = {}) {
  const clock = new ManualClock(0);
  const pushes = new Emitter<{ subTopic: string; data: unknown }>();
  const lost = new Emitter<'WKFileOrder'>();
  const heard: string[] = [];
  const begun: ScanStart[] = [];
  const open: (() => void)[] = [];
  const workers: BridgeHost['workers'] = {
    send(_name, subTopic, data) {
      heard.push(subTopic);
      if (subTopic === WKFileOrder.ReadFilesStart) begun.push(data as ScanStart);
    },
    ask: <T>(_name: string, subTopic: string) => {
      heard.push(subTopic);
      // The table is read anew at each question, so a test can add an answer later and the next
      // attempt gets it. A topic without an entry yields undefined and its promise stays open,
      // which is how a write is caught halfway.
      const answer = { [WKFileOrder.InitData]: { files: [], errmsg: '' }, ...answers }[subTopic];
      return new Promise<T | undefined>((resolve) => {
        if (answer === undefined) open.push(() => resolve(undefined));
        else resolve(answer as T);
      });
    },
    on: (subTopic, listener) => pushes.event((push) => push.subTopic === subTopic && listener(push.data as never)),
    onLost: lost.event,
    dispose() {},
  };
  const fileConfig = { exportFileCode: 'gb2312' };
  const bridge = new WorkerTaskBridge({ clock, workers, init: () => ({ fileConfig }) as never });
  return {
    ...{ bridge, clock, heard, answers, fileConfig, begun },
    push: (subTopic: string, data: unknown) => pushes.fire({ subTopic, data }),
    end() {
      // Open questions are given up before the loss is told. splice empties the list first, so a
      // question put to the next thread isn't given up along with the old ones.
      for (const giveUp of open.splice(0)) giveUp();
      lost.fire('WKFileOrder');
    },
  };
}

test('results that a thread had not written when it ended are given to the next one', async () => {
  const { bridge, clock, heard, answers, end } = openBridge();
  const written = vi.fn();
  const message = { nos: ['A1', 'A2'] } as unknown as ResultMessage;
  void bridge.writeFoResult(message).then(written);
  await vi.waitFor(() => expect(heard).toEqual([WKFileOrder.InitData, WKFileOrder.WriteResult]));
  expect(bridge.unwrittenRows).toBe(2);
  answers[WKFileOrder.WriteResult] = true;
  end();
  // Each poll moves the manual clock by a second, since the next attempt hangs on a timer that
  // real time doesn't move.
  await vi.waitFor(() => {
    clock.advance(1000);
    expect(written).toHaveBeenCalled();
  });
  // the new one knows of the day before it hears of a result
  expect(heard.slice(2)).toEqual([WKFileOrder.InitData, WKFileOrder.WriteResult]);
  expect(bridge.unwrittenRows).toBe(0);
});

test('a thread that can’t start is tried again at intervals, and who leaves meanwhile hears what is not written', async () => {
  const { bridge, clock, heard, end } = openBridge();
  void bridge.writeFoResult({ nos: ['A1', 'A2'] } as unknown as ResultMessage);
  await vi.waitFor(() => expect(heard).toContain(WKFileOrder.WriteResult));
  heard.length = 0;
  end();
  // The array is compared after finishWrite has resolved, so the empty list also shows that
  // leaving starts no attempt of its own. The clock has to bring the next one.
  expect([heard, await bridge.finishWrite()]).toEqual([[], '文件单线程已中断，2条反馈未写入']);
  clock.advance(3000);
  expect(heard).toEqual([WKFileOrder.InitData]);
});

test('who ends a scan while the thread is still starting has no scan afterwards', async () => {
  const { bridge, heard } = openBridge();
  const started = bridge.readFileOrderStart({} as ScanStart);
  // The stop comes in the same turn as the start, before InitData is dealt with. The pending start
  // then resolves with an empty message, and ReadFilesStart is not sent.
  bridge.readFileOrderStop();
  expect(await started).toBe('');
  expect(heard).toEqual([WKFileOrder.InitData, WKFileOrder.ReadFilesStop]);
});

const config: FoScanConfig = { filePath: '/orders', scanInterval: '1000', handle: 'start' };

test('a scan runs when its thread has said so, and a thread that ends is never shown as one that scans', async () => {
  const thread = openBridge();
  const warn = vi.fn();
  const scan = new ScanControl({
    ...{ bridge: thread.bridge, mode: () => 'normalMode', isTradeDate: () => true, autoScanProjectIds: () => [] },
    accounts: () => [],
    ...{ maxReadSize: () => 0, userName: () => '', log() {}, report() {}, warn },
  });
  await scan.fileOrderScanControl(config);
  // Asking for a scan is no proof that it runs: the status stays at starting until the thread's
  // own push confirms it.
  expect(scan.status).toBe('starting');
  thread.push(WKFileOrder.AutoScanConfrim, { status: 'start' });
  expect(scan.status).toBe('start');
  thread.push(WKFileOrder.FileScanError, { FoScanError: '/orders无法读取，文件夹不存在' });
  expect([scan.fault, warn.mock.lastCall]).toEqual([
    '/orders无法读取，文件夹不存在',
    ['文件单：/orders无法读取，文件夹不存在'],
  ]);
  thread.end();
  expect([scan.status, scan.fault]).toEqual(['cease', expect.stringContaining('自动扫描已停止')]);
});

test.each([
  [{ filePath: ' ' }, '请输入合法的文件导入路径'],
  [{ scanInterval: '99' }, '扫描间隔小于最小间隔100毫秒'],
  [{ scanInterval: '' }, '扫描间隔小于最小间隔100毫秒'],
  [{}, ''],
])('settings %o are refused with %s', (change, fault) => {
  // Each case is laid over a config that passes by itself, as the last one shows. The second
  // argument is the least interval: 99 fails against 100, and 1000 passes.
  expect(scanFault({ ...config, ...change }, 100)).toBe(fault);
});

test('an outage is noted once in the folder, with its end, and so are records that were lost', () => {
  const [line, lost, back] = [
    new Emitter<boolean>(),
    new Emitter<readonly unknown[]>(),
    new Emitter<readonly unknown[]>(),
  ];
  const lines: string[] = [];
  const host: ConnectionLogHost = {
    ...{ onLine: line.event, onRecordsLost: lost.event, onRecordsBack: back.event, writeErrorLogToDB() {} },
    write: (folder, text) => void lines.push(`${folder} ${text}`),
  };
  const log = new ConnectionLog(host);
  log.init('');
  // This outage comes before setLogPath and leaves no line, but its end does. Of the five events
  // that follow, the first true, the first false and the last true change the state and are
  // written; the repeats are not.
  line.fire(false);
  log.setLogPath('/a');
  for (const isThere of [true, true, false, false, true]) line.fire(isThere);
  lost.fire([]);
  lost.fire([3, 5]);
  back.fire([3]);
  log.close();
  line.fire(false);
  expect(lines).toEqual([
    '/a [00000001]网络连接恢复',
    '/a [99999999]网络连接断开',
    '/a [00000001]网络连接恢复',
    '/a 交易终端数据[3,5]存在缺失',
    '/a 交易终端数据[3]恢复成功',
  ]);
});

test('names the accounts that keep a user from speed mode, where it is them', () => {
  expect([speedModeRefusal(['1', '2']), speedModeRefusal([])]).toEqual([
    expect.stringContaining('projectid = 1、2，'),
    '该用户未开通极速模式，请联系您的客户经理。',
  ]);
});

test('a scan that runs hears of other accounts, and of their rights where these come later', async () => {
  const thread = openBridge();
  // The host's callbacks read these variables at each call, so assigning to them is how accounts
  // and rights change under a running scan.
  let [own, allowed] = [['1001'], ['1001']];
  const scan = new ScanControl({
    ...{ bridge: thread.bridge, mode: () => 'normalMode', isTradeDate: () => true, accounts: () => own },
    ...{
      autoScanProjectIds: () => allowed,
      maxReadSize: () => 0,
      userName: () => '',
      log() {},
      report() {},
      warn() {},
    },
  });
  const begun = () => thread.heard.filter((topic) => topic === WKFileOrder.ReadFilesStart).length;
  const counts: number[] = [];
  const change = async () => {
    await scan.knowAccounts();
    counts.push(begun());
  };
  await change();
  await scan.fileOrderScanControl(config);
  await change();
  own = ['1001', '1002'];
  await change();
  allowed = own;
  await change();
  [own, allowed] = [['1002'], ['1002']];
  await change();
  await scan.fileOrderScanControl({ ...config, handle: 'cease' });
  own = [];
  await change();
  // Before the scan nothing is started: 0. The scan itself makes 1, and unchanged accounts leave
  // it there. A new account makes 2, its right 3, a swap of both 4, and after cease a change
  // starts nothing.
  expect(counts).toEqual([0, 1, 2, 3, 4, 4]);
});

test('who changes how results are written while a scan runs has them so after his accounts have changed, too', async () => {
  const thread = openBridge();
  let own = ['1001'];
  const scan = new ScanControl({
    ...{ bridge: thread.bridge, mode: () => 'normalMode', isTradeDate: () => true, accounts: () => own },
    ...{ autoScanProjectIds: () => own, maxReadSize: () => 0, userName: () => '', log() {}, report() {}, warn() {} },
  });
  const fileConfig = { importFileCode: 'gb2312', exportFileCode: 'gb2312', exportFileMode: 'merge' };
  await scan.fileOrderScanControl({ ...config, fileConfig });
  // The bridge's init returns this same object. The restart has to take the encoding from there:
  // with the config of the first start it would write gb2312 again.
  thread.fileConfig.exportFileCode = 'utf8';
  own = ['1001', '1002'];
  await scan.knowAccounts();
  expect(thread.begun.map((one) => one.fileConfig.exportFileCode)).toEqual(['gb2312', 'utf8']);
});
