import type { GroupData } from './grid-config';
import type { GridStore } from './grid-store';
import type { Entry } from './row-tree';
import type { GridRow } from './types';

/**
 * The rows of a grid as its owner works with them, in the order of the grid. They hold values: a stored value goes before
 * the text that the grid shows for it, what the grid works out besides comes along, and what it draws stays on screen.
 */
export class GridItems {
  constructor(private readonly grid: GridStore) {}

  /** The ticked rows, or where rows have no boxes the focused one, unless it is out of sight. */
  get selected(): GridRow[] {
    return this.valuesOf(this.selectedKeys);
  }

  /** The row with the focus, or the members of a group that has it. None that is out of sight. */
  get focused(): GridRow[] {
    const { index, selected } = this.grid;
    const key = selected.focus;
    const entry = key !== null && index.positionOf(key) >= 0 ? index.get(key) : undefined;
    if (!entry) return [];
    const members = entry.isGroup ? index.membersOf(entry).map(({ id }) => id) : [entry.id];
    return this.valuesOf(members.filter((id) => !index.isFiltered(id)));
  }

  get all(): GridRow[] {
    return this.valuesOf(this.grid.index.allIndex);
  }

  /** What the filter lets through, rows of closed groups too, with the texts that people read. */
  get export(): GridRow[] {
    const { index, props } = this.grid;
    return this.textsOf(props.exportGroup ? index.passing : index.passing.filter((key) => index.leaves.has(key)));
  }

  /**
   * The stored rows that the filter lets through now, rows of closed groups too. Each is looked up when its turn comes, so
   * that nobody waits for a hundred thousand.
   */
  get passing(): Iterable<GridRow> & { readonly length: number } {
    const { leaves, passing } = this.grid.index;
    const keys = passing.slice();
    return {
      length: keys.length,
      *[Symbol.iterator]() {
        for (const key of keys) {
          const entry = leaves.get(key);
          if (entry) yield entry.data;
        }
      },
    };
  }

  get group(): GroupData[] {
    return [...this.grid.index.groups.values()].map((group) => group.data as GroupData);
  }

  get selectedKeys(): readonly string[] {
    const { index, selected, props } = this.grid;
    if (!props.checkable)
      return selected.focus === null || index.positionOf(selected.focus) < 0 ? [] : [selected.focus];
    const ticked = new Set(selected.keys);
    return ticked.size ? index.allIndex.filter((key) => ticked.has(key)) : [];
  }

  /** The rows as they are shown. A drawing stands for the value that it is sorted by. */
  textsOf(keys: readonly string[]): GridRow[] {
    const columns = [...this.grid.columns.all.values()];
    return this.entriesOf(keys).map((entry, position) => {
      const texts = { ...this.grid.viewOf(entry, position) };
      for (const { title, sortMapping } of columns) {
        if (isDrawn(texts[title])) texts[title] = valueIn(entry, sortMapping) ?? valueIn(entry, title);
      }
      return texts;
    });
  }

  private valuesOf(keys: readonly string[]): GridRow[] {
    const fields = [...this.grid.columns.all.keys()];
    return this.entriesOf(keys).map((entry, position) => {
      const view = this.grid.viewOf(entry, position);
      if (view === entry.data) return { ...view };
      const values = entry.isGroup ? { ...view } : { ...view, ...entry.data };
      for (const field of fields) {
        const value = values[field];
        if (value === undefined || value === null || value === '') values[field] = view[field];
        if (isDrawn(values[field])) values[field] = valueIn(entry, field);
      }
      return values;
    });
  }

  private entriesOf(keys: readonly string[]): Entry[] {
    return keys.map((key) => this.grid.index.get(key)).filter((entry): entry is Entry => entry !== undefined);
  }
}

function valueIn({ data, isGroup }: Entry, field: string | undefined): unknown {
  return field === undefined || isGroup ? undefined : data[field];
}

/** What React draws, alone or in a list. */
function isDrawn(value: unknown): boolean {
  if (typeof value !== 'object' || value === null) return false;
  return Array.isArray(value) ? value.some(isDrawn) : '$$typeof' in value;
}
