/*
 * Turns slot numbers into row and group keys through the tree's id table. Each getter hands its
 * own slot source to one shared method, which runs it on the first request and answers later ones
 * from a cache.
 */
import type { RowTree } from './row-tree';

const nothing = new Int32Array(0);

/** The keys of a publication as lists. They are made when somebody asks, and once. */
export class KeyLists {
  /**
   * Nothing here empties this, so an instance fits one publication; RowIndex drops it at the next.
   */
  private readonly made = new Map<string, readonly string[]>();

  constructor(
    private readonly tree: RowTree,
    private readonly slots: Int32Array,
    /** By slot: 1 for what fails the filter. */
    private readonly failing: Uint8Array,
  ) {}

  get shown(): readonly string[] {
    return this.list('shown', () => this.slots);
  }
  get top(): readonly string[] {
    return this.list('top', () => this.tree.top.slots);
  }
  get leaves(): readonly string[] {
    return this.list('leaves', () => this.leafSlots());
  }
  get passing(): readonly string[] {
    return this.list('passing', () => this.passingSlots());
  }

  private list(name: string, slotsOf: () => ArrayLike<number>): readonly string[] {
    const known = this.made.get(name);
    if (known) return known;
    const { ids } = this.tree;
    const slots = slotsOf();
    const keys = new Array<string>(slots.length);
    for (let i = 0; i < slots.length; i++) keys[i] = ids[slots[i]!]!;
    this.made.set(name, keys);
    return keys;
  }

  private leafSlots(): ArrayLike<number> {
    const { tree } = this;
    if (!tree.groups.size) return tree.top.slots;
    // Members take their group's place: top slots [4, 7], where 4 is a group of 2 and 5, give [2,
    // 5, 7]. The lengths must add up to the leaf count, or unfilled places would read as slot 0.
    const slots = new Int32Array(tree.leaves.size);
    let length = 0;
    for (const slot of tree.top.slots) {
      const { members } = tree.at(slot);
      if (members) slots.set(members.slots, length);
      else slots[length] = slot;
      length += members ? members.slots.length : 1;
    }
    return slots;
  }

  private passingSlots(): ArrayLike<number> {
    const { tree, failing } = this;
    const { slots } = tree.top;
    if (!tree.groups.size && !failing.length) return slots;
    const passing: number[] = [];
    for (const slot of slots) {
      // A failing group doesn't hide its members; they are tested by themselves. With an empty
      // flag array every lookup is undefined, so all pass.
      if (!failing[slot]) passing.push(slot);
      for (const member of tree.at(slot).members?.slots ?? nothing) if (!failing[member]) passing.push(member);
    }
    return passing;
  }
}
