import { appendFileSync, mkdirSync } from 'node:fs';
import { appendFile, mkdir, readdir, rename, stat, unlink } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { Clock } from '../../common/clock';
import type { Disposable } from '../../common/lifecycle';
import { errorText } from '../../common/text';

export interface FileWriterOptions {
  /** The most files in the folder. Beyond it each rotation removes the oldest. */
  fileLimit?: number;
  /** Bytes at which the file is put aside and a new one begun. */
  sizeLimit?: number;
  /** False writes each text at once instead of in batches. */
  delayed?: boolean;
}

const batchTexts = 20;
const batchMs = 500;
const writesPerCheck = 10;

/**
 * Appends texts to a file, in order, in batches and without blocking. A text waits in memory until the disk has taken
 * it. The file is open only while it is written to, so that people may move or delete it at any time.
 */
export class RotatingFileWriter {
  private readonly fileLimit: number;
  private readonly sizeLimit: number;
  private readonly delayed: boolean;
  private waiting: string[] = [];
  private leaving: string[] = [];
  private timer: Disposable | undefined;
  private busy = false;
  private writing: Promise<void> | undefined;
  private writes = 0;
  private failing = false;

  constructor(
    readonly path: string,
    private readonly clock: Clock,
    options: FileWriterOptions = {},
  ) {
    this.fileLimit = options.fileLimit ?? 1000;
    this.sizeLimit = options.sizeLimit ?? 200 * 1024 * 1024;
    this.delayed = options.delayed ?? process.env['OB_LOG_WRITE_DELAY'] !== '0';
  }

  write(text: string, delayed = this.delayed): void {
    unwritten.add(this);
    this.waiting.push(text);
    const full = this.waiting.length >= batchTexts && !this.failing;
    if (!delayed || full) this.start();
    else this.timer ??= this.clock.after(batchMs, () => this.start());
  }

  /** Settles when the disk has everything that was written so far, or has refused it. */
  async flush(): Promise<void> {
    this.start();
    await this.writing;
  }

  /** For the end of the program, when nothing can be waited for. A batch on its way may be written twice, none is lost. */
  writeNow(): void {
    const text = [...this.leaving, ...this.waiting].join('');
    this.waiting = [];
    if (!text) return;
    try {
      mkdirSync(dirname(this.path), { recursive: true });
      appendFileSync(this.path, text);
    } catch (error) {
      console.error('[log][cache]', errorText(error), text);
    }
  }

  private start(): void {
    this.timer?.dispose();
    this.timer = undefined;
    if (!this.busy) this.writing = this.writeAll();
  }

  private async writeAll(): Promise<void> {
    this.busy = true;
    while (this.waiting.length) {
      this.leaving = this.waiting;
      this.waiting = [];
      try {
        await this.append(this.leaving.join(''));
        this.leaving = [];
        this.failing = false;
      } catch (error) {
        // tried again with the next batch
        this.waiting = [...this.leaving, ...this.waiting];
        this.leaving = [];
        if (!this.failing) this.note(`[write][error]${errorText(error)}`);
        this.failing = true;
        this.busy = false;
        return;
      }
      if (++this.writes % writesPerCheck === 0 && (await this.isFull())) await this.rotate();
    }
    unwritten.delete(this);
    this.busy = false;
  }

  private async append(text: string): Promise<void> {
    try {
      await appendFile(this.path, text);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
      await mkdir(dirname(this.path), { recursive: true });
      await appendFile(this.path, text);
    }
  }

  private async isFull(): Promise<boolean> {
    try {
      return (await stat(this.path)).size >= this.sizeLimit;
    } catch (error) {
      this.note(`[shouldShuffle]fpath stat error:${errorText(error)}`);
      return false;
    }
  }

  private async rotate(): Promise<void> {
    const folder = dirname(this.path);
    try {
      const names = await readdir(folder);
      await rename(this.path, join(folder, nextName(basename(this.path), names)));
      if (names.length > this.fileLimit) await this.removeOldest(folder);
    } catch (error) {
      this.note(`[shuffle]error:${errorText(error)}`);
    }
  }

  private async removeOldest(folder: string): Promise<void> {
    const entries = await readdir(folder, { withFileTypes: true });
    let oldest = { path: '', time: Number.POSITIVE_INFINITY };
    for (const entry of entries) {
      if (!entry.isFile()) continue;
      const path = join(folder, entry.name);
      const time = (await stat(path)).mtimeMs;
      if (time < oldest.time) oldest = { path, time };
    }
    if (!oldest.path) return;
    await unlink(oldest.path).catch((error) => {
      this.note(`del oldFilePath failed:${oldest.path}. ${errorText(error)}`);
    });
  }

  private note(text: string): void {
    this.waiting.push(`${text}\n`);
  }
}

/** "a.log" is put aside as "a_0.log", then "a_1.log": always above what is there, so that nothing is overwritten. */
function nextName(name: string, names: string[]): string {
  const dot = name.indexOf('.log');
  const [head, tail] = dot < 0 ? [`${name}.`, '.log'] : [`${name.slice(0, dot)}_`, name.slice(dot)];
  const numbers = names
    .filter((other) => other.startsWith(head) && other.endsWith(tail))
    .map((other) => other.slice(head.length, other.length - tail.length))
    .filter((middle) => /^\d+$/.test(middle));
  return `${head}${Math.max(-1, ...numbers.map(Number)) + 1}${tail}`;
}

/** A program that ends, also by an uncaught error, still writes its last lines: they tell why. */
const unwritten = new Set<RotatingFileWriter>();
process.on('exit', () => {
  for (const writer of unwritten) writer.writeNow();
});
