import { type MouseEvent, type PointerEvent, type RefObject, useRef } from 'react';
import type { GridControl } from '../../common/grid/grid-control';
import type { GridStore } from '../../common/grid/grid-store';
import type { GridColumn } from '../../common/grid/types';
import { classes } from '../kit/classes';
import { Tooltip } from '../kit/tooltip';
import { dragColumn, dragWidth } from './column-drag';

/** A caption over several columns. It spans those of them that stand side by side. */
export interface MultiHeader {
  label: string;
  /** The fields of its columns. */
  columns: readonly string[];
}

export interface GridHeaderProps {
  store: GridStore;
  control: GridControl;
  table: RefObject<HTMLTableElement | null>;
  multiHeaders?: readonly MultiHeader[];
  changeColumnWidth: boolean;
}

export function GridHeader({ store, control, table, multiHeaders = [], changeColumnWidth }: GridHeaderProps) {
  const { columns, props, look, checks } = store;
  const { placed } = columns;
  const spans = captionsOver(
    placed.map(({ column }) => column),
    multiHeaders,
  );
  const rows = multiHeaders.length ? 2 : 1;
  const mark = checks.isAll ? 'checked' : checks.isPartOfAll ? 'checked-part' : 'uncheck';
  const cell = (column: GridColumn, rowSpan?: number) => (
    <ColumnHeader key={column.title} {...{ store, column, changeColumnWidth, rowSpan }} />
  );
  return (
    <div className="TheadWrap">
      <table className="brief">
        <thead>
          <tr />
        </thead>
      </table>
      <table className="detail" ref={table} style={{ width: store.columns.width + look.leadWidth }}>
        <colgroup>
          {props.checkable && <col width={30} />}
          {look.hasExpandCell && <col width={30} />}
          {placed.map(({ column, width }) => (
            <col key={column.title} width={width} />
          ))}
        </colgroup>
        <thead>
          <tr className={rows > 1 ? 'firstHeader' : undefined}>
            {props.checkable && (
              <th className="check_box" rowSpan={rows} onClick={() => control.toggleCheckAll()}>
                <div className={`label-ui ${mark}`} />
              </th>
            )}
            {look.hasExpandCell && (
              <th className="expandtd" rowSpan={rows} onClick={() => control.toggleAllExpand()}>
                <div
                  className={classes(
                    'table-row-expand-icon inHeader',
                    store.isAllCollapse ? 'table-row-collapsed' : 'table-row-expanded',
                  )}
                />
              </th>
            )}
            {spans.map(({ label, columns }) =>
              label === undefined ? (
                columns.map((column) => cell(column, rows))
              ) : (
                <th key={columns[0]!.title} className="caption" colSpan={columns.length}>
                  {label}
                </th>
              ),
            )}
          </tr>
          {rows > 1 && (
            <tr>{spans.flatMap(({ label, columns }) => (label === undefined ? [] : columns.map((it) => cell(it))))}</tr>
          )}
        </thead>
      </table>
    </div>
  );
}

interface ColumnHeaderProps {
  store: GridStore;
  column: GridColumn;
  changeColumnWidth: boolean;
  rowSpan?: number;
}

function ColumnHeader({ store, column, changeColumnWidth, rowSpan }: ColumnHeaderProps) {
  const isDragged = useRef(false);
  const [sort] = store.sortMap;
  const isSortable = (store.props.sortable ?? false) && column.sortable !== false;
  const direction = sort?.sortKey === column.title ? (sort.asc ? 'ascending' : 'descending') : undefined;
  const tip = column.tooltipProps?.title;
  const isRight = store.look.isRight(column);
  // on the side where no cell begins, so that the caption stays above its values
  const mark = direction && <i className={`sort-mark ${direction}`} />;

  function press(event: PointerEvent<HTMLElement>): void {
    isDragged.current = false;
    dragColumn(event, store, column, () => {
      isDragged.current = true;
    });
  }
  function resize(event: PointerEvent<HTMLElement>): void {
    event.stopPropagation();
    dragWidth(event, store, column);
  }
  function click(event: MouseEvent): void {
    if (isDragged.current || !isSortable || (event.target as Element).closest('.column-edge')) return;
    store.sortBy(column);
  }

  return (
    <th
      className={classes(store.look.fieldClass(column), isRight && 'data', isSortable && 'sortable')}
      data-title={column.title}
      rowSpan={rowSpan}
      aria-sort={direction}
      onPointerDown={press}
      onClick={click}
    >
      {isRight && mark}
      <span className="caption" title={column.label}>
        {column.label}
      </span>
      {tip && (
        <Tooltip text={tip}>
          <i className="header-tip-icon">i</i>
        </Tooltip>
      )}
      {!isRight && mark}
      {changeColumnWidth && <i className="column-edge" onPointerDown={resize} />}
    </th>
  );
}

/** Neighbours under one caption together, the others by themselves. */
function captionsOver(columns: readonly GridColumn[], headers: readonly MultiHeader[]) {
  const spans: { label: string | undefined; columns: GridColumn[] }[] = [];
  for (const column of columns) {
    const label = headers.find((header) => header.columns.includes(column.title))?.label;
    const last = spans.at(-1);
    if (last && last.label === label) last.columns.push(column);
    else spans.push({ label, columns: [column] });
  }
  return spans;
}
