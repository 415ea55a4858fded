import { constants } from 'node:fs';
import { type FileHandle, mkdir, open, readFile, truncate } from 'node:fs/promises';
import { EOL } from 'node:os';
import { dirname } from 'node:path';
import { type Clock, plainCsvBlock, processLog } from '@ob/trade';
import type { AppendedLine, AppendLine, RecordLine, WaitingFile } from '../common/day-record';
import { kindOf } from '../common/order-kinds';
import { endsWithBreak, readBytes, writeBytes } from './disk';
import { encode } from './file-text';

export interface ResultFilesHost {
  readonly clock: Clock;
  /** Lines of each file that aren't in it yet, by its path. */
  waiting(): ReadonlyMap<string, WaitingFile>;
  /** To the day's record, on the disk when it settles. */
  save(lines: readonly RecordLine[], isSafe: boolean): Promise<void>;
  /** What the record is told later. */
  apply(line: AppendedLine): void;
  /** Why a file can't be written now; nothing when it can again. */
  onTrouble(path: string, error?: unknown): void;
  readonly openFile?: OpenResultFile;
}

export type OpenResultFile = (path: string, flags: number) => Promise<ResultHandle>;
export type ResultHandle = Pick<FileHandle, 'stat' | 'read' | 'write' | 'close'>;

/** What keeps a file from being written often lasts: somebody looks at it. */
const PAUSE = 1000;
const LONGEST_BATCH = 5000;
const { O_APPEND, O_CREAT, O_RDWR } = constants;

/**
 * Appends results to the files that other programs read, each line once. What is to stand where is on record before the
 * file is touched, so that the next run finds out what the end of this one has left there.
 */
export class ResultFiles {
  /** The encoding of files, and whether their last line ends with a break. */
  code = 'gb2312';
  endLineBreak = false;
  private readonly busy = new Map<string, Promise<void>>();
  private isStopped = false;
  /** What the record hasn't been told yet. It has to be before the file's next lines. */
  private readonly unsaid = new Map<string, AppendedLine>();
  private readonly awaited = new Map<string, { left: number; resolve(): void }[]>();

  constructor(private readonly host: ResultFilesHost) {}

  /** How many lines wait for a file. */
  get unwritten(): number {
    return [...this.host.waiting().values()].reduce((sum, { lines }) => sum + lines.length, 0);
  }

  /** Settles when everything that waits for the file now is in it, however long that takes. */
  write(path: string): Promise<void> {
    const left = this.host.waiting().get(path)?.lines.length ?? 0;
    if (!left) return Promise.resolve();
    const written = new Promise<void>((resolve) => {
      this.awaited.set(path, [...(this.awaited.get(path) ?? []), { left, resolve }]);
    });
    this.start(path);
    return written;
  }

  async writeEverything(): Promise<void> {
    await Promise.all([...this.host.waiting().keys()].map((path) => this.write(path)));
  }

  /** Settles when no file is being written to. Nothing is begun any more. */
  async stop(): Promise<void> {
    this.isStopped = true;
    await Promise.all(this.busy.values());
  }

  private start(path: string): void {
    if (this.busy.has(path) || this.isStopped) return;
    const writing = this.writeAll(path).then((isWritten) => {
      this.busy.delete(path);
      // more may have come while the record was told
      if (isWritten && this.next(path)) this.start(path);
    });
    this.busy.set(path, writing);
  }

  private async writeAll(path: string): Promise<boolean> {
    try {
      for (let file = this.next(path); file; file = this.next(path)) await this.append(file);
      this.host.onTrouble(path);
    } catch (error) {
      this.host.onTrouble(path, error);
      this.host.clock.after(PAUSE, () => this.start(path));
      return false;
    }
    const said = this.unsaid.get(path);
    if (said && !this.isStopped) {
      // where it fails, the next run finds it out
      await this.host.save([said], false).then(
        () => this.unsaid.delete(path),
        () => {},
      );
    }
    return true;
  }

  private next(path: string): WaitingFile | undefined {
    const file = this.host.waiting().get(path);
    return file?.lines.length && !this.isStopped ? file : undefined;
  }

  private async append(file: WaitingFile): Promise<void> {
    const { path } = file;
    await mkdir(dirname(path), { recursive: true });
    const handle = await (this.host.openFile ?? open)(path, O_RDWR | O_APPEND | O_CREAT);
    try {
      const { size } = await handle.stat();
      const state = file.begun ? await stateOf(file.begun, handle, size) : 'changed';
      const batch = state === 'changed' ? await this.begin(file, handle, size) : (file.begun as AppendLine);
      if (state === 'half') await truncate(path, batch.at);
      if (state !== 'whole') await writeBytes(handle, encode(batch.text, batch.code));
      const done: AppendedLine = { t: 'appended', path };
      this.unsaid.set(path, done);
      this.host.apply(done);
      this.told(path, batch.count);
    } finally {
      await handle.close();
    }
  }

  /** Puts on record what is about to be appended. */
  private async begin({ path, kind, lines }: WaitingFile, handle: ResultHandle, size: number): Promise<AppendLine> {
    const batch = lines.slice(0, LONGEST_BATCH);
    const heading = size ? [] : [kindOf(kind).columns.join()];
    // a spreadsheet that has saved the file ends its last line
    const isInLine = size > 0 && !(await endsWithBreak(handle, size));
    const { endLineBreak } = this;
    const text = plainCsvBlock([...heading, ...batch], { eol: EOL, endLineBreak }, isInLine);
    const line: AppendLine = { t: 'append', path, count: batch.length, at: size, text, code: this.code };
    const said = this.unsaid.get(path);
    await this.host.save(said ? [said, line] : [line], true);
    this.unsaid.delete(path);
    processLog.info(`${kindOf(kind).caption}反馈文件${path}新增${batch.length}条`);
    return line;
  }

  private told(path: string, count: number): void {
    const awaited = this.awaited.get(path) ?? [];
    for (const one of awaited) one.left -= count;
    for (const { left, resolve } of awaited) if (left <= 0) resolve();
    this.awaited.set(
      path,
      awaited.filter(({ left }) => left > 0),
    );
  }
}

/** What stands in a file of a batch that was begun. "changed": somebody else has written to the file. */
async function stateOf(
  { path, at, text, code }: AppendLine,
  handle: ResultHandle,
  size: number,
): Promise<'none' | 'half' | 'whole' | 'changed'> {
  const bytes = encode(text, code);
  if (size === at) return 'none';
  if (size > at) {
    const found = await readBytes(handle, at, bytes.length);
    if (found.equals(bytes.subarray(0, found.length))) return found.length === bytes.length ? 'whole' : 'half';
  }
  const rows = encode(text.trim().split(EOL).at(-1) ?? '', code);
  return (await readFile(path)).includes(rows) ? 'whole' : 'changed';
}
