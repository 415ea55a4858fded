/*
 * Shows a list of quotes in which only the rows in sight exist as elements. Scrolling is a
 * position in pixels kept here; from it the dataset is asked for a frame of rows, and its diffs
 * are drawn into GridRows. GridHead has the columns and their widths, and a change of their order
 * draws both tables anew. The selection goes by keys, so it lasts while its rows are scrolled away
 * or sorted elsewhere. Mouse, touch and keys all end in the same few methods for scrolling,
 * choosing and sorting, and emitters tell the outside.
 */
import { type Disposable, DisposableStore, Emitter, systemClock, throttle, toDisposable } from '@ob/trade';
import { Scrollbar } from '@ob/ui';
import type { DataProvider } from '../common/data-provider';
import { Dataset } from '../common/dataset';
import { GridConstants, type QuoteHead } from '../common/heads';
import type { QuoteRow } from '../common/quote-rows';
import { applySteps, type RowDiff } from '../common/row-steps';
import { ScrollGesture } from '../common/scroll-gesture';
import { Selection } from '../common/selection';
import { type GridType, rememberedSort, rememberSort, type SortKey } from '../common/sort-memory';
import { dragRow } from './drag-row';
import { GridHead } from './grid-head';
import { GridRows } from './grid-rows';
import { installTaps } from './taps';
import './grid.css';

export interface GridOptions {
  headHeight?: number;
  itemHeight?: number;
  /** A column with the numbers of the rows comes first. */
  showIdx?: boolean;
  heads?: readonly QuoteHead[];
  /** Columns can be sorted; as a list of ids these, by their ids. */
  sort?: boolean | readonly string[];
  gridType?: GridType;
  /** Of a "QuoteList"; "sect" for the members of a sector. */
  market?: string;
  /** In little room: the code stands with the name. */
  miniWindow?: boolean;
  /**
   * Used for the first dataset only; setDataset can put another in its place.
   */
  dataProvider: DataProvider;
  resizecolumns?: boolean;
  mvcolumns?: boolean;
  /** Rows can be dragged to another place while the list has its own order. */
  reorder?: boolean;
  multiselect?: boolean;
  /** The head of the name leads back to the list's own order. */
  reloadZxg?: boolean;
}

/** So many columns stay in place. */
const FIXED = 2;
const SELECTION_EVERY = 400;
const COLUMN_STEP = 80;

/** A list of quotes of any length, of which only the rows in sight are drawn. */
export class Grid implements Disposable {
  private readonly options: GridOptions & { headHeight: number; itemHeight: number; showIdx: boolean };
  private readonly owned = new DisposableStore();
  private readonly body = make('div', 'list-body');
  private readonly pane = this.body.appendChild(make('div', 'pane'));
  private readonly head: GridHead;
  private readonly bars: { vertical: Scrollbar; horizontal: Scrollbar };
  private rows!: GridRows;
  /**
   * Missing only while the constructor draws the first columns, which is why setColumns asks for
   * it with care.
   */
  private dataset!: Dataset;
  private listening = new DisposableStore();
  /**
   * No key means the list's own order, and only then can rows be dragged.
   */
  private lastSort: { key: SortKey | undefined; asc: boolean } = { key: undefined, asc: false };
  /**
   * Pixels from the top of the whole list, not of what is drawn. It is always within 0 and
   * maxScroll when set.
   */
  private scroll = 0;
  private hscroll = 0;
  private maxHscroll = 0;
  /**
   * Zero until the body has been measured; until then the frame asked for has a limit of 0.
   */
  private viewport = { width: 0, height: 0 };
  private readonly selection: Selection;
  /** The row under the last press: others may have come into its place since. */
  private pressed: string | undefined;
  /** The place to which keys have led. */
  private awaited: number | undefined;
  /**
   * The keys of the last two taps, the older first. After a single tap both are the same.
   */
  private tapped: readonly (string | undefined)[] = [];
  private readonly toggles = new Emitter<QuoteRow>();
  private readonly choices = new Emitter<readonly QuoteRow[]>();
  private readonly openings = new Emitter<QuoteRow>();
  private readonly menus = new Emitter<{ event: MouseEvent; row: QuoteRow }>();
  private readonly columns = new Emitter<readonly QuoteHead[]>();
  private readonly faults = new Emitter<string>();
  private readonly lengths = new Emitter<number>();
  /** A row's selection was toggled with Alt. */
  readonly onSelect = this.toggles.event;
  /** The rows that are selected now. */
  readonly onSelection = this.choices.event;
  /** By a double tap, or Enter. */
  readonly onOpen = this.openings.event;
  readonly onMenu = this.menus.event;
  readonly onMvColumns = this.columns.event;
  /** Why what is shown is old, or ''. */
  readonly onFault = this.faults.event;
  readonly onLength = this.lengths.event;

  constructor(
    readonly element: HTMLElement,
    options: GridOptions,
  ) {
    const { itemHeight = 25, headHeight = 20, showIdx = true, heads } = options;
    // A height left out is 25, but a given 0 becomes 22, because positions are divided by it.
    this.options = { ...options, headHeight, itemHeight: itemHeight || 22, showIdx };
    installTaps();
    element.classList.add(...(options.miniWindow ? ['StockGrid-Mini'] : ['StockGrid']), 'ScrollbarOuter');
    element.style.setProperty('--item', `${this.options.itemHeight}px`);
    element.style.setProperty('--head', `${headHeight}px`);
    this.body.tabIndex = 0;
    // The dataset is looked up at each call, so the same selection goes on working after
    // setDataset.
    this.selection = new Selection({
      keyAt: (place) => this.dataset.getKeyByIdx(place),
      placeOf: (key) => this.dataset.getIndex(key),
      changed: () => this.selected(),
    });
    const given = heads ?? (options.sort ? GridConstants.QUOTE_HEADS : GridConstants.QUOTE_NOSORT_HEADS);
    this.head = new GridHead(given, {
      ...{ showIdx, fixedCount: FIXED, sortable: options.sort ?? false, reloadZxg: options.reloadZxg },
      ...{ resizecolumns: options.resizecolumns, mvcolumns: options.mvcolumns },
      // The first press on a figure sorts it falling, on the code rising; sort() turns it round
      // when the same column is pressed again.
      sort: (key) => this.sort(key, !this.isNumber(key), true),
      reload: () => this.unsort(),
      scrollBy: (steps) => void this.scrollHorizontalBy(steps * COLUMN_STEP),
      resized: () => this.measureWidth(),
      // The list is redrawn before anybody is told, so listeners find the new order in place.
      moved: (columns) => {
        this.setColumns();
        this.columns.fire(columns);
      },
    });
    element.append(this.head.element, this.body);
    this.bars = {
      vertical: this.owned.add(new Scrollbar(this.body)),
      horizontal: this.owned.add(new Scrollbar(element, { horizontal: true })),
    };
    this.owned.add({ dispose: () => element.replaceChildren() });
    // Has to come before the dataset, whose diffs need rows to be drawn into and whose attaching
    // clears those rows first.
    this.setColumns();
    this.listen();
    this.setDataset(new Dataset(options.dataProvider));
    const sizes = new ResizeObserver(() => this.setViewport());
    sizes.observe(this.body);
    this.owned.add({ dispose: () => sizes.disconnect() });
    const remembered = rememberedSort(options.gridType, options.market);
    // Not counted as the user's doing: the remembered direction is taken as it is, neither turned
    // round nor stored again.
    if (remembered) this.sort(remembered.key, remembered.asc);
  }

  /**
   * Takes the dataset over: it is destroyed when another one replaces it or the grid is disposed
   * of.
   */
  setDataset(dataset: Dataset): void {
    this.detachDataset();
    this.dataset = dataset;
    this.listening.add(
      dataset.onDiff((diff) => {
        this.applyDiff(diff);
        // A row that the keys have led to may have come with this diff, and can be chosen now.
        this.chooseAwaited();
      }),
    );
    this.listening.add(
      dataset.onLength((total) => {
        this.setTotal(total);
        this.lengths.fire(total);
      }),
    );
    this.listening.add(dataset.onFault((reason) => this.faults.fire(reason)));
    this.listening.add(toDisposable(() => dataset.destroy()));
    this.askForFrame();
  }

  detachDataset(): void {
    this.rows.clear();
    this.listening.dispose();
    // The old store is spent, and the next dataset needs one for its own listeners.
    this.listening = new DisposableStore();
  }

  /** The sizes given, or as they are. */
  setViewport(width = this.body.clientWidth, height = this.body.clientHeight): void {
    // Stored first, since the widths and the furthest scroll position are both worked out from it.
    this.viewport = { width, height };
    this.measureWidth();
    this.setTotal(this.dataset.total);
  }

  /** Answers whether it could go there. */
  scrollTo(position: number, isByBar = false): boolean {
    const { itemHeight } = this.options;
    this.scroll = Math.min(Math.max(0, position), this.maxScroll);
    this.askForFrame();
    // The drawn rows begin at a whole row, and the pane is shifted by the remainder. At 60 with
    // rows of 25 the frame begins at row 2, and the pane goes up by 10.
    const rest = this.scroll - Math.floor(this.scroll / itemHeight) * itemHeight;
    this.pane.style.transform = `translateY(${-rest}px)`;
    // When the bar itself was moved it already stands right, and isn't set again.
    if (!isByBar) this.bars.vertical.setScroll(this.scroll);
    return this.scroll === position;
  }

  sort(key: SortKey, asc = true, isByUser = false): void {
    // Only a press by the user turns the direction; a call from code gets the one it asks for,
    // even for the same column.
    const isAgain = isByUser && this.lastSort.key === key;
    const isRising = isAgain ? !this.lastSort.asc : asc;
    // first, or the new order would be asked for where the list stood
    this.scrollTo(0);
    this.dataset.config({ sortKey: key, asc: isRising });
    if (isByUser) rememberSort(this.options.gridType, this.options.market, key, isRising);
    this.lastSort = { key, asc: isRising };
    this.head.mark(key, isRising);
    // Back to the first columns, whatever was scrolled aside.
    this.scrollHorizontalBy(-this.hscroll);
  }

  applyDiff(diff: RowDiff): void {
    applySteps(this.rows, diff);
  }

  dispose(): void {
    this.detachDataset();
    this.owned.dispose();
    const { toggles, choices, openings, menus, columns, faults, lengths } = this;
    for (const events of [toggles, choices, openings, menus, columns, faults, lengths]) events.dispose();
  }

  private get maxScroll(): number {
    // 100 rows of 25 in a height of 400 can go down to 2100; a list that fits stays at 0.
    return Math.max(0, this.dataset.total * this.options.itemHeight - this.viewport.height);
  }

  /** Figures begin with the largest, codes with the smallest. */
  private isNumber(key: SortKey): boolean {
    // A key is either a head's sort number or its id, so both are compared. One that no column has
    // counts as a figure.
    return this.head.columns.find(({ sort, id }) => key === sort || key === id)?.id !== 'code';
  }

  /** As the list itself has them. */
  private unsort(): void {
    // The direction is forgotten with the key, so the next press on the same column begins anew
    // instead of turning round.
    this.lastSort = { key: undefined, asc: false };
    this.dataset.config({ sortKey: undefined, asc: false });
    rememberSort(this.options.gridType, this.options.market, undefined, false);
    this.head.mark(undefined, false);
    this.scrollTo(0);
  }

  private setTotal(total: number): void {
    this.bars.vertical.setDimension(this.viewport.height, total * this.options.itemHeight);
    // A shorter list may end above the present position; going there again brings it back within
    // bounds and asks for the rows.
    this.scrollTo(this.scroll);
  }

  private askForFrame(): void {
    const { height } = this.viewport;
    const { itemHeight } = this.options;
    // One more than fit, since the first may be partly scrolled away: a height of 410 with rows of
    // 25 gives 17 and 1, which is 18.
    const limit = height && Math.ceil(height / itemHeight) + 1;
    this.dataset.setFrame(Math.floor(this.scroll / itemHeight), limit);
  }

  /** Draws all rows anew, in the columns as they are now. */
  private setColumns(): void {
    // The first call comes from the constructor, before there are any rows.
    this.rows?.clear();
    const { fixed, scrolling } = this.head.tables();
    const outer = make('div', 'detailOuter');
    outer.append(scrolling);
    this.pane.replaceChildren(fixed, outer);
    const { showIdx, gridType, miniWindow = false } = this.options;
    this.rows = new GridRows({
      ...{ fixedTable: fixed.tBodies[0]!, scrollingTable: scrolling.tBodies[0]!, fixedCount: FIXED },
      ...{ heads: this.head.columns, showIdx, gridType, miniWindow },
      isSelected: (key) => this.selection.has(key),
    });
    // The new tables are empty, so the dataset is asked to give its rows once more.
    this.dataset?.redraw();
    this.measureWidth();
  }

  private measureWidth(): void {
    const { fixed, scrolling } = this.head.widths;
    this.maxHscroll = Math.max(0, fixed + scrolling - this.viewport.width);
    this.bars.horizontal.setDimension(this.viewport.width, fixed + scrolling);
    // Moves nothing by itself, but brings the position within the new bounds and sets the styles
    // and arrows afresh.
    this.scrollHorizontalBy(0);
  }

  private scrollBy(distance: number): boolean {
    // Turns the answer of scrollTo round: true means that an end was in the way, as with
    // scrollHorizontalBy.
    return !this.scrollTo(this.scroll + distance);
  }

  private scrollHorizontalBy(distance: number, isByBar = false): boolean {
    const wanted = this.hscroll + distance;
    this.hscroll = Math.min(Math.max(0, wanted), this.maxHscroll);
    // The shown position snaps to a whole column while hscroll keeps the exact one, so that small
    // steps add up. With columns of 80 and hscroll at 30 the list is shown from 80.
    const { begin, left } = this.head.wholeAt(this.hscroll, this.viewport.width - this.head.widths.fixed);
    this.element.style.setProperty('--sideways', `${-begin}px`);
    this.element.style.setProperty('--room-left', `${left}px`);
    this.head.setEnds(this.hscroll > 0, this.hscroll < this.maxHscroll);
    if (!isByBar) this.bars.horizontal.setScroll(this.hscroll);
    return this.hscroll !== wanted;
  }

  /**
   * True while there is nothing to tell. A key press may tell early, and the throttled call that
   * follows then finds nothing left to do.
   */
  private isTold = true;
  private readonly tellNow = () => {
    if (this.isTold) return;
    this.isTold = true;
    // Selected keys for which the dataset has no row are left out, so there may be fewer rows than
    // keys.
    this.choices.fire(this.selection.all.map((key) => this.dataset.get(key)).filter((row) => row !== undefined));
  };
  private readonly tellSelection = throttle(this.tellNow, systemClock, SELECTION_EVERY);

  private selected(): void {
    // The marks change at once; only the telling is throttled, so that running through the list
    // with a held key doesn't fire for each row.
    this.rows.selectAll();
    this.isTold = false;
    this.tellSelection();
  }

  private listen(): void {
    const { body, element, owned } = this;
    const hear = <K extends keyof HTMLElementEventMap>(name: K, run: (event: HTMLElementEventMap[K]) => void) => {
      body.addEventListener(name, run);
      owned.add(toDisposable(() => body.removeEventListener(name, run)));
    };
    // The target is mostly a span deep in a cell. The key stands on the table row in both halves;
    // outside of rows there is none.
    const keyOf = ({ target }: Event) =>
      target instanceof Element ? target.closest<HTMLElement>('tr[data-key]')?.dataset['key'] : undefined;
    owned.add(this.bars.vertical.on('scroll', (position) => void this.scrollTo(position, true)));
    owned.add(this.bars.horizontal.on('scroll', (at) => void this.scrollHorizontalBy(at - this.hscroll, true)));
    hear('mousedown', (event) => {
      this.pressed = keyOf(event);
      const row = this.pressed && this.dataset.get(this.pressed);
      // Dragging makes sense only in the list's own order, with the main button and on a row that
      // the dataset still has.
      if (!this.options.reorder || this.lastSort.key !== undefined || !row || event.button) return;
      dragRow(event, {
        ...{ row, body, itemHeight: this.options.itemHeight, dataset: this.dataset },
        // Looked up by key each time, because the row may be drawn with other elements in the
        // course of the drag.
        elements: () => this.rows.elementsOf(this.pressed!),
        place: () => this.scroll,
        scrollBy: (distance) => void this.scrollBy(distance),
        chosen: () => this.selection.choose(this.pressed!),
      });
    });
    hear('tap' as 'click', (event) => {
      // or the browser makes a click of a finger's tap, and that would be the second one
      event.preventDefault();
      body.focus({ preventScroll: true });
      // The row under the press wins over the one there now, as the list may have shifted in
      // between. Object() makes an empty object of a missing detail, so the keys can be read from
      // it.
      this.tap(this.pressed ?? keyOf(event), Object(event.detail));
    });
    // TapGesture tells a double tap after its second tap, so both keys are in by now. If the rows
    // moved between A and B, it is A that opens, the row first aimed at.
    hear('dbltap' as 'click', () => this.open(this.tapped[0]));
    hear('contextmenu', (event) => {
      // Away from any row, the menu is for the one chosen last. The row is chosen before the menu
      // is told, so both speak of the same one.
      const key = keyOf(event) ? (this.pressed ?? keyOf(event)) : this.selection.current;
      const row = key && this.dataset.get(key);
      if (!row) return;
      this.selection.choose(key);
      this.menus.fire({ event, row });
    });
    hear('mouseover', (event) => this.hover(keyOf(event)));
    hear('mouseleave', () => this.hover(undefined));
    hear('keydown', (event) => this.press(event));
    const gesture = owned.add(
      new ScrollGesture({
        clock: systemClock,
        nextFrame(run) {
          const frame = requestAnimationFrame(run);
          return toDisposable(() => cancelAnimationFrame(frame));
        },
        scrollBy: (distance) => this.scrollBy(distance),
        scrollHorizontalBy: (distance) => this.scrollHorizontalBy(distance),
      }),
    );
    const showBars = (isShown: boolean) => {
      for (const bar of Object.values(this.bars)) bar.setVisible(isShown);
    };
    gesture.onScrollStart(() => showBars(true));
    gesture.onScrollEnd(() => showBars(false));
    const finger = ({ touches: [touch] }: TouchEvent) => touch && { x: touch.clientX, y: touch.clientY };
    hear('touchstart', (event) => {
      // Kept for the tap, as with the mouse.
      this.pressed = keyOf(event);
      gesture.start(finger(event)!);
    });
    hear('touchmove', (event) => {
      event.stopPropagation();
      gesture.move(finger(event)!);
    });
    hear('touchend', () => gesture.end());
    hear('touchcancel', () => gesture.end());
    element.classList.toggle('sortable', Boolean(this.options.sort));
  }

  private tap(key: string | undefined, { altKey, shiftKey }: { altKey?: boolean; shiftKey?: boolean }): void {
    if (!key) return;
    // Otherwise a row that the keys had asked for could still arrive and take the selection away
    // from the tapped one.
    this.awaited = undefined;
    this.tapped = [this.tapped[1] ?? key, key];
    const row = this.dataset.get(key);
    // Without multiselect Alt and Shift count for nothing. With both held Shift wins, and the row
    // isn't toggled.
    if (!this.options.multiselect || !(altKey || shiftKey)) this.selection.choose(key);
    else if (shiftKey) this.selection.extend(key);
    else {
      this.selection.toggle(key);
      if (row) this.toggles.fire(row);
    }
  }

  private open(key: string | undefined): void {
    const row = key && this.dataset.get(key);
    if (row) this.openings.fire(row);
  }

  private hovered: string | undefined;
  /**
   * A row is two elements in two tables, and the browser's own hover would reach only one of them.
   */
  private hover(key: string | undefined): void {
    if (key === this.hovered) return;
    for (const one of [this.hovered, key]) {
      for (const row of one ? this.rows.elementsOf(one) : []) row.classList.toggle('hover', one === key);
    }
    this.hovered = key;
  }

  private press(event: KeyboardEvent): void {
    // One row less than fits, so that one seen before stays in sight: 400 with rows of 25 gives
    // 15. Never less than 1, even in a tiny list.
    const page = Math.max(1, Math.floor(this.viewport.height / this.options.itemHeight) - 1);
    const { total } = this.dataset;
    // Home and End go by the whole length, and goOn cuts that down to the first or last row.
    const steps: Readonly<Record<string, number>> = {
      ...{ ArrowDown: 1, ArrowUp: -1, PageDown: page, PageUp: -page, Home: -total, End: total },
    };
    const step = steps[event.key];
    const sideways = { ArrowLeft: -COLUMN_STEP, ArrowRight: COLUMN_STEP }[event.key];
    if (step) this.goOn(step);
    else if (sideways) this.scrollHorizontalBy(sideways);
    else if (event.key === 'Enter' && !event.repeat) this.open(this.selection.current);
    // whose key this is does something with what is selected, not with what was
    else return this.tellNow();
    event.preventDefault();
    event.stopPropagation();
  }

  /** Selects a row further on, and brings it into sight. */
  private goOn(step: number): void {
    const { itemHeight } = this.options;
    const { current } = this.selection;
    // A place still awaited comes first, so quick presses add up although their rows haven't
    // arrived.
    const from = this.awaited ?? (current === undefined ? -1 : this.dataset.getIndex(current));
    // from a row that is out of sight nobody goes on: the keys begin at the first that he sees
    const first = Math.ceil(this.scroll / itemHeight);
    // Scrolled to 60 with rows of 25, the first whole row is 3. An arrow chooses just that one,
    // while a page of 15 goes on to 18.
    const wanted = from >= 0 ? from + step : Math.abs(step) > 1 ? first + step : first;
    const place = Math.min(Math.max(0, wanted), this.dataset.total - 1);
    const top = place * itemHeight;
    // Scrolls no further than needed: a row above goes to the upper edge, one below to the lower.
    // Row 20 begins at 500, so in a height of 400 the list goes to 125.
    if (top < this.scroll) this.scrollTo(top);
    else if (top + itemHeight > this.scroll + this.viewport.height)
      this.scrollTo(top + itemHeight - this.viewport.height);
    this.awaited = place;
    this.chooseAwaited();
  }

  /** Its row may have to come first. */
  private chooseAwaited(): void {
    const key = this.awaited === undefined ? undefined : this.dataset.getKeyByIdx(this.awaited);
    // Without a key the place stays awaited, and the next diff tries again.
    if (!key) return;
    this.awaited = undefined;
    this.selection.choose(key);
  }
}

function make<K extends keyof HTMLElementTagNameMap>(name: K, className: string): HTMLElementTagNameMap[K] {
  const made = document.createElement(name);
  made.className = className;
  return made;
}
