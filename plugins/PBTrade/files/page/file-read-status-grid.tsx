/*
 * Shows the day's files as a list whose rows come straight from the monitor's cache. Changes in
 * the monitor flow to the list through a live source, and ticked rows flow back to the monitor to
 * be executed. Opening a row asks the logs for that file's name.
 */
import { type ListAction, type ListSource, liveSource, PBDicts, type TradeRow, textOf } from '@ob/trade';
import { ListPanel, toast } from '@ob/ui';
import type { ReactNode } from 'react';
import { tradePage } from '../../lists/page/list-host';
import type { FileDesk } from '../common/file-desks';
import { FileReadStatusGrid } from '../common/file-list';
import type { FileMonitor } from '../common/file-monitor';
import type { FileLogs } from './file-services';

export interface FileListProps {
  /** Under which its user's choices are kept. */
  name: string;
  monitor: FileMonitor;
  /** Tells what has happened to a file that is opened. */
  logs: FileLogs;
  children: ReactNode;
}

/** The day's files, and what has become of them. */
export function FileList({ name, monitor, logs, children }: FileListProps) {
  const { desk } = monitor;
  const open = (row: TradeRow) => logs.ask(textOf(row[PBDicts.FN_EX_FO_FILE_NAME]));
  const page = tradePage(name, () =>
    FileReadStatusGrid(name, desk, sourceOf(monitor), [executeOf(desk, monitor)], open),
  );
  return <ListPanel page={page} tools={children} />;
}

/**
 * The cache is a map, so its values are copied into a new array at each call, and a change hands
 * the listener the complete list, not a difference.
 */
function sourceOf(monitor: FileMonitor): ListSource {
  const files = () => [...monitor.pageCache.values()] as unknown as TradeRow[];
  return liveSource({
    all: files,
    onChange: (listener) => monitor.onChange(() => listener(files())),
    onNote: (listener) => monitor.onRemoved(() => listener(true)),
  });
}

const executeOf = ({ caption }: FileDesk, monitor: FileMonitor): ListAction => ({
  ...{ id: 'execFileOrder', action: 'exec', caption: '手工执行' },
  ...{ log: ['[FileReadStatusGrid]', `[${caption}-手工执行]`], tip: '下达勾选的未处理文件', isCounted: true },
  async run(rows) {
    // Rows are matched to the monitor's files by kid, as text. If the monitor begins none of them,
    // the user is warned and undefined is returned in place of the rows.
    const isBegun = monitor.doFoMonitorExec(new Set(rows.map(({ kid }) => textOf(kid))));
    if (!isBegun) toast({ type: 'warning', content: '请勾选未处理的文件' });
    return isBegun ? rows : undefined;
  },
});
