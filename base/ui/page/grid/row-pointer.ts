import { type Disposable, DisposableStore } from '../../../core/common/lifecycle';
import type { RowRecord } from '../../common/grid/grid-config';
import type { GridControl } from '../../common/grid/grid-control';
import type { GridStore } from '../../common/grid/grid-store';
import type { Entry } from '../../common/grid/row-tree';
import { listen } from './dom';
import { hideCollapseButton, showCollapseButton } from './expand-cell';
import { doubt, isOnMovedRow, noteTick, type RowView } from './row-view';

/** Time in which a click on a group may still become a double click. */
const DOUBLE_CLICK = 200;
/** A hand that presses a button doesn't hold quite still. In px. */
const STILL = 4;

interface Hit {
  target: Element;
  view: RowView;
  entry: Entry;
  row: RowRecord;
}

/** What the mouse does on the rows. */
export class RowPointer implements Disposable {
  private readonly owned = new DisposableStore();
  private toggling: ReturnType<typeof setTimeout> | undefined;
  /** The row under the first click, and whether it had just come there. */
  private clicked: string | undefined;
  private isMoved = false;
  /** What the button went down on, until it is up. */
  private pressed: { readonly event: MouseEvent; readonly hit: Hit | undefined } | undefined;
  /** The click of the latest press was told from here. */
  private isTold = false;

  constructor(
    private readonly store: GridStore,
    private readonly control: GridControl,
    pane: HTMLElement,
    private readonly viewOf: (host: Element) => RowView | undefined,
    private readonly focusRows: () => void,
  ) {
    const { owned } = this;
    owned.add(
      listen(pane, 'mousedown', (event) => (this.pressed = { event, hit: this.hit(event) }), { capture: true }),
    );
    owned.add(listen(pane, 'mouseup', (event) => this.release(event)));
    owned.add(listen(pane, 'click', (event) => this.leaveButton(event), { capture: true }));
    owned.add(listen(pane, 'click', (event) => this.click(event)));
    owned.add(listen(pane, 'dblclick', (event) => this.doubleClick(event)));
    owned.add(listen(pane, 'contextmenu', (event) => this.contextMenu(event)));
    owned.add(listen(pane, 'mousemove', (event) => this.move(event)));
    owned.add(listen(pane, 'mouseover', (event) => this.over(event)));
    owned.add(listen(pane, 'mouseout', (event) => this.out(event)));
    owned.add(listen(pane, 'mouseleave', () => this.hover(null)));
    owned.add({ dispose: () => clearTimeout(this.toggling) });
  }

  dispose(): void {
    this.owned.dispose();
  }

  private hit(event: MouseEvent): Hit | undefined {
    const target = event.target as Element;
    const host = target.closest('.GridRow');
    const view = host ? this.viewOf(host) : undefined;
    const { entry, record: row } = view ?? {};
    return view && entry && row && { target, view, entry, row };
  }

  /** The browser tells no row of a click when another one has come there since the button went down. The first was meant. */
  private release(event: MouseEvent): void {
    const { hit, event: begun } = this.pressed ?? {};
    // the page may leave out the next press, and its release isn't that of this one
    this.pressed = undefined;
    this.isTold = false;
    if (!hit || !begun || event.button || hit.view === this.hit(event)?.view || hit.view.entry !== hit.entry) return;
    const isDrawnAway = Math.hypot(event.clientX - begun.clientX, event.clientY - begun.clientY) >= STILL;
    if (isDrawnAway || hit.target.closest('input')) return;
    this.isTold = true;
    hit.target.dispatchEvent(new MouseEvent('click', event));
  }

  /** The mouse is done with it, and the keys are the grid's again: also after a dialog that it opens. */
  private leaveButton({ detail, target }: MouseEvent): void {
    const button = (target as Element).closest('.GridRow button, .GridRow a');
    if (detail && button && button === document.activeElement) this.focusRows();
  }

  private click(event: MouseEvent): void {
    if (event.isTrusted && event.detail && this.isTold) return;
    const hit = this.hit(event);
    const isMoved = hit !== undefined && isOnMovedRow({ currentTarget: hit.view.host, timeStamp: event.timeStamp });
    if (event.detail < 2) {
      this.clicked = hit?.entry.id;
      this.isMoved = isMoved;
    }
    if (!hit) return;
    const { store, control } = this;
    const { target, entry, row } = hit;
    const { props } = store;
    const isOnBox = target.closest('.check_box') !== null;
    if (isMoved && (isOnBox || event.shiftKey || event.ctrlKey || event.metaKey)) noteTick(hit.view.host);
    if (isOnBox) return control.toggleCheck(row);
    if (target.closest('.table-row-expand-icon')) return control.toggleExpand(entry.id);
    if (target.closest('.collapse-button')) return control.toggleExpand(entry.parent!.id);

    if (event.detail > 1 && this.hasMoved(hit)) return;
    props.onClick?.(row.view, row.raw, event, row);
    if (event.defaultPrevented) return;
    if (props.checkable && event.shiftKey) return this.tickUpTo(row);
    if (props.checkable && (event.ctrlKey || event.metaKey)) control.toggleCheck(row);
    control.setSelection(entry.id, store.placeOf(entry.id, row.index));
    if (entry.isGroup && props.enableClickOnParentToggleExpand) {
      clearTimeout(this.toggling);
      this.toggling = setTimeout(() => control.toggleExpand(entry.id), DOUBLE_CLICK);
    }
    if (props.autoSelectTdText) this.selectText(target);
  }

  private doubleClick(event: MouseEvent): void {
    const hit = this.hit(event);
    if (!hit || hit.target.closest('.check_box, .expandtd, button') || this.store.isEdit(hit.entry.id)) return;
    clearTimeout(this.toggling);
    const row = this.hasMoved(hit) ? this.store.recordAt(this.store.getIdxByKey(this.clicked!)) : hit.row;
    if (!row) return;
    if (this.isMoved) doubt(event);
    this.control.open(row, event);
  }

  /** Another row has come there between both clicks of a double click, which means the first one. */
  private hasMoved({ entry }: Hit): boolean {
    return this.clicked !== undefined && this.clicked !== entry.id;
  }

  private contextMenu(event: MouseEvent): void {
    const hit = this.hit(event);
    if (hit) this.store.props.onContextMenu?.(hit.row.view, hit.row.raw, event, hit.row);
  }

  /** Ticks all rows from the focused one to this. */
  private tickUpTo(row: RowRecord): void {
    const { store, control } = this;
    const to = store.placeOf(row.id, row.index);
    // it has just gone: all rows above the focused one would be ticked
    if (to < 0) return;
    const from = store.focusedPosition < 0 ? to : store.focusedPosition;
    for (let position = Math.min(from, to); position <= Math.max(from, to); position++) {
      const record = store.recordAt(position);
      if (record && !store.index.get(record.id)?.isGroup && !store.checks.get(record.id)) control.toggleCheck(record);
    }
    getSelection()?.removeAllRanges();
  }

  private selectText(target: Element): void {
    const cell = target.closest('.GridCell');
    const selection = getSelection();
    if (!cell || !selection) return;
    for (const other of cell.ownerDocument.querySelectorAll('.user-select-text')) {
      other.classList.remove('user-select-text');
    }
    cell.classList.add('user-select-text');
    selection.selectAllChildren(cell);
    const text = cell.textContent ?? '';
    if (this.store.props.autoSelectToClipboard && text) void navigator.clipboard.writeText(text);
  }

  private over(event: MouseEvent): void {
    const hit = this.hit(event);
    if (!hit) return;
    const cell = hit.target.closest<HTMLElement>('.GridCell');
    // a text that is cut off can be read in full
    if (cell) cell.title = cell.scrollWidth > cell.clientWidth ? (cell.textContent ?? '') : '';
    if (hit.entry.id === this.store.selected.hover) return;
    this.hover(hit.entry.id);
    this.store.props.onHover?.(hit.row.view, hit.row.raw, event, hit.row);
  }

  private hover(key: string | null): void {
    if (this.store.selected.hover === key) return;
    this.store.selected.hover = key;
    this.store.draw();
  }

  private move(event: MouseEvent): void {
    const branch = (event.target as Element).closest<HTMLElement>('.isLast, .isNormalSub');
    if (branch) showCollapseButton(branch, event);
  }

  private out(event: MouseEvent): void {
    const branch = (event.target as Element).closest('.isLast, .isNormalSub');
    if (branch && !branch.contains(event.relatedTarget as Node | null)) hideCollapseButton(branch);
  }
}
