import { type TradeRow, textOf } from '../../../core/common/trade/row';
import type { Listed } from './security-map';

// Finding securities while the user types. What begins with the keyword lies together in the sorted values of a column.
// For what only holds it, the values also lie in one long text, which a search runs through until it has found enough.

export interface Searchable extends Listed {
  readonly name: string;
  readonly spellid: string;
}

export type SearchColumn = 'stkcode' | 'name' | 'spellid';

export interface SearchOptions<T> {
  /** 8 unless given; 0 gives all that begin with the keyword. */
  limit?: number;
  /** The column to search instead of the one that the keyword suggests. */
  keyField?: string;
  /** What begins with a letter is meant as initials, not as a code. */
  isAutoPinyin?: boolean;
  /** An empty keyword finds everything, else nothing. */
  isAllowEmptyKeyword?: boolean;
  filter?: (record: T) => boolean;
  conditions?: {
    /** Allowed values, by column. */
    and?: Readonly<Record<string, unknown>>;
    not?: Readonly<Record<string, unknown>>;
  };
}

const CHINESE = /[\u4e00-\u9fa5]/;

const UNUSUAL = /[^\S\n]|[\uff01-\uff5e]/;

/** Names are written with spaces and wide letters to fill a column ("万  科Ａ"); nobody types them so. */
export function normalized(text: string): string {
  return (UNUSUAL.test(text) ? text.normalize('NFKC').replace(/\s/g, '') : text).toUpperCase();
}

export function columnFor(keyword: string, isAutoPinyin = true): SearchColumn {
  if (CHINESE.test(keyword)) return 'name';
  return isAutoPinyin && /^[*A-Z]/.test(keyword) ? 'spellid' : 'stkcode';
}

/** The tests of `and` and `not`. Only lists count. */
export function admits<T extends object>({ filter, conditions = {} }: SearchOptions<T>): (record: T) => boolean {
  const tests = [
    ...lists(conditions.and).map(([field, values]) => ({ field, values, wanted: true })),
    ...lists(conditions.not).map(([field, values]) => ({ field, values, wanted: false })),
  ];
  return (record) =>
    tests.every(({ field, values, wanted }) => values.has(textOf((record as TradeRow)[field])) === wanted) &&
    (filter?.(record) ?? true);
}

function lists(conditions: Readonly<Record<string, unknown>> = {}): [string, Set<string>][] {
  return Object.entries(conditions).flatMap(([field, values]) =>
    Array.isArray(values) ? [[field, new Set(values.map(textOf))]] : [],
  );
}

export class SecuritySearch<T extends Searchable> {
  private readonly records: readonly T[];
  private readonly columns = new Map<string, Column>();

  /** `initials` gives those of names to which the firm sent none. */
  constructor(
    records: Iterable<T>,
    private readonly initials: (record: T) => string = () => '',
  ) {
    this.records = [...records].sort(byCode);
  }

  /**
   * What is the keyword itself, what begins with it, then, when that is too little, what holds it; each by their code.
   */
  find(given: string, options: SearchOptions<T> = {}): T[] {
    const { limit = 8, isAutoPinyin, isAllowEmptyKeyword = false } = options;
    const keyword = normalized(given.replace(/\s/g, ''));
    if (!keyword && !isAllowEmptyKeyword) return [];
    const isAdmitted = admits(options);
    const column = this.column(options.keyField ?? columnFor(keyword, isAutoPinyin));
    const found = new Set<T>();
    const sources: Iterable<number>[] = column.beginningWith(keyword);
    if (limit) sources.push(column.holding(keyword));
    for (const rows of sources) {
      if (limit && found.size === limit) break;
      for (const row of rows) {
        const record = this.records[row]!;
        if (!found.has(record) && isAdmitted(record)) found.add(record);
        if (found.size === limit) break;
      }
    }
    return [...found];
  }

  /** Makes the index of the columns that users search, which else waits for the first search. */
  prepare(): void {
    for (const column of ['stkcode', 'name', 'spellid']) this.column(column);
  }

  private column(field: string): Column {
    const known = this.columns.get(field);
    if (known) return known;
    const read = (record: T) => textOf((record as unknown as TradeRow)[field]);
    const value = field === 'spellid' ? (record: T) => record.spellid || this.initials(record) : read;
    const column = new Column(this.records.map(value));
    this.columns.set(field, column);
    return column;
  }
}

/** Stands between the values; a keyword never holds it, since white space is taken out. */
const BREAK = '\n';

class Column {
  private readonly text: string;
  private readonly values: readonly string[];
  private readonly starts: Uint32Array;
  /** The rows by their values. */
  private readonly order: Uint32Array;
  private readonly longest: number;

  constructor(given: readonly string[]) {
    // most columns need no more than capitals, which all at once take a fraction of the time
    const whole = given.join(BREAK);
    const capitals = whole.toUpperCase();
    const isUsual = !UNUSUAL.test(whole) && capitals.length === whole.length;
    this.values = isUsual ? (capitals === whole ? given : capitals.split(BREAK)) : given.map(normalized);
    this.text = isUsual ? capitals : this.values.join(BREAK);

    const { values } = this;
    this.starts = new Uint32Array(values.length + 1);
    let [at, longest] = [0, 0];
    for (const [row, { length }] of values.entries()) {
      this.starts[row] = at;
      at += length + 1;
      longest = Math.max(longest, length);
    }
    this.starts[values.length] = at;
    this.longest = longest;
    this.order = Uint32Array.from(values, (_value, row) => row);
    // codes are in order already
    if (values.every((value, row) => row === 0 || values[row - 1]! <= value)) return;
    this.order.sort((a, b) => (values[a]! < values[b]! ? -1 : values[a] === values[b] ? a - b : 1));
  }

  /** Those that are no more than the keyword, and the longer ones. */
  beginningWith(keyword: string): [Uint32Array, Uint32Array] {
    const { values, order } = this;
    const first = lowest(order.length, (at) => values[order[at]!]! >= keyword);
    const longer = lowest(order.length, (at) => values[order[at]!]! > keyword);
    const end = lowest(order.length, (at) => at >= first && !values[order[at]!]!.startsWith(keyword));
    return [order.slice(first, longer).sort(), order.slice(longer, end).sort()];
  }

  *holding(keyword: string): IterableIterator<number> {
    // a text as long as the longest value is held by none but itself
    if (!keyword || keyword.length >= this.longest) return;
    const { text, starts } = this;
    const last = starts.length - 1;
    let row = 0;
    for (let at = text.indexOf(keyword); at >= 0 && row < last; at = text.indexOf(keyword, starts[row])) {
      row += lowest(last - row, (next) => starts[row + next + 1]! > at);
      yield row++;
    }
  }
}

/** The first number below `end` for which the test holds, which then holds for all that follow. */
function lowest(end: number, test: (at: number) => boolean): number {
  let [low, high] = [0, end];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (test(middle)) high = middle;
    else low = middle + 1;
  }
  return low;
}

function byCode(one: Listed, other: Listed): number {
  if (one.stkcode === other.stkcode) return one.market < other.market ? -1 : 1;
  return one.stkcode < other.stkcode ? -1 : 1;
}
