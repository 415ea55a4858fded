import { Reaction } from 'mobx';
import { flushSync } from 'react-dom';
import { formatQty } from '../../../core/common/format';
import { type Disposable, DisposableStore } from '../../../core/common/lifecycle';
import type { RowRecord } from '../../common/grid/grid-config';
import type { GridControl } from '../../common/grid/grid-control';
import type { GridStore } from '../../common/grid/grid-store';
import type { Entry } from '../../common/grid/row-tree';
import { element } from './dom';
import { pageFrames } from './frames';
import { ReactCells } from './react-cells';
import { RowPointer } from './row-pointer';
import { RowView, showColumn } from './row-view';
import { Scrollbar } from './scrollbar';

/** Where the grid is drawn. */
export interface BodyParts {
  /** Has React draw the header, the placeholder and the totals. */
  drawFrame(): void;
  /** Has React draw the cells that are its own. */
  drawCells(): void;
  root: HTMLElement;
  /** Cuts off what doesn't fit. */
  viewport: HTMLElement;
  /** Move sideways with the rows: the captions, and the totals where there are any. */
  head: HTMLElement;
  foot: { readonly current: HTMLElement | null };
  position: { readonly current: HTMLElement | null };
  ticked: { readonly current: HTMLElement | null };
}

/** Room for a scrollbar. */
const BAR = 10;
/** Pixels from the end at which the user has reached it. */
const NEAR_END = 2;

/**
 * Draws the rows in sight, outside React: one pass a frame, with elements that are used again. A row keeps its element
 * for as long as it is in sight, so that what is being typed in it stays where it is.
 */
export class GridBody implements Disposable {
  readonly reactCells = new ReactCells();
  private readonly pane = element('TbodyInner');
  private readonly owned = new DisposableStore();
  private readonly vertical: Scrollbar;
  private readonly horizontal: Scrollbar | undefined;
  private views = new Map<string, RowView>();
  private readonly spare: RowView[] = [];
  private frame: Disposable | undefined;
  private columns = '';
  private headers: GridStore['headers'] | undefined;
  private readonly state = new Reaction('Grid.body', () => {
    this.followState();
    this.schedule();
  });
  private isResized = true;
  private isSeen = true;
  private height = 0;
  /** The room that the columns and the rows were last laid out for. */
  private room = '';
  private framed = '';
  /** The version of React's cells that is on screen. */
  private cells = 0;
  private past = '';
  private aside = 0;

  constructor(
    readonly store: GridStore,
    private readonly control: GridControl,
    private readonly parts: BodyParts,
  ) {
    const { owned, pane } = this;
    const { viewport } = parts;
    viewport.append(pane);
    owned.add({ dispose: () => pane.remove() });
    this.vertical = owned.add(new Scrollbar(viewport));
    this.horizontal =
      store.props.isShowScrollHorizontal === false
        ? undefined
        : owned.add(new Scrollbar(viewport, { horizontal: true, position: store.table.hscroll }));
    owned.add(this.vertical.on('scroll', (y) => this.scrolled(y)));
    owned.add(this.vertical.on('past-end', () => store.props.onScrollToBottom?.()));
    owned.add(this.vertical.on('vert-scroll', () => store.props.onScrollTo?.('vert-scroll')));
    if (this.horizontal) {
      owned.add(this.horizontal.on('scroll', (x) => this.scrolledSideways(x)));
      owned.add(this.horizontal.on('hori-scroll', () => store.props.onScrollTo?.('hori-scroll')));
    }
    const focusRows = () => viewport.focus({ preventScroll: true });
    owned.add(new RowPointer(store, control, pane, (host) => this.viewOf(host), focusRows));
    owned.add(store.onDraw((when) => (when === 'now' ? this.draw() : this.schedule())));
    owned.add(store.columns.onChange(() => this.relayout()));
    this.followState();
    owned.add({ dispose: () => this.state.dispose() });
    const sizes = new ResizeObserver(() => this.measure());
    sizes.observe(viewport);
    owned.add({ dispose: () => sizes.disconnect() });
    this.measure();
  }

  /** The owner rendered: whatever its functions read may have changed. */
  refresh(): void {
    this.followState();
    for (const view of this.views.values()) view.refresh();
    this.schedule();
  }

  /** Columns changed, or their widths. */
  relayout(): void {
    this.isResized = true;
    this.schedule();
  }

  schedule(): void {
    if (this.isSeen) this.frame ??= pageFrames.next(() => this.draw());
  }

  /** The row that an element stands in. */
  rowAt(target: Element): RowRecord | undefined {
    const host = target.closest('.GridRow');
    return host ? this.viewOf(host)?.record : undefined;
  }

  dispose(): void {
    this.frame?.dispose();
    for (const view of [...this.views.values(), ...this.spare]) view.dispose();
    this.owned.dispose();
  }

  private viewOf(host: Element): RowView | undefined {
    for (const view of this.views.values()) if (view.host === host) return view;
    return undefined;
  }

  private measure(): void {
    const { clientWidth, clientHeight } = this.parts.viewport;
    const isSeen = clientWidth > 0 || clientHeight > 0;
    const isBack = isSeen && !this.isSeen;
    this.isSeen = isSeen;
    // a hidden grid keeps its place
    if (isSeen) {
      this.height = clientHeight;
      this.store.table.viewportWidth = clientWidth;
      if (this.roomNow !== this.room) this.relayout();
    }
    this.store.see(isSeen);
    if (!isBack) return;
    // another page may have the same list, and its place, with fewer rows
    this.store.table.measure(this.store.index.count);
    // the sizes come before the page is painted: the first thing to be seen is right
    this.draw();
  }

  private get roomNow(): string {
    const { viewportWidth, viewportHeight, maxHscroll } = this.store.table;
    return `${viewportWidth} ${this.height} ${viewportHeight} ${maxHscroll}`;
  }

  private scrolled(y: number): void {
    this.control.scrollTo(y);
    if (this.vertical.getBottom() <= NEAR_END) this.store.props.onScrollToBottom?.();
  }

  private scrolledSideways(x: number): void {
    this.store.table.hscroll = x;
    this.schedule();
  }

  /** Focus, ticks, sort and edit states may be changed by anybody. */
  private followState(): void {
    this.state.track(() => {
      const { selected, props } = this.store;
      return [selected.focus, selected.sortMap, selected.get(''), props.edit?.current()];
    });
  }

  private draw(): void {
    this.frame?.dispose();
    this.frame = undefined;
    if (!this.isSeen) return;
    const hadFocus = this.parts.root.contains(document.activeElement);
    this.locate();
    this.layout();
    const { store, parts, pane } = this;
    const { table } = store;
    pane.style.transform = `translate3d(${-table.hscroll}px, ${-table.shift}px, 0)`;
    const aside = `translateX(${-table.hscroll}px)`;
    parts.head.style.transform = aside;
    parts.foot.current?.style.setProperty('transform', aside);
    parts.root.classList.toggle('isScroll', table.scroll > 0);
    parts.root.classList.toggle('isHscroll', table.hscroll > 0);
    this.showPast();
    this.vertical.setDimension(table.viewportHeight, table.scrollHeight);
    this.vertical.setScroll(table.scroll);
    this.drawRows();
    this.drawFooter();
    this.haveReactDraw();
    const totals = parts.foot.current?.children ?? [];
    for (const [at, seen] of store.columns.seen.entries()) if (totals[at]) showColumn(totals[at] as HTMLElement, seen);
    // what had the focus is gone: a field whose row is no longer edited, a button that did its work
    if (hadFocus && document.activeElement === document.body) parts.viewport.focus({ preventScroll: true });
  }

  private drawRows(): void {
    const { store, pane } = this;
    const { index, table, look } = store;
    const { offset, limit, itemHeight } = table;
    const { isPositional } = look;
    const kept = new Map<string, RowView>();
    const coming: [string, Entry, number][] = [];
    for (const [at, entry] of index.between(offset, offset + limit + 1).entries()) {
      const position = offset + at;
      const key = entry.isGroup ? `group ${entry.id}` : entry.id;
      const view = this.views.get(key);
      if (!view) {
        coming.push([key, entry, position]);
        continue;
      }
      this.views.delete(key);
      kept.set(key, view);
      view.show(entry, position, at * itemHeight, isPositional);
    }
    this.keepTypedIn(kept);
    this.spare.push(...this.views.values());
    for (const [key, entry, position] of coming) {
      const view = this.spare.pop() ?? new RowView(store, this.reactCells);
      kept.set(key, view);
      view.show(entry, position, (position - offset) * itemHeight, isPositional);
      if (!view.host.isConnected) pane.append(view.host);
    }
    for (const view of this.spare) if (view.entry) view.hide();
    this.views = kept;
    if (this.reactCells.size) this.putInOrder();
  }

  /** The Tab key goes through the page in the order of its elements. What has the focus isn't moved: it would lose it. */
  private putInOrder(): void {
    const views = [...this.views.values()].sort((a, b) => b.position - a.position);
    let next: Element | null = null;
    for (const { host } of views) {
      if (host.nextElementSibling !== next && !host.contains(document.activeElement))
        this.pane.insertBefore(host, next);
      next = host;
    }
  }

  /** A row that moves out of sight while somebody types in it must not take the text with it. */
  private keepTypedIn(kept: Map<string, RowView>): void {
    const { index, table } = this.store;
    const typed = document.activeElement;
    if (!typed || !this.pane.contains(typed)) return;
    for (const [key, view] of this.views) {
      const entry = view.entry && index.get(view.entry.id);
      if (!entry || !view.host.contains(typed)) continue;
      const position = index.positionOf(entry.id);
      this.views.delete(key);
      kept.set(key, view);
      view.show(entry, position, (position - table.offset) * table.itemHeight, false);
    }
  }

  /** A row that was asked for while it wasn't there yet. */
  private locate(): void {
    const { selected, index } = this.store;
    if (!selected.isManualFocus || selected.focus === null || !index.get(selected.focus)) return;
    selected.located();
    this.control.locateItem();
  }

  private layout(): void {
    const { store } = this;
    const { table, look, headers, props, index } = store;
    const columns = `${look.leadWidth} ${props.checkable}`;
    const isNew = headers !== this.headers || columns !== this.columns;
    if (!isNew && !this.isResized) return this.moveSideways();
    this.isResized = false;
    this.headers = headers;
    this.columns = columns;
    this.framed = '';
    store.columns.place(table.viewportWidth - look.leadWidth - BAR);
    const width = store.columns.width + look.leadWidth + BAR;
    this.pane.style.width = `${Math.max(width, table.viewportWidth)}px`;
    table.maxHscroll = Math.max(0, width - table.viewportWidth);
    table.hscroll = Math.min(table.hscroll, table.maxHscroll);
    table.measure(index.count, this.height - (table.maxHscroll && this.horizontal ? BAR : 0));
    this.room = this.roomNow;
    this.horizontal?.setDimension(table.viewportWidth, width);
    this.horizontal?.setScroll(table.hscroll);
    this.seeColumns();
    for (const view of [...this.views.values(), ...this.spare]) {
      if (isNew) view.build();
      else view.layout();
    }
  }

  private moveSideways(): void {
    if (this.store.table.hscroll === this.aside) return;
    this.seeColumns();
    for (const view of [...this.views.values(), ...this.spare]) view.layout();
  }

  private seeColumns(): void {
    const { columns, table, look } = this.store;
    const { hscroll } = table;
    this.aside = hscroll;
    columns.see({ hscroll, lead: look.leadWidth, room: table.viewportWidth - look.leadWidth - BAR });
    this.parts.head.style.setProperty('--grid-aside', `${hscroll}px`);
  }

  /** How much of the rows lies beyond the right edge: what a row has to say must stand before it. */
  private showPast(): void {
    const { hscroll, maxHscroll } = this.store.table;
    const past = `${maxHscroll - hscroll}px`;
    if (past !== this.past) this.pane.style.setProperty('--grid-past', past);
    this.past = past;
  }

  private drawFooter(): void {
    const { position, ticked } = this.parts;
    const { selected, itemsCount, checks, props } = this.store;
    const now = itemsCount ? selected.foucsIndex + 1 : 0;
    this.parts.root.ariaRowCount = String(itemsCount);
    if (position.current) write(position.current, `${formatQty(now)} / ${formatQty(itemsCount)}`);
    if (ticked.current) write(ticked.current, props.checkable ? `已选 ${formatQty(checks.ticked)}` : '');
  }

  private haveReactDraw(): void {
    const { store } = this;
    const { checks, props, headers, look, index } = store;
    const boxes = props.checkable ? `${checks.isAll} ${checks.isPartOfAll}` : '';
    const groups = index.groups.size ? store.isAllCollapse : '';
    const sort = store.sortMap.map(({ sortKey, asc }) => `${sortKey} ${asc}`).join();
    const sides = headers.map((column) => (look.isRight(column) ? 'r' : 'l')).join('');
    const isEmpty = index.count === 0 && `${index.leaves.size > 0} ${index.isBusy} ${index.version > 0}`;
    const frame = [boxes, groups, sort, sides, isEmpty].join('|');
    const cells = this.reactCells.version;
    const [isFrameOld, areCellsOld] = [frame !== this.framed, cells !== this.cells];
    if (!isFrameOld && !areCellsOld) return;
    this.framed = frame;
    this.cells = cells;
    // in this frame, or cells would flash
    flushSync(() => {
      if (isFrameOld) this.parts.drawFrame();
      if (areCellsOld) this.parts.drawCells();
    });
  }
}

function write(host: HTMLElement, text: string): void {
  if (host.textContent !== text) host.textContent = text;
}
