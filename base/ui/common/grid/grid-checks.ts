import type { GroupData, RowRecord } from './grid-config';
import type { GridStore } from './grid-store';
import type { Entry, RowTree } from './row-tree';

/** Ticks of rows, of groups and of everything. A group has no state of its own: it shows that of its members. */
export class GridChecks {
  constructor(private readonly grid: GridStore) {}

  get(key: string): boolean {
    const { index, selected } = this.grid;
    const group = index.groups.get(key);
    return group ? this.isWhole(group, index.tally) : (selected.get(key) ?? false);
  }

  /** Some members are ticked, but not all. */
  isPart(key: string): boolean {
    const { index } = this.grid;
    const group = index.groups.get(key);
    if (!group) return false;
    const { ticked, shown } = index.tally.groupOf(group);
    return ticked > 0 && ticked < shown;
  }

  /** Of a group those members that may be ticked. */
  set(key: string, state: boolean): void {
    const { index, selected } = this.grid;
    const group = index.groups.get(key);
    if (!group) return selected.set(key, state);
    const keys = index.membersOf(group).map(({ id }) => id);
    selected.setAll(state ? keys.filter((member) => !this.isDisabled(member)) : keys, state);
  }

  /** Ticked rows that the filter lets through. */
  get ticked(): number {
    return this.grid.index.tally.ticked.count;
  }
  get isAll(): boolean {
    const { ticked, shown } = this.grid.index.tally;
    return shown.count > 0 && ticked.count === shown.count;
  }
  get isPartOfAll(): boolean {
    const { ticked, shown } = this.grid.index.tally;
    return ticked.count > 0 && ticked.count < shown.count;
  }

  isDisabled(key: string): boolean {
    const { index, config } = this.grid;
    const entry = index.get(key);
    if (!entry || !config.isDisabledCheck) return false;
    try {
      return config.isDisabledCheck(entry.data, key);
    } catch (error) {
      // a group has no values to decide on: its members decide
      if (entry.isGroup) return false;
      index.faults.judge(entry, '勾选', error);
      return true;
    }
  }

  toggle(row: Pick<RowRecord, 'id'> & RowRecord): void {
    if (this.isDisabled(row.id)) return;
    const state = !this.isPart(row.id) && !this.get(row.id);
    this.set(row.id, state);
    this.grid.props.onToggleCheck?.(row, state);
  }

  /** From a partial state everything is cleared first, rows that can't be ticked too. */
  toggleAll(): void {
    const { selected, index, props } = this.grid;
    const state = !this.isPartOfAll && !this.isAll;
    const keys = [...index.leaves.keys()];
    selected.setAll(this.isPartOfAll ? keys : keys.filter((key) => !this.isDisabled(key)), state);
    props.onToggleCheckAll?.(state);
  }

  groupData(group: Entry, tree: RowTree): GroupData {
    const isWhole = () => this.isWhole(group, tree.tally);
    return Object.freeze({
      level: 0,
      get selected() {
        return isWhole();
      },
      get childs() {
        return tree.rowsOf(group);
      },
      get children() {
        return tree.rowsOf(group);
      },
      get sums() {
        return tree.tally.groupOf(group).all.sums;
      },
    });
  }

  private isWhole(group: Entry, tally: RowTree['tally']): boolean {
    // the next tick is heard by whoever asked
    this.grid.selected.get(group.id);
    const { ticked, shown } = tally.groupOf(group);
    return shown > 0 && ticked === shown;
  }
}
