import {
  FoProgressStatus,
  fileModeType,
  instr_status_const,
  PB_LBM,
  storeEvent,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { FO_INDEX, InstrChangeCache } from '../../data/common/page-snap-cache';
import { AutoFoMonitor } from '../../files/common/fo-monitor';
import { UNKNOWN_RESULT } from '../../files/common/row-results';
import { WorkerTaskBridge } from '../../files/common/worker-task-bridge';
import { ACCOUNT, instrHeading, OrderFolder } from '../../files/node/order-folder.testing';
import { threadWorkers } from '../../files/node/thread-workers.testing';
import { openDesk, userStore } from './desk.testing';
import { resultsIn, takeFiles, whenCurrent } from './order-files.testing';
import { simulate, type World } from './world.testing';

// Another program drops files of instructions and cancels into a folder, whatever happens to the terminal that takes them. Each row is sent
// once or not at all, and what its result file says of it is so.

const calls = [
  ...[PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI_MIN],
  ...[PB_LBM.INSTR_ORDER_MULTI_MIN, PB_LBM.BATCH_INSTR_CANCEL, PB_LBM.INSTR_ORDER_CANCEL_MULTI_MIN],
];
const { complete, cancel } = FoProgressStatus;

async function openTerminal(
  world: World,
  store: ReturnType<typeof userStore>,
  folder: OrderFolder,
  mode: typeof fileModeType.normalMode | typeof fileModeType.speedMode,
) {
  const { clock, tell } = world;
  const desk = await openDesk(world, store);
  const { cache, requests } = desk;
  const instrs = new InstrChangeCache(async () => '');
  const take = (rows: readonly TradeRow[]) => instrs.instrFilterData(rows.map(({ kid }) => cache.getInstr(kid)!));
  take([...cache.getInstr().values()]);
  cache.on<readonly TradeRow[]>(storeEvent.InstrChange, take);
  const now = () => new Date(clock.now());
  const { workers, close } = threadWorkers({ clock, now });
  const bridge = new WorkerTaskBridge({ clock, workers, init: () => folder.init() });
  const monitor = new AutoFoMonitor({
    ...{ clock, requests, bridge, mode: () => mode, isAutomatic: () => true, errorName: () => '' },
    ...{ serverTime: now, warn: (text: string) => tell(`warned: ${text}`) },
    records: {
      index: instrs.getInstrChangeCache({ funcKey: FO_INDEX }).cacheData,
      getFastFileOrder: (no) => cache.getFastFileOrder(no),
    },
    whenCurrent: () => whenCurrent(world, desk),
    allowedAccounts: () => new Set([ACCOUNT]),
    pace: () => ({ count: 10, ms: 100 }),
    log() {},
  });
  const end = takeFiles(world, monitor, bridge, folder.scan({ isSpeedMode: mode !== fileModeType.normalMode }));
  return {
    monitor,
    async close(isSudden = false) {
      await end();
      await close();
      desk.close(isSudden);
    },
  };
}

simulate('files', async (world) => {
  const { firm, chance, pick, between, tell, pass } = world;
  const { exchange } = firm.practice;
  const folder = new OrderFolder();
  const store = userStore(world);
  const mode = pick([fileModeType.normalMode, fileModeType.normalMode, fileModeType.speedMode]);
  let terminal = await openTerminal(world, store, folder, mode);
  const files = new Map<string, readonly string[]>();
  const numbers: string[] = [];
  const price = (Number(firm.securities.get('1:600000')!['closeprice']) * 0.93).toFixed(2);
  const drop = () => {
    const name = `instr_${files.size + 1}.csv`;
    const nos = Array.from({ length: pick([1, 4, 30]) }, (_, at) => `N${numbers.length + at + 1}`);
    numbers.push(...nos);
    files.set(name, nos);
    tell(`${name}: ${nos[0]} to ${nos.at(-1)}`);
    const group = chance(30) ? `G${files.size}` : '';
    const lines = nos.map((no) => `${ACCOUNT},${no},1,600000,0B,2,,${price},100,${group},${group}`);
    folder.move(name, [`${instrHeading},local_group_no,local_group_name`, ...lines, ''].join('\n'));
  };

  /** What each cancel means, by its number. */
  const cancels = new Map<string, string>();
  const takeBack = () => {
    const meant = numbers.filter(() => chance(20));
    if (!meant.length) return;
    const lines = meant.map((no) => {
      cancels.set(`C${cancels.size + 1}`, no);
      return `C${cancels.size},0,${no},${ACCOUNT}`;
    });
    const name = `cancel_${cancels.size}.csv`;
    tell(`${name}: ${meant.join()}`);
    folder.move(name, ['local_cancel_no,group_flag,local_no,projectid', ...lines, ''].join('\n'));
  };

  for (let step = between(8, 24); step > 0; step--) {
    if (chance(50)) world.harm(calls, ['instr']);
    const what = between(0, 9);
    if (what < 2) {
      await terminal.close(world.isSudden());
      terminal = await openTerminal(world, store, folder, mode);
    } else if (what < 7) drop();
    else if (what < 9) takeBack();
    await pass(pick([100, 1000, 5000, 15_000, 40_000]));
  }
  await world.recover(8 * 60_000);

  const faults: string[] = [];
  const instrsOf = (no: string) => [...exchange.instrs.values()].filter((row) => textOf(row['local_report_no']) === no);
  const results = resultsIn(folder, { instr: 'local_report_no' }, faults);
  const listed = new Map([...terminal.monitor.pageCache.values()].map((file) => [file.name, file]));
  for (const [name, nos] of files) {
    const file = listed.get(name);
    tell(`${name}: ${file?.progressStatus} ${file?.successNum} ${file?.failNum} ${file?.remark}`);
    for (const no of nos) {
      const there = instrsOf(no);
      const told = results.get(no);
      if (there.length > 1) faults.push(`${no} is there ${there.length} times`);
      if (told === undefined && !file?.remark.includes('均未发送') && !results.has(''))
        faults.push(`${no} has no result`);
      if (told?.startsWith('0') && !there.length) faults.push(`${no} was told as done, and isn't there`);
      if (told?.startsWith('999') && !told.includes(UNKNOWN_RESULT) && there.length)
        faults.push(`${no} is there, and was told: ${told}`);
    }
    if (file && ![complete, cancel].some((status) => status === file.progressStatus))
      faults.push(`${name} is ${file.progressStatus}`);
  }
  const outcomes = resultsIn(folder, { cancel: 'local_cancel_no' }, faults);
  const taken = new Set([...cancels].flatMap(([no, meant]) => (outcomes.get(no)?.startsWith('0') ? [meant] : [])));
  for (const [no, meant] of cancels) {
    const told = outcomes.get(no);
    const isThere = instrsOf(meant).some(({ instrstkstatus }) => instrstkstatus !== instr_status_const.canceled);
    if (taken.has(meant) && isThere) faults.push(`${meant} was told as taken back by ${no}, and isn't`);
    const isDoubtful = [...cancels].some(([other, one]) => one === meant && !/^999/.test(outcomes.get(other) ?? ''));
    if (told?.startsWith('999') && !told.includes(UNKNOWN_RESULT) && !isDoubtful && !isThere && instrsOf(meant).length)
      faults.push(`${meant} is taken back, and ${no} was told: ${told}`);
  }
  await terminal.close();
  folder.remove();
  return faults;
});
