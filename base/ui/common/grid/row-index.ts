import { createAtom } from 'mobx';
import type { Clock } from '../../../core/common/clock';
import type { Disposable } from '../../../core/common/lifecycle';
import type { RowCompare } from './compare';
import { RowSort } from './row-sort';
import type { Change } from './row-store';
import { type Entry, RowTree } from './row-tree';
import { SlotList } from './slot-order';
import { type Frames, type GridRow, TEMPORARY_ROW } from './types';

// What a grid shows, and in which order. Changes wait in a queue. A pass takes all of them, puts the rows into their
// groups, then sorts, then publishes; what comes meanwhile waits for the next pass, which follows at once. The rows on
// screen stay as they were until a pass publishes.

/** Rows that a frame takes in, with and without groups: a first load must not hold up the window. */
const GROUPED_A_FRAME = 3000;
const FLAT_A_FRAME = 20_000;
/** Milliseconds that a frame may spend on filtering. */
const FILTER_TIME = 8;

export interface SortRule {
  /** Between groups, and rows beside them. */
  levelSortFunc: RowCompare;
  /** Between the rows of a group, or of a grid without groups. */
  leafSortFunc: RowCompare;
}

/** What the index asks of its grid. */
export interface IndexHost {
  readonly flatten: boolean;
  /** The group's key, undefined for a row that stands by itself. */
  groupOf(row: GridRow): string | undefined;
  /** Undefined shows every row. */
  filter(): ((row: GridRow) => boolean) | undefined;
  /** Undefined keeps the order in which rows came. */
  sort(): { rules: readonly SortRule[]; isByKey: boolean } | undefined;
  groupData(group: Entry, tree: RowTree): GridRow;
  /** A group's display values. */
  groupRow(group: Entry): GridRow;
  isCollapse(groupId: string): boolean;
  /** Changes that are in the rows already, but weren't announced. */
  unannounced(): readonly Change[];
  rowsAdded(ids: readonly string[]): void;
  /** The keys are of rows and groups that were there before. */
  published(removed: readonly string[]): void;
}

export interface Loading {
  /** The rows replace all that were there. */
  reset?: boolean;
  /** Rows of a known key are merged into it: they don't come out of a row store, which does that itself. */
  merge?: boolean;
}

interface QueuedChange extends Change {
  merge?: boolean;
}

const none = new Int32Array(0);
const noFlags = new Uint8Array(0);

export class RowIndex implements Disposable {
  private readonly groupData = (group: Entry, tree: RowTree) => this.host.groupData(group, tree);
  private tree: RowTree;
  private slots: Int32Array = none;
  /** The memory of `slots` where these aren't simply all rows. */
  private readonly shown = new SlotList();
  /** By slot: 1 for rows and groups that fail the filter. */
  private failing: Uint8Array = noFlags;
  private sorts: { top: RowSort; members: RowSort } | undefined;

  private queue: QueuedChange[] = [];
  /** What the running pass works on. */
  private taken: { queue: QueuedChange[]; reset: boolean } = { queue: [], reset: false };
  private removed: string[] = [];
  private wanted = { reset: false, sort: true, filter: true };
  private pass: Generator<void> | undefined;
  private frame: Disposable | undefined;
  private readonly atom = createAtom('Grid.index');
  private lists: { index?: string[]; allIndex?: string[]; data?: string[]; passing?: string[] } = {};
  /** Counts the publications. */
  version = 0;
  /** Counts those that changed which rows there are, or which pass the filter. */
  membership = 0;

  constructor(
    private readonly host: IndexHost,
    private readonly frames: Frames,
    private readonly clock: Pick<Clock, 'now'>,
  ) {
    this.tree = new RowTree(this.groupData);
  }

  /** Rows and groups on show. */
  get count(): number {
    return this.slots.length;
  }

  get isBusy(): boolean {
    return this.frame !== undefined;
  }

  get leaves(): ReadonlyMap<string, Entry> {
    return this.tree.leaves;
  }

  get groups(): ReadonlyMap<string, Entry> {
    return this.tree.groups;
  }

  at(position: number): Entry | undefined {
    const slot = this.slots[position];
    return slot === undefined ? undefined : this.tree.at(slot);
  }

  get(id: string): Entry | undefined {
    return this.tree.get(id);
  }

  /** -1 for a row that isn't on show. */
  positionOf(id: string): number {
    const entry = this.tree.get(id);
    return entry ? this.slots.indexOf(entry.slot) : -1;
  }

  isFiltered(id: string): boolean {
    if (!this.failing.length) return false;
    const entry = this.tree.get(id);
    return entry !== undefined && this.failing[entry.slot] === 1;
  }

  /** Rows that pass the filter, groups not counting. */
  get passingLeaves(): number {
    if (!this.failing.length) return this.tree.leaves.size;
    let count = 0;
    for (const { slot } of this.tree.leaves.values()) if (!this.failing[slot]) count++;
    return count;
  }

  membersOf(group: Entry): Entry[] {
    return this.tree.membersOf(group);
  }

  // Keys as lists. They are made when somebody asks, once a publication.

  /** On show. */
  get index(): readonly string[] {
    this.lists.index ??= this.ids(this.slots);
    return this.lists.index;
  }

  /** All rows, without the groups. */
  get allIndex(): readonly string[] {
    this.lists.allIndex ??= this.ids(this.leafSlots());
    return this.lists.allIndex;
  }

  /** Groups and the rows beside them. */
  get data(): readonly string[] {
    this.lists.data ??= this.ids(this.tree.top.slots);
    return this.lists.data;
  }

  /** What passes the filter, in closed groups too. */
  get passing(): readonly string[] {
    this.lists.passing ??= this.ids(this.passingSlots());
    return this.lists.passing;
  }

  load(changes: readonly Change[], { reset = false, merge = false }: Loading = {}): void {
    if (reset) {
      this.wanted.reset = true;
      this.queue = [];
      this.pass = undefined;
    }
    for (const change of changes) this.queue.push(merge ? { ...change, merge } : change);
    this.schedule();
  }

  resort(): void {
    this.wanted.sort = true;
    this.schedule();
  }

  refilter(): void {
    this.wanted.filter = true;
    this.schedule();
  }

  /** Shows what changed apart from the rows: groups that opened or closed. */
  schedule(): void {
    this.frame ??= this.frames.next(() => this.run());
  }

  dispose(): void {
    this.frame?.dispose();
    this.frame = undefined;
    this.pass = undefined;
  }

  private run(): void {
    this.frame = undefined;
    this.pass ??= this.steps();
    try {
      if (this.pass.next().done) this.pass = undefined;
    } catch (error) {
      // a rule of the grid failed: the next change starts a pass that tries these again, the last of each row
      this.pass = undefined;
      const again = [...this.taken.queue, ...this.queue];
      this.queue = [...new Map(again.map((change) => [change.id, change])).values()];
      this.wanted = { reset: this.taken.reset, sort: true, filter: true };
      throw error;
    }
    const { reset, sort, filter } = this.wanted;
    if (this.pass || this.queue.length || reset || sort || filter) this.schedule();
  }

  private *steps(): Generator<void> {
    const { queue, wanted, removed } = this;
    this.taken = { queue, reset: wanted.reset };
    this.queue = [];
    this.wanted = { reset: false, sort: false, filter: false };
    const tree = wanted.reset ? new RowTree(this.groupData) : this.tree;
    const changed = new Set<Entry>();
    if (wanted.reset && this.tree.temporary) queue.unshift(...this.temporaryRows());

    const most = this.host.flatten ? FLAT_A_FRAME : GROUPED_A_FRAME;
    for (let start = 0; start < queue.length; start += most) {
      if (start) yield;
      this.takeIn(tree, queue.slice(start, start + most), changed);
    }
    const failing = yield* this.filtered(tree, changed, wanted.reset || wanted.filter);
    this.touchUnannounced(tree);
    this.sort(tree, wanted.reset || wanted.sort);

    if (wanted.reset) removed.push(...this.missingIn(tree));
    this.tree = tree;
    this.failing = failing;
    this.slots = this.onShow();
    this.lists = {};
    this.version++;
    this.removed = [];
    this.taken = { queue: [], reset: false };
    tree.release();
    this.host.published(removed.filter((id) => !tree.get(id)));
    this.atom.reportChanged();
  }

  /** For readers that want to hear of the next publication. */
  observe(): void {
    this.atom.reportObserved();
  }

  private takeIn(tree: RowTree, changes: readonly QueuedChange[], changed: Set<Entry>): void {
    const { removed } = this;
    const added: string[] = [];
    for (const { action, id, data, reverse, merge } of changes) {
      const known = tree.leaves.get(id);
      if (action === 'remove') {
        if (!known) continue;
        const group = tree.remove(known);
        changed.delete(known);
        removed.push(id);
        if (!group) continue;
        changed.delete(group);
        removed.push(group.id);
      } else if (known) {
        if (data) known.data = merge ? { ...known.data, ...data } : data;
        tree.touch(known);
        changed.add(known);
      } else if (data) {
        const groupId = this.host.flatten ? undefined : this.host.groupOf(data);
        const entry = tree.add(id, data, groupId, reverse);
        changed.add(entry);
        if (entry.parent) changed.add(entry.parent);
        added.push(id);
      }
    }
    if (added.length || removed.length) this.membership++;
    if (added.length) this.host.rowsAdded(added);
  }

  /** Asks the filter about rows that changed, or about all. */
  private *filtered(tree: RowTree, changed: Set<Entry>, isAll: boolean): Generator<void, Uint8Array> {
    const passes = this.host.filter();
    if (!passes) {
      if (this.failing.length) this.membership++;
      return noFlags;
    }
    let flags = this.failing;
    if (isAll || flags.length < tree.capacity) {
      flags = new Uint8Array(tree.capacity);
      if (!isAll) flags.set(this.failing);
    }
    let until = this.clock.now() + FILTER_TIME;
    let count = 0;
    for (const entry of isAll ? allOf(tree) : changed) {
      const flag = passes(entry.data) ? 0 : 1;
      if (flag !== flags[entry.slot]) this.membership++;
      flags[entry.slot] = flag;
      if (++count % 256 || this.clock.now() < until) continue;
      yield;
      until = this.clock.now() + FILTER_TIME;
    }
    if (isAll) this.membership++;
    return flags;
  }

  /** Rows that changed since have left their place already. Sorting others in beside them would misplace these. */
  private touchUnannounced(tree: RowTree): void {
    for (const changes of [this.queue, this.host.unannounced()]) {
      for (const { id } of changes) {
        const entry = tree.leaves.get(id);
        if (entry) tree.touch(entry);
      }
    }
  }

  private sort(tree: RowTree, isNew: boolean): void {
    if (isNew) {
      const sort = this.host.sort();
      const rowOf = (slot: number) => {
        const entry = tree.at(slot);
        return entry.isGroup ? this.host.groupRow(entry) : entry.data;
      };
      const by = (rules: RowCompare[]) => new RowSort(tree, rowOf, rules, sort!.isByKey);
      const leaf = sort && by(sort.rules.map((rule) => rule.leafSortFunc));
      const level = this.host.flatten ? leaf : sort && by(sort.rules.map((rule) => rule.levelSortFunc));
      this.sorts = leaf && level && { top: level, members: leaf };
    }
    tree.settle(this.sorts, isNew);
  }

  /** They are in nobody's data, and outlive its replacement. */
  private temporaryRows(): Change[] {
    const rows = [...this.tree.leaves.values()].filter(({ id }) => id.startsWith(TEMPORARY_ROW));
    return rows.map(({ id, data }) => ({ action: 'add', id, data, reverse: true }));
  }

  private missingIn(tree: RowTree): string[] {
    const missing: string[] = [];
    for (const id of this.tree.leaves.keys()) if (!tree.leaves.has(id)) missing.push(id);
    for (const id of this.tree.groups.keys()) if (!tree.groups.has(id)) missing.push(id);
    return missing;
  }

  private onShow(): Int32Array {
    const { tree, failing } = this;
    if (!tree.groups.size && !failing.length) return tree.top.slots;
    const slots = this.shown.resize(tree.leaves.size + tree.groups.size);
    let length = 0;
    for (const slot of tree.top.slots) {
      const start = length;
      if (!failing[slot]) slots[length++] = slot;
      const entry = tree.groups.size ? tree.at(slot) : undefined;
      if (!entry?.members) continue;
      const members = failing.length ? entry.members.slots.filter((member) => !failing[member]) : entry.members.slots;
      // a group of which nothing is left isn't worth a row
      if (!members.length) length = start;
      else if (!this.host.isCollapse(entry.id)) {
        slots.set(members, length);
        length += members.length;
      }
    }
    return this.shown.resize(length);
  }

  private leafSlots(): ArrayLike<number> {
    const { tree } = this;
    if (!tree.groups.size) return tree.top.slots;
    return [...tree.top.slots].flatMap((slot) => [...(tree.at(slot).members?.slots ?? [slot])]);
  }

  private passingSlots(): ArrayLike<number> {
    const { tree, failing } = this;
    const { slots } = tree.top;
    const passes = (slot: number) => !failing[slot];
    if (!tree.groups.size) return failing.length ? slots.filter(passes) : slots;
    return [...slots].flatMap((slot) => [slot, ...(tree.at(slot).members?.slots ?? none)]).filter(passes);
  }

  private ids(slots: ArrayLike<number>): string[] {
    const { ids } = this.tree;
    const list = new Array<string>(slots.length);
    for (let i = 0; i < slots.length; i++) list[i] = ids[slots[i]!]!;
    return list;
  }
}

function* allOf(tree: RowTree): Generator<Entry> {
  yield* tree.leaves.values();
  yield* tree.groups.values();
}
