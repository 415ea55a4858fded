import type { GroupData, RowRecord } from './grid-config';
import type { GridStore } from './grid-store';
import type { Entry, RowTree } from './row-tree';

/** Ticks of rows, of groups and of everything. A group has no state of its own: it shows that of its members. */
export class GridChecks {
  private counted: { ticked: number; shown: number; of: string } | undefined;

  constructor(private readonly grid: GridStore) {}

  get(key: string): boolean {
    const group = this.grid.index.groups.get(key);
    if (!group) return this.grid.selected.get(key) ?? false;
    const keys = this.membersOf(group);
    return keys.length > 0 && keys.every((member) => this.get(member));
  }

  /** Some members are ticked, but not all. */
  isPart(key: string): boolean {
    const group = this.grid.index.groups.get(key);
    if (!group) return false;
    const keys = this.membersOf(group);
    const ticked = keys.filter((member) => this.get(member)).length;
    return ticked > 0 && ticked < keys.length;
  }

  set(key: string, state: boolean): void {
    const group = this.grid.index.groups.get(key);
    if (group) this.grid.selected.setAll(this.membersOf(group), state);
    else this.grid.selected.set(key, state);
  }

  /** Ticked rows that the filter lets through. */
  get ticked(): number {
    return this.count().ticked;
  }
  get isAll(): boolean {
    const { ticked, shown } = this.count();
    return shown > 0 && ticked === shown;
  }
  get isPartOfAll(): boolean {
    const { ticked, shown } = this.count();
    return ticked > 0 && ticked < shown;
  }

  isDisabled(key: string): boolean {
    const row = this.grid.getItemByKey(key);
    return row !== undefined && (this.grid.config.isDisabledCheck?.(row) ?? false);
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
    const { grid } = this;
    const rows = () => tree.membersOf(group).map((member) => member.data);
    return Object.freeze({
      level: 0,
      get selected() {
        return grid.checks.get(group.id);
      },
      get childs() {
        return rows();
      },
      get children() {
        return rows();
      },
    });
  }

  private membersOf(group: Entry): string[] {
    const { index } = this.grid;
    const keys = index.membersOf(group).map((member) => member.id);
    return keys.filter((key) => !index.isFiltered(key));
  }

  private count() {
    const { selected, index } = this.grid;
    const { keys } = selected;
    const of = `${selected.version} ${index.membership}`;
    if (this.counted?.of !== of) {
      this.counted = { ticked: keys.length, shown: index.passingLeaves, of };
    }
    return this.counted;
  }
}
