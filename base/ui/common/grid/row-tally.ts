import type { GridRow } from './types';

// Counts and sums over the rows, corrected by what changed: no pass and no draw adds up a list of 100,000 rows.

/** What a grid adds up, by name: the number of a row. Texts that are numbers count, anything else adds nothing. */
export type Measures = Readonly<Record<string, (row: GridRow) => unknown>>;
export type Sums = Readonly<Record<string, number>>;

/** What a tally needs to know of a row. Groups are any objects of the caller's. */
export interface Counted {
  readonly slot: number;
  readonly data: GridRow;
  readonly parent: object | undefined;
}

const State = { counted: 1, shown: 2, ticked: 4 } as const;

/** Some rows: how many, and their sums in the order of the measures. */
export class Total {
  count = 0;
  private readonly values: ExactSum[];
  /** By the names of the measures, read when asked for. */
  readonly sums: Sums;

  constructor(names: readonly string[]) {
    this.values = names.map(() => new ExactSum());
    const getters = names.map((name, at) => [name, { enumerable: true, get: () => this.values[at]!.value }] as const);
    this.sums = Object.freeze(Object.defineProperties({}, Object.fromEntries(getters)));
  }

  add(measure: number, value: number): void {
    this.values[measure]!.add(value);
  }
}

/** The members of a group. */
export interface GroupTotal {
  readonly all: Total;
  /** How many the filter lets through, and how many of these are ticked. */
  shown: number;
  ticked: number;
}

export class RowTally {
  readonly all: Total;
  /** The rows that the filter lets through. */
  readonly shown: Total;
  /** The ticked ones of these. */
  readonly ticked: Total;
  private readonly groups = new Map<object, GroupTotal>();
  private readonly names: readonly string[];
  private readonly measures: readonly ((row: GridRow) => unknown)[];
  private states = new Uint8Array(64);
  /** By measure and slot: what was added for a row. The row itself has moved on when it changes. */
  private numbers: Float64Array[];

  constructor(
    measures: Measures = {},
    /** Told how it went for a row: the error, if there was one. */
    private readonly judge: (row: Counted, error: unknown) => void = () => {},
  ) {
    this.names = Object.keys(measures);
    this.measures = Object.values(measures);
    this.numbers = this.names.map(() => new Float64Array(64));
    this.all = new Total(this.names);
    this.shown = new Total(this.names);
    this.ticked = new Total(this.names);
  }

  groupOf(group: object): GroupTotal {
    let total = this.groups.get(group);
    if (!total) {
      total = { all: new Total(this.names), shown: 0, ticked: 0 };
      this.groups.set(group, total);
    }
    return total;
  }

  isCounted({ slot }: Counted): boolean {
    return Boolean(this.states[slot]);
  }

  /** A row is new, or may have changed. */
  count(row: Counted, isShown: boolean, isTicked: boolean): void {
    const next = State.counted | (isShown ? State.shown : 0) | (isShown && isTicked ? State.ticked : 0);
    this.change(row, next);
  }

  remove(row: Counted): void {
    if (this.isCounted(row)) this.change(row, 0);
  }

  /** Nobody needs a group without members. */
  removeGroup(group: object): void {
    this.groups.delete(group);
  }

  private change(row: Counted, next: number): void {
    const { slot } = row;
    if (slot >= this.states.length) this.grow(slot);
    const before = this.states[slot]!;
    this.states[slot] = next;
    const group = row.parent && this.groupOf(row.parent);
    const shown = has(next, State.shown) - has(before, State.shown);
    const ticked = has(next, State.ticked) - has(before, State.ticked);
    const counted = has(next, State.counted) - has(before, State.counted);
    this.all.count += counted;
    this.shown.count += shown;
    this.ticked.count += ticked;
    if (group) {
      group.all.count += counted;
      group.shown += shown;
      group.ticked += ticked;
    }
    let fault: unknown;
    for (let measure = 0; measure < this.measures.length; measure++) {
      const numbers = this.numbers[measure]!;
      const old = numbers[slot]!;
      let now = 0;
      try {
        if (next) now = numberOf(this.measures[measure]!(row.data));
      } catch (error) {
        fault = error;
      }
      numbers[slot] = now;
      correct(group?.all, measure, old, now);
      correct(this.all, measure, old, now);
      correct(this.shown, measure, before & State.shown ? old : 0, next & State.shown ? now : 0);
      correct(this.ticked, measure, before & State.ticked ? old : 0, next & State.ticked ? now : 0);
    }
    if (next && this.measures.length) this.judge(row, fault);
  }

  private grow(slot: number): void {
    const length = Math.ceil(slot * 1.5) + 64;
    const states = new Uint8Array(length);
    states.set(this.states);
    this.states = states;
    this.numbers = this.numbers.map((numbers) => {
      const longer = new Float64Array(length);
      longer.set(numbers);
      return longer;
    });
  }
}

function numberOf(value: unknown): number {
  const number = Number(value);
  return Number.isFinite(number) ? number : 0;
}

function has(state: number, flag: number): 0 | 1 {
  return state & flag ? 1 : 0;
}

function correct(total: Total | undefined, measure: number, old: number, now: number): void {
  if (!total || old === now) return;
  if (old) total.add(measure, -old);
  if (now) total.add(measure, now);
}

/**
 * A sum that is corrected all day and still ends where adding up would. What a step loses to rounding is kept beside it
 * (Knuth's TwoSum).
 */
class ExactSum {
  private high = 0;
  private low = 0;

  add(value: number): void {
    const sum = this.high + value;
    const added = sum - this.high;
    this.low += this.high - (sum - added) + (value - added);
    this.high = sum;
  }

  /** 0.1 and 0.2 are 0.3. */
  get value(): number {
    const value = Number((this.high + this.low).toPrecision(15));
    return Math.abs(value) < 1e-10 ? 0 : value;
  }
}
