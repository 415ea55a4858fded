import { compareKeys, type RowCompare } from './compare';
import type { RowTree } from './row-tree';
import type { SlotSort } from './slot-order';
import { type GridRow, TEMPORARY_ROW } from './types';

/**
 * Compares the slots of a tree by its rows: the first rule that sees a difference decides, then the key. Numbers of the
 * first rule are kept per slot: most comparisons then touch no row, and a row that changes while others are sorted in
 * can't mislead them. Rows that a rule can't compare come last.
 */
export class RowSort implements SlotSort {
  private numbers = new Float64Array(64);
  private readonly faulty = new Set<number>();
  private readonly first: RowCompare['number'];
  private readonly others: readonly RowCompare[];

  constructor(
    private readonly tree: RowTree,
    private readonly rowOf: (slot: number) => GridRow,
    rules: readonly RowCompare[],
    private readonly isByKey: boolean,
    private readonly judge: (slot: number, error?: unknown) => void,
  ) {
    this.first = rules[0]?.number;
    this.others = this.first ? rules.slice(1) : rules;
  }

  prepare(slot: number): void {
    try {
      if (this.first) this.keepNumber(slot, this.first);
      // what a rule can't compare with itself it can't compare with others
      const row = this.others.length ? this.rowOf(slot) : {};
      for (const rule of this.others) rule(row, row);
      this.faulty.delete(slot);
      this.judge(slot);
    } catch (error) {
      this.faulty.add(slot);
      this.judge(slot, error);
    }
  }

  private keepNumber(slot: number, first: NonNullable<RowCompare['number']>): void {
    if (slot >= this.numbers.length) {
      const longer = new Float64Array(this.tree.capacity);
      longer.set(this.numbers);
      this.numbers = longer;
    }
    const number = first.of(this.rowOf(slot));
    this.numbers[slot] = first.asc ? number : -number;
  }

  readonly compare = (a: number, b: number): number => {
    if (this.tree.temporary) {
      const order = this.rank(a) - this.rank(b);
      if (order) return order;
    }
    if (this.faulty.size) {
      const order = Number(this.faulty.has(a)) - Number(this.faulty.has(b));
      if (order) return order;
      if (this.faulty.has(a)) return compareKeys(this.tree.ids[a]!, this.tree.ids[b]!);
    }
    if (this.first) {
      const left = this.numbers[a]!;
      const right = this.numbers[b]!;
      if (left < right) return -1;
      if (left > right) return 1;
    }
    for (const rule of this.others) {
      const order = this.orderBy(rule, a, b);
      if (order) return order;
    }
    return this.isByKey ? compareKeys(this.tree.ids[a]!, this.tree.ids[b]!) : 0;
  };

  private orderBy(rule: RowCompare, a: number, b: number): number {
    try {
      return rule(this.rowOf(a), this.rowOf(b));
    } catch (error) {
      this.judge(b, error);
      return 0;
    }
  }

  /** What is being typed in stays on top. */
  private rank(slot: number): number {
    return this.tree.ids[slot]!.startsWith(TEMPORARY_ROW) ? 0 : 1;
  }
}
