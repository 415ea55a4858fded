/*
 * Lets another program drop CSV files of instructions and cancels into a simulated folder, while
 * one or two terminals scan it, restart, and find the folder gone or full. `drop` and `takeBack`
 * note in `numbers` and `cancels` what each row means; `openTerminal` joins the scan, the worker
 * threads and the monitor that sends the rows. After the recovery the result files are read back
 * and compared with the instructions at the exchange and with the file records kept in `seen`.
 * Silence in a result file is accepted only if a file's remark accounts for it.
 */
import {
  FoProgressStatus,
  fileModeType,
  formatDate,
  instr_status_const,
  PB_LBM,
  storeEvent,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { FO_INDEX, InstrChangeCache } from '../../data/common/page-snap-cache';
import type { FileRecord } from '../../files/common/file-orders';
import { AutoFoMonitor } from '../../files/common/fo-monitor';
import { UNKNOWN_RESULT } from '../../files/common/row-results';
import { ScanControl } from '../../files/common/scan-control';
import { WorkerTaskBridge } from '../../files/common/worker-task-bridge';
import { instrHeading } from '../../files/node/order-folder.testing';
import { threadWorkers } from '../../files/node/thread-workers.testing';
import { openDesk, userStore } from './desk.testing';
import { faultsOfResult, resultsIn, takeFiles, whenCurrent } from './order-files.testing';
import { SharedFolder } from './shared-folder.testing';
import { simulate, type World } from './world.testing';

// Another program drops files of instructions and cancels into a folder, whatever happens to the folder and to the terminals that take them.
// Each row is sent once or not at all, and what its result file says of it is so.

const calls = [
  ...[PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI_MIN],
  ...[PB_LBM.INSTR_ORDER_MULTI_MIN, PB_LBM.BATCH_INSTR_CANCEL, PB_LBM.INSTR_ORDER_CANCEL_MULTI_MIN],
];
const { complete, cancel, fail } = FoProgressStatus;
const { normalMode, speedMode, singleFileMode } = fileModeType;
const ACCOUNTS = [1001, 1002];

/**
 * Stays the same through restarts: `renew` builds the next terminal from the same place and the
 * same user store.
 */
interface Place {
  readonly mode: typeof normalMode | typeof speedMode | typeof singleFileMode;
  /** Whose terminal, and where its logs are. */
  readonly account: string;
  readonly logs: string;
  /** By the server's clock. */
  now(): Date;
}

async function openTerminal(
  world: World,
  store: ReturnType<typeof userStore>,
  folder: SharedFolder,
  { mode, account, logs, now }: Place,
) {
  const { clock } = world;
  const tell = (text: string) => world.tell(`${account}: ${text}`);
  const desk = await openDesk(world, store, account);
  const { cache, requests } = desk;
  const instrs = new InstrChangeCache(async () => '');
  const take = (rows: readonly TradeRow[]) => instrs.instrFilterData(rows.map(({ kid }) => cache.getInstr(kid)!));
  // The event below tells of later changes, so the rows that are already in the cache have to be
  // put in first.
  take([...cache.getInstr().values()]);
  cache.on<readonly TradeRow[]>(storeEvent.InstrChange, take);
  const { disk } = folder;
  // The threads open records and results through the folder's own disk, so a folder that is gone
  // or full hits them too.
  const { workers, close } = threadWorkers({ clock, now, openRecord: disk.open, openResult: disk.open });
  // Worked out from the assets at each call, so the monitor and the scan follow when accounts
  // change.
  const projectIds = () => cache.getAsset().map(({ projectid }) => textOf(projectid));
  const init = () => {
    const asset = projectIds().map((projectid) => ({ projectid, combid: `${projectid}0` }));
    return folder.init({ asset, permitCancelProjectIds: projectIds(), userDirPath: logs });
  };
  const bridge = new WorkerTaskBridge({ clock, workers, init });
  const monitor = new AutoFoMonitor({
    ...{ clock, requests, bridge, mode: () => mode, isAutomatic: () => true, errorName: () => '' },
    ...{ serverTime: now, warn: (text: string) => tell(`warned: ${text}`) },
    records: {
      index: instrs.getInstrChangeCache({ funcKey: FO_INDEX }).cacheData,
      getFastFileOrder: (no) => cache.getFastFileOrder(no),
    },
    whenCurrent: () => whenCurrent(world, desk),
    allowedAccounts: () => new Set(projectIds()),
    pace: () => ({ count: 10, ms: 100 }),
    log() {},
  });
  const scan = new ScanControl({
    ...{ bridge, mode: () => mode, isTradeDate: () => true, accounts: projectIds, autoScanProjectIds: projectIds },
    ...{ maxReadSize: () => 0, userName: () => account, log() {}, report() {}, warn: tell },
  });
  cache.on(storeEvent.AssetChange, () => void scan.knowAccounts());
  const { filePath, fileConfig } = folder.scan();
  const begin = () => scan.fileOrderScanControl({ filePath, fileConfig, scanInterval: '2000', handle: 'start' });
  // `begin` is handed over rather than called here, so `takeFiles` decides when the scan starts.
  // What it returns has to be awaited first on closing.
  const end = takeFiles(world, monitor, bridge, begin);
  return {
    files: () => [...monitor.pageCache.values()],
    // Goes from the taking of files to the threads and last to the desk, which the others use. A
    // sudden end also waits for the threads; just the desk is told that it was sudden.
    async close(isSudden = false) {
      await end();
      scan.dispose();
      await close();
      desk.close(isSudden);
    },
  };
}

simulate('files', async (world) => {
  const { firm, chance, pick, between, tell, pass } = world;
  const { exchange } = firm.practice;
  const folder = new SharedFolder(world);
  const mode = pick([normalMode, normalMode, speedMode, singleFileMode]);
  // some days it is nearly midnight
  const ahead = chance(25) ? 14 * 3_600_000 - between(0, 300_000) : 0;
  // The terminals and the file names share this shifted time, so the day changes for both at once.
  // Pauses still run by the world's own clock.
  const now = () => new Date(world.clock.now() + ahead);
  tell(`${mode}, ${now().toTimeString()}`);
  // A second terminal, if there is one, scans the same folder, so both may come upon the same
  // file. Each has its own logs: the 7 at the end of the path gives way to the account.
  const places: Place[] = ['100001', ...(chance(25) ? ['100014'] : [])].map((account) => ({
    ...{ mode, account, now, logs: folder.logs.replace(/7$/, account) },
  }));
  /** A thread that waits for a full disk takes a moment to end. */
  const ended = async (closing: Promise<void>) => {
    let isOver = false;
    void closing.then(() => {
      isOver = true;
    });
    // Lets time pass in steps of 50 ms instead of awaiting `closing`, since what the thread waits
    // for may need that time to pass.
    while (!isOver) await pass(50);
  };
  const seen = new Map<string, FileRecord>();
  const open = async (place: Place) => {
    const store = userStore(world);
    let terminal = await openTerminal(world, store, folder, place);
    const look = () => {
      for (const file of terminal.files()) seen.set(`${place.account} ${file.kid}`, file);
    };
    return {
      look,
      async renew() {
        // Has to come before closing: the next terminal has its own monitor, and what this one
        // knew of its files would be lost to the checks at the end.
        look();
        await ended(terminal.close(world.isSudden(place.account)));
        terminal = await openTerminal(world, store, folder, place);
      },
      close: () => ended(terminal.close()),
    };
  };
  const terminals: Awaited<ReturnType<typeof open>>[] = [];
  for (const place of places) terminals.push(await open(place));

  const numbers = new Map<string, { account: number; group: string; file: string }>();
  const price = (Number(firm.securities.get('1:600000')!['closeprice']) * 0.93).toFixed(2);
  let files = 0;
  const bring = (kind: string, heading: string, lines: readonly string[]) => {
    // In this mode rows are added to one file for each kind and day, and midnight begins a new
    // one. Otherwise each file has a number of its own, counted over both kinds.
    const isGrowing = mode === singleFileMode;
    const name = `${kind}_${isGrowing ? formatDate('yyyyMMdd', now()) : ++files}.csv`;
    if (isGrowing) folder.add(name, heading, lines);
    else folder.bring(name, heading, lines);
    return name;
  };
  const drop = () => {
    // With 4 numbers noted, the next file begins at N5. They are noted after the lines are built,
    // so `size` stays put meanwhile.
    const nos = Array.from({ length: pick([1, 4, 30]) }, (_, at) => `N${numbers.size + at + 1}`);
    const group = chance(30) ? `G${numbers.size}` : '';
    const account = pick(ACCOUNTS);
    const lines = nos.map((no) => `${account},${no},1,600000,0B,2,,${price},100,${group},${group}`);
    const file = bring('instr', `${instrHeading},local_group_no,local_group_name`, lines);
    for (const no of nos) numbers.set(no, { account, group, file });
    tell(`${file}: ${nos[0]} to ${nos.at(-1)} of ${account} ${group}`);
  };

  /** What each cancel means, by its number. */
  const cancels = new Map<string, readonly string[]>();
  const takeBack = () => {
    // Rows of a group are taken back by the group alone. Nothing keeps a row from being chosen
    // again in a later file, so several cancels can mean the same one.
    const meant = [...numbers].filter(([, { group }]) => !group && chance(20)).map(([no]) => no);
    const groups = [...new Set([...numbers.values()].map(({ group }) => group))].filter((group) => group && chance(20));
    if (!meant.length && !groups.length) return;
    const lineFor = (flag: string, no: string, nos: readonly string[]) => {
      // Noted before the line is written, so `size` already counts it: the first cancel is C1 both
      // in the map and in the file.
      cancels.set(`C${cancels.size + 1}`, nos);
      return `C${cancels.size},${flag},${no},${numbers.get(nos[0]!)!.account}`;
    };
    const lines = [
      ...meant.map((no) => lineFor('0', no, [no])),
      ...groups.map((group) => {
        const nos = [...numbers].filter(([, one]) => one.group === group).map(([no]) => no);
        return lineFor('1', group, nos);
      }),
    ];
    const name = bring('cancel', 'local_cancel_no,group_flag,local_no,projectid', lines);
    tell(`${name}: ${[...meant, ...groups].join()}`);
  };

  for (let step = between(8, 24); step > 0; step--) {
    if (chance(50)) world.harm(calls, ['instr'], { uid: 100_001, accounts: ACCOUNTS });
    if (chance(8)) folder.leave(pick([500, 5000, 40_000]));
    if (chance(8)) folder.fill(pick([500, 5000, 40_000]));
    // Below 2 a terminal restarts, 2 to 6 drop instructions, 7 and 8 take some back, and anything
    // higher just lets time pass.
    const what = between(0, 9);
    if (what < 2) await pick(terminals).renew();
    else if (what < 7) drop();
    else if (what < 9) takeBack();
    await pass(pick([100, 1000, 5000, 15_000, 40_000]));
  }
  // As long as the longest trouble a folder can have, so one that began in the last step is over
  // before the recovery.
  await pass(40_000);
  await world.recover(8 * 60_000);

  const faults: string[] = [];
  for (const terminal of terminals) terminal.look();
  for (const { name, progressStatus, successNum, failNum, remark } of seen.values())
    tell(`${name}: ${progressStatus} ${successNum} ${failNum} ${remark}`);
  const instrsOf = (no: string) => [...exchange.instrs.values()].filter((row) => textOf(row['local_report_no']) === no);
  const results = resultsIn(folder, { instr: 'local_report_no' }, faults);
  for (const [no, { file }] of numbers) {
    const there = instrsOf(no);
    // a text that the firm refuses as a whole has one line
    const told = results.get(no) ?? results.get(file);
    const remarks = [...seen.values()].filter(({ name }) => name === file).map(({ remark }) => remark);
    const isSaid = remarks.some((remark) => /未发送|读取失败|没有当时的记录/.test(remark));
    const isDoubtful = remarks.some((remark) => remark.includes('没有当时的记录'));
    // A row without a result needs a remark on its file. If the instruction is there, the remark
    // must say that the record is missing; if it isn't, one about not sending or not reading will
    // do as well.
    if (told === undefined && (there.length ? !isDoubtful : !isSaid))
      faults.push(`${no} has no result, and is there ${there.length} times`);
    faults.push(...faultsOfResult(no, there.length, told));
  }
  for (const { name, progressStatus } of seen.values()) {
    if (![complete, cancel, fail].some((status) => status === progressStatus))
      faults.push(`${name} is ${progressStatus}`);
  }
  const outcomes = resultsIn(folder, { cancel: 'local_cancel_no' }, faults);
  const isDone = (no: string) => outcomes.get(no)?.startsWith('0') === true;
  // True if one instruction of this number isn't canceled, and false if there is none at all. That
  // is why `isBack` below also asks whether there are any.
  const isOpen = (no: string) =>
    instrsOf(no).some(({ instrstkstatus }) => instrstkstatus !== instr_status_const.canceled);
  for (const [no, meant] of cancels) {
    const told = outcomes.get(no);
    for (const one of isDone(no) ? meant : [])
      if (isOpen(one)) faults.push(`${one} was told as taken back by ${no}, and isn't`);
    for (const one of told?.includes('未找到') ? meant : [])
      if (isOpen(one)) faults.push(`${one} is there, and ${no} was told: ${told}`);
    // Another cancel of the same row that has no outcome, or one that doesn't begin with 999, may
    // be what took it back. This cancel can't be blamed for its own answer then.
    const isDoubtful = [...cancels].some(
      ([other, nos]) => nos.some((one) => meant.includes(one)) && !/^999/.test(outcomes.get(other) ?? ''),
    );
    const isBack = meant.every((one) => instrsOf(one).length && !isOpen(one));
    // A fault needs all of it: the outcome begins with 999 without calling the result unknown, no
    // other cancel explains it, and each row that was meant is there and canceled.
    if (told?.startsWith('999') && !told.includes(UNKNOWN_RESULT) && !isDoubtful && isBack)
      faults.push(`${meant} is taken back, and ${no} was told: ${told}`);
  }
  // The terminals end before the folder goes, since their threads may still have files open in it.
  for (const terminal of terminals) await terminal.close();
  folder.remove();
  return faults;
});
