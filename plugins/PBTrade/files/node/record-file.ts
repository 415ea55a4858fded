import { constants } from 'node:fs';
import { type FileHandle, mkdir, open } from 'node:fs/promises';
import { dirname } from 'node:path';
import { processLog } from '@ob/trade';
import { writeBytes } from './disk';

/** As `node:fs/promises` has it. */
export type OpenFile = (path: string, flags: string | number) => Promise<RecordHandle>;
export type RecordHandle = Pick<FileHandle, 'write' | 'truncate' | 'datasync' | 'readFile' | 'close'>;

interface Waiting<Line> {
  readonly lines: readonly Line[];
  readonly isSafe: boolean;
  resolve(): void;
  reject(error: unknown): void;
}

/**
 * Lines of JSON that are only ever added to. What was written holds after a kill, and after a power cut where that was
 * asked for. A line that the end of the program or a full disk cut in half is as if it had never been begun.
 */
export class RecordFile<Line> {
  private waiting: Waiting<Line>[] = [];
  private writing: Promise<void> | undefined;
  /** Behind the last line that counts there may be a part of one that doesn't. */
  private hasRest = false;

  private constructor(
    readonly path: string,
    private readonly file: RecordHandle,
    private size: number,
    /** Hears of each line once it holds, in their order: first of those that are there already. */
    private readonly onLine: (line: Line) => void,
  ) {}

  static async open<Line>(
    path: string,
    onLine: (line: Line) => void,
    openFile: OpenFile = open,
  ): Promise<RecordFile<Line>> {
    await mkdir(dirname(path), { recursive: true });
    const handle = await openFile(path, constants.O_RDWR | constants.O_CREAT);
    try {
      const bytes = await handle.readFile();
      const size = bytes.lastIndexOf('\n') + 1;
      if (size < bytes.length) await handle.truncate(size);
      for (const line of parse(bytes.subarray(0, size), path)) onLine(line as Line);
      return new RecordFile(path, handle, size, onLine);
    } catch (error) {
      await handle.close();
      throw error;
    }
  }

  /** Settles when the lines are in the file, `isSafe` on the disk. Rejects when none of them is. */
  append(lines: readonly Line[], isSafe = false): Promise<void> {
    return new Promise((resolve, reject) => {
      this.waiting.push({ lines, isSafe, resolve, reject });
      this.writing ??= this.writeAll();
    });
  }

  /** Nothing is on its way to the disk. */
  async settled(): Promise<void> {
    await this.writing;
  }

  async close(): Promise<void> {
    await this.writing;
    await this.file.close();
  }

  /** What comes while the disk is busy goes there together. */
  private async writeAll(): Promise<void> {
    while (this.waiting.length) {
      const batch = this.waiting.splice(0);
      try {
        const lines = batch.flatMap((one) => one.lines);
        const isSafe = batch.some((one) => one.isSafe);
        await this.write(Buffer.from(lines.map((line) => `${JSON.stringify(line)}\n`).join('')), isSafe);
        lines.forEach(this.onLine);
        for (const { resolve } of batch) resolve();
      } catch (error) {
        for (const { reject } of batch) reject(error);
      }
    }
    this.writing = undefined;
  }

  private async write(bytes: Buffer, isSafe: boolean): Promise<void> {
    if (this.hasRest) await this.cutRest();
    try {
      this.hasRest = true;
      await writeBytes(this.file, bytes, this.size);
      if (isSafe) await this.file.datasync();
      this.hasRest = false;
      this.size += bytes.length;
    } catch (error) {
      await this.cutRest().catch((fault) => processLog.error('[文件单记录]', fault));
      throw error;
    }
  }

  private async cutRest(): Promise<void> {
    await this.file.truncate(this.size);
    this.hasRest = false;
  }
}

function parse(bytes: Buffer, path: string): unknown[] {
  return bytes
    .toString()
    .split('\n')
    .flatMap((line, index) => {
      if (!line) return [];
      try {
        return [JSON.parse(line) as unknown];
      } catch {
        processLog.error(`[文件单记录] ${path} line ${index + 1} can't be read`);
        return [];
      }
    });
}
