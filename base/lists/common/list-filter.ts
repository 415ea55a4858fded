import { numberOf, type TradeRow, textOf } from '../../core/common/trade/row';

// What a list can be filtered by. A filter keeps the user's choice in fields of a record that is stored as it stands, so the
// names of these fields must stay.

/** The chosen values of a page, by field. */
export type Search = Record<string, unknown>;
export type RowTest = (row: TradeRow) => boolean;

/** Stands for every option of a filter with several. */
export const ALL = '-1';

/** A condition of a query. What was typed or chosen is among the parameters, one for each "?", never in the text. */
export interface Condition {
  readonly text: string;
  readonly params: readonly unknown[];
}

export interface FilterOption {
  readonly value: string | number;
  readonly label: string;
}

interface Shared {
  /** In the list by which users show and hide filters. */
  readonly name: string;
  /** Whether users see it before they have chosen their filters. */
  readonly isShown?: boolean | undefined;
  readonly defaults?: Search;
  /** The choice ends with the run. */
  readonly isForgotten?: boolean;
  /** The field that others read as the value of this filter. */
  readonly exported?: string;
  /** What the choice asks of a row, made once for each choice. Without a test every row passes. */
  test(search: Search): RowTest | undefined;
}

/** Several of its options. */
export interface CodesFilter extends Shared {
  readonly kind: 'codes';
  readonly all: string;
  options(): readonly FilterOption[];
  chosen(search: Search): typeof ALL | readonly unknown[];
  choose(codes: readonly unknown[], search?: Search): Search;
  /** The choice as a condition of a query. */
  condition?(codes: readonly unknown[]): Condition;
}

/** One of its options, by its place. */
export interface OneFilter extends Shared {
  readonly kind: 'one';
  options(): readonly FilterOption[];
  chosen(search: Search): number;
  choose(place: number): Search;
}

/** Typed text, a ticked box, a day, or a security. */
export interface FieldFilter extends Shared {
  readonly kind: 'text' | 'check' | 'date' | 'security';
  readonly field: string;
  readonly placeholder?: string | undefined;
  /** Of a security: which ones the field knows. */
  readonly from?: SecuritySet | undefined;
}

export interface SecuritySet {
  readonly stockSetType?: 'otc' | 'ft' | 'all';
  readonly stockType?: readonly string[];
}

/** One of several filters, with a switch between them. */
export interface EitherFilter extends Shared {
  readonly kind: 'either';
  readonly modes: readonly { readonly label: string; readonly filter: CodesFilter }[];
  mode(search: Search): number;
  chooseMode(mode: number, search: Search): Search;
}

/** The least and the most of a number. */
export interface RangeFilter extends Shared {
  readonly kind: 'range';
  readonly field: string;
  readonly decimals: number;
}

export type ListFilter = CodesFilter | OneFilter | FieldFilter | RangeFilter | EitherFilter;

interface Named {
  name: string;
  isShown?: boolean;
}

export interface CodesSpec extends Named {
  /** Where the choice is kept. */
  index: string;
  /** What stands for all. */
  all: string;
  options(): readonly FilterOption[];
  initial?: readonly string[];
  /** The field that holds one of the codes. */
  field?: string;
  /** Tables can be asked for the same. */
  isCondition?: boolean;
  /** Instead of the field: the test of a choice that isn't all. */
  of?(codes: ReadonlySet<string>, chosen: readonly unknown[]): RowTest;
  /** What else follows from a choice. */
  also?(codes: readonly unknown[]): Search;
}

/**
 * Several codes. All of them together are kept as "-1", so that a code which the firm adds later passes too; none of them
 * lets nothing pass.
 */
export function codesFilter(spec: CodesSpec): CodesFilter {
  const { index, all, options, initial, field = '', isCondition, of, also, ...named } = spec;
  const chosen = (search: Search) => {
    const value = search[index];
    return Array.isArray(value) ? value : ALL;
  };
  return {
    kind: 'codes',
    ...named,
    ...{ all, options, chosen, defaults: { [index]: initial ?? ALL } },
    ...(isCondition && { condition: (codes: readonly unknown[]) => isOneOf(field, codes) }),
    choose(codes) {
      const isAll = codes.length > 0 && codes.length === options().length;
      return { [index]: isAll ? ALL : [...codes], ...also?.(codes) };
    },
    test(search) {
      const codes = chosen(search);
      if (codes === ALL) return undefined;
      const wanted = new Set(codes.map(textOf));
      const offered = options();
      // some that were chosen may be gone, and others have come
      if (offered.length && offered.every(({ value }) => wanted.has(textOf(value)))) return undefined;
      return of?.(wanted, codes) ?? ((row) => wanted.has(textOf(row[field])));
    },
  };
}

/** The column is one of a table's own, never what somebody typed. */
export function isOneOf(column: string, values: readonly unknown[]): Condition {
  return { text: `${column} in (${values.map(() => '?').join(',')})`, params: values };
}

export interface OneSpec extends Named {
  /** Where the place of the choice is kept, and where its value. */
  index: string;
  value: string;
  /** The first one stands for all, unless `hasNoAll`. */
  options(): readonly { label: string; value?: unknown }[];
  initial?: number;
  hasNoAll?: boolean;
  /** The place isn't kept: `index` holds the value itself. */
  keepsValue?: boolean;
  passes(row: TradeRow, value: unknown, place: number): boolean;
}

/** One code. Whether it stands for all is a matter of its place: a code may well be 0. */
export function oneFilter(spec: OneSpec): OneFilter {
  const { index, value, options, initial = 0, hasNoAll = false, keepsValue, passes, ...named } = spec;
  const chosen = (search: Search): number => {
    const kept = search[index];
    if (kept === undefined) return initial;
    const place = keepsValue ? options().findIndex((option) => textOf(option.value) === textOf(kept)) : Number(kept);
    return place >= 0 && place < options().length ? place : initial;
  };
  return {
    kind: 'one',
    ...named,
    options: () => options().map(({ label }, place) => ({ value: place, label })),
    chosen,
    choose(place) {
      const own = options()[place]?.value;
      return keepsValue ? { [index]: own } : { [index]: place, [value]: own };
    },
    test(search) {
      const place = chosen(search);
      if (!place && !hasNoAll) return undefined;
      const own = options()[place]?.value;
      return (row) => passes(row, own, place);
    },
  };
}

export interface TextSpec extends Named {
  field: string;
  placeholder: string;
  /** The texts of a row that may hold what was typed. */
  of(row: TradeRow): readonly unknown[];
  /** Rows without any text pass. */
  passesWithout?: boolean;
}

/** What was typed, its blanks left out, is part of a text of the row. */
export function textFilter({ of, passesWithout = false, ...spec }: TextSpec): FieldFilter {
  return {
    kind: 'text',
    ...spec,
    test(search) {
      const typed = textOf(search[spec.field]).replace(/\s/g, '');
      if (!typed) return undefined;
      return (row) => {
        const texts = of(row).filter((text) => text !== undefined && text !== null);
        return texts.length ? texts.some((text) => textOf(text).includes(typed)) : passesWithout;
      };
    },
  };
}

export interface RangeSpec extends Named {
  field: string;
  decimals?: number;
  /** Nothing while it isn't known: such a row lies in no range. */
  of(row: TradeRow): unknown;
}

/** Rows whose number lies between two others, each of which may be missing. */
export function rangeFilter({ of, decimals = 2, ...spec }: RangeSpec): RangeFilter {
  return {
    ...{ kind: 'range', decimals, ...spec },
    test(search) {
      const [least, most] = [search[spec.field]].flat().map((text) => (textOf(text) ? numberOf(text) : undefined));
      if (least === undefined && most === undefined) return undefined;
      return (row) => {
        const value = of(row);
        const number = textOf(value) ? numberOf(value) : Number.NaN;
        return number >= (least ?? Number.NEGATIVE_INFINITY) && number <= (most ?? Number.POSITIVE_INFINITY);
      };
    },
  };
}

export interface CheckSpec extends Named {
  field: string;
  initial?: boolean;
  passes: RowTest;
}

/** Only the rows that pass, while the box is ticked. */
export function checkFilter({ initial = false, passes, ...spec }: CheckSpec): FieldFilter {
  const { field } = spec;
  const test = (search: Search) => (search[field] ? passes : undefined);
  return { kind: 'check', ...spec, defaults: { [field]: initial }, test };
}

export interface SecuritySpec extends Named {
  field: string;
  placeholder?: string;
  from?: SecuritySet;
  /** Where a row has its code and its market. */
  code: string;
  market: string;
}

/** The rows of one security. */
export function securityFilter({ code, market, ...spec }: SecuritySpec): FieldFilter {
  return {
    kind: 'security',
    ...spec,
    test(search) {
      const wanted = search[spec.field] as TradeRow | undefined;
      if (!wanted?.['stkcode'] || !wanted['market']) return undefined;
      const [its, at] = [textOf(wanted['stkcode']), textOf(wanted['market'])];
      return (row) => textOf(row[code]) === its && textOf(row[market]) === at;
    },
  };
}
