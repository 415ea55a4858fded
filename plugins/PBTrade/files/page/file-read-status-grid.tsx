import { type ListAction, liveSource, type TradeRow, textOf } from '@ob/trade';
import { ListPanel, toast } from '@ob/ui';
import type { ReactNode } from 'react';
import { tradePage } from '../../lists/page/list-host';
import { FileReadStatusGrid } from '../common/file-list';
import { foMonitor } from './file-orders';

const files = () => [...foMonitor.pageCache.values()] as unknown as TradeRow[];
const source = liveSource({
  all: files,
  onChange: (listener) => foMonitor.onChange(() => listener(files())),
  onNote: (listener) => foMonitor.onRemoved(() => listener(true)),
});

const execute: ListAction = {
  ...{ id: 'execFileOrder', action: 'exec', caption: '手工执行', log: ['[FileReadStatusGrid]', '[文件单-手工执行]'] },
  ...{ tip: '下达勾选的未处理文件', isCounted: true },
  async run(rows) {
    const isBegun = foMonitor.doFoMonitorExec(new Set(rows.map(({ kid }) => textOf(kid))));
    if (!isBegun) toast({ type: 'warning', content: '请勾选未处理的文件' });
    return isBegun ? rows : undefined;
  },
};

/** The day's files, and what has become of them. */
export function FileList({ children }: { children: ReactNode }) {
  const page = tradePage('fileorder.files', () => FileReadStatusGrid(source, [execute]));
  return <ListPanel page={page} tools={children} />;
}
