import { diskName, type FetchedFile, type FileTask, type TradeRow, textOf } from '@ob/trade';
import { isReady, type StatementFileType, type StatementTask } from './statement-files';

// The files of statements that the firm has made.

export interface DownloadTask extends FileTask {
  readonly fileType: StatementFileType;
}

const titles: Readonly<Record<StatementFileType, string>> = { pdf: 'PDF(盖章版)', excel: 'Excel(无盖章版)' };
const extensions: Readonly<Record<StatementFileType, string>> = { pdf: 'pdf', excel: 'xlsx' };

/** One for each file that is there: accounts of one customer share his. */
export function downloadsOf(tasks: readonly StatementTask[]): DownloadTask[] {
  const files = new Map(tasks.filter(isReady).map((task) => [task.applyId, task]));
  return [...files.values()].map(({ applyId, pty_id, fileType, assetDate, row }) => {
    const [first, last] = assetDate.split('-');
    const name = `${pty_id}-Quorvex证券${textOf(row['pty_name'])}对账单${titles[fileType]}-${first}至${last}`;
    return { id: applyId, name, fileType };
  });
}

/** From the firm's answer. It packs some files. */
export function fileIn(data: unknown, { name, fileType }: DownloadTask): FetchedFile {
  const { fileBytes, zipFlag }: TradeRow = Object(data);
  const extension = textOf(zipFlag) === '1' ? extensions[fileType] : 'zip';
  return { name: diskName(name, extension), base64: textOf(fileBytes) };
}
