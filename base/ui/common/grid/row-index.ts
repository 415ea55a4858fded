import { createAtom } from 'mobx';
import type { Clock } from '../../../core/common/clock';
import type { Disposable } from '../../../core/common/lifecycle';
import { ChangeQueue, type QueuedChange } from './change-queue';
import type { RowCompare } from './compare';
import { KeyLists } from './key-lists';
import { PassTimer } from './pass-timer';
import { RowFaults } from './row-faults';
import { RowFilter } from './row-filter';
import { RowSort } from './row-sort';
import type { Change } from './row-store';
import { type Measures, RowTally } from './row-tally';
import { type Entry, RowTree } from './row-tree';
import { SlotList } from './slot-order';
import { type Frames, type GridRow, TEMPORARY_ROW } from './types';

// What a grid shows, and in which order. Changes wait in a queue. A pass takes all of them, puts the rows into their
// groups, then sorts, then publishes; what comes meanwhile waits for the next pass, which follows as soon as the last
// one's cost allows. The rows on screen stay as they were until a pass publishes. While nobody sees the grid there are no
// passes: its changes wait, and who reads its rows has them put in order first.

/** Rows that a frame takes in, with and without groups: a first load must not hold up the window. */
const GROUPED_A_FRAME = 3000;
const FLAT_A_FRAME = 20_000;

export interface SortRule {
  /** Between groups, and rows beside them. */
  levelSortFunc: RowCompare;
  /** Between the rows of a group, or of a grid without groups. */
  leafSortFunc: RowCompare;
}

/** What the index asks of its grid. */
export interface IndexHost {
  readonly name: string;
  /** What is added up. */
  readonly measures: Measures | undefined;
  isTicked(id: string): boolean;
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
  /** Whether the rows come out of a store, and all of them in order. */
  readonly hasStore: boolean;
  everything(): readonly Change[];
  /** What a row of the store is now. */
  changeOf(id: string): Change;
  /** Changes that are in the rows already, but weren't announced. */
  unannounced(): readonly Change[];
  rowsAdded(ids: readonly string[]): void;
  /** They are gone from the data; the grid itself has still to take it in. */
  rowsGone(ids: readonly string[]): void;
  /** The keys are of rows and groups that were there before. */
  published(removed: readonly string[]): void;
}

export interface Loading {
  /** The rows replace all that were there. */
  reset?: boolean;
  /** Rows of a known key are merged into it: they don't come out of a row store, which does that itself. */
  merge?: boolean;
}

const nothing = new Int32Array(0);

export class RowIndex implements Disposable {
  private readonly groupData = (group: Entry, tree: RowTree) => this.host.groupData(group, tree);
  private tree: RowTree;
  private slots: Int32Array = nothing;
  /** The memory of `slots` where these aren't simply all rows. */
  private readonly shown = new SlotList();
  /** By slot: 1 for rows and groups that fail the filter. */
  private failing: Uint8Array = new Uint8Array(0);
  private readonly filter: RowFilter;
  private sorts: { top: RowSort; members: RowSort } | undefined;

  private readonly queue = new ChangeQueue();
  /** What the running pass works on. */
  private taken: { queue: QueuedChange[]; reset: boolean } = { queue: [], reset: false };
  private removed: string[] = [];
  private wanted = { reset: false, sort: true, filter: true, order: false };
  /** Rows of the store that changed while nobody looked. */
  private readonly missed = new Set<string>();
  private pass: Generator<void> | undefined;
  private readonly timer: PassTimer;
  private isRunning = false;
  /** The page is about to be painted: what is published now can be drawn at once. */
  isInFrame = false;
  private isSeen = true;
  readonly faults = new RowFaults(() => this.host.name);
  private readonly atom = createAtom('Grid.index');
  private lists: KeyLists | undefined;
  /** Counts the publications. */
  version = 0;
  /** Counts those that changed which rows there are, or which pass the filter. */
  membership = 0;

  constructor(
    private readonly host: IndexHost,
    frames: Frames,
    clock: Clock,
  ) {
    this.filter = new RowFilter(this.faults, clock);
    this.timer = new PassTimer(() => this.run(), frames, clock);
    this.tree = this.emptyTree();
  }

  /** Rows and groups on show. */
  get count(): number {
    this.catchUp();
    return this.slots.length;
  }

  get isBusy(): boolean {
    return this.timer.isSet;
  }

  get leaves(): ReadonlyMap<string, Entry> {
    this.catchUp();
    return this.tree.leaves;
  }

  get groups(): ReadonlyMap<string, Entry> {
    this.catchUp();
    return this.tree.groups;
  }

  /** Counts and sums. */
  get tally(): RowTally {
    this.catchUp();
    return this.tree.tally;
  }

  at(position: number): Entry | undefined {
    this.catchUp();
    const slot = this.slots[position];
    return slot === undefined ? undefined : this.tree.at(slot);
  }

  /** All between two places, as they are at one moment: between two calls of `at` others may come and go. */
  between(start: number, end: number): Entry[] {
    this.catchUp();
    return Array.from(this.slots.subarray(start, end), (slot) => this.tree.at(slot));
  }

  get(id: string): Entry | undefined {
    this.catchUp();
    return this.tree.get(id);
  }

  /** -1 for a row that isn't on show. */
  positionOf(id: string): number {
    const entry = this.get(id);
    return entry ? this.slots.indexOf(entry.slot) : -1;
  }

  isFiltered(id: string): boolean {
    const entry = this.get(id);
    return entry !== undefined && this.failing[entry.slot] === 1;
  }

  membersOf(group: Entry): Entry[] {
    return this.tree.membersOf(group);
  }

  // Keys as lists.

  /** On show. */
  get index(): readonly string[] {
    return this.keys.shown;
  }
  /** All rows, without the groups. */
  get allIndex(): readonly string[] {
    return this.keys.leaves;
  }
  /** Groups and the rows beside them. */
  get data(): readonly string[] {
    return this.keys.top;
  }
  /** What passes the filter, in closed groups too. */
  get passing(): readonly string[] {
    return this.keys.passing;
  }

  load(changes: readonly Change[], { reset = false, merge = false }: Loading = {}): void {
    if (reset) {
      this.wanted.reset = true;
      this.queue.take();
      this.missed.clear();
      this.pass = undefined;
    }
    if (this.isSeen) {
      this.queue.add(changes, merge);
      if (!this.isRunning) this.timer.soon();
      return;
    }
    if (this.host.hasStore) this.miss(changes);
    else this.queue.add(changes, merge);
    const gone = changes.filter(({ action }) => action === 'remove');
    if (gone.length) this.host.rowsGone(gone.map(({ id }) => id));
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
    this.wanted.order = true;
    if (this.isSeen) this.timer.now();
  }

  /** Whether anybody can see the grid. What it missed is there as soon as it is seen again. */
  see(isSeen: boolean): void {
    if (isSeen === this.isSeen) return;
    this.isSeen = isSeen;
    if (!isSeen) this.timer.dispose();
    else if (this.version) this.settle();
    else if (this.hasWork) this.timer.now();
  }

  /** The ticks of these rows changed. */
  ticked(ids: Iterable<string>): void {
    const { tree, failing } = this;
    for (const id of ids) {
      const entry = tree.leaves.get(id);
      if (!entry || !tree.tally.isCounted(entry)) continue;
      tree.tally.count(entry, !failing[entry.slot], this.host.isTicked(id));
      if (entry.parent) tree.forgetShown(entry.parent);
    }
  }

  /** Other rows are ticked now. */
  tickedAnew(): void {
    this.ticked(this.tree.leaves.keys());
  }

  dispose(): void {
    this.timer.dispose();
    this.pass = undefined;
  }

  private get hasWork(): boolean {
    const { reset, sort, filter, order } = this.wanted;
    return this.pass !== undefined || this.missed.size > 0 || this.queue.size > 0 || reset || sort || filter || order;
  }

  private get keys(): KeyLists {
    this.catchUp();
    this.lists ??= new KeyLists(this.tree, this.slots, this.failing);
    return this.lists;
  }

  /** Before somebody reads the rows of a grid that nobody sees. */
  private catchUp(): void {
    if (this.isSeen && !this.timer.isLate) return;
    if (this.hasWork) this.settle();
  }

  /** Puts everything in order that has come so far. */
  settle(): void {
    // who hears of the rows just as they are published has them
    if (this.isRunning) return;
    // what hears of a pass may ask for another
    for (let turn = 0; this.hasWork && turn < 3; turn++) {
      do this.step();
      while (this.pass);
    }
    if (this.isSeen && this.hasWork) this.timer.soon();
  }

  private run(): void {
    this.isInFrame = true;
    try {
      this.step();
    } finally {
      this.isInFrame = false;
    }
    if (this.pass || this.wanted.order) this.timer.now();
    else if (this.hasWork) this.timer.soon();
  }

  private step(): void {
    this.isRunning = true;
    try {
      this.timer.measure(() => {
        this.pass ??= this.steps();
        if (this.pass.next().done) this.pass = undefined;
      });
    } catch (error) {
      // the next change starts a pass that tries these again
      this.pass = undefined;
      this.queue.putBack(this.taken.queue);
      this.wanted = { reset: this.taken.reset, sort: true, filter: true, order: false };
      throw error;
    } finally {
      this.isRunning = false;
      if (!this.pass) this.timer.passed();
    }
  }

  private *steps(): Generator<void> {
    const { wanted, removed } = this;
    const queue = this.queue.take();
    if (this.missed.size) for (const change of this.takeMissed(wanted.reset)) queue.push(change);
    this.taken = { queue, reset: wanted.reset };
    this.wanted = { reset: false, sort: false, filter: false, order: false };
    const tree = wanted.reset ? this.emptyTree() : this.tree;
    const changed = new Set<Entry>();
    if (wanted.reset && this.tree.temporary) queue.unshift(...this.temporaryRows());

    const most = this.host.flatten ? FLAT_A_FRAME : GROUPED_A_FRAME;
    for (let start = 0; start < queue.length; start += most) {
      if (start) yield;
      this.takeIn(tree, queue.slice(start, start + most), changed);
    }
    const isAll = wanted.reset || wanted.filter;
    const failing = yield* this.filter.judge(tree, changed, isAll, this.host.filter());
    if (failing !== this.failing || this.filter.isOther) this.membership++;
    for (const entry of isAll ? tree.leaves.values() : changed) {
      if (!entry.isGroup) tree.tally.count(entry, !failing[entry.slot], this.host.isTicked(entry.id));
    }
    this.touchUnannounced(tree);
    this.sort(tree, wanted.reset || wanted.sort);

    if (wanted.reset) removed.push(...this.missingIn(tree));
    this.tree = tree;
    this.failing = failing;
    this.slots = this.onShow();
    this.lists = undefined;
    this.version++;
    this.removed = [];
    this.taken = { queue: [], reset: false };
    tree.release();
    this.host.published(removed.filter((id) => !tree.get(id)));
    this.atom.reportChanged();
  }

  /** Keeps their keys, those at the top in the order in which they came there. */
  private miss(changes: readonly Change[]): void {
    for (let at = changes.length - 1; at >= 0; at--) if (changes[at]!.reverse) this.missed.add(changes[at]!.id);
    for (const { id, reverse } of changes) if (!reverse) this.missed.add(id);
  }

  /** What happened to the missed rows, as far as it can be told from how they are now. */
  private takeMissed(isNew: boolean): readonly QueuedChange[] {
    const ids = [...this.missed];
    this.missed.clear();
    if (isNew) return this.host.everything();
    const { leaves } = this.tree;
    const changes = ids.map((id) => {
      const change = this.host.changeOf(id);
      const known = leaves.get(id);
      // a row keeps its object for life: another one came later
      return known && change.data !== known.data ? { ...change, again: true } : change;
    });
    // the last that came to the top is the first there
    return [...changes.filter(({ reverse }) => reverse).reverse(), ...changes.filter(({ reverse }) => !reverse)];
  }

  private emptyTree(): RowTree {
    const tally = new RowTally(this.host.measures, (row, error) => this.faults.judge(row as Entry, '合计', error));
    return new RowTree(tally, this.groupData);
  }

  /** For readers that want to hear of the next publication. */
  observe(): void {
    this.atom.reportObserved();
    this.catchUp();
  }

  private takeIn(tree: RowTree, changes: readonly QueuedChange[], changed: Set<Entry>): void {
    const { removed } = this;
    const added: string[] = [];
    for (const { action, id, data, reverse, merge, again } of changes) {
      let known = tree.leaves.get(id);
      if (known && (again || action === 'remove')) {
        const group = tree.remove(known);
        changed.delete(known);
        known = undefined;
        removed.push(id);
        if (group) {
          changed.delete(group);
          removed.push(group.id);
        }
      }
      if (action === 'remove') continue;
      if (known) {
        if (data) known.data = merge ? { ...known.data, ...data } : data;
        tree.touch(known);
        changed.add(known);
      } else if (data) {
        const entry = this.place(tree, id, data, reverse);
        changed.add(entry);
        if (entry.parent) changed.add(entry.parent);
        added.push(id);
      }
    }
    if (added.length || removed.length) this.membership++;
    if (added.length) this.host.rowsAdded(added);
  }

  private place(tree: RowTree, id: string, data: GridRow, toTop: boolean): Entry {
    // what is being typed in must not disappear in a closed group
    if (this.host.flatten || id.startsWith(TEMPORARY_ROW)) return tree.add(id, data, undefined, toTop);
    try {
      return tree.add(id, data, this.host.groupOf(data), toTop);
    } catch (error) {
      const entry = tree.add(id, data, undefined, toTop);
      this.faults.judge(entry, '分组', error);
      return entry;
    }
  }

  /** Rows that changed since have left their place already. Sorting others in beside them would misplace these. */
  private touchUnannounced(tree: RowTree): void {
    const touch = ({ id }: Change) => {
      const entry = tree.leaves.get(id);
      if (entry) tree.touch(entry);
    };
    this.queue.forEach(touch);
    this.host.unannounced().forEach(touch);
  }

  private sort(tree: RowTree, isNew: boolean): void {
    if (isNew) {
      const sort = this.host.sort();
      const rowOf = (slot: number) => {
        const entry = tree.at(slot);
        return entry.isGroup ? this.host.groupRow(entry) : entry.data;
      };
      const judge = (slot: number, error?: unknown) => this.faults.judge(tree.at(slot), '排序', error);
      const by = (rules: RowCompare[]) => new RowSort(tree, rowOf, rules, sort!.isByKey, judge);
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
}
