/**
 * The tabs of the plugin bar in the user's order. The order is kept for all entries, also for those that the user has
 * no right to at the moment; new entries of the bar come after the one that they follow there.
 */
export class TabList {
  private readonly removed = new Set<string>();

  constructor(
    private readonly entries: () => readonly string[],
    private readonly stored: { read(): unknown; write(order: string[]): void },
  ) {}

  getTabs(): string[] {
    return this.order().filter((id) => !this.removed.has(id));
  }

  add(id: string): void {
    this.removed.delete(id);
  }

  remove(id: string): void {
    this.removed.add(id);
  }

  /** Tabs that are not in the list keep standing behind it. */
  setOrder(list: readonly string[]): void {
    const known = this.order();
    const first = [...new Set(list)].filter((id) => known.includes(id));
    this.stored.write([...first, ...known.filter((id) => !first.includes(id))]);
  }

  move(from: number, to: number): void {
    const order = this.getTabs();
    const [id] = order.splice(from, 1);
    if (id === undefined) return;
    order.splice(Math.max(0, to), 0, id);
    this.setOrder(order);
  }

  private order(): string[] {
    const entries = this.entries();
    const stored = this.stored.read();
    const order = (Array.isArray(stored) ? stored : []).filter((id) => entries.includes(id));
    for (const [index, id] of entries.entries()) {
      if (order.includes(id)) continue;
      order.splice(index ? order.indexOf(entries[index - 1] as string) + 1 : 0, 0, id);
    }
    return order;
  }
}
