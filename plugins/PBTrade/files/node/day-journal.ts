import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { mkdir, readdir, readFile } from 'node:fs/promises';
import { hostname } from 'node:os';
import { join } from 'node:path';
import { type Clock, type Disposable, processLog, sleep } from '@ob/trade';
import { lockFile, writeWholeFile } from '@ob/workers';
import { DayRecord, type RecordLine } from '../common/day-record';
import { dayOf, momentOf, type TakenFile } from '../common/order-kinds';
import { type OpenFile, RecordFile } from './record-file';

const DAY = /^(.*[\\/])(\d{8})([\\/].*|$)/;
/** The thread of a page that is gone ends within this. */
const PATIENCE = 3000;

/** What it says of a file that an earlier run took: handed over, never handed over, or nothing for sure. */
export type Standing = 'known' | 'unsent' | 'unsure';

export interface JournalHost {
  readonly clock: Clock;
  /** By the server's clock. */
  now(): Date;
  /** What the record is called. */
  readonly name: string;
  readonly openFile?: OpenFile | undefined;
}

/**
 * The record of today, kept in the user's folder of the day's logs. With a new day a new one begins, from what the last one
 * has left undone.
 */
export class DayJournal {
  record = new DayRecord();
  /** Stands in the names of files that are taken. */
  readonly owner: string;
  private day = '';
  private file: RecordFile<RecordLine> | undefined;
  private isClosed = false;
  private changing: Promise<void> | undefined;

  private constructor(
    private readonly folder: string,
    private readonly lock: Disposable,
    private readonly host: JournalHost,
  ) {
    const id = createHash('sha256').update(`${hostname()} ${folderOn(folder, '')}`);
    this.owner = id.digest('hex').slice(0, 8);
  }

  /** Undefined while another terminal of the user keeps it. `folder` may be that of any day. */
  static async open(folder: string, host: JournalHost): Promise<DayJournal | undefined> {
    const lock = await lockOf(folder, host);
    if (!lock) return undefined;
    const today = dayOf(host.now());
    // after a clock was set back, the last record is still the one that holds
    const last = (await daysOf(folder, host.name)).at(-1) ?? '';
    const journal = new DayJournal(folder, lock, host);
    try {
      await journal.read(last || today);
      if (journal.day < today) await journal.change(today);
      else if (!last) await journal.file?.append([journal.begin()]);
      return journal;
    } catch (error) {
      await journal.close();
      throw error;
    }
  }

  /** Settles when the lines hold, with `isSafe` also after a power cut. Rejects when none of them does. */
  async save(lines: readonly RecordLine[], isSafe = false): Promise<void> {
    // nobody may go on as if it were on record
    if (this.isClosed) return new Promise(() => {});
    for (let today = this.newDay(); today; today = this.newDay()) {
      this.changing ??= this.change(today);
      await this.changing;
    }
    await this.file?.append(lines, isSafe);
  }

  /** Of a file that an earlier run took. */
  async standingOf(kid: string, { moment, owner }: Pick<TakenFile, 'moment' | 'owner'>): Promise<Standing> {
    if (this.record.files.has(kid)) return 'known';
    if (owner !== this.owner) return 'unsure';
    if (moment >= this.record.begun) return 'unsent';
    const day = moment.slice(0, 8);
    if (day === this.day) return 'unsure';
    const before = await readFile(join(folderOn(this.folder, day), this.host.name), 'utf8').catch(() => undefined);
    if (before === undefined) return 'unsure';
    return before.includes(`"kid":${JSON.stringify(kid)}`) ? 'known' : 'unsent';
  }

  async close(): Promise<void> {
    this.isClosed = true;
    await this.changing?.catch(() => {});
    await this.file?.close();
    this.lock.dispose();
  }

  private begin(): RecordLine {
    return { t: 'begin', moment: momentOf(this.host.now()) };
  }

  private newDay(): string | undefined {
    const today = dayOf(this.host.now());
    return today > this.day ? today : undefined;
  }

  /** Whoever saves a line meanwhile waits, so that none is lost between the two. */
  private async change(today: string): Promise<void> {
    try {
      const before = this.file;
      await before?.settled();
      const lines = [this.begin(), ...this.record.unfinished()];
      const path = join(folderOn(this.folder, today), this.host.name);
      writeWholeFile(path, lines.map((line) => `${JSON.stringify(line)}\n`).join(''));
      await this.read(today);
      await before?.close();
    } finally {
      this.changing = undefined;
    }
  }

  private async read(day: string): Promise<void> {
    const record = new DayRecord(this.record);
    const path = join(folderOn(this.folder, day), this.host.name);
    const file = await RecordFile.open<RecordLine>(path, (line) => record.apply(line), this.host.openFile);
    Object.assign(this, { day, file, record });
    processLog.info('[文件单记录]', path);
  }
}

function folderOn(folder: string, day: string): string {
  return folder.replace(DAY, `$1${day}$3`);
}

async function daysOf(folder: string, name: string): Promise<string[]> {
  const [, root] = DAY.exec(folder) ?? [];
  const names = root ? await readdir(root).catch(() => []) : [];
  return names.filter((day) => /^\d{8}$/.test(day) && existsSync(join(folderOn(folder, day), name))).sort();
}

/** One for all days: a terminal that was started yesterday may still run. */
async function lockOf(folder: string, { clock, name }: JournalHost): Promise<Disposable | undefined> {
  const [, root = folder, , rest = ''] = DAY.exec(folder) ?? [];
  await mkdir(root, { recursive: true });
  const path = join(root, `${name.replace(/\.log$/, '')}${rest.replace(/[\\/]+/g, '-')}.lock`);
  for (const end = clock.passed() + PATIENCE; ; await sleep(clock, 50)) {
    const lock = lockFile(path);
    if (lock || clock.passed() >= end) return lock;
  }
}
