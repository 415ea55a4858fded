import { useShortcuts } from '@ob/renderer';
import type { GridColumn, TradeRow } from '@ob/trade';
import {
  Button,
  extendConfig,
  type GridDescriptor,
  Pagination,
  ShowMessageBox,
  TableEmptyState,
  type TreeGrid,
  type TreeGridProps,
  Veil,
} from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { type ReactNode, type Ref, useEffect, useImperativeHandle, useRef, useState } from 'react';
import { findRow } from '../common/find-row';
import { type PagedOptions, PagedRows } from '../common/paged-rows';
import { showGridFind } from './grid-find';

export interface FocusRow {
  readonly row: TradeRow;
  readonly index: number;
  readonly kid: string;
}

/** What pages do with their grid. */
export interface PagedGridHandle {
  getTableData(): Promise<void>;
  /** The record with the focus. `showNotice` tells the user when there is none. */
  getFocusRow(showNotice?: boolean): FocusRow | undefined;
  go(page: number): Promise<void>;
  /** By the place among all rows. */
  setFocus(at: { index: number }): void;
  /** Goes to the record with this key, whatever page it is on. Where it isn't there, none has the focus. */
  show(kid: string): void;
  getCheckedList(): readonly TradeRow[];
  updateData(rows: readonly TradeRow[]): void;
}

export interface PagedGridProps extends PagedOptions {
  /** Its columns and widths are kept under this name. */
  keyId: string;
  headers: readonly GridColumn[];
  gridProps?: Partial<Omit<TreeGridProps, 'data' | 'headers' | 'name'>>;
  /** How its cells look. The first one counts for as long as the grid lives. */
  gridConfig?: GridDescriptor;
  isLoading?: boolean;
  loadingTip?: string;
  /** '' leaves an empty grid instead. */
  emptyTip?: string;
  showSizeChanger?: boolean;
  autoHidePagination?: boolean;
  /** Why the rows may be old, and what can be tried. */
  stale?: ReactNode;
  /** Of rows that their owner pages. */
  onPageChange?(page: number, size: number): void;
  ref?: Ref<PagedGridHandle>;
}

/** Rows with their pages below them. */
export const PagedGrid = observer(function PagedGrid({ ref, ...props }: PagedGridProps) {
  const {
    keyId,
    headers,
    gridProps,
    gridConfig,
    isLoading,
    loadingTip = '数据加载中...',
    emptyTip = '暂无数据',
  } = props;
  const { showSizeChanger = true, autoHidePagination, stale, onPageChange, isDataPaged } = props;
  const [rows] = useState(() => new PagedRows(props));
  const [Grid] = useState(() => extendConfig({ useRaw: false, ...gridConfig })());
  const grid = useRef<TreeGrid>(null);
  useEffect(() => rows.describe(props));
  useEffect(() => void rows.getTableData(), [rows]);
  const goTo = (index: number) => {
    if (index < 0) return grid.current?.grid.setSelection(null);
    void rows.show(index).then((kid) => kid && grid.current?.map.selected.setFocus(kid));
  };
  useImperativeHandle(ref, () => ({
    getTableData: () => rows.getTableData(),
    go: (page) => rows.go(page),
    getFocusRow(showNotice = false) {
      const found = rows.recordOf(grid.current?.map.selected.focus);
      if (!found && showNotice) ShowMessageBox('提示', rows.gridData.length ? '需先选中一行数据' : '暂无数据');
      return found;
    },
    setFocus({ index }) {
      const kid = rows.kidAt(index);
      if (kid) grid.current?.map.selected.setFocus(kid);
    },
    show: (kid) => goTo(rows.all.findIndex((row) => row['kid'] === kid)),
    getCheckedList: () => grid.current?.item.selected ?? [],
    updateData: (changed) => rows.updateData(changed),
  }));
  const find = (question: TradeRow) => {
    const viewOf = (row: TradeRow) => gridConfig?.dataForRow?.(row, 0, grid.current!.store) ?? row;
    const from = rows.recordOf(grid.current?.map.selected.focus)?.index ?? -1;
    const found = findRow(rows.all, question, from, viewOf);
    if (found < 0) return false;
    goTo(found);
    return true;
  };
  useShortcuts({ 'ctrl+f': () => showGridFind(headers, find) });
  const isBusy = isLoading || rows.isLoading;
  const note = rows.fault ? (
    <>
      {rows.fault}
      <Button size="s" onClick={() => void rows.getTableData()}>
        重试
      </Button>
    </>
  ) : (
    stale
  );
  const pages = Math.ceil(rows.total / rows.currentPageSize);
  const hasPager = rows.total > 0 && !(autoHidePagination && pages <= 1);
  if (!rows.total && emptyTip && !isBusy && !note) {
    return (
      <div className="paged-grid nothing">
        <TableEmptyState isNoData>{emptyTip}</TableEmptyState>
      </div>
    );
  }
  return (
    <Veil className="paged-grid" loading={isBusy === true} tip={loadingTip} stale={note}>
      <Grid
        selectable
        sortable
        keySupport
        flatten
        {...gridProps}
        ref={grid}
        name={`universalQueryTable_${keyId}`}
        headers={headers}
        data={rows.gridData}
        paginationVisible={!hasPager && gridProps?.paginationVisible !== false}
        empty={emptyTip}
        onTableSort={(sortMap) => {
          // a page that somebody else has cut is sorted as it is
          if (!isDataPaged) void rows.sortBy(sortMap);
          gridProps?.onTableSort?.(sortMap);
        }}
      />
      {hasPager && (
        <Pagination
          total={rows.total}
          totalPage={pages}
          defaultCurrent={rows.currentPage}
          currentPageSize={rows.currentPageSize}
          showSizeChanger={showSizeChanger}
          onChange={(page) => (isDataPaged ? onPageChange?.(page, rows.currentPageSize) : void rows.go(page))}
          onPageSizeChange={(size) => (isDataPaged ? onPageChange?.(1, size) : void rows.resize(size))}
        />
      )}
    </Veil>
  );
});
