import { concurrency, raceTimeout } from '../../core/common/async';
import type { Clock } from '../../core/common/clock';
import { reasonOf } from '../../core/common/text';
import { safeFileName } from './names';

// Fetches files from the firm and keeps them. Each stands for itself: one that fails doesn't hold up the others, and one that
// nobody wants any more when it comes isn't written.

export interface FileTask {
  readonly id: string;
  /** What it is called until it is there. */
  readonly name: string;
}

/** What came of it, and what it is to be called. */
export interface FetchedFile {
  readonly name: string;
  readonly base64: string;
}

export interface FileOutcome {
  readonly id: string;
  readonly state: 'saved' | 'failed' | 'cancelled';
  readonly path?: string;
  readonly error?: string;
}

export interface FileSource<T extends FileTask> {
  /** Throws why there is none. */
  fetchFile(task: T): Promise<FetchedFile>;
  /** Answers where it is now. Throws what the user can do. */
  save(file: FetchedFile): Promise<string>;
  /** Each comes whole into memory. */
  readonly atOnce: number;
  /** Milliseconds for one. When one takes longer, nothing more is asked for. */
  readonly limit?: number;
}

/** As a page's `AbortController` gives it. */
interface StopSignal {
  readonly aborted: boolean;
  addEventListener(type: 'abort', listener: () => void): void;
}

interface Watch {
  tell(outcome: FileOutcome): void;
  readonly signal: StopSignal;
  readonly clock: Clock;
}

/** Names of products and customers are any text: they name a file, never a folder. */
export const diskName = (name: string, extension: string): string =>
  `${safeFileName(name.replace(/[\\/]/g, '_'))}.${extension}`;

export async function fetchFiles<T extends FileTask>(
  tasks: readonly T[],
  { fetchFile, save, atOnce, limit }: FileSource<T>,
  { tell, signal, clock }: Watch,
): Promise<void> {
  let isStopped = false;
  const cancelled = new Promise<undefined>((resolve) => signal.addEventListener('abort', () => resolve(undefined)));
  const late = () => {
    isStopped = true;
    throw new Error('等待超时，其余文件不再下载');
  };
  const fetchOne = async (task: T): Promise<FileOutcome> => {
    const { id } = task;
    if (signal.aborted || isStopped) return { id, state: 'cancelled' };
    try {
      const coming = fetchFile(task);
      const inTime = limit ? raceTimeout(coming, limit, late, clock) : coming;
      const file = await Promise.race([inTime, cancelled]);
      if (signal.aborted || !file) return { id, state: 'cancelled' };
      if (!file.base64) throw new Error('服务器返回的文件没有内容');
      return { id, state: 'saved', path: await save(file) };
    } catch (failed) {
      return { id, state: 'failed', error: reasonOf(failed) };
    }
  };
  await concurrency(
    tasks.map((task) => async () => tell(await fetchOne(task))),
    atOnce,
  );
}
