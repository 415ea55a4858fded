import type { FileMonitor } from '../common/file-monitor';
import type { WorkerTaskBridge } from '../common/worker-task-bridge';
import type { smallDisk } from './order-folder.testing';

/** What a terminal that runs apart tells of its list. */
export interface ShownFile {
  readonly kid: string;
  readonly name: string;
  readonly progressStatus: string;
  readonly sum: number;
  readonly successNum: number;
  readonly failNum: number;
  readonly remark: string;
}

/** Answers whatever the test says with the files. The test also says when the disks are full. */
export function tellTest(
  monitor: FileMonitor,
  bridge: WorkerTaskBridge,
  disks: readonly ReturnType<typeof smallDisk>[],
): void {
  process.on('message', (message) => {
    const { isFull } = Object(message);
    if (isFull !== undefined) for (const disk of disks) disk.isFull = isFull;
    const files: ShownFile[] = [...monitor.pageCache.values()].map(
      ({ kid, name, progressStatus, sum, successNum, failNum, remark }) => ({
        ...{ kid, name, progressStatus, sum, successNum, failNum, remark },
      }),
    );
    process.send?.({ files, unwritten: bridge.unwrittenRows });
  });
  process.send?.('ready');
}
