import { constants, existsSync } from 'node:fs';
import { type FileHandle, mkdir, open, rename } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { type Clock, type Disposable, processLog } from '@ob/trade';
import type { GrownLine } from '../common/day-record';
import { diskFaultOf } from '../common/disk-errors';
import { hasTwins, parseOrderCsv } from '../common/order-csv';
import { dayOf, momentOf, nameWithMoment, type OrderKind } from '../common/order-kinds';
import { readBytes, writeBytes } from './disk';
import { decode } from './file-text';

export interface GrowingFileHost {
  readonly clock: Clock;
  /** Throws while the folder is another terminal's. */
  hold(): void;
  /** By the server's clock. */
  now(): Date;
  /** How far this terminal has read the file, as the record has it; nothing when it doesn't know the file. */
  known(path: string): Pick<GrownLine, 'readTo' | 'copyTo'> | undefined;
  note(grown: Omit<GrownLine, 't'>): Promise<void>;
  /** Settles when they are on record, and with them how far the file was read. */
  onLines(lines: GrownLines): Promise<void>;
  /** Lines that came too late for their day: they are no orders for the next one. */
  onLate(name: string): Promise<void>;
  /** What the user has to see to; nothing when it is over. */
  onTrouble(path: string, text?: string, error?: unknown): void;
}

/** Complete lines of a growing file, below its heading. */
export interface GrownLines {
  readonly name: string;
  readonly heading: Buffer;
  readonly lines: Buffer;
  readonly path: string;
  /** Where they end. */
  readonly readTo: number;
}

export interface GrowingFileOptions {
  /** The watched folder. */
  readonly folder: string;
  readonly interval: number;
  /** Bytes for one request. */
  readonly maxReadSize: number;
}

interface Mark {
  readonly at: number;
  readonly bytes: Buffer;
}

const SHORTEST_PAUSE = 10;
/** What is compared with each reading, at the beginning and where it has come to. */
const MARK = 1024;
const AT_ONCE = 1 << 20;
/** Half a line, or a heading that isn't there yet, is worth a word only when it stays so. */
const IS_STUCK = 3000;
/** What came last on a day is read so long after it. */
const LAST_LOOK = 5 * 60_000;
const NEW_LINE = 10;

/**
 * Reads a file that its writer adds to all day, such as "instr_20240305.csv". A copy of all that was read, byte by byte, is
 * written before anybody hears of the lines. It tells whether this is still the same file.
 */
export class GrowingFile {
  private isStopped = false;
  private reading: Promise<boolean> | undefined;
  private next: Disposable | undefined;
  private name = '';
  private path = '';
  private copyPath = '';
  private readTo = 0;
  /** Nothing until the file was compared with its copy. */
  private marks: Mark[] | undefined;
  private stuckSince: number | undefined;

  constructor(
    private readonly kind: OrderKind,
    private readonly options: GrowingFileOptions,
    private readonly host: GrowingFileHost,
  ) {}

  watch(): void {
    void this.readOn();
  }

  /** One block. */
  async scanOnce(): Promise<void> {
    this.reading = this.readNext();
    await this.reading;
  }

  private async readOn(): Promise<void> {
    const { clock } = this.host;
    const begin = clock.passed();
    this.reading = this.readNext();
    const hasMore = await this.reading;
    if (this.isStopped) return;
    const pause = hasMore ? 0 : Math.max(SHORTEST_PAUSE, this.options.interval - (clock.passed() - begin));
    this.next = clock.after(pause, () => void this.readOn());
  }

  /** Settles when the block that is being read has been handed over. */
  async stop(): Promise<void> {
    this.isStopped = true;
    this.next?.dispose();
    await this.reading;
    this.host.onTrouble(this.path);
  }

  /** Hands over one block of lines. True when more may be there. */
  private async readNext(): Promise<boolean> {
    const now = this.host.now();
    const [today, before] = [dayOf(now), dayOf(new Date(now.getTime() - LAST_LOOK))];
    // a scan that begins anew
    if (!this.name && this.host.known(join(this.options.folder, this.nameOn(before)))) this.setDay(before);
    // the last lines of a day may have come since the last look: later, as when the computer has slept, they are no orders for today
    if (this.name && this.name < this.nameOn(today)) {
      const isLate = this.name !== this.nameOn(before);
      const hasMore = await this.readFile(isLate);
      if (isLate ? hasMore : hasMore !== false) return hasMore === true;
    }
    this.setDay(today);
    return (await this.readFile()) === true;
  }

  private nameOn(day: string): string {
    return `${this.kind.kind}_${day}.csv`;
  }

  /** Undefined when it can't be read now. */
  private async readFile(isLate = false): Promise<boolean | undefined> {
    try {
      const file = await open(this.path, 'r');
      try {
        this.host.hold();
        return await this.read(file, isLate);
      } finally {
        await file.close();
      }
    } catch (error) {
      this.marks = undefined;
      const isMissing = (error as NodeJS.ErrnoException).code === 'ENOENT' && existsSync(this.options.folder);
      const text = isMissing ? '文件不存在' : `读取失败，${diskFaultOf(error)}`;
      // there may be nothing to cancel all day
      if (isMissing && this.kind.kind === 'cancel') this.host.onTrouble(this.path);
      else this.host.onTrouble(this.path, `${this.path}${text}`, error);
      return isMissing ? false : undefined;
    }
  }

  /** Each day has a file of its own. */
  private setDay(day: string): void {
    const name = this.nameOn(day);
    if (this.name === name) return;
    if (this.name) this.host.onTrouble(this.path);
    this.name = name;
    this.path = join(this.options.folder, name);
    this.copyPath = join(this.options.folder, 'done', day, `done_${name}`);
    this.marks = undefined;
  }

  private async read(file: FileHandle, isLate: boolean): Promise<boolean> {
    const { size } = await file.stat();
    this.marks ??= await this.compare(file, size);
    const heading = await linesAt(file, 0, MARK, 'first');
    const from = Math.max(this.readTo, heading.length);
    const lines = await linesAt(file, from, this.options.maxReadSize, 'all');
    // looked at last: it may be replaced at any moment
    if (!(await hasMarks(file, [...this.marks, { at: 0, bytes: heading }]))) {
      this.marks = undefined;
      return this.read(file, isLate);
    }
    // names of columns are the same in all encodings
    const { keys } = parseOrderCsv(decode(heading, 'utf8'));
    if (!keys.includes(this.kind.rowNo) || hasTwins(keys)) return this.isStuck('文件格式错误');
    if (lines.length) {
      const readTo = from + lines.length;
      await this.host.note({ path: this.path, readTo: this.readTo, copyTo: readTo });
      const marks = await this.copy(file, lines, from);
      if (isLate) {
        // never sent, also when the clock is set back
        await this.host.note({ path: this.path, readTo });
        await this.host.onLate(this.name);
      } else await this.host.onLines({ name: this.name, heading, lines, path: this.path, readTo });
      Object.assign(this, { marks, readTo });
    } else if (size > from) return this.isStuck('最后一行没有换行符，尚未读取');
    this.stuckSince = undefined;
    this.host.onTrouble(this.path);
    return lines.length > 0;
  }

  private isStuck(text: string): false {
    const now = this.host.clock.passed();
    this.stuckSince ??= now;
    this.host.onTrouble(this.path, now - this.stuckSince < IS_STUCK ? '' : `${this.path}${text}`);
    return false;
  }

  /** How far this very file was read. One that shrank, was replaced or lost its copy is read from its start. */
  private async compare(file: FileHandle, size: number): Promise<Mark[]> {
    const copy = await open(this.copyPath, 'r').catch(() => undefined);
    const known = this.host.known(this.path);
    let readTo = 0;
    let marks: Mark[] = [];
    try {
      const copied = copy ? (await copy.stat()).size : 0;
      // with more or less than this terminal has copied it is another one's: it has to do, as far as its lines are whole
      const isOwn = known && copied >= known.readTo && copied <= (known.copyTo ?? known.readTo);
      const upTo = isOwn ? known.readTo : copy ? await endOfLines(copy, copied) : 0;
      const isSame = upTo <= Math.min(size, copied) && (!copy || (await areSame(file, copy, upTo)));
      if (isSame) readTo = upTo;
      else processLog.warn(`扫描进行中，${this.path}或done_${this.name}文件已被人为替换或修改`);
      if (copy) marks = await marksOf(copy, readTo);
    } finally {
      await copy?.close();
    }
    if (copy && !readTo) await rename(this.copyPath, nameWithMoment(this.copyPath, momentOf(this.host.now()).slice(8)));
    if (known?.readTo !== readTo) await this.host.note({ path: this.path, readTo });
    this.readTo = readTo;
    return marks;
  }

  /** Adds what was read from a place on. */
  private async copy(file: FileHandle, lines: Buffer, from: number): Promise<Mark[]> {
    await mkdir(dirname(this.copyPath), { recursive: true });
    const copy = await open(this.copyPath, constants.O_RDWR | constants.O_CREAT);
    try {
      // somebody may have removed it
      const { size } = await copy.stat();
      for (let at = Math.min(size, this.readTo); at < from; at += AT_ONCE) {
        await writeBytes(copy, await readBytes(file, at, Math.min(AT_ONCE, from - at)), at);
      }
      await writeBytes(copy, lines, from);
      await copy.truncate(from + lines.length);
      return await marksOf(copy, from + lines.length);
    } finally {
      await copy.close();
    }
  }
}

/** By the copy: the file itself may be another one by now. */
async function marksOf(copy: FileHandle, readTo: number): Promise<Mark[]> {
  const length = Math.min(MARK, readTo);
  const places = length ? [0, readTo - length] : [];
  return Promise.all(places.map(async (at) => ({ at, bytes: await readBytes(copy, at, length) })));
}

async function hasMarks(file: FileHandle, marks: readonly Mark[]): Promise<boolean> {
  for (const { at, bytes } of marks) if (!bytes.equals(await readBytes(file, at, bytes.length))) return false;
  return true;
}

async function areSame(file: FileHandle, copy: FileHandle, size: number): Promise<boolean> {
  for (let at = 0; at < size; at += AT_ONCE) {
    const length = Math.min(AT_ONCE, size - at);
    const [one, other] = await Promise.all([readBytes(file, at, length), readBytes(copy, at, length)]);
    if (!one.equals(other)) return false;
  }
  return true;
}

/** Whole lines only, so that no character and no number is cut in two. One that is longer than `length` is read as well. */
async function linesAt(file: FileHandle, at: number, length: number, which: 'first' | 'all'): Promise<Buffer> {
  const bytes = await readBytes(file, at, length);
  const end = which === 'first' ? bytes.indexOf(NEW_LINE) : bytes.lastIndexOf(NEW_LINE);
  if (end < 0 && bytes.length === length) return linesAt(file, at, length * 2, which);
  return bytes.subarray(0, end + 1);
}

async function endOfLines(file: FileHandle, size: number): Promise<number> {
  const from = Math.max(0, size - AT_ONCE);
  return from + (await readBytes(file, from, size - from)).lastIndexOf(NEW_LINE) + 1;
}
