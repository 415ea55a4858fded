/*
 * Checks the task file from both ends. The first test takes records through `taskDetails` and the
 * column list to finished lines. The second runs `TaskExport` on a manual clock against a host
 * whose `details` and `errmsg` are switched between steps, and counts what was sent, warned and
 * logged.
 */
import { Emitter, ManualClock, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { cellsOf, headingOf } from './export-columns';
import type { QueriedData } from './live-exports';
import { taskDetails } from './task-details';
import { TaskExport } from './task-export';

const task = {
  ...{ projectid: 1001, local_task_no: 'T1', strategy_status: '8', stkid: '600000SS', create_time: 93001, qty: 300 },
  ...{ last_trigger_time: 100000, instr_sno: 7, param_value: 'RISE(600000SS)>=3.5%', remark: '' },
};

test('a task is told with what it waited for and what has been traded for it', () => {
  // As plain text 95959 would sort behind 100102. The trade time must be 10:01:02, which needs the
  // leading zero.
  const matches = [
    { matchqty: 100, matchtime: 95959 },
    { matchqty: 200, matchtime: 100102 },
  ];
  // `changed` has the number of `waiting` and comes before it in the map, so it is the one
  // replaced and only two rows remain. Were the order turned round, both would be shown.
  const waiting = { ...task, local_task_no: 'T2', last_trigger_time: 0, instr_sno: 0, strategy_status: '4' };
  const changed = { ...waiting, strategy_status: 'a' };
  const rows = taskDetails({
    getConditionOrder: () => new Map<string, TradeRow>(Object.entries({ 1: task, 2: changed, 3: waiting })),
    instrsOf: (no) => (no === 7 ? [{ kid: '7_0', remark: '' }] : []),
    getMatchByInstrkid: () => matches,
  });
  expect(headingOf('task_detail')).toBe(
    'projectid,local_task_no,status,recv_time,triggle_time,local_report_no,order_msg,trade_time,trade_amount,stkcode,market,trggle_type,trggle_amount,buy_amount',
  );
  expect(rows.map((row) => cellsOf('task_detail', false)(row).join())).toEqual([
    '1001,T1,8,09:30:01,10:00:00,7,,10:01:02,300,600000,1,RISE>=,3.5,300',
    '1001,T2,4,09:30:01,,,,,0,600000,1,RISE>=,3.5,300',
  ]);
});

test('the file follows what becomes of tasks while it is wanted, and is tried again when it could not be written', async () => {
  const clock = new ManualClock(0);
  const changed = new Emitter<void>();
  const sent: (readonly [number, QueriedData['exportSource']])[] = [];
  const [warnings, logged]: [string[], string[]] = [[], []];
  let errmsg = '';
  let details: TradeRow[] | undefined;
  const exporter = new TaskExport({
    ...{ clock, onChange: changed.event, details: () => details, fundids: () => [1], log: (text) => logged.push(text) },
    handOver: async () => ({ status: 'cease', errmsg: '' }),
    async send({ exportSource }) {
      sent.push([clock.passed(), exportSource]);
      return { status: 'cease', errmsg, written: errmsg ? [] : ['已写'] };
    },
    warn: (text) => warnings.push(text),
  });
  // Small steps, with a turn of the event loop after each, let a write that awaits the host finish
  // before the next timer is due.
  const pass = async (ms: number) => {
    for (let passed = 0; passed < ms; passed += 100) {
      clock.advance(100);
      await new Promise((resolve) => setImmediate(resolve));
    }
  };
  exporter.follow({ filePath: '/tasks', fileCode: 'utf8' });
  await pass(3000);
  // what was there isn't replaced by a part of the day
  expect([sent.length, warnings]).toEqual([0, []]);
  await pass(60_000);
  // `splice(0)` also empties the list, so the later check sees new warnings only.
  expect([sent.length, warnings.splice(0)]).toEqual([0, ['策略单实时导出：交易记录尚未加载完整，暂不能导出']]);
  details = [];
  await pass(5000);
  // Several looks have passed, but nothing changed after the first write, so one is enough.
  expect(sent.length).toBe(1);
  errmsg = '被占用';
  changed.fire();
  await pass(2000);
  // A failed write counts as a change and is tried at each look: three more here. The same fault
  // is warned of once.
  expect([sent.length, warnings]).toEqual([4, ['策略单实时导出：被占用']]);
  errmsg = '';
  // somebody may have taken the file away
  await pass(12_000);
  // One try that succeeds, then one more after ten quiet seconds: 4 + 2 = 6.
  expect(sent.length).toBe(6);
  // The first entry tells of the start and is left out. Three failures for one reason leave a
  // single line.
  expect(logged.slice(1)).toEqual(['已写', '被占用', '已写', '已写']);
  // From here neither a change nor time may cause a write.
  exporter.follow(undefined);
  changed.fire();
  await pass(12_000);
  expect(sent.length).toBe(6);
  exporter.dispose();
});
