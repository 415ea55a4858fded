// Rows in order, as small numbers. Every row of a grid has a slot; lists of slots and what is marked per slot lie close
// together in memory. Walking a hundred thousand row objects takes a hundred times as long as walking their slots.

export interface SlotSort {
  /** Called for each slot before it is compared. */
  prepare(slot: number): void;
  compare(a: number, b: number): number;
}

export const Mark = { none: 0, moved: 1, gone: 2 } as const;

/**
 * A list of slots in its own memory, which it keeps: getting 400 kB anew for every change of a long list costs more than
 * the change.
 */
export class SlotList {
  private memory = new Int32Array(8);
  /** Good until the next change. */
  slots = this.memory.subarray(0, 0);

  /** Makes it this long. What it held stays as far as it fits. */
  resize(length: number): Int32Array {
    if (length > this.memory.length) {
      const longer = new Int32Array(Math.ceil(length * 1.5));
      longer.set(this.slots);
      this.memory = longer;
    }
    this.slots = this.memory.subarray(0, length);
    return this.slots;
  }
}

/** Between two steps of `merge`, for all orders. */
const kept = new SlotList();

/**
 * A sorted list of slots. Changes are collected and applied together by `settle`: the slots that moved are taken out,
 * sorted among themselves and put where they belong, the others stay as they are.
 */
export class SlotOrder {
  private readonly list = new SlotList();
  private readonly top: number[] = [];
  private readonly added: number[] = [];
  private readonly moved: number[] = [];
  private isLosing = false;
  private count = 0;

  /** Good until the next `settle`. */
  get slots(): Int32Array {
    return this.list.slots;
  }

  /** Slots, counting what isn't settled yet. */
  get size(): number {
    return this.count;
  }

  /** To the top or the end; with a sort, to where it belongs. The caller marks it as moved. */
  add(slot: number, toTop = false): void {
    (toTop ? this.top : this.added).push(slot);
    this.count++;
  }

  /** The caller marks it as moved, and says it once. */
  move(slot: number): void {
    this.moved.push(slot);
  }

  /** The caller marks it as gone. */
  remove(): void {
    this.isLosing = true;
    this.count--;
  }

  settle(marks: Uint8Array, sort: SlotSort | undefined, all = false): void {
    const isOther = this.top.length > 0 || this.added.length > 0 || this.isLosing;
    if (sort && !all) {
      if (isOther || this.moved.length) this.merge(marks, sort);
    } else {
      if (isOther) this.join(marks);
      if (sort) this.sort(sort);
    }
    for (const slots of [this.top, this.added, this.moved]) {
      for (const slot of slots) if (marks[slot] === Mark.moved) marks[slot] = Mark.none;
      slots.length = 0;
    }
    this.isLosing = false;
  }

  private sort(sort: SlotSort): void {
    for (const slot of this.slots) sort.prepare(slot);
    this.slots.sort(sort.compare);
  }

  /** New slots at the top and the end, the others as they are. */
  private join(marks: Uint8Array): void {
    const { top, added, list } = this;
    const before = list.slots.length;
    const slots = list.resize(top.length + before + added.length);
    if (top.length) slots.copyWithin(top.length, 0, before);
    slots.set(top);
    slots.set(added, top.length + before);
    if (!this.isLosing) return;
    let length = 0;
    for (let i = 0; i < slots.length; i++) {
      const slot = slots[i]!;
      if (marks[slot] !== Mark.gone) slots[length++] = slot;
    }
    list.resize(length);
  }

  private merge(marks: Uint8Array, sort: SlotSort): void {
    const fresh = [...this.top, ...this.added, ...this.moved].filter((slot) => marks[slot] !== Mark.gone);
    const length = this.keepOthers(marks);
    const others = kept.slots;
    for (const slot of fresh) sort.prepare(slot);
    fresh.sort(sort.compare);

    // a comparison may fail: all of them come before the first change
    const places = new Int32Array(fresh.length);
    let start = 0;
    for (const [index, slot] of fresh.entries()) {
      let end = length;
      while (start < end) {
        const middle = (start + end) >> 1;
        if (sort.compare(others[middle]!, slot) <= 0) start = middle + 1;
        else end = middle;
      }
      places[index] = start;
    }
    const merged = this.list.resize(length + fresh.length);
    let taken = 0;
    for (const [index, slot] of fresh.entries()) {
      const place = places[index]!;
      merged.set(others.subarray(taken, place), taken + index);
      merged[place + index] = slot;
      taken = place;
    }
    merged.set(others.subarray(taken, length), taken + fresh.length);
  }

  /** Copies the slots that stay where they are. */
  private keepOthers(marks: Uint8Array): number {
    const { slots } = this;
    const others = kept.resize(slots.length);
    let length = 0;
    for (let i = 0; i < slots.length; i++) {
      const slot = slots[i]!;
      if (marks[slot] === Mark.none) others[length++] = slot;
    }
    return length;
  }
}
