/*
 * Gives tests a temporary order folder, a thread to read it and a disk that can fail.
 * `OrderFolder` also builds the init and scan settings that point to its own paths. `TestThread`
 * runs a `FileOrderThread` without a worker and sorts what it pushes into plain fields.
 * `smallDisk` hands out an `open` whose files can break off in the middle of a write, governed by
 * switches on the same object.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { type FileHandle, open } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { systemClock } from '@ob/trade';
import { orderDesk } from '../common/file-desks';
import type { FileBatch, FileOrderInit, FileRecord, ScanError, ScanStart, ScanState } from '../common/file-orders';
import { type FileOrderHost, FileOrderThread } from './file-order-thread';

// A folder that orders are dropped into, and the thread that reads it.

export const [ACCOUNT, OTHER_ACCOUNT] = ['1001', '1002'];
export const DAY = '20240305';

export class OrderFolder {
  /**
   * Initializers run from the top, so `root` has to stay above the two paths built on it.
   */
  readonly root = mkdtempSync(join(tmpdir(), 'order-files-'));
  readonly path = join(this.root, 'orders');
  readonly logs = join(this.root, 'log', DAY, 'user', '7');

  constructor() {
    mkdirSync(this.path);
  }

  /** As most programs do: under another name first. */
  drop(name: string, text: string | Buffer): void {
    writeFileSync(join(this.path, name), text);
  }

  /** Written elsewhere first, and whole when it comes. */
  move(name: string, text: string): void {
    writeFileSync(join(this.path, 'new'), text);
    // A rename within one folder is a single step, and it replaces a file that already has this
    // name.
    renameSync(join(this.path, 'new'), join(this.path, name));
  }

  /**
   * Lists subfolders such as `done` as well, and sorts because the order of a directory listing
   * isn't guaranteed.
   */
  names(folder = ''): string[] {
    return readdirSync(join(this.path, folder))
      .filter((name) => !name.startsWith('.'))
      .sort();
  }

  read(name: string): string {
    return readFileSync(join(this.path, name), 'utf8');
  }

  remove(): void {
    rmSync(this.root, { recursive: true, force: true });
  }

  /**
   * `more` replaces whole fields: an `asset` given here takes the place of both accounts and isn't
   * merged with them.
   */
  init(more: Partial<FileOrderInit> = {}): FileOrderInit {
    return {
      asset: [ACCOUNT, OTHER_ACCOUNT].map((projectid) => ({ projectid, combid: `${projectid}0` })),
      ...{ PB_USERINFO: { uname: '王经理' }, permitCancelProjectIds: [ACCOUNT], bfCacheDequeueNum: 10 },
      ...{ bfCacheDequeueTime: 100, userDirPath: this.logs, algoComp: [] },
      ...more,
    };
  }

  scan(more: Partial<ScanStart> = {}): ScanStart {
    return {
      ...{ filePath: this.path, scanInterval: 0, isSpeedMode: false, isSingleFileMode: false, isTradeDate: true },
      fileConfig: { importFileCode: 'utf8', exportFileCode: 'utf8', exportFileMode: 'merge' },
      autoScanProjectIds: [ACCOUNT, OTHER_ACCOUNT],
      ...more,
    };
  }
}

/** A thread without its worker, and what it has told its window. */
export class TestThread {
  readonly files: FileRecord[] = [];
  trouble = '';
  scanState = '';
  readonly thread: FileOrderThread;
  /**
   * Month 2 is March, so this is 09:30 on `DAY`. The thread's host calls it through `this`, so a
   * test can assign another function at any time.
   */
  now = () => new Date(2024, 2, 5, 9, 30);

  /**
   * `host` is spread last. A `push` given in it replaces the one below, and the fields above then
   * stay as they are.
   */
  constructor(host: Partial<FileOrderHost> = {}, desk = orderDesk) {
    this.thread = new FileOrderThread(
      {
        ...{ clock: systemClock, now: () => this.now() },
        push: (subTopic, data) => {
          // The round trip through JSON makes a copy, so later changes to the thread's own objects
          // don't reach what a test holds.
          const told: unknown = JSON.parse(JSON.stringify(data));
          if (subTopic === desk.topics.ReadFiles) {
            this.files.push(...Object.values(told as FileBatch).flat());
          }
          if (subTopic === desk.topics.AutoScanConfrim) this.scanState = (told as ScanState).status;
          if (subTopic === desk.topics.FileScanError) this.trouble = (told as ScanError).FoScanError;
        },
        ...host,
      },
      desk,
    );
  }

  /** Results for all rows of a file of instructions. */
  tell({ kid, name }: Pick<FileRecord, 'kid' | 'name'>, nos: readonly string[], result = '0'): Promise<true> {
    // Each row below gives its values in the order of these keys.
    const keys = ['instr_filename', 'local_report_no', 'projectid', 'result'];
    const rows = nos.map((no) => [name, no, ACCOUNT, result]);
    return this.thread.writeResult({ type: 'instr', kid, nos, resultObj: { keys, rows } });
  }
}

export const instrHeading = 'projectid,local_report_no,market,stkcode,bsflag,price_mode,price_type,price,qty';

export function instrText(nos: readonly string[], projectid = ACCOUNT): string {
  // The empty last item ends the text with a line break; without numbers the heading alone
  // remains.
  return [instrHeading, ...nos.map((no) => `${projectid},${no},1,600000,0B,2,,10.01,100`), ''].join('\n');
}

/** `node:fs/promises`, on a disk that takes half of what is written while it is full, or of what has a text that it `refuses`. */
export function smallDisk() {
  // The switches are read at each write, so they also work on files that are already open.
  const disk = { isFull: false, refuses: '', open: openFile };
  return disk;

  async function openFile(path: string, flags: string | number): Promise<FileHandle> {
    const file = await open(path, flags);
    // Fetched before `write` is replaced below, or the replacement would call itself. It is bound
    // because it is called without its handle.
    const write = file.write.bind(file) as (bytes: Uint8Array, ...place: (number | null)[]) => Promise<unknown>;
    const writeHalf = async (bytes: Uint8Array, from = 0, length = bytes.length - from, at: number | null = null) => {
      const isRefused = disk.refuses && Buffer.from(bytes).includes(disk.refuses);
      if (!disk.isFull && !isRefused) return write(bytes, from, length, at);
      // The first half really lands on the disk, rounded up: of 5 bytes, 3 are written before the
      // error comes. That leaves a torn line for the code under test to cope with.
      await write(bytes, from, Math.ceil(length / 2), at);
      throw Object.assign(new Error('ENOSPC: no space left on device, write'), { code: 'ENOSPC', errno: -28 });
    };
    return Object.assign(file, { write: writeHalf });
  }
}
