import { compareKeys, type RowCompare } from './compare';
import type { RowTree } from './row-tree';
import type { SlotSort } from './slot-order';
import { type GridRow, TEMPORARY_ROW } from './types';

/**
 * Compares the slots of a tree by its rows: the first rule that sees a difference decides, then the key. Numbers of the
 * first rule are kept per slot: most comparisons then touch no row, and a row that changes while others are sorted in
 * can't mislead them.
 */
export class RowSort implements SlotSort {
  private numbers = new Float64Array(64);
  private readonly first: RowCompare['number'];
  private readonly others: readonly RowCompare[];

  constructor(
    private readonly tree: RowTree,
    private readonly rowOf: (slot: number) => GridRow,
    rules: readonly RowCompare[],
    private readonly isByKey: boolean,
  ) {
    this.first = rules[0]?.number;
    this.others = this.first ? rules.slice(1) : rules;
  }

  prepare(slot: number): void {
    if (!this.first) return;
    if (slot >= this.numbers.length) {
      const longer = new Float64Array(this.tree.capacity);
      longer.set(this.numbers);
      this.numbers = longer;
    }
    const number = this.first.of(this.rowOf(slot));
    this.numbers[slot] = this.first.asc ? number : -number;
  }

  readonly compare = (a: number, b: number): number => {
    if (this.tree.temporary) {
      const order = this.rank(a) - this.rank(b);
      if (order) return order;
    }
    if (this.first) {
      const left = this.numbers[a]!;
      const right = this.numbers[b]!;
      if (left < right) return -1;
      if (left > right) return 1;
    }
    for (const rule of this.others) {
      const order = rule(this.rowOf(a), this.rowOf(b));
      if (order) return order;
    }
    return this.isByKey ? compareKeys(this.tree.ids[a]!, this.tree.ids[b]!) : 0;
  };

  /** What is being typed in stays on top. */
  private rank(slot: number): number {
    return this.tree.ids[slot]!.startsWith(TEMPORARY_ROW) ? 0 : 1;
  }
}
