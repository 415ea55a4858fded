import { existsSync } from 'node:fs';
import { mkdir, readFile, rename, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { type Clock, processLog, sleep } from '@ob/trade';
import { endOf } from '../common/order-csv';
import {
  dayOf,
  type FoundFile,
  findOrderFiles,
  kindOfName,
  nameWithMoment,
  type OrderKind,
  type TakenFile,
  takenFileOf,
  takenName,
} from '../common/order-kinds';
import { fileNames } from './disk';
import type { FileTurns } from './file-turns';
import { WatchedFolder } from './watched-folder';

export interface OrderScanHost {
  readonly clock: Clock;
  readonly kinds: readonly OrderKind[];
  /** What was taken and isn't put away, by the names that it was given: also by the scan before this one. */
  readonly inHand: Set<string>;
  /** Of files that aren't handed over yet: also by the scan before this one. */
  readonly turns: FileTurns;
  /** Throws while the folder is another terminal's. */
  hold(): void;
  /** By the server's clock. */
  now(): Date;
  /** The next number, and a moment that no file was taken at. */
  nextTaken(name: string): TakenFile;
  /** Its content, or why it can't be read. Settles when it is on record. */
  onFile(file: TakenFile, content: Buffer | Error): Promise<void>;
  /** Taken by an earlier run, which has ended before it could read it or put it away. */
  onLeft(file: TakenFile): Promise<void>;
  /** Its writer went on when it had been put away. */
  onLate(file: TakenFile): Promise<void>;
  /** What the user has to see to, by the file or folder; nothing when it is over. */
  onTrouble(path: string, error?: unknown): void;
}

/** So long, in milliseconds, a program that writes a file in several pieces gets for the next one. */
const patience = { whole: 0, open: 1000, cut: 10_000 } as const;
/** Later pieces are still read, until the file is put away. */
const PUT_AWAY = 1000;
/** After this it is looked whether more has come. */
const LATE = 30_000;
/** On some systems a file can't be taken as long as its writer has it open. That isn't worth a word at first. */
const [AGAIN, IS_HELD] = [50, 3000];

/** What a file holds from a place on, below its heading. */
interface Part {
  readonly heading: Buffer;
  readonly from: number;
}

const WHOLE: Part = { heading: Buffer.alloc(0), from: 0 };
const NOTHING: Part = { ...WHOLE, from: Number.POSITIVE_INFINITY };
const headingOf = (content: Buffer) => content.subarray(0, content.indexOf('\n') + 1);

/** So few are lost unread when the program is killed. */
const AT_ONCE = 10;

/**
 * Takes the order files of a folder: each gets a name of its own before it is opened, for the next one with its name may
 * come at any moment. When it is on record, it gets its name back in the folder of what is done.
 */
export class OrderScan {
  private folder: WatchedFolder | undefined;
  private isStopped = false;
  /** Since when a file can't be taken. */
  private readonly held = new Map<string, number>();

  constructor(
    private readonly path: string,
    /** At most one listing in this time, in milliseconds. */
    private readonly interval: number,
    private readonly host: OrderScanHost,
  ) {}

  watch(): void {
    const { clock, hold, onTrouble } = this.host;
    const { interval } = this;
    this.folder = new WatchedFolder(this.path, {
      ...{ clock, interval, hold },
      onNames: (names) => this.receive(names),
      onTrouble: (error) => onTrouble(this.path, error),
    });
  }

  async scanOnce(): Promise<void> {
    try {
      this.host.hold();
      await this.receive(await fileNames(this.path));
      this.host.onTrouble(this.path);
    } catch (error) {
      this.host.onTrouble(this.path, error);
    }
  }

  /** What was taken is still read, and nothing more is taken. */
  stop(): void {
    this.isStopped = true;
    this.folder?.stop();
    this.host.onTrouble(this.path);
    for (const name of this.held.keys()) this.freed(name);
  }

  private async receive(names: string[]): Promise<void> {
    const { kinds } = this.host;
    for (const name of names) {
      const file = takenFileOf(name);
      if (file && !kinds.some((kind) => kind === kindOfName(file.name))) continue;
      // what was put away since the listing is no leftover
      if (!file || this.host.inHand.has(name) || !existsSync(join(this.path, name))) continue;
      await this.host.onLeft(file);
      await this.putAway(file);
    }
    for (const name of this.held.keys()) if (!names.includes(name)) this.freed(name);
    const found = findOrderFiles(names, kinds);
    for (let begin = 0; begin < found.length && !this.isStopped; begin += AT_ONCE) {
      const taken = await Promise.all(found.slice(begin, begin + AT_ONCE).map((file) => this.take(file)));
      for (const file of taken) if (file) await this.read(file);
    }
  }

  private async read(file: TakenFile): Promise<void> {
    const content = await this.contentOf(file, WHOLE);
    const reading = this.readPart(file, file, WHOLE, content);
    // others don't wait for one that is still being written
    const isWhole = content instanceof Error || endOf(content) === 'whole';
    if (isWhole && !this.host.turns.before(file).length) await reading;
  }

  private async take({ name }: FoundFile): Promise<TakenFile | undefined> {
    const from = join(this.path, name);
    const file = this.host.nextTaken(name);
    try {
      await rename(from, this.pathOf(file));
    } catch (error) {
      if (existsSync(from)) this.hold(name, error);
      else this.freed(name);
      return undefined;
    }
    this.host.inHand.add(takenName(file));
    this.freed(name);
    return file;
  }

  private hold(name: string, error: unknown): void {
    const { clock, onTrouble } = this.host;
    const since = this.held.get(name) ?? clock.passed();
    if (!this.held.has(name)) processLog.warn(`文件 ${name}重命名失败，原因`, error);
    this.held.set(name, since);
    if (clock.passed() - since >= (this.folder ? IS_HELD : 0)) onTrouble(join(this.path, name), error);
    clock.after(AGAIN, () => this.folder?.look());
  }

  private freed(name: string): void {
    if (this.held.delete(name)) this.host.onTrouble(join(this.path, name));
  }

  private async contentOf(file: TakenFile, { heading, from }: Part): Promise<Buffer | Error> {
    const content = await readFile(this.pathOf(file)).catch((error: Error) => error);
    return content instanceof Error ? content : Buffer.concat([heading, content.subarray(from)]);
  }

  /** Hands it over when its writer seems to be done with it. */
  private async readPart(file: TakenFile, as: TakenFile, part: Part, begin: Buffer | Error): Promise<void> {
    const { clock, onFile, turns } = this.host;
    turns.put(as, begin);
    let content = begin;
    let since = clock.passed();
    const sizeOf = () =>
      stat(this.pathOf(file)).then(
        ({ size }) => size,
        () => 0,
      );
    const endsAt = (text: Buffer) => part.from + text.length - part.heading.length;
    while (!(content instanceof Error) && clock.passed() - since < patience[endOf(content)]) {
      await sleep(clock, AGAIN / 5);
      if ((await sizeOf()) === endsAt(content)) continue;
      content = await this.contentOf(file, part);
      turns.put(as, content);
      since = clock.passed();
    }
    await Promise.all(turns.before(as));
    await onFile(as, content).finally(() => turns.end(as));
    const next = content instanceof Error ? NOTHING : { heading: headingOf(content), from: endsAt(content) };
    clock.after(PUT_AWAY, () => void this.finish(file, next));
  }

  /** Its writer may have gone on. Those rows are another file with the same heading. */
  private async finish(file: TakenFile, part: Part): Promise<void> {
    const content = await this.contentOf(file, part);
    if (!(content instanceof Error) && /\S/.test(`${content.subarray(part.heading.length)}`)) {
      return this.readPart(file, { ...this.host.nextTaken(file.name), began: file.moment }, part, content);
    }
    const path = await this.putAway(file);
    this.host.inHand.delete(takenName(file));
    if (path) this.host.clock.after(LATE, () => void this.lookBack(file, path, part.from));
  }

  /** What is written to a file that was put away is never sent: who has put it there thinks it was. */
  private async lookBack({ name }: TakenFile, path: string, readTo: number): Promise<void> {
    const rest = await readFile(path).catch(() => Buffer.alloc(0));
    if (/\S/.test(`${rest.subarray(readTo)}`)) await this.host.onLate(this.host.nextTaken(name));
  }

  private pathOf(file: TakenFile): string {
    return join(this.path, takenName(file));
  }

  /** Answers where it is. Tried again with the next listing. */
  private async putAway(file: TakenFile): Promise<string | undefined> {
    const folder = join(this.path, 'done', dayOf(this.host.now()));
    // the user has taken it away, or the whole folder
    if (!existsSync(this.pathOf(file))) return undefined;
    try {
      await mkdir(folder, { recursive: true });
      const name = existsSync(join(folder, file.name)) ? nameWithMoment(file.name, file.moment) : file.name;
      await rename(this.pathOf(file), join(folder, name));
      return join(folder, name);
    } catch (error) {
      processLog.error(`文件移动到done目录失败：${file.name}`, error);
      return undefined;
    }
  }
}
