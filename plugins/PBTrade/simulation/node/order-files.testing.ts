import { storeEvent } from '@ob/trade';
import { UNKNOWN_RESULT } from '../../files/common/row-results';
import type { WorkerTaskBridge } from '../../files/common/worker-task-bridge';
import type { OrderFolder } from '../../files/node/order-folder.testing';
import type { Desk } from './desk.testing';
import type { World } from './world.testing';

// A terminal that takes files from a folder, and what it answers there.

type Files = Parameters<Parameters<WorkerTaskBridge['onInit']>[0]>[0]['files'];

interface Monitor {
  addListenerEvent(): void;
  initFoMonitorOBLogData(files: Files): void;
  dispose(): void;
}

const PRESSES_AGAIN = 5000;
/** So long after the records have come, what is made of them is there too. */
const INDEXED = 1000;

export function whenCurrent({ clock }: World, { cache }: Pick<Desk, 'cache'>): Promise<void> {
  return new Promise((resolve) => {
    const look = () => {
      if (cache.recordsState !== 'complete') return;
      listening.dispose();
      clock.after(INDEXED, resolve);
    };
    const listening = cache.on(storeEvent.LoadingProgress, look);
    look();
  });
}

/** Its user begins the scan, and once more where he reads that it hasn't begun. Gives what ends it. */
export function takeFiles(
  { clock, tell }: World,
  monitor: Monitor,
  bridge: WorkerTaskBridge,
  scan: () => Promise<unknown>,
) {
  monitor.addListenerEvent();
  const inited = bridge.onInit(({ files }) => monitor.initFoMonitorOBLogData(files));
  let isOver = false;
  const begin = async () => {
    const { errmsg } = await bridge.sendWKFileOrderInitData();
    if (!errmsg) return scan();
    tell(`no scan: ${errmsg}`);
    clock.after(PRESSES_AGAIN, () => {
      if (!isOver) beginning = begin();
    });
  };
  let beginning = begin();
  return async () => {
    isOver = true;
    monitor.dispose();
    inited.dispose();
    // a real thread ends whatever it does
    await beginning;
  };
}

/** What was answered to each number, which stands in this column of each kind of result file, or to a whole file. */
export function resultsIn(folder: OrderFolder, columns: Record<string, string>, faults: string[]): Map<string, string> {
  const results = new Map<string, string>();
  for (const [kind, column] of Object.entries(columns)) {
    // each day has its own
    for (const name of folder.names().filter((one) => one.startsWith(`result_${kind}`))) {
      const [heading = '', ...lines] = folder.read(name).trimEnd().split(/\r?\n/);
      const at = heading.split(',').indexOf(column);
      for (const line of lines) {
        const cells = line.split(',');
        if (cells[at] && results.has(cells[at])) faults.push(`${cells[at]} has two results`);
        results.set(cells[at] || cells[0]!, cells.slice(-2).join());
      }
    }
  }
  return results;
}

/** What is wrong with what was answered to an instruction. `there`: how often the firm has it. */
export function faultsOfResult(no: string, there: number, told = ''): string[] {
  const isDone = told.startsWith('0');
  const isRefused = told && !isDone && !told.includes(UNKNOWN_RESULT);
  return [
    ...(there > 1 ? [`${no} is there ${there} times`] : []),
    ...(isDone && !there ? [`${no} was told as done, and isn't there`] : []),
    ...(isRefused && there ? [`${no} is there, and was told: ${told}`] : []),
  ];
}
