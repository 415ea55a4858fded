import type { RowTally } from './row-tally';
import { Mark, SlotOrder, type SlotSort } from './slot-order';
import { type GridRow, TEMPORARY_ROW } from './types';

/** What a grid asks its owner's functions for. Each may fail for a row. */
export type Step = '分组' | '筛选' | '合计' | '排序' | '显示' | '样式' | '勾选';

/** A row of the grid, or the group that rows stand under. */
export class Entry {
  /** Counts the changes, so that the view knows what it has drawn. */
  version = 0;
  /** Only a group has members. */
  members: SlotOrder | undefined;
  /** A group's display values, until a member changes. */
  shownRow: GridRow | undefined;
  /** Its members' rows in order, for as long. */
  memberRows: GridRow[] | undefined;
  private faults: Map<Step, string> | undefined;

  constructor(
    readonly id: string,
    readonly slot: number,
    public data: GridRow,
    readonly parent: Entry | undefined,
  ) {}

  get isGroup(): boolean {
    return this.members !== undefined;
  }

  /** What is wrong with this row, in words for the user. */
  get fault(): string {
    return this.faults ? [...this.faults].map(([step, reason]) => `${step}出错：${reason}`).join('；') : '';
  }

  /** How a step went for this row; an empty text says well. */
  judge(step: Step, fault: string): void {
    if ((this.faults?.get(step) ?? '') === fault) return;
    this.faults ??= new Map();
    if (fault) this.faults.set(step, fault);
    else this.faults.delete(step);
    this.version++;
  }
}

/**
 * Rows in groups, or by themselves, in order. Changes are marked as they come and take effect with `settle`. The slot
 * of a removed row is not given away before `release`, so that what is on screen keeps its meaning until then.
 */
export class RowTree {
  readonly leaves = new Map<string, Entry>();
  readonly groups = new Map<string, Entry>();
  readonly top = new SlotOrder();
  /** How many rows exist on the screen only. */
  temporary = 0;
  private readonly entries: (Entry | undefined)[] = [];
  /** By slot: lists of keys are made from these without touching the rows. */
  readonly ids: string[] = [];
  private marks = new Uint8Array(64);
  private readonly dirty = new Set<Entry>();
  private readonly gone: number[] = [];
  private readonly free: number[] = [];

  constructor(
    readonly tally: RowTally,
    private readonly groupData: (group: Entry, tree: RowTree) => GridRow,
  ) {}

  at(slot: number): Entry {
    return this.entries[slot]!;
  }

  get(id: string): Entry | undefined {
    return this.leaves.get(id) ?? this.groups.get(id);
  }

  membersOf(group: Entry): Entry[] {
    return Array.from(group.members?.slots ?? [], (slot) => this.at(slot));
  }

  rowsOf(group: Entry): GridRow[] {
    group.memberRows ??= Array.from(group.members?.slots ?? [], (slot) => this.at(slot).data);
    return group.memberRows;
  }

  add(id: string, row: GridRow, groupId?: string, toTop = false): Entry {
    const group = groupId === undefined ? undefined : (this.groups.get(groupId) ?? this.addGroup(groupId, toTop));
    const entry = this.enter(id, row, group);
    this.leaves.set(id, entry);
    if (id.startsWith(TEMPORARY_ROW)) this.temporary++;
    (group?.members ?? this.top).add(entry.slot, toTop);
    if (group) this.touchGroup(group);
    return entry;
  }

  /** The row's values changed: it may belong elsewhere now. */
  touch(entry: Entry): void {
    entry.version++;
    this.markMoved(entry);
    if (entry.parent) this.touchGroup(entry.parent);
  }

  /** Answers the group that went with its last member. */
  remove(entry: Entry): Entry | undefined {
    this.leaves.delete(entry.id);
    this.tally.remove(entry);
    if (entry.id.startsWith(TEMPORARY_ROW)) this.temporary--;
    this.drop(entry);
    const group = entry.parent;
    if (!group) return undefined;
    this.touchGroup(group);
    if (group.members!.size) return undefined;
    this.groups.delete(group.id);
    this.tally.removeGroup(group);
    this.dirty.delete(group);
    this.drop(group);
    return group;
  }

  settle(sort: { top: SlotSort; members: SlotSort } | undefined, all = false): void {
    for (const group of all ? this.groups.values() : this.dirty) {
      group.members!.settle(this.marks, sort?.members, all);
      this.forgetShown(group);
    }
    this.dirty.clear();
    this.top.settle(this.marks, sort?.top, all);
  }

  /** Nobody looks at the removed rows any more. */
  release(): void {
    for (const slot of this.gone) {
      this.entries[slot] = undefined;
      this.marks[slot] = Mark.none;
      this.free.push(slot);
    }
    this.gone.length = 0;
  }

  /** Slots ever used: lists by slot need this length. */
  get capacity(): number {
    return this.marks.length;
  }

  private addGroup(id: string, toTop: boolean): Entry {
    const group = this.enter(id, {}, undefined);
    group.members = new SlotOrder();
    group.data = this.groupData(group, this);
    this.groups.set(id, group);
    this.top.add(group.slot, toTop);
    return group;
  }

  private enter(id: string, row: GridRow, parent: Entry | undefined): Entry {
    const slot = this.free.pop() ?? this.entries.length;
    const entry = new Entry(id, slot, row, parent);
    this.entries[slot] = entry;
    this.ids[slot] = id;
    if (slot >= this.marks.length) {
      const longer = new Uint8Array(this.marks.length * 2);
      longer.set(this.marks);
      this.marks = longer;
    }
    this.marks[slot] = Mark.moved;
    return entry;
  }

  private touchGroup(group: Entry): void {
    this.forgetShown(group);
    this.dirty.add(group);
    this.markMoved(group);
  }

  /** Its display values are to be worked out anew. */
  forgetShown(group: Entry): void {
    group.version++;
    group.shownRow = undefined;
    group.memberRows = undefined;
  }

  private markMoved(entry: Entry): void {
    if (this.marks[entry.slot] !== Mark.none) return;
    this.marks[entry.slot] = Mark.moved;
    (entry.parent?.members ?? this.top).move(entry.slot);
  }

  private drop(entry: Entry): void {
    this.marks[entry.slot] = Mark.gone;
    (entry.parent?.members ?? this.top).remove();
    this.gone.push(entry.slot);
  }
}
