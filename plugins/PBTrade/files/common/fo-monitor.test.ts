/*
 * Runs whole order and cancel files through AutoFoMonitor against a stub of the firm, and checks
 * what is asked, recorded, written back and warned of. open() builds the monitor on a manual
 * clock; addCache hands it files, wait moves time in small steps, and the lines that arrive
 * through writeFoResult show how rows ended. Many of the cancel tests share a plain object with
 * the records' index and add instructions to it midway, as if these had just come in. How long a
 * cancel waits depends on whether its order is awaited, shown, refused or not heard of yet.
 */
import {
  type Callback,
  PBDicts as F,
  FoProgressStatus,
  instr_status_const,
  type LbmAnswer,
  ManualClock,
  NOT_SENT,
  TIMED_OUT,
  type TradeRow,
} from '@ob/trade';
import { expect, test, vi } from 'vitest';

import type { FileRecord, InstrData, MonitorAnswer, MonitorMessage, ResultMessage } from './file-orders';
import { AutoFoMonitor, type FoMonitorHost } from './fo-monitor';
import { UNKNOWN_RESULT } from './row-results';

const unsent: LbmAnswer = { errcode: NOT_SENT, errmsg: '未连接交易站点', isUnsent: true };

/** A file with one row for each account, in the order of `instrCells`. */
function fileOf(...accounts: string[]): FileRecord {
  const rows = accounts.map((projectid, at) => {
    // The account is the first cell and the row's number the last: the second account gives N1
    // with dataLine 3.
    const data = [projectid, '', '2', '', 10, 100, 0, '1', '600000', '0', '0B', '1', '{}', 0, 0, '{}', `N${at}`];
    return { data, dataLine: at + 2 };
  });
  return {
    ...{ kid: 'process_a_st1', order: 1, name: 'instr_1.csv', type: '1', start: '', start_format: '1', remark: '' },
    ...{ progressStatus: FoProgressStatus.notExec, sum: rows.length, effective: rows.length, invalid: 0 },
    ...{ successNum: 0, failNum: 0, data: { instr: rows, ft: [], combine: {} } satisfies InstrData },
  };
}

function open(answer: (request: TradeRow) => LbmAnswer | Promise<LbmAnswer>, more: Partial<FoMonitorHost> = {}) {
  const clock = new ManualClock(0);
  const written: string[] = [];
  const recorded = vi.fn(async (_told: MonitorMessage): Promise<MonitorAnswer> => ({ errmsg: '' }));
  const asked = vi.fn(answer);
  const warn = vi.fn();
  const requests = {
    async instrOrderMulti(request: TradeRow, callback: Callback) {
      // The answer may be a promise, so a test can hold it back. An errcode goes to the callback's
      // first argument and a success to the second, so both ways of telling an outcome are used.
      const told = await asked(request);
      if (told.errcode) callback(told);
      else callback(null, told);
    },
  } as unknown as FoMonitorHost['requests'];
  const monitor = new AutoFoMonitor({
    ...{ clock, warn, log() {}, mode: () => 'normalMode', isAutomatic: () => true, errorName: () => '' },
    ...{ serverTime: () => new Date(0), whenCurrent: async () => {}, pace: () => ({ count: 10, ms: 100 }) },
    bridge: {
      onFiles: () => ({ dispose() {} }),
      async writeFoResult({ resultObj, nos }: ResultMessage) {
        // A line is the row's number and the last two cells of its result, code and reason. A
        // success reads 'N0 0 ' with a blank at its end, since its reason is empty.
        for (const [at, row] of resultObj.rows.entries()) written.push(`${nos[at]} ${row.slice(-2).join(' ')}`);
      },
      sendMonitorMsg: recorded,
    },
    requests,
    records: { index: { proIdMap: {} }, getFastFileOrder: () => [] },
    allowedAccounts: () => new Set(['1', '2']),
    ...more,
  });
  const wait = async (ms: number) => {
    // The clock goes in steps of 100 ms with a turn of the event loop after each, because promise
    // chains have to settle before the next timer is due. One big advance would give them no turn
    // in between.
    for (let passed = 0; passed < ms; passed += 100) {
      clock.advance(100);
      await new Promise((resolve) => setImmediate(resolve));
    }
  };
  return { monitor, requests, clock, written, recorded, asked, warn, wait };
}

test('nothing of a file is sent before it is on record, and it goes out by itself when that can be written again', async () => {
  const { monitor, recorded, asked, written, wait } = open(() => ({ errcode: 0, errmsg: '' }));
  // Just the first attempt to record fails; after that the mock reports no error again. Until a
  // later attempt succeeds, the file stays at status 1 with the reason as its remark, and no
  // request goes out.
  recorded.mockResolvedValueOnce({ errmsg: '磁盘已满' });
  const file = fileOf('1');
  monitor.addCache({ instr: [file], cancel: [] });
  await wait(1000);
  expect([asked.mock.calls.length, file.progressStatus, file.remark]).toEqual([0, '1', '未下达：磁盘已满']);
  await wait(5000);
  expect([asked.mock.calls.length, file.progressStatus, file.remark, written]).toEqual([1, '2', '', ['N0 0 ']]);
});

test('accounts that may not order by themselves are refused here, and the firm’s reasons have its own names', async () => {
  const refuse = () => ({ errcode: -7, errmsg: '可用资金不足' });
  const { monitor, asked, written, warn, wait } = open(refuse, { errorName: (errno) => (errno === -7 ? '1007' : '') });
  monitor.addCache({ instr: [fileOf('1', '3')], cancel: [] });
  await wait(4000);
  expect(asked).toHaveBeenCalledTimes(1);
  // Account 3 is not in the allowed set, so N1 is refused without a request and written before N0,
  // whose refusal has to come from the firm. errorName turns -7 into 1007.
  expect(written).toEqual(['N1 999 该产品的资产单元ID:3，不允许自动执行', 'N0 1007 可用资金不足']);
  expect(warn.mock.calls).toEqual([[expect.stringMatching(/^文件单instr_1\.csv有2条指令未成功/)]]);
  monitor.addCache({ instr: ['a', 'b'].map((kid) => ({ ...fileOf('1'), kid })), cancel: [] });
  await wait(4000);
  expect(warn).toHaveBeenLastCalledWith(expect.stringMatching(/^2个文件单有2条指令未成功：instr_1\.csv /));
});

test('who leaves sends no more of a file: its other rows say so at once, and the next file may go', async () => {
  const { monitor, clock, asked, written, wait } = open(
    () => new Promise((resolve) => clock.after(1000, () => resolve({ errcode: 0, errmsg: '' }))),
  );
  monitor.addCache({ instr: [fileOf(...Array<string>(60).fill('1'))], cancel: [] });
  await wait(300);
  monitor.stop();
  await wait(100);
  // Sixty rows are more than may be open at once: 50 requests wait for their answers, and the ten
  // not yet sent are refused within 100 ms of the stop.
  expect([asked.mock.calls.length, written.length]).toEqual([50, 10]);
  expect(written[0]).toMatch('未发送：用户已退出');
  await wait(2000);
  expect([asked.mock.calls.length, written.length]).toEqual([50, 60]);
  // stop ends what was in hand, not the monitor: a file added later still goes out, as request 51.
  monitor.addCache({ instr: [{ ...fileOf('1'), kid: 'next' }], cancel: [] });
  await wait(2000);
  expect([asked.mock.calls.length, monitor.unfinished]).toEqual([51, { waiting: 0, processing: 0 }]);
});

test('files that wait behind others are not recorded as being sent', async () => {
  const answers: (() => void)[] = [];
  const { monitor, recorded, asked, wait } = open(
    () => new Promise((resolve) => answers.push(() => resolve({ errcode: 0, errmsg: '' }))),
  );
  const files = Array.from({ length: 8 }, (_, at) => ({
    ...fileOf(...Array<string>(20).fill('1')),
    kid: `file ${at}`,
  }));
  monitor.addCache({ instr: files, cancel: [] });
  await wait(2000);
  const told = () => recorded.mock.calls.flatMap(([{ datas }]) => datas);
  const begun = () => told().flatMap(({ kid, progressStatus }) => (progressStatus === '5' ? [kid] : []));
  // No answer has come, so 50 requests are open: 20 each for files 0 and 1, and ten for file 2.
  // File 3 has sent nothing and must not be recorded as begun.
  expect(begun()).toEqual(['file 0', 'file 1', 'file 2']);
  // Thirty answers free thirty places. Ten go to the rest of file 2 and twenty to file 3, so file
  // 4 still can't begin.
  for (const answer of answers.splice(0, 30)) answer();
  await wait(1000);
  expect(begun().slice(3)).toEqual(['file 3']);
  monitor.stop();
  for (let turn = 0; turn < 5; turn++) {
    for (const answer of answers.splice(0)) answer();
    await wait(1000);
  }
  expect([asked.mock.calls.length, monitor.unfinished]).toEqual([80, { waiting: 4, processing: 0 }]);
});

test('who stays after all decides about files that were held back, while new ones go out by themselves', async () => {
  const answers: (() => void)[] = [];
  const { monitor, asked, wait } = open(
    () => new Promise((resolve) => answers.push(() => resolve({ errcode: 0, errmsg: '' }))),
  );
  // The first file has 60 rows and fills the 50 places. The others have one row each and find no
  // place until answers come.
  const files = ['full', 'held back', 'new'].map((kid, at) => ({
    ...fileOf(...Array<string>(at ? 1 : 60).fill('1')),
    kid,
  }));
  monitor.addCache({ instr: files.slice(0, 2), cancel: [] });
  await wait(1000);
  monitor.stop();
  monitor.addCache({ instr: files.slice(2), cancel: [] });
  await wait(1000);
  for (let turn = 0; turn < 3; turn++) {
    for (const answer of answers.splice(0)) answer();
    await wait(1000);
  }
  expect(files.map(({ progressStatus }) => progressStatus)).toEqual(['2', '1', '2']);
  expect(asked).toHaveBeenCalledTimes(51);
});

test('what waited for a line in vain says so, and the rest of its file isn’t tried at other prices', async () => {
  const { monitor, clock, asked, written, wait } = open(
    () => new Promise((resolve) => clock.after(9000, () => resolve(unsent))),
  );
  monitor.addCache({ instr: [fileOf(...Array<string>(60).fill('1'))], cancel: [] });
  await wait(12_000);
  // The first 50 requests hold their places until 9000 ms. Their unsent answers then stop the
  // remaining ten, which are written as not sent without being tried.
  expect(asked).toHaveBeenCalledTimes(50);
  expect([written.length, new Set(written.map((line) => line.split(' ').slice(1).join(' ')))]).toEqual([
    60,
    new Set(['999 未发送：未连接交易站点', '999 未发送：连接中断']),
  ]);
});

test('a cancel waits for the instruction that was dropped before it, and takes back no earlier one of its number', async () => {
  const instr = (startTime: string) => ({
    kid: startTime,
    projectid: '1',
    instr_filename: { name: 'instr_1.csv', startTime },
  });
  // The index holds this very object, so an entry added later is seen when the cancel looks again,
  // which it does every 200 ms.
  const known: Record<string, TradeRow> = { 0: instr('0') };
  const proIdMap = { 1: { local_report_no: { N0: known }, local_group_no: {} } };
  const cancelled: unknown[] = [];
  const { monitor, requests, clock, written, wait } = open(
    () => new Promise((resolve) => clock.after(8000, () => resolve({ errcode: 0, errmsg: '' }))),
    { records: { index: { proIdMap }, getFastFileOrder: () => [] } },
  );
  requests.batchCancelFoInstr = ({ ori_paramvalue }, callback) => {
    cancelled.push(JSON.parse(String(ori_paramvalue)).FileTrade.cancel_filename.startTime);
    callback?.(null, { errcode: 0, errmsg: '' });
  };
  const data = [{ local_cancel_no: 'C', group_flag: '0', local_no: 'N0', projectid: '1' }];
  monitor.addCache({
    instr: [fileOf('1')],
    cancel: [{ ...fileOf('1'), kid: 'cancel', name: 'cancel_1.csv', type: '2', data }],
  });
  await wait(9000);
  // The answer came at 8000 ms, but the new instruction doesn't show yet. While an order is
  // awaited the start of the wait is reset, so the 5 s count from the answer and last until about
  // 13,000 ms. The old N0 is left alone meanwhile.
  expect(cancelled).toEqual([]);
  known['1'] = instr('1');
  await wait(1000);
  expect([cancelled, written]).toEqual([['1'], ['N0 0 ', 'C 0 ']]);
});

test('a cancel that has come before its order was written takes it back all the same', async () => {
  const known: Record<string, TradeRow> = {};
  const proIdMap = { 1: { local_report_no: { N0: known }, local_group_no: {} } };
  const place = () => {
    known['1'] = { kid: '1', projectid: '1', instr_filename: { name: 'instr_1.csv', startTime: '1' } };
    return { errcode: 0, errmsg: '' };
  };
  const { monitor, requests, written, wait } = open(place, {
    records: { index: { proIdMap }, getFastFileOrder: () => [] },
  });
  requests.batchCancelFoInstr = (_request, callback) => callback?.(null, { errcode: 0, errmsg: '' });
  const data = [{ local_cancel_no: 'C', group_flag: '0', local_no: 'N0', projectid: '1' }];
  monitor.addCache({ cancel: [{ ...fileOf('1'), kid: 'cancel', name: 'cancel_1.csv', type: '2', data }] });
  // Neither a record nor a placed order of that number is known, so the cancel waits up to 15 s
  // instead of 5 s. After 9000 ms it is still looking.
  await wait(9000);
  expect(written).toEqual([]);
  monitor.addCache({ instr: [fileOf('1')] });
  await wait(2000);
  expect(written).toEqual(['N0 0 ', 'C 0 ']);
});

test('a cancel of an order that was refused doesn’t wait for the next one of its number, which is meant to stay', async () => {
  const known: Record<string, TradeRow> = {};
  const answers = [
    { errcode: -7, errmsg: '可用资金不足' },
    { errcode: 0, errmsg: '' },
  ];
  const { monitor, requests, written, wait } = open(() => answers.shift()!, {
    records: {
      index: { proIdMap: { 1: { local_report_no: { N0: known }, local_group_no: {} } } },
      getFastFileOrder: () => [],
    },
  });
  requests.batchCancelFoInstr = (_request, callback) => callback?.(null, { errcode: 0, errmsg: '' });
  const data = [{ local_cancel_no: 'C', group_flag: '0', local_no: 'N0', projectid: '1' }];
  monitor.addCache({ instr: [fileOf('1')] });
  await wait(1000);
  monitor.addCache({ cancel: [{ ...fileOf('1'), kid: 'cancel', name: 'cancel_1.csv', type: '2', data }] });
  // The refused order has made its number known, so the cancel waits 5 s and has failed by the end
  // of these 8 s. With the 15 s for an unknown number it would still be looking when the next N0
  // arrives, and would take that one back.
  await wait(8000);
  known['2'] = { kid: '2', projectid: '1', instr_filename: { name: 'instr_2.csv', startTime: '2' } };
  monitor.addCache({ instr: [{ ...fileOf('1'), kid: 'again', name: 'instr_2.csv', start_format: '2' }] });
  await wait(10_000);
  expect(written.map((line) => line.slice(0, 5))).toEqual(['N0 99', 'C 999', 'N0 0 ']);
});

test.each<[string, Partial<InstrData>]>([
  ['the firm has refused', {}],
  ['had something wrong', { instr: [], refused: [{ projectid: '1', no: 'N0' }] }],
])('a cancel of an order that %s leaves the one of its number from an earlier file', async (_name, rows) => {
  const old = { kid: '1', projectid: '1', instr_filename: { name: 'instr_1.csv', startTime: '1' } };
  const proIdMap = { 1: { local_report_no: { N0: { 1: old } }, local_group_no: {} } };
  const { monitor, requests, written, wait } = open(() => ({ errcode: -7, errmsg: '可用资金不足' }), {
    records: { index: { proIdMap }, getFastFileOrder: () => [] },
  });
  const cancelled = vi.fn();
  requests.batchCancelFoInstr = cancelled;
  const file = { ...fileOf('1'), kid: 'again', name: 'instr_2.csv', start_format: '2' };
  // In the second case the row never reaches the firm, yet its number has to count as used:
  // refused rows are entered among the placed ones and ended at once.
  monitor.addCache({ instr: [{ ...file, data: { ...(file.data as InstrData), ...rows } }] });
  await wait(1000);
  const data = [{ local_cancel_no: 'C', group_flag: '0', local_no: 'N0', projectid: '1' }];
  monitor.addCache({ cancel: [{ ...fileOf('1'), kid: 'cancel', name: 'cancel_1.csv', type: '2', data }] });
  await wait(8000);
  // The record of N0 belongs to instr_1.csv, while the newest use of the number is the refused row
  // of instr_2.csv. Nothing shows of the newest, so after 5 s the cancel fails rather than fall
  // back on the older one.
  expect([cancelled.mock.calls, written.at(-1)]).toEqual([[], 'C 999 未找到本地编号为N0的最新指令，未撤单']);
});

test.each([
  ['waits for all of them', 2000, '0 '],
  ['says how many of them are left where they don’t come', 60_000, '999 3条中1条未撤单：指令尚未到达'],
])('a cancel of a group whose instructions come one after the other %s', async (_name, late, told) => {
  const instr = (kid: string) => ({ kid, projectid: '1', instr_filename: { name: 'instr_1.csv', startTime: '1' } });
  const known: Record<string, TradeRow> = { a: instr('a'), b: instr('b') };
  const proIdMap = { 1: { local_report_no: {}, local_group_no: { G: known } } };
  const { monitor, requests, clock, written, wait } = open(() => ({ errcode: 0, errmsg: '' }), {
    records: { index: { proIdMap }, getFastFileOrder: () => [] },
  });
  const cancelled: number[] = [];
  requests.batchCancelFoInstr = ({ instrstk }, callback) => {
    cancelled.push((instrstk as { rows: unknown[] }).rows.length);
    callback?.(null, { errcode: 0, errmsg: '' });
  };
  // Two of the three instructions show from the start. With c at 2000 ms, three are cancelled.
  // With c at 60,000 ms the cancel leaves after 5 s with two, and the missing one is added to both
  // counts: 2 + 1 = 3 in all, 0 + 1 = 1 left.
  clock.after(late, () => {
    known['c'] = instr('c');
  });
  const file = fileOf('1', '1', '1');
  const { instr: rows } = file.data as InstrData;
  const group = { projectids: { 1: rows.map(({ data }) => data) }, dataLines: { 1: [2, 3, 4] } };
  const data = [{ local_cancel_no: 'C', group_flag: '1', local_no: 'G', projectid: '1' }];
  monitor.addCache({
    instr: [{ ...file, data: { instr: [], ft: [], combine: { G: group } } }],
    cancel: [{ ...fileOf('1'), kid: 'cancel', name: 'cancel_1.csv', type: '2', data }],
  });
  await wait(8000);
  expect([cancelled, written.at(-1)]).toEqual([[late > 8000 ? 2 : 3], `C ${told}`]);
});

test('a cancel of a group of which the firm has refused a part takes back the rest, and no earlier use of its number', async () => {
  const instr = (kid: string, startTime: string) => ({
    ...{ kid, projectid: '1', instr_filename: { name: 'instr_1.csv', startTime } },
  });
  const known: Record<string, TradeRow> = { old: instr('old', '0') };
  const proIdMap = { 1: { local_report_no: {}, local_group_no: { G: known } } };
  const answers: LbmAnswer[] = [
    { errcode: 0, errmsg: '' },
    { errcode: -7, errmsg: '算法未开通' },
  ];
  const { monitor, requests, clock, written, wait } = open(() => answers.shift()!, {
    records: { index: { proIdMap }, getFastFileOrder: () => [] },
  });
  const cancelled = vi.fn();
  requests.batchCancelFoInstr = (request, callback) => {
    cancelled(JSON.stringify(request));
    callback?.(null, { errcode: 0, errmsg: '' });
  };
  clock.after(2000, () => {
    known['new'] = instr('new', '1');
  });
  const file = fileOf('1', '1');
  const [shares, other] = (file.data as InstrData).instr.map(({ data }) => data);
  // The added cell gives the second row a request of its own, so the group gets two answers: N0 is
  // placed and N1 refused.
  const group = { projectids: { 1: [shares!, [...other!, 'TWAP']] }, dataLines: { 1: [2, 3] } };
  const data = [{ local_cancel_no: 'C', group_flag: '1', local_no: 'G', projectid: '1' }];
  monitor.addCache({
    instr: [{ ...file, data: { instr: [], ft: [], combine: { G: group } } }],
    cancel: [{ ...fileOf('1'), kid: 'cancel', name: 'cancel_1.csv', type: '2', data }],
  });
  await wait(1500);
  // The index has nothing but the old use of G, so no cancel has left. The refused row isn't
  // waited for: once the new instruction shows at 2000 ms the group is whole, and the cancel goes
  // before its 5 s are over.
  expect([cancelled.mock.calls, written]).toEqual([[], ['N0 0 ', 'N1 999 算法未开通']]);
  await wait(3000);
  expect([cancelled.mock.calls.length, written.at(-1)]).toEqual([1, 'C 0 ']);
});

test('a cancel of what an earlier run has placed waits for the day’s records: a part of a group would stay', async () => {
  const instr = (kid: string) => ({ kid, projectid: '1', instr_filename: { name: 'instr_1.csv', startTime: '1' } });
  const known: Record<string, TradeRow> = { a: instr('a') };
  const proIdMap = { 1: { local_report_no: {}, local_group_no: { G: known } } };
  let complete = () => {};
  const { monitor, requests, written, wait } = open(() => ({ errcode: 0, errmsg: '' }), {
    records: { index: { proIdMap }, getFastFileOrder: () => [] },
    // The test decides when the day's records are complete. Until the cancel has asked for them,
    // complete does nothing.
    whenCurrent: () => new Promise((resolve) => (complete = resolve)),
  });
  const cancelled: number[] = [];
  requests.batchCancelFoInstr = ({ instrstk }, callback) => {
    cancelled.push((instrstk as { rows: unknown[] }).rows.length);
    callback?.(null, { errcode: 0, errmsg: '' });
  };
  const data = [{ local_cancel_no: 'C', group_flag: '1', local_no: 'G', projectid: '1' }];
  monitor.addCache({ cancel: [{ ...fileOf('1'), kid: 'cancel', name: 'cancel_1.csv', type: '2', data }] });
  // G was not placed in this run, so the cancel first waits for the day's records, at most 30 s.
  // After 9000 ms just one instruction shows; a cancel sent now would leave b standing.
  await wait(9000);
  known['b'] = instr('b');
  complete();
  await wait(1000);
  expect([cancelled, written]).toEqual([[2], ['C 0 ']]);
});

test('a cancel of a group whose answer is lost is told as done when the records show it of each, not of the first', async () => {
  const instr = (kid: string, more = {}) => ({
    ...{ kid, projectid: '1', instr_filename: { name: 'instr_1.csv', startTime: '1' } },
    ...{ [F.FN_INSTRSTKSTATUS]: instr_status_const.valid, [F.FN_INSTRQTY]: 100, [F.FN_MATCHQTY]: 0, ...more },
  });
  const taken = { [F.FN_LOCAL_CANCEL_NO]: 'C', [F.FN_INSTRSTKSTATUS]: instr_status_const.canceled };
  // The whole quantity of c is matched, 100 of 100, so nothing of it is left to take back, and it
  // must not keep the cancel from being told as done.
  const known: Record<string, TradeRow> = { a: instr('a'), b: instr('b'), c: instr('c', { [F.FN_MATCHQTY]: 100 }) };
  const proIdMap = { 1: { local_report_no: {}, local_group_no: { G: known } } };
  const { monitor, requests, written, wait } = open(() => ({ errcode: 0, errmsg: '' }), {
    records: { index: { proIdMap }, getFastFileOrder: () => [] },
  });
  requests.batchCancelFoInstr = (_request, callback) => callback?.({ errcode: TIMED_OUT, errmsg: '' } as never);
  const data = [{ local_cancel_no: 'C', group_flag: '1', local_no: 'G', projectid: '1' }];
  monitor.addCache({ cancel: [{ ...fileOf('1'), kid: 'cancel', name: 'cancel_1.csv', type: '2', data }] });
  known['a'] = instr('a', taken);
  await wait(5000);
  // So far a alone carries the cancel's number. A look at the first instruction only would already
  // have told the group as done.
  expect(written).toEqual([]);
  known['b'] = instr('b', taken);
  await wait(2000);
  expect(written).toEqual(['C 0 ']);
});

test('a cancel of a group whose answer is lost isn’t told as done while a part of the group has never shown', async () => {
  const instr = { kid: 'a', projectid: '1', instr_filename: { name: 'instr_1.csv', startTime: '1' } };
  const known: Record<string, TradeRow> = { a: instr };
  const proIdMap = { 1: { local_report_no: {}, local_group_no: { G: known } } };
  const { monitor, requests, written, wait } = open(() => ({ errcode: 0, errmsg: '' }), {
    records: { index: { proIdMap }, getFastFileOrder: () => [] },
  });
  requests.batchCancelFoInstr = (_request, callback) => {
    // The instruction that shows is cancelled before the timeout is told, so the records by
    // themselves would suggest success.
    known['a'] = { ...instr, [F.FN_LOCAL_CANCEL_NO]: 'C', [F.FN_INSTRSTKSTATUS]: instr_status_const.canceled };
    callback?.({ errcode: TIMED_OUT, errmsg: '' } as never);
  };
  const file = fileOf('1', '1');
  const { instr: rows } = file.data as InstrData;
  const group = { projectids: { 1: rows.map(({ data }) => data) }, dataLines: { 1: [2, 3] } };
  const data = [{ local_cancel_no: 'C', group_flag: '1', local_no: 'G', projectid: '1' }];
  monitor.addCache({
    instr: [{ ...file, data: { instr: [], ft: [], combine: { G: group } } }],
    cancel: [{ ...fileOf('1'), kid: 'cancel', name: 'cancel_1.csv', type: '2', data }],
  });
  await wait(10_000);
  // The group had two rows but one record, so one is missing. Without an answer to go by, that
  // makes the result unknown, whatever the records say of the other.
  expect(written.at(-1)).toBe(`C 999 ${UNKNOWN_RESULT}`);
});

test('a cancel doesn’t wait behind new instructions, unless it means one of them', async () => {
  const answers: (() => void)[] = [];
  const instr = { kid: 'k', projectid: '1', instr_filename: { name: 'instr_1.csv', startTime: '0' } };
  const proIdMap = { 1: { local_report_no: { OLD: { k: instr } }, local_group_no: {} } };
  const { monitor, requests, written, wait } = open(
    () => new Promise((resolve) => answers.push(() => resolve({ errcode: 0, errmsg: '' }))),
    { records: { index: { proIdMap }, getFastFileOrder: () => [] } },
  );
  requests.batchCancelFoInstr = (_request, callback) => callback?.(null, { errcode: 0, errmsg: '' });
  const files = [0, 1].map((at) => ({ ...fileOf(...Array<string>(60).fill('1')), kid: `file ${at}` }));
  const cancelOf = (local_no: string) => ({
    ...{ ...fileOf('1'), kid: `cancel ${local_no}`, name: 'cancel_1.csv', type: '2' as const },
    data: [{ local_cancel_no: `C-${local_no}`, group_flag: '0', local_no, projectid: '1' }],
  });
  // OLD is in the records and in neither file, so its cancel can go at once. N3 is a row of these
  // files whose order is still awaited, so its cancel stays back.
  monitor.addCache({ instr: files, cancel: [cancelOf('OLD'), cancelOf('N3')] });
  await wait(2000);
  // Orders hold their 50 places without an answer and C-OLD still gets through, because cancels
  // are asked in a lane of their own.
  expect([answers.length, written]).toEqual([50, ['C-OLD 0 ']]);
});
