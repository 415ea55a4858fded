import type { Change } from './row-store';

export interface QueuedChange extends Change {
  /** The row is merged into the one that is there: it doesn't come out of a row store, which does that itself. */
  merge?: boolean;
  /** The row went and came back meanwhile. */
  again?: boolean;
}

/** Fewer aren't worth the look for doubles. */
const FEW = 5000;

/** Changes that wait for a pass. However long they wait, there is about one a row: a hidden grid may wait all day. */
export class ChangeQueue {
  private changes: QueuedChange[] = [];
  private most = FEW;

  get size(): number {
    return this.changes.length;
  }

  add(changes: readonly Change[], merge = false): void {
    for (const change of changes) this.changes.push(merge ? { ...change, merge } : change);
    if (this.changes.length <= this.most) return;
    this.changes = compacted(this.changes);
    this.most = Math.max(FEW, this.changes.length * 2);
  }

  take(): QueuedChange[] {
    const { changes } = this;
    this.changes = [];
    this.most = FEW;
    return changes;
  }

  /** A pass failed: what it took comes first the next time. */
  putBack(changes: readonly QueuedChange[]): void {
    this.changes = compacted([...changes, ...this.changes]);
  }

  forEach(run: (change: QueuedChange) => void): void {
    this.changes.forEach(run);
  }
}

/** One change a row, to the same effect as all of them in turn. */
function compacted(changes: readonly QueuedChange[]): QueuedChange[] {
  const byId = new Map<string, QueuedChange>();
  for (const change of changes) {
    const earlier = byId.get(change.id);
    if (!earlier || change.action === 'remove') byId.set(change.id, change);
    else if (earlier.action === 'add') {
      // a new row stays where it came
      const data = change.merge ? { ...earlier.data, ...change.data } : change.data;
      byId.set(change.id, { ...earlier, data });
    } else {
      byId.delete(change.id);
      byId.set(change.id, { ...change, again: true });
    }
  }
  return [...byId.values()];
}
