import { Component, createRef, type FocusEvent, type KeyboardEvent, type ReactNode } from 'react';
import { createPortal } from 'react-dom';
import { systemClock } from '../../../core/common/clock';
import { Emitter } from '../../../core/common/lifecycle';
import { isLight } from '../../../host/common/colors';
import { realBackgroundColor } from '../../../host/page/skin';
import type { GridProps, SharedConfig } from '../../common/grid/grid-config';
import { GridControl } from '../../common/grid/grid-control';
import { GridStore } from '../../common/grid/grid-store';
import type { GridColumn } from '../../common/grid/types';
import { Button } from '../kit/button';
import { classes } from '../kit/classes';
import { CellBoundary } from './cell-boundary';
import { showColumnDialog } from './column-dialog';
import { TableEmptyState } from './empty-state';
import { pageFrames } from './frames';
import { GridBody } from './grid-body';
import { GridHeader, type MultiHeader } from './grid-header';
import { endTyping, pressGridKey } from './grid-keys';
import { Live } from './live';

export interface TreeGridProps extends GridProps {
  className?: string;
  /** Shown instead of the rows: what is loading, missing or wrong. */
  body?: ReactNode;
  /** Where no rows are. */
  empty?: string | undefined;
  error?: ReactNode;
  keySupport?: boolean;
  /** The line with the position and the number of rows. */
  paginationVisible?: boolean;
  changeColumnWidth?: boolean;
  multiHeaders?: readonly MultiHeader[];
  /** What stands below the rows, under its column. It stays when they are scrolled, and follows by itself what it reads. */
  totals?(column: GridColumn): ReactNode;
}

/** Grids on the page by the element around them. */
export const gridsOnPage = new WeakMap<Element, TreeGrid>();

/**
 * The frame around a grid's rows. React draws the header, the footer and what stands in cells that are no texts; the
 * rows themselves are `GridBody`'s. A reference to the component gives its owner everything below.
 */
export class TreeGrid extends Component<TreeGridProps, { theme: 'dark' | 'light' }> {
  override readonly state = { theme: 'dark' as 'dark' | 'light' };
  readonly store: GridStore;
  /** Moves the focus and the view. */
  readonly grid: GridControl;
  private body: GridBody | undefined;
  /** The header, the placeholder or the totals are out of date. */
  private readonly frame = new Emitter<void>();
  /** Cells that React draws are: with moving rows that is in every picture. */
  private readonly cells = new Emitter<void>();
  private readonly host = createRef<HTMLDivElement>();
  private readonly root = createRef<HTMLDivElement>();
  private readonly viewport = createRef<HTMLDivElement>();
  private readonly head = createRef<HTMLTableElement>();
  private readonly foot = createRef<HTMLDivElement>();
  private readonly position = createRef<HTMLSpanElement>();
  private readonly ticked = createRef<HTMLSpanElement>();

  constructor(props: TreeGridProps, config: SharedConfig = {}) {
    super(props);
    this.store = new GridStore(config, props, { clock: systemClock, frames: pageFrames });
    this.grid = new GridControl(this.store);
  }

  /** The rows as the owner works with them. */
  get item(): GridStore['item'] {
    return this.store.item;
  }
  /** What the grid adds up. */
  get sums(): GridStore['sums'] {
    return this.store.sums;
  }
  get map(): Pick<GridStore, 'selected' | 'group' | 'table'> {
    return this.store;
  }
  reSort(): void {
    this.store.reSort();
  }
  setSelected(key: string, state: boolean): void {
    this.store.checks.set(key, state);
  }

  override componentDidMount(): void {
    const { store } = this;
    this.body = new GridBody(store, this.grid, {
      drawFrame: () => this.frame.fire(),
      drawCells: () => this.cells.fire(),
      root: this.root.current!,
      viewport: this.viewport.current!,
      head: this.head.current!,
      foot: this.foot,
      position: this.position,
      ticked: this.ticked,
    });
    store.start();
    this.locate(undefined);
    gridsOnPage.set(this.host.current!, this);
    if (isLight(realBackgroundColor(this.host.current!.parentElement))) this.setState({ theme: 'light' });
  }

  /** Only when the owner rendered, or for the theme: what changes by itself is `Live`. */
  override componentDidUpdate(before: TreeGridProps): void {
    this.store.props = this.props;
    this.store.update(before);
    this.body?.refresh();
    this.locate(before.selectKid);
  }

  override componentWillUnmount(): void {
    this.body?.dispose();
    this.body = undefined;
    this.store.dispose();
  }

  override render(): ReactNode {
    const { store } = this;
    const {
      autoChecked,
      className,
      body,
      error,
      multiHeaders,
      changeColumnWidth = true,
      data,
      paginationVisible = true,
      totals,
    } = this.props;
    return (
      <div
        ref={this.host}
        className={classes('component-namespace-grid', this.state.theme, autoChecked && 'autoChecked', className)}
        data-name={store.name}
        onKeyDown={this.press}
      >
        <div ref={this.root} className="RollTreeGrid ScrollbarOuter" role="grid" tabIndex={-1}>
          <Live on={this.frame.event}>
            {() => <GridHeader {...{ store, control: this.grid, table: this.head, multiHeaders, changeColumnWidth }} />}
          </Live>
          <div ref={this.viewport} className="TbodyWrap" role="rowgroup" tabIndex={0} onFocus={this.arrive}>
            <Live on={this.frame.event}>
              {() => {
                const placeholder = body ?? this.emptyState();
                return placeholder && <div className="GridCover">{placeholder}</div>;
              }}
            </Live>
          </div>
          {totals && (
            <div className="GridTotals" role="row">
              <div ref={this.foot}>
                <Live on={this.frame.event}>{() => this.totalCells(totals)}</Live>
              </div>
            </div>
          )}
          {data !== undefined && paginationVisible && (
            <div className="Pagination">
              <span ref={this.position} />
              <span ref={this.ticked} />
              {error && <span className="error">{error}</span>}
            </div>
          )}
        </div>
        <Live on={this.cells.event}>
          {() =>
            this.body?.reactCells.all.map(({ host, key, node }) =>
              createPortal(<CellBoundary failed={this.cellFailed}>{node}</CellBoundary>, host, key),
            )
          }
        </Live>
      </div>
    );
  }

  /** Who comes by keys finds a row that they are for. A click chooses its own. */
  private readonly arrive = ({ target, currentTarget }: FocusEvent): void => {
    const { selected } = this.store;
    if (target !== currentTarget || !this.props.keySupport || selected.focus !== null) return;
    if (currentTarget.matches(':focus-visible')) this.grid.selectFirstSeen();
  };

  get isSeen(): boolean {
    return this.host.current?.checkVisibility() ?? false;
  }

  /** By a key that leads there: the browser takes those with Alt for no keys. */
  focusRows(): void {
    this.viewport.current?.focus();
    if (this.props.keySupport && this.store.selected.foucsIndex < 0) this.grid.selectFirstSeen();
  }

  private readonly press = ({ nativeEvent: event, currentTarget }: KeyboardEvent): void => {
    const isDone =
      endTyping(event, this.store, this.body?.rowAt(event.target as Element)) ||
      (this.props.keySupport && pressGridKey(event, this.store, this.grid));
    const { activeElement } = document;
    const hasLeft = activeElement !== document.body && !currentTarget.contains(activeElement);
    // from a field, a button or a header back to the rows, unless the key has led elsewhere
    if (isDone && !hasLeft) this.viewport.current?.focus({ preventScroll: true });
  };

  private readonly cellFailed = (error: unknown): void => {
    this.store.index.faults.tell('显示', String(error), error);
  };

  private totalCells(totals: NonNullable<TreeGridProps['totals']>): ReactNode {
    const { columns, look } = this.store;
    return columns.placed.map(({ column, left, width }) => (
      <span
        key={column.title}
        className={classes('GridCell', look.isRight(column) && 'data')}
        style={{ left: look.leadWidth + left, width }}
      >
        {totals(column)}
      </span>
    ));
  }

  private emptyState(): ReactNode {
    const { index, props, headers, columns } = this.store;
    if (!headers.length && props.headers.length) {
      return (
        <TableEmptyState isNoData>
          <p>所有栏目都已隐藏</p>
          <Button onClick={() => showColumnDialog({ settingsStore: columns.settings, configFilter: false })}>
            选择栏目
          </Button>
        </TableEmptyState>
      );
    }
    if (index.count || !index.version || index.isBusy) return undefined;
    return (
      <TableEmptyState isNoData>
        {index.leaves.size && props.search ? '没有找到匹配的结果' : (this.props.empty ?? '暂无数据')}
      </TableEmptyState>
    );
  }

  /** The row that the owner names gets the focus as soon as it is there. */
  private locate(before: string | undefined): void {
    const { selectKid } = this.props;
    if (selectKid && selectKid !== before && selectKid !== this.store.selected.focus) {
      this.store.selected.setFocus(selectKid);
    }
  }
}
