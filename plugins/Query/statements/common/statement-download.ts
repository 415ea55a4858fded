import { concurrency, safeFileName, type TradeRow, textOf } from '@ob/trade';
import { isReady, type StatementFileType, type StatementTask } from './statement-files';

// Fetches files that the firm has made, and keeps them. Each stands for itself: one that fails doesn't hold up the others, and
// one that nobody wants any more when it comes isn't written.

export interface DownloadTask {
  readonly applyId: string;
  readonly fileName: string;
  /** The folder. */
  readonly filePath: string;
  readonly fileType: StatementFileType;
}

export interface DownloadOutcome {
  readonly applyId: string;
  readonly state: 'saved' | 'failed' | 'cancelled';
  /** Where it is. */
  readonly path?: string;
  readonly error?: string;
}

export interface DownloadHost {
  /** The `data` of the answer. Throws what the firm says. */
  fetchFile(task: DownloadTask): Promise<unknown>;
  /** Answers the path: a name that is taken gets a number. Throws what the user can do. */
  save(folder: string, name: string, base64: string): Promise<string>;
}

/** As a page's `AbortController` gives it. */
interface StopSignal {
  readonly aborted: boolean;
  addEventListener(type: 'abort', listener: () => void): void;
}

/** Each comes whole into memory. */
const AT_ONCE = 5;

const titles: Readonly<Record<StatementFileType, string>> = { pdf: 'PDF(盖章版)', excel: 'Excel(无盖章版)' };
const extensions: Readonly<Record<StatementFileType, string>> = { pdf: 'pdf', excel: 'xlsx' };

/** One for each file that is there: accounts of one customer share his. */
export function downloadsOf(tasks: readonly StatementTask[], filePath: string): DownloadTask[] {
  const files = new Map(tasks.filter(isReady).map((task) => [task.applyId, task]));
  return [...files.values()].map(({ applyId, pty_id, fileType, assetDate, row }) => {
    const [first, last] = assetDate.split('-');
    const fileName = `${pty_id}-Quorvex证券${textOf(row['pty_name'])}对账单${titles[fileType]}-${first}至${last}`;
    return { applyId, fileName, filePath, fileType };
  });
}

/** The firm packs some files. Names of customers are any text: they name a file, never a folder. */
export const diskNameOf = ({ fileName, fileType }: DownloadTask, zipFlag: unknown): string =>
  `${safeFileName(fileName.replace(/[\\/]/g, '_'))}.${textOf(zipFlag) === '1' ? extensions[fileType] : 'zip'}`;

export async function downloadStatementFiles(
  tasks: readonly DownloadTask[],
  host: DownloadHost,
  { tell, signal }: { tell(outcome: DownloadOutcome): void; signal: StopSignal },
): Promise<{ failDetails: { applyId: string; error: string }[] }> {
  const failDetails: { applyId: string; error: string }[] = [];
  const cancelled = new Promise<undefined>((resolve) => signal.addEventListener('abort', () => resolve(undefined)));
  const download = async (task: DownloadTask): Promise<DownloadOutcome> => {
    const { applyId, filePath } = task;
    try {
      const data = signal.aborted ? undefined : await Promise.race([host.fetchFile(task), cancelled]);
      if (signal.aborted) return { applyId, state: 'cancelled' };
      const { fileBytes, zipFlag }: TradeRow = Object(data);
      if (!textOf(fileBytes)) throw new Error('服务器返回的文件没有内容');
      return { applyId, state: 'saved', path: await host.save(filePath, diskNameOf(task, zipFlag), textOf(fileBytes)) };
    } catch (failed) {
      const error = (failed instanceof Error ? failed.message : textOf(failed)) || '原因未知';
      failDetails.push({ applyId, error });
      return { applyId, state: 'failed', error };
    }
  };
  await concurrency(
    tasks.map((task) => async () => tell(await download(task))),
    AT_ONCE,
  );
  return { failDetails };
}
