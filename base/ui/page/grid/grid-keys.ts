import type { RowRecord } from '../../common/grid/grid-config';
import type { GridControl } from '../../common/grid/grid-control';
import type { GridStore } from '../../common/grid/grid-store';

/**
 * Enter and Escape in a field of a cell: what was typed is kept or dropped. Answers whether the key was one of these.
 * Escape also takes a row away that was new.
 */
export function endTyping(event: KeyboardEvent, store: GridStore, row: RowRecord | undefined): boolean {
  const { key, target } = event;
  const isEnd = key === 'Escape' || (key === 'Enter' && !event.repeat && !(target as Element).matches('textarea'));
  if (!row || !isEnd || event.defaultPrevented || event.isComposing || !isField(target as Element)) return false;
  event.preventDefault();
  event.stopPropagation();
  const { edit, onEditEnd } = store.props;
  if (!edit?.is(row.id)) return true;
  const isKept = key === 'Enter';
  if (isKept) edit.unset(row.id);
  else edit.cancel(row.id);
  onEditEnd?.(row, isKept);
  return true;
}

/**
 * The keys of a grid that has the keyboard's focus. What is typed into a cell is left alone, and a button keeps the keys
 * that press it. Answers whether the key was the grid's.
 */
export function pressGridKey(event: KeyboardEvent, store: GridStore, control: GridControl): boolean {
  const target = event.target as Element;
  if (event.defaultPrevented || event.isComposing || event.altKey || isField(target)) return false;
  if (target.closest('button, a, th') && pressing.has(event.key)) return false;
  const row = store.recordAt(store.focusedPosition);
  if ((event.ctrlKey || event.metaKey) && event.key.toLowerCase() === 'c') {
    copyRows(event, store);
    return false;
  }
  if (event.ctrlKey || event.metaKey || event.shiftKey) return false;

  const keys: Record<string, (() => unknown) | false | undefined> = {
    ArrowDown: () => control.selectNext(),
    ArrowUp: () => control.selectPrevious(),
    PageDown: () => control.pageDown(),
    PageUp: () => control.pageUp(),
    Home: () => control.selectFirst(),
    End: () => control.selectLast(),
    ArrowLeft: row && store.isGroup(row.id) && (() => store.setCollapse(row.id, true)),
    ArrowRight: row && store.isGroup(row.id) && (() => store.setCollapse(row.id, false)),
    // held down, these would go on to what comes next
    ' ': row && store.props.checkable && (() => event.repeat || control.toggleCheck(row)),
    // held down, it comes from whatever had the focus before
    Enter: row && !event.repeat && opens(row, store) && (() => control.open(row, event)),
    Delete: row && store.props.onKeyDelete && (() => event.repeat || store.props.onKeyDelete?.(row)),
  };
  const run = Object.hasOwn(keys, event.key) && keys[event.key];
  if (!run) return false;
  event.preventDefault();
  event.stopPropagation();
  run();
  return true;
}

/** Without anything to do Enter is for the dialog or form that the grid stands in. */
function opens({ id }: RowRecord, store: GridStore): boolean {
  return !store.isEdit(id) && (store.isGroup(id) || store.props.onDblClick !== undefined);
}

const pressing: ReadonlySet<string> = new Set(['Enter', ' ']);

/** The focused row, with all others that are ticked if it is, as a spreadsheet takes them. Marked text goes first. */
function copyRows(event: KeyboardEvent, store: GridStore): void {
  if (String(getSelection())) return;
  const { selected, item, headers } = store;
  if (selected.focus === null) return;
  const isTicked = store.props.checkable && store.checks.get(selected.focus);
  const rows = item.textsOf(isTicked ? item.selectedKeys : [selected.focus]);
  const lines = rows.map((row, position) =>
    headers.map((column) => store.textOf(column, row[column.title], row, position)),
  );
  if (!rows.length) return;
  event.preventDefault();
  void navigator.clipboard.writeText(lines.map((cells) => cells.join('\t')).join('\n'));
}

function isField(target: Element): boolean {
  return target.closest('input, textarea, select, [contenteditable]') !== null;
}
