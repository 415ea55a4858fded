import type { Clock } from '../../../core/common/clock';
import type { RowFaults } from './row-faults';
import type { Entry, RowTree } from './row-tree';
import { type GridRow, TEMPORARY_ROW } from './types';

type Passes = (row: GridRow) => boolean;

/** Milliseconds that a frame may spend on filtering. */
const FILTER_TIME = 8;
const nobodyFails = new Uint8Array(0);

/** Which rows and groups the owner's filter lets through. */
export class RowFilter {
  private failing: Uint8Array = nobodyFails;
  /** Whether the last look found other rows failing than the one before. */
  isOther = false;

  constructor(
    private readonly faults: RowFaults,
    private readonly clock: Pick<Clock, 'passed'>,
  ) {}

  /** Asks about rows that changed, or about all. Answers by slot: 1 for what fails. */
  *judge(tree: RowTree, changed: Set<Entry>, isAll: boolean, passes?: Passes): Generator<void, Uint8Array> {
    this.isOther = isAll;
    if (!passes) {
      if (isAll) for (const entry of allOf(tree)) this.faults.judge(entry, '筛选');
      this.failing = nobodyFails;
      return nobodyFails;
    }
    let flags = this.failing;
    if (isAll || flags.length < tree.capacity) {
      flags = new Uint8Array(tree.capacity);
      if (!isAll) flags.set(this.failing);
    }
    let until = this.clock.passed() + FILTER_TIME;
    let count = 0;
    for (const entry of isAll ? allOf(tree) : changed) {
      const flag = this.isFailing(entry, passes) ? 1 : 0;
      this.isOther ||= flag !== flags[entry.slot];
      flags[entry.slot] = flag;
      if (++count % 256 || this.clock.passed() < until) continue;
      yield;
      until = this.clock.passed() + FILTER_TIME;
    }
    this.failing = flags;
    return flags;
  }

  private isFailing(entry: Entry, passes: Passes): boolean {
    if (entry.id.startsWith(TEMPORARY_ROW)) return false;
    try {
      const isFailing = !passes(entry.data);
      this.faults.judge(entry, '筛选');
      return isFailing;
    } catch (error) {
      // nobody may miss a row because of a fault; a group has no values that a filter could fail on
      if (!entry.isGroup) this.faults.judge(entry, '筛选', error);
      return false;
    }
  }
}

function* allOf(tree: RowTree): Generator<Entry> {
  yield* tree.leaves.values();
  yield* tree.groups.values();
}
