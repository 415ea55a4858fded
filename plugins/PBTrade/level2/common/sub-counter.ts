// How often each security is watched, by its code and market joined by a point.

export type Kind = 'tick' | 'order';
const types: Readonly<Record<string, readonly Kind[]>> = {
  tick: ['tick'],
  order: ['order'],
  snapshot: ['order'],
};

/** What a subscription's type stands for: books alone, or books and trades. */
export function kindsOf(type?: string): readonly Kind[] {
  return types[type || 'all'] ?? ['tick', 'order'];
}

export class SubCounter {
  private readonly counts = new Map<string, Record<Kind, number>>();

  /** Gives how often it is watched now, both kinds added up where the type stands for both. */
  setCodeTimes(key: string, add = true, type?: string): number {
    const known = this.counts.get(key);
    if (!known && !add) return 0;
    const count = known ?? { tick: 0, order: 0 };
    this.counts.set(key, count);
    let total = 0;
    for (const kind of kindsOf(type)) {
      count[kind] = Math.max(0, count[kind] + (add ? 1 : -1));
      total += count[kind];
    }
    if (!count.tick && !count.order) this.counts.delete(key);
    return total;
  }

  clear(): void {
    this.counts.clear();
  }

  hasSub(key: string, kind?: Kind): boolean {
    const count = this.counts.get(key);
    return Boolean(kind ? count?.[kind] : count);
  }
}
