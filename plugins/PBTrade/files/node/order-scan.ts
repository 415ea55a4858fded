import { existsSync } from 'node:fs';
import { mkdir, readFile, rename } from 'node:fs/promises';
import { join } from 'node:path';
import { type Clock, processLog, sleep } from '@ob/trade';
import { isWholeText } from '../common/order-csv';
import {
  dayOf,
  type FoundFile,
  findOrderFiles,
  nameWithMoment,
  type TakenFile,
  takenFileOf,
  takenName,
} from '../common/order-kinds';
import { fileNames } from './disk';
import { WatchedFolder } from './watched-folder';

export interface OrderScanHost {
  readonly clock: Clock;
  /** What was taken and isn't put away, by the names that it was given: also by the scan before this one. */
  readonly inHand: Set<string>;
  /** By the server's clock. */
  now(): Date;
  /** The next number, and a moment that no file was taken at. */
  nextTaken(name: string): TakenFile;
  /** Its content, or why it can't be read. Settles when it is on record. */
  onFile(file: TakenFile, content: Buffer | Error): Promise<void>;
  /** Taken by an earlier run, which has ended before it could read it or put it away. */
  onLeft(file: TakenFile): Promise<void>;
  /** What the user has to see to, by the file or folder; nothing when it is over. */
  onTrouble(path: string, error?: unknown): void;
}

/** A program that writes a file in several pieces gets this long for the next one, in milliseconds. */
const [PIECE, FIRST_PIECE] = [300, 2000];
/** Later pieces are still read, until the file is put away. */
const PUT_AWAY = 1000;
/** On some systems a file can't be taken as long as its writer has it open. That isn't worth a word at first. */
const [AGAIN, IS_HELD] = [50, 3000];

/** So few are lost unread when the program is killed. */
const AT_ONCE = 10;

/**
 * Takes the order files of a folder: each gets a name of its own before it is opened, for the next one with its name may
 * come at any moment. When it is on record, it gets its name back in the folder of what is done.
 */
export class OrderScan {
  private folder: WatchedFolder | undefined;
  /** Since when a file can't be taken. */
  private readonly held = new Map<string, number>();

  constructor(
    private readonly path: string,
    /** At most one listing in this time, in milliseconds. */
    private readonly interval: number,
    private readonly host: OrderScanHost,
  ) {}

  watch(): void {
    const { clock, onTrouble } = this.host;
    const { interval } = this;
    this.folder = new WatchedFolder(this.path, {
      ...{ clock, interval },
      onNames: (names) => this.receive(names),
      onTrouble: (error) => onTrouble(this.path, error),
    });
  }

  async scanOnce(): Promise<void> {
    try {
      await this.receive(await fileNames(this.path));
      this.host.onTrouble(this.path);
    } catch (error) {
      this.host.onTrouble(this.path, error);
    }
  }

  /** What was taken is still read. */
  stop(): void {
    this.folder?.stop();
    this.host.onTrouble(this.path);
    for (const name of this.held.keys()) this.freed(name);
  }

  private async receive(names: string[]): Promise<void> {
    for (const name of names) {
      const file = takenFileOf(name);
      // what was put away since the listing is no leftover
      if (!file || this.host.inHand.has(name) || !existsSync(join(this.path, name))) continue;
      await this.host.onLeft(file);
      await this.putAway(file);
    }
    for (const name of this.held.keys()) if (!names.includes(name)) this.freed(name);
    const found = findOrderFiles(names);
    for (let begin = 0; begin < found.length; begin += AT_ONCE) {
      const taken = await Promise.all(found.slice(begin, begin + AT_ONCE).map((file) => this.take(file)));
      for (const file of taken) if (file) await this.read(file);
    }
  }

  private async read(file: TakenFile): Promise<void> {
    const content = await this.contentOf(file);
    // others don't wait for one that is still being written
    if (content instanceof Error || isWholeText(content)) await this.receiveFile(file, content);
    else void this.readLater(file, content);
  }

  private async take({ name }: FoundFile): Promise<TakenFile | undefined> {
    const from = join(this.path, name);
    const file = this.host.nextTaken(name);
    try {
      await rename(from, join(this.path, takenName(file)));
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

  private async contentOf(file: TakenFile): Promise<Buffer | Error> {
    const path = join(this.path, takenName(file));
    return readFile(path).catch((error: Error) => error);
  }

  private async readLater(file: TakenFile, begin: Buffer): Promise<void> {
    const { clock } = this.host;
    let content: Buffer | Error = begin;
    let since = clock.passed();
    while (!(content instanceof Error) && !isWholeText(content)) {
      if (clock.passed() - since >= (content.length ? PIECE : FIRST_PIECE)) break;
      await sleep(clock, AGAIN / 5);
      const next = await this.contentOf(file);
      if (next instanceof Error || next.length !== content.length) since = clock.passed();
      content = next;
    }
    await this.receiveFile(file, content);
  }

  private async receiveFile(file: TakenFile, content: Buffer | Error): Promise<void> {
    await this.host.onFile(file, content);
    const size = content instanceof Error ? 0 : content.length;
    this.host.clock.after(PUT_AWAY, () => void this.finish(file, size, content));
  }

  /** Its writer may have gone on. Those rows are another file with the same heading. */
  private async finish(file: TakenFile, size: number, before: Buffer | Error): Promise<void> {
    const content = await this.contentOf(file);
    if (!(before instanceof Error || content instanceof Error) && content.length > size) {
      const heading = before.subarray(0, before.indexOf('\n') + 1);
      await this.host.onFile(this.host.nextTaken(file.name), Buffer.concat([heading, content.subarray(size)]));
      this.host.clock.after(PUT_AWAY, () => void this.finish(file, content.length, before));
      return;
    }
    await this.putAway(file);
    this.host.inHand.delete(takenName(file));
  }

  /** Tried again with the next listing. */
  private async putAway(file: TakenFile): Promise<void> {
    const folder = join(this.path, 'done', dayOf(this.host.now()));
    // the user has taken it away, or the whole folder
    if (!existsSync(join(this.path, takenName(file)))) return;
    try {
      await mkdir(folder, { recursive: true });
      const name = existsSync(join(folder, file.name)) ? nameWithMoment(file.name, file.moment) : file.name;
      await rename(join(this.path, takenName(file)), join(folder, name));
    } catch (error) {
      processLog.error(`文件移动到done目录失败：${file.name}`, error);
    }
  }
}
