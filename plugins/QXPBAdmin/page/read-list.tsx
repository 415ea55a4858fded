import type { TradeRow } from '@ob/trade';
import { type ReactNode, useState } from 'react';
import { PagedGrid, type PagedGridProps } from '../forms/page/paged-grid';
import { useReading } from './admin-dialog';
import type { Asked } from './requests';

// A list that its page reads whole, and again after each change.

export interface ReadList {
  /** Those of the reading before stay while it is read again. Nothing before the first. */
  readonly all: readonly TradeRow[] | undefined;
  /** What stands for the newest ones until they are there. */
  readonly waiting: ReactNode;
  again(): void;
}

export function useReadList(ask: () => Promise<Asked>): ReadList {
  const { rows, waiting, again } = useReading(ask);
  const [last, setLast] = useState(rows);
  if (rows && rows !== last) setLast(rows);
  return { all: rows ?? last, waiting: rows ? undefined : waiting, again };
}

export const ReadGrid = ({ list, ...grid }: { list: ReadList } & PagedGridProps) =>
  list.waiting && !list.all ? list.waiting : <PagedGrid {...grid} stale={list.all && list.waiting} />;
