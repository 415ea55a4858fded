import type { Change } from './row-store';

export interface QueuedChange extends Change {
  /** The row is merged into the one that is there: it doesn't come out of a row store, which does that itself. */
  merge?: boolean;
  /** The row went and came back meanwhile. */
  again?: boolean;
}

/** Fewer aren't worth the look for doubles. */
const FEW = 100_000;

/** Changes that wait for a pass, as the lists that they came in: to keep them costs nothing. */
export class ChangeQueue {
  private lists: (readonly QueuedChange[])[] = [];
  size = 0;
  private most = FEW;

  add(changes: readonly Change[], merge = false): void {
    if (!changes.length) return;
    this.lists.push(merge ? changes.map((change) => ({ ...change, merge })) : changes);
    this.size += changes.length;
    if (this.size <= this.most || this.lists.length === 1) return;
    this.lists = [compacted(this.lists.flat())];
    this.size = this.lists[0]!.length;
    this.most = Math.max(FEW, this.size * 2);
  }

  take(): QueuedChange[] {
    const changes = this.inOrder();
    this.lists = [];
    this.size = 0;
    return changes;
  }

  /** Of several lists with rows for the top the last one's stand above the others'. */
  private inOrder(): QueuedChange[] {
    const { lists } = this;
    const toTop = (change: QueuedChange) => change.reverse && change.action === 'add';
    if (lists.filter((list) => list.some(toTop)).length < 2) return lists.flat();
    const left = new Map(compacted(lists.flat()).map((change) => [change.id, change]));
    const top: QueuedChange[] = [];
    for (const { id } of lists.toReversed().flatMap((list) => list.filter(toTop))) {
      const change = left.get(id);
      if (!change || !toTop(change)) continue;
      top.push(change);
      left.delete(id);
    }
    return [...top, ...left.values()];
  }

  /** A pass failed: what it took comes first the next time. */
  putBack(changes: readonly QueuedChange[]): void {
    this.add(compacted([...changes, ...this.take()]));
  }

  forEach(run: (change: QueuedChange) => void): void {
    for (const list of this.lists) list.forEach(run);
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
