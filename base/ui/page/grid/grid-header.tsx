/*
 * Draws the head of a grid and turns presses on it into sorting, ticking, expanding, column moves
 * and width changes. The placed columns of the store are cut into spans, which decide whether a
 * cell stands in the first row or under a caption in the second. Keys are heard once on the
 * wrapper, where Enter and the space bar become clicks, so a cell needs no key handler of its own.
 * In a column's header the pointer press comes before the click and leaves a flag that tells
 * whether the click may still sort.
 */
import {
  type FocusEvent,
  type KeyboardEvent,
  type MouseEvent,
  type PointerEvent,
  type RefObject,
  useRef,
  useState,
} from 'react';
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
  /** One stop for the Tab key: from there the arrow keys lead on. */
  const [stop, setStop] = useState('');
  // Headers that cannot be sorted are left out, as a press on them would do nothing. The first
  // entry is where Tab lands before any header has had the focus.
  const stops = [
    ...(props.checkable ? [CHECK] : []),
    ...(look.hasExpandCell ? [EXPAND] : []),
    ...placed.filter(({ column }) => isSortable(store, column)).map(({ column }) => column.title),
  ];
  // The remembered stop may have gone, for example with a column that is no longer placed. Falling
  // back to the first one keeps the head within reach of the Tab key.
  const current = stops.includes(stop) ? stop : stops[0];
  // With -1 a cell can be focused by the arrow keys but not by Tab. With undefined it gets no
  // tabindex at all, and pressHeader passes it over.
  const tabIndexOf = (name: string) => (!stops.includes(name) ? undefined : name === current ? 0 : -1);
  const enter = ({ target }: FocusEvent<HTMLElement>) => setStop(target.dataset['stop'] ?? '');
  const mark = checks.isAll ? 'checked' : checks.isPartOfAll ? 'checked-part' : 'uncheck';
  const cell = (column: GridColumn, rowSpan?: number) => (
    <ColumnHeader
      key={column.title}
      {...{ store, column, changeColumnWidth, rowSpan }}
      tabIndex={tabIndexOf(column.title)}
    />
  );
  return (
    <div className="TheadWrap" onKeyDown={pressHeader} onFocus={enter} onClick={leaveHeader}>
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
              <th
                className="check_box still"
                rowSpan={rows}
                aria-label="全选"
                data-stop={CHECK}
                tabIndex={tabIndexOf(CHECK)}
                onClick={() => control.toggleCheckAll()}
              >
                <div className={`label-ui ${mark}`} />
              </th>
            )}
            {look.hasExpandCell && (
              <th
                className="expandtd still"
                rowSpan={rows}
                aria-label="全部展开或收起"
                data-stop={EXPAND}
                tabIndex={tabIndexOf(EXPAND)}
                onClick={() => control.toggleAllExpand()}
              >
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

/**
 * The leading blank keeps these two apart from columns titled "check" or "expand", since titles
 * stand in the same list of stops.
 */
const CHECK = ' check';
const EXPAND = ' expand';

/**
 * The grid has to ask for sorting; a column can only opt out, so one that leaves sortable
 * undefined takes part.
 */
function isSortable({ props }: GridStore, column: GridColumn): boolean {
  return (props.sortable ?? false) && column.sortable !== false;
}

/** The arrow keys go from header to header, Enter and the space bar press one. The other keys are the rows'. */
function pressHeader(event: KeyboardEvent<HTMLElement>): void {
  const cell = event.target as HTMLElement;
  const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
  // A key held down counts once, otherwise it would toggle or sort again with each repeat.
  const isPress = (event.key === 'Enter' || event.key === ' ') && !event.repeat;
  if (!cell.matches('th') || (!step && !isPress)) return;
  // Stops the space bar from scrolling, and pressGridKey leaves alone a key whose default is
  // prevented.
  event.preventDefault();
  event.stopPropagation();
  if (!step) return cell.click();
  const cells = [...event.currentTarget.querySelectorAll<HTMLElement>('th[tabindex]')];
  // Past either end the index finds no cell, so the focus stays where it is.
  cells[cells.indexOf(cell) + step]?.focus();
}

/** After a click of the mouse the keys are the rows' again. */
function leaveHeader({ detail, currentTarget }: MouseEvent<HTMLElement>): void {
  // A click made by cell.click() has a detail of 0, so after a key press the focus stays in the
  // header. The wrapper needs a focusable element right after it, which takes the focus here.
  if (detail) (currentTarget.nextElementSibling as HTMLElement).focus({ preventScroll: true });
}

interface ColumnHeaderProps {
  store: GridStore;
  column: GridColumn;
  changeColumnWidth: boolean;
  rowSpan?: number;
  tabIndex: number | undefined;
}

function ColumnHeader({ store, column, changeColumnWidth, rowSpan, tabIndex }: ColumnHeaderProps) {
  // A ref, since the click that follows a drag has to read it at once and no redraw is needed.
  const isDragged = useRef(false);
  // Only the first entry of the sort order is marked in the head.
  const [sort] = store.sortMap;
  const canSort = isSortable(store, column);
  const direction = sort?.sortKey === column.title ? (sort.asc ? 'ascending' : 'descending') : undefined;
  const tip = column.tooltipProps?.title;
  const isRight = store.look.isRight(column);
  // The first placed columns are the still ones: with still at 2, those at positions 0 and 1.
  const isStill = store.columns.placed.slice(0, store.columns.still).some((one) => one.column === column);
  // on the side where no cell begins, so that the caption stays above its values
  const mark = direction && <i className={`sort-mark ${direction}`} />;

  function press(event: PointerEvent<HTMLElement>): void {
    isDragged.current = false;
    dragColumn(event, store, column, () => {
      isDragged.current = true;
    });
  }
  function resize(event: PointerEvent<HTMLElement>): void {
    // Without this the press would also reach the header cell and start moving the column.
    event.stopPropagation();
    dragWidth(event, store, column);
  }
  function click(event: MouseEvent): void {
    // A browser may send a click when a drag ends, on the edge as well, and neither should sort.
    if (isDragged.current || !canSort || (event.target as Element).closest('.column-edge')) return;
    store.sortBy(column);
  }

  return (
    <th
      className={classes(store.look.fieldClass(column), isRight && 'data', canSort && 'sortable', isStill && 'still')}
      data-title={column.title}
      data-stop={column.title}
      tabIndex={tabIndex}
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
    // The first header that lists the column wins; a column in none gets undefined.
    const label = headers.find((header) => header.columns.includes(column.title))?.label;
    const last = spans.at(-1);
    // Only the last span can grow. With A, B and D under X and C under nothing, the order A, B, C,
    // D gives X over A and B, then C, then X again over D. Neighbours without a caption share a
    // span too, and their cells are drawn singly.
    if (last && last.label === label) last.columns.push(column);
    else spans.push({ label, columns: [column] });
  }
  return spans;
}
