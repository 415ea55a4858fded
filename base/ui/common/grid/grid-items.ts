import type { GroupData } from './grid-config';
import type { GridStore } from './grid-store';
import type { Entry } from './row-tree';
import type { GridRow } from './types';

/** The rows of a grid as its owner works with them: with their display values, in the order of the grid. */
export class GridItems {
  constructor(private readonly grid: GridStore) {}

  /** The ticked rows, or where rows have no boxes the focused one. */
  get selected(): GridRow[] {
    const { index, selected, props } = this.grid;
    if (props.checkable) {
      const ticked = new Set(selected.keys);
      return ticked.size ? this.rowsOf(index.allIndex.filter((key) => ticked.has(key))) : [];
    }
    return selected.focus === null ? [] : this.rowsOf([selected.focus]);
  }

  get all(): GridRow[] {
    return this.rowsOf(this.grid.index.allIndex);
  }

  /** What the filter lets through, rows of closed groups too. */
  get export(): GridRow[] {
    const { index, props } = this.grid;
    return this.rowsOf(props.exportGroup ? index.passing : index.passing.filter((key) => index.leaves.has(key)));
  }

  get group(): GroupData[] {
    return [...this.grid.index.groups.values()].map((group) => group.data as GroupData);
  }

  private rowsOf(keys: readonly string[]): GridRow[] {
    const entries = keys.map((key) => this.grid.index.get(key)).filter((entry): entry is Entry => entry !== undefined);
    return entries.map((entry, position) => this.grid.viewOf(entry, position));
  }
}
