import type { GridControl } from '../../common/grid/grid-control';
import type { GridStore } from '../../common/grid/grid-store';
import type { GridRow } from '../../common/grid/types';

/** The keys of a grid that has the keyboard's focus. What is typed into a cell is left alone. */
export function pressGridKey(event: KeyboardEvent, store: GridStore, control: GridControl): void {
  if (event.defaultPrevented || event.isComposing || event.altKey || isField(event.target as Element)) return;
  const row = store.recordAt(store.selected.foucsIndex);
  if ((event.ctrlKey || event.metaKey) && event.key.toLowerCase() === 'c') return copyRows(event, store);
  if (event.ctrlKey || event.metaKey || event.shiftKey) return;

  const keys: Record<string, (() => void) | false | undefined> = {
    ArrowDown: () => control.selectNext(),
    ArrowUp: () => control.selectPrevious(),
    PageDown: () => control.pageDown(),
    PageUp: () => control.pageUp(),
    Home: () => control.selectFirst(),
    End: () => control.selectLast(),
    ArrowLeft: row && store.isGroup(row.id) && (() => store.setCollapse(row.id, true)),
    ArrowRight: row && store.isGroup(row.id) && (() => store.setCollapse(row.id, false)),
    ' ': row && store.props.checkable && (() => control.toggleCheck(row)),
    // held down, it comes from whatever had the focus before
    Enter: row && !event.repeat && !store.isEdit(row.id) && (() => control.open(row, event)),
    Delete: row && store.props.onKeyDelete && (() => store.props.onKeyDelete?.(row)),
  };
  const run = Object.hasOwn(keys, event.key) && keys[event.key];
  if (!run) return;
  event.preventDefault();
  event.stopPropagation();
  run();
}

/** The focused row, with all others that are ticked if it is, as a spreadsheet takes them. Marked text goes first. */
function copyRows(event: KeyboardEvent, store: GridStore): void {
  if (String(getSelection())) return;
  const { selected, item, headers } = store;
  const isTicked = store.props.checkable && selected.focus !== null && store.checks.get(selected.focus);
  const rows = isTicked ? item.selected : [focusedRow(store)];
  const lines = rows.map((row, position) =>
    headers.map(({ title, sortMapping = '', ...column }) => {
      // a drawing stands for the value that it is sorted by
      const value = typeof row?.[title] === 'object' ? row[sortMapping] : row?.[title];
      return row ? store.textOf({ title, ...column }, value, row, position) : '';
    }),
  );
  if (!rows[0]) return;
  event.preventDefault();
  void navigator.clipboard.writeText(lines.map((cells) => cells.join('\t')).join('\n'));
}

function focusedRow(store: GridStore): GridRow | undefined {
  return store.recordAt(store.selected.foucsIndex)?.view;
}

function isField(target: Element): boolean {
  return target.closest('input, textarea, select, button, a, [contenteditable]') !== null;
}
