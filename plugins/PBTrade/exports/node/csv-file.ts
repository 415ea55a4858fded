import { constants, existsSync } from 'node:fs';
import { type FileHandle, mkdir, open, rename, rm, utimes } from 'node:fs/promises';
import { EOL } from 'node:os';
import { dirname } from 'node:path';
import { plainCsvBlock, processLog } from '@ob/trade';
import { endsWithBreak, writeBytes } from '../../files/node/disk';
import { encode } from '../../files/node/file-text';

export type OpenCsv = (path: string, flags: number) => Promise<CsvHandle>;
export type CsvHandle = Pick<FileHandle, 'stat' | 'read' | 'write' | 'truncate' | 'close'>;

export interface CsvForm {
  readonly code: string;
  readonly endLineBreak: boolean;
  /** Some systems can't read a quote behind a backslash, which remarks of other programs bring along. */
  readonly isWithoutQuotes?: boolean;
}

const { O_APPEND, O_CREAT, O_RDWR, O_TRUNC } = constants;

/** A file that others read while it is written. One thing at a time happens to it, in the order of the calls. */
export class CsvFile {
  private turn: Promise<unknown> = Promise.resolve();
  /** Where its last whole row ends, while a part of another may stand behind that. */
  private whole: number | undefined;
  /** Its content, where somebody wants to know whether it has changed. */
  private kept: Buffer | undefined;

  constructor(
    readonly path: string,
    private readonly heading: string,
    /** Whether this terminal may write it. */
    private readonly hold: () => Promise<boolean>,
    private readonly openFile: OpenCsv = open,
  ) {}

  /** Whoever reads it finds the old content or the new. With `isKept` nothing is written where that is the same: false. */
  replace(lines: readonly string[], form: CsvForm, isKept = false): Promise<boolean> {
    return this.next(async () => {
      await this.holdOwn();
      const bytes = this.textOf([this.heading, ...lines], form);
      if (isKept && this.kept?.equals(bytes) && existsSync(this.path)) return false;
      // the same name each time: what a kill leaves is used again
      const part = `${this.path}.part`;
      await mkdir(dirname(this.path), { recursive: true });
      try {
        const handle = await this.openFile(part, O_RDWR | O_CREAT | O_TRUNC);
        try {
          await writeBytes(handle, bytes);
        } finally {
          await handle.close();
        }
        await rename(part, this.path);
        this.whole = undefined;
        this.kept = isKept ? bytes : undefined;
        return true;
      } catch (error) {
        await rm(part, { force: true }).catch(() => {});
        throw error;
      }
    });
  }

  /** All of the lines or none. A file that somebody has taken away begins again, with its heading. */
  append(lines: readonly string[], form: CsvForm): Promise<void> {
    return this.next(async () => {
      await this.holdOwn();
      await mkdir(dirname(this.path), { recursive: true });
      const handle = await this.openFile(this.path, O_RDWR | O_APPEND | O_CREAT);
      try {
        const at = await this.endOf(handle);
        if (at && !lines.length) return;
        const isInLine = at > 0 && !(await endsWithBreak(handle, at));
        this.whole = at;
        await writeBytes(handle, this.textOf(at ? lines : [this.heading, ...lines], form, isInLine));
        this.whole = undefined;
      } catch (error) {
        // now where that is possible, else before the next row
        await this.endOf(handle).catch(() => {});
        throw error;
      } finally {
        await handle.close();
      }
    });
  }

  /** Says that its rows are those of now. One that isn't there stays away. */
  touch(now: Date): Promise<void> {
    return this.next(() => utimes(this.path, now, now)).catch((error) => {
      if (error.code !== 'ENOENT') throw error;
    });
  }

  private async holdOwn(): Promise<void> {
    if (!(await this.hold())) throw new Error('另一个终端正在更新该文件');
  }

  private async endOf(handle: CsvHandle): Promise<number> {
    const { size } = await handle.stat();
    const { whole } = this;
    if (whole !== undefined && whole < size) await handle.truncate(whole);
    this.whole = undefined;
    return Math.min(size, whole ?? size);
  }

  private textOf(lines: readonly string[], form: CsvForm, isInLine = false): Buffer {
    const { code, endLineBreak, isWithoutQuotes } = form;
    const text = plainCsvBlock(lines, { eol: EOL, endLineBreak }, isInLine);
    if (!isWithoutQuotes || !text.includes('\\"')) return encode(text, code);
    processLog.warn('Replace Order Special Symbol', this.path);
    return encode(text.replaceAll('\\"', ''), code);
  }

  private next<T>(work: () => Promise<T>): Promise<T> {
    const done = this.turn.then(work);
    this.turn = done.catch(() => {});
    return done;
  }
}
