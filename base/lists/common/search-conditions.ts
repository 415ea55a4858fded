/*
 * Turns what a user enters in a search into a condition for SQLite: text with placeholders, and
 * the parameters for them in the same order. `searchParamsOf` reduces the values to those that ask
 * for something, `conditionOf` makes one condition of each item, and `joined` puts them together.
 * Values of one item are alternatives, while different items must hold together.
 */
import { isRecord, type TradeRow, textOf } from '../../core/common/trade/row';
import { InstrCompleteStatus as done } from '../../core/common/vocabulary/enums';
import { type Condition, isOneOf } from './list-filter';

// What is searched in local tables: items that a page describes, and the condition that follows from their values.

export interface SearchItem {
  /** A column of the table, or "InstrCompleteStatus". */
  readonly key: string;
  readonly label: string;
  /** `select`, `stockInput`; any other is typed text. */
  readonly type: string;
  readonly config?: {
    readonly placeholder?: string;
    readonly defaultValue?: unknown;
    readonly options?: readonly { value: string | number; label: string }[];
    /** What older pages call `options`. */
    readonly option?: readonly { value: string | number; label: string }[];
    readonly isMulti?: boolean;
    readonly mulTitle?: string;
    readonly className?: string;
    /** The values that one choice stands for. */
    readonly combineValue?: Readonly<Record<string, readonly unknown[]>>;
  };
  readonly defaultShow?: boolean;
}

export type SearchValues = Readonly<Record<string, unknown>>;

const COMPLETION = 'InstrCompleteStatus';

const completions: Readonly<Record<string, string>> = {
  [done.UnfinishedAndPendingOrder]: "((instrstkstatus == '1' AND orderqty > matchqty) OR (instrstkstatus == 'a'))",
  [done.UnfinishedNoPendingOrder]: "(instrstkstatus == '1' AND orderqty == matchqty AND matchexcutestatus != '3')",
  [done.FinishedAndMatched]: "matchexcutestatus == '3'",
  [done.FinishedAndRevoked]: "instrstkstatus == '3'",
};

/** The values that are asked for, by item. One without any asks for nothing. */
export function searchParamsOf(items: readonly SearchItem[], values: SearchValues): Record<string, readonly unknown[]> {
  const params: Record<string, readonly unknown[]> = {};
  for (const { key, type, config } of items) {
    const value = values[key];
    const given = (Array.isArray(value) ? value : [value]).filter((one) => one !== undefined && one !== '');
    // A choice with `combineValue` is replaced by the values it stands for: buy, listed with 0B
    // and 0D, asks for either. One that isn't listed there adds nothing. A security is cut down to
    // its code and market, since each field of a record becomes a column to compare.
    const asked = config?.combineValue
      ? given.flatMap((one) => config.combineValue![textOf(one)] ?? [])
      : type === 'stockInput'
        ? given.filter(isRecord).flatMap(({ stkcode, market }) => (stkcode ? [{ stkcode, market }] : []))
        : given;
    if (asked.length) params[key] = asked;
  }
  return params;
}

/** Nothing where nothing is asked. */
export function searchCondition(items: readonly SearchItem[], values: SearchValues): Condition {
  const params = searchParamsOf(items, values);
  return joined(
    Object.entries(params).map(([key, asked]) => conditionOf(key, asked)),
    ' AND ',
  );
}

function conditionOf(key: string, values: readonly unknown[]): Condition {
  if (key === COMPLETION) {
    // Codes that `completions` doesn't know are passed over. Should none be left, the text is
    // empty and `joined` leaves it out.
    const texts = values.flatMap((value) => completions[textOf(value)] ?? []);
    return eitherOf(texts.map((text) => ({ text, params: [] })));
  }
  const records = values.filter(isRecord);
  return records.length ? eitherOf(records.map(recordCondition)) : isOneOf(columnOf(key), values);
}

function recordCondition(record: TradeRow): Condition {
  const fields = Object.entries(record);
  return {
    text: `(${fields.map(([column]) => `${columnOf(column)} == ?`).join(' AND ')})`,
    params: fields.map(([, value]) => value),
  };
}

function eitherOf(conditions: readonly Condition[]): Condition {
  const { text, params } = joined(conditions, ' OR ');
  // AND binds tighter than OR in SQL: without the brackets, `a OR b AND c` would let through
  // whatever fits a alone.
  return { text: conditions.length > 1 ? `(${text})` : text, params };
}

export function joined(conditions: readonly Condition[], by: ' AND ' | ' OR '): Condition {
  // An empty condition would leave an AND or OR with nothing beside it. Its parameters are dropped
  // with it, so that the others still match their placeholders one to one.
  const asked = conditions.filter(({ text }) => text);
  return { text: asked.map(({ text }) => text).join(by), params: asked.flatMap(({ params }) => params) };
}

/** Stored settings may hold anything. */
function columnOf(name: string): string {
  // Names are written into the query as they are, so one with a blank, a bracket or a quote throws
  // instead.
  if (!/^\w+$/.test(name)) throw new Error(`No column: ${name}`);
  return name;
}
