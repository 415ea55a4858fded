import { runInAction } from 'mobx';
import type { Press, RowRecord } from './grid-config';
import type { GridStore } from './grid-store';

/** Moves the focus and the view of a grid. */
export class GridControl {
  constructor(private readonly store: GridStore) {}

  /** A missing position is found from the key, a missing key from the position; without a row there is no focus. */
  setSelection(key: string | null | undefined | object, position?: number, locate = false): void {
    const { store } = this;
    const given = typeof key === 'string' ? key : undefined;
    const at = position ?? (given === undefined ? -1 : store.getIdxByKey(given));
    const focus = given ?? store.getKidByIdx(at) ?? null;
    runInAction(() => {
      store.selected.place(focus, at);
      if (locate) this.locateItem(focus ?? undefined, at);
      else this.report(at);
    });
    store.draw();
  }

  /** Brings a row, the focused one unless told otherwise, into the middle of the view and focuses it. */
  locateItem(key?: string | null, position?: number): void {
    const { store } = this;
    const wanted = key ?? store.selected.focus;
    if (wanted === null) return this.scrollTo(0);
    const at = position ?? store.getIdxByKey(wanted);
    if (at < 0 || at >= store.itemsCount) return;
    store.selected.place(store.getKidByIdx(at) ?? wanted, at);
    this.report(at);
    const { table } = store;
    this.scrollTo(Math.max(0, at - Math.floor(table.limit / 2)) * table.itemHeight);
  }

  scrollTo(y: number): void {
    this.store.table.scrollTo(y);
    this.store.draw();
  }

  selectNext(): void {
    this.step(1);
  }
  selectPrevious(): void {
    this.step(-1);
  }
  /** Of the rows that were asked for last: who types a filter and goes on by keys means what it finds. */
  selectFirst(): void {
    this.store.index.settle();
    this.focusAt(0);
  }
  /** Of those that are wholly in sight: who has scrolled there stays there. */
  selectFirstSeen(): void {
    const { index, table } = this.store;
    index.settle();
    this.focusAt(Math.ceil(table.scroll / table.itemHeight));
  }
  selectLast(): void {
    this.store.index.settle();
    this.focusAt(this.store.itemsCount - 1);
    this.reach(this.store.itemsCount - 1);
  }

  /** A page moves one row less than fits, so that one stays for the eye to hold on to. */
  pageDown(): void {
    this.page(1);
  }
  pageUp(): void {
    this.page(-1);
  }

  /** What a double click does: the owner's action, or for a group opening and closing. */
  open(row: RowRecord, event: Press): void {
    const { props } = this.store;
    if (this.store.isGroup(row.id) && !props.enableDbclickOnParent) this.toggleExpand(row.id);
    else props.onDblClick?.(row.view, row.raw, event, row);
  }

  toggleCheck(row: RowRecord): void {
    this.store.checks.toggle(row);
  }
  toggleCheckAll(): void {
    runInAction(() => this.store.checks.toggleAll());
  }
  toggleExpand(key: string): void {
    this.store.setCollapse(key, !this.store.isCollapse(key));
  }
  toggleAllExpand(): void {
    this.store.setCollapseAll(!this.store.isAllCollapse);
  }

  private step(rows: number): void {
    const { store } = this;
    const next = store.focusedPosition + rows;
    if (next >= 0 && next < store.itemsCount) this.focusAt(next);
    if (rows > 0) this.reach(next);
  }

  private page(direction: 1 | -1): void {
    const { store } = this;
    const now = Math.max(0, store.focusedPosition);
    const { table, itemsCount } = store;
    const rows = Math.max(1, Math.ceil(table.viewportHeight / table.itemHeight) - 1);
    const next = Math.min(Math.max(0, now + direction * rows), itemsCount - 1);
    const moved = next - now;
    if (moved) {
      this.setSelection(store.getKidByIdx(next), next);
      this.scrollTo((table.offset + moved) * table.itemHeight);
      this.reveal(next);
    }
    if (direction > 0) this.reach(next);
  }

  /** Who comes to the last row by keys wants those behind it as much as who scrolls there. */
  private reach(position: number): void {
    const { itemsCount, props } = this.store;
    if (position >= itemsCount - 1) props.onScrollToBottom?.();
  }

  private focusAt(position: number): void {
    if (position < 0 || position >= this.store.itemsCount) return;
    this.setSelection(this.store.getKidByIdx(position), position);
    this.reveal(position);
  }

  /** Scrolls just as far as it takes to see all of a row. */
  private reveal(position: number): void {
    const { table } = this.store;
    const top = position * table.itemHeight;
    const bottom = top + table.itemHeight;
    if (top < table.scroll) this.scrollTo(top);
    else if (bottom > table.scroll + table.viewportHeight) this.scrollTo(bottom - table.viewportHeight);
  }

  private report(position: number): void {
    const entry = this.store.index.at(position);
    if (entry) this.store.props.onSelect?.(position, entry.data);
  }
}
