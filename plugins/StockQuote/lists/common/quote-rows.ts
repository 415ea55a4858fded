import { isRecord, LangUtil, type QuoteValue, textOf } from '@ob/trade';

// What a quote list shows of a record.

/** A quote, or as much of one as is known. Each field is a value with its text, or the value itself. */
export interface QuoteRow {
  /** Names it where its market and code don't. */
  readonly _idx?: string | number;
  readonly market?: string;
  readonly code?: string;
  readonly name?: string;
  readonly [field: string]: unknown;
}

const NONE = '--';
const BEFORE_OPENING = 2;
const SUSPENDED = ['volume', 'amount', 'openprice', 'high', 'low', 'now', 'rise', 'in', 'out', 'cittdiff', 'cittthan'];
const WITHOUT_TRADE = ['totalvalue', 'sharevalue', 'handover', 'amplitude', 'nvaps'];

export const getKey = ({ _idx, market, code }: QuoteRow): string => String(_idx ?? `${market}:${code}`);

export function cellText(value: unknown): string {
  if (!isRecord(value)) return textOf(value) || NONE;
  const { display, value: number } = value as Partial<QuoteValue>;
  return display || textOf(number) || NONE;
}

export const numberIn = (value: unknown): number => Number(isRecord(value) ? value['value'] : value) || 0;

/** The same row with some fields otherwise. Quotes work their fields out when they are read, so none is copied. */
export const withFields = (row: QuoteRow, fields: object): QuoteRow =>
  Object.create(row, Object.getOwnPropertyDescriptors(fields));

/** A security that isn't traded has no figures of the day, and before the opening nobody has. */
export function formatter(row: QuoteRow): QuoteRow {
  const all = (names: readonly string[], value: unknown) => names.map((name) => [name, value]);
  const present = (names: readonly string[]) => names.filter((name) => row[name] !== undefined);
  if (row['stop'] === 1) {
    const fields = [...all(SUSPENDED, NONE), ...all(present(WITHOUT_TRADE), NONE)];
    return withFields(row, Object.fromEntries([...fields, ['risepercent', LangUtil.Lang('Suspended')]]));
  }
  if (row['marketstatus'] !== BEFORE_OPENING) return row;
  const fields = [...all(['volume', 'amount', 'openprice', 'high', 'low'], '0'), ...all(present(['amplitude']), '0')];
  return withFields(row, Object.fromEntries([...fields, ...all(present(['handover']), '0.00%')]));
}

const prices = new Set(['now', 'high', 'low', 'openprice']);
const changes = new Set(['rise', 'risepercent', 'cittdiff', 'cittthan', 'TotalRise', 'IpoInCome', 'IpoInComeRate']);
const sides: Readonly<Record<string, string>> = { in: 'negative', out: 'positive' };

/** The colour of a field: what is higher than the close before, or has risen, is positive. */
export function getColor(field: string, row: QuoteRow): string {
  const close = numberIn(row['closeprice']);
  const value = numberIn(row[field]);
  const sign = prices.has(field) ? value && close && value - close : changes.has(field) ? value : 0;
  return sign ? (sign > 0 ? 'positive' : 'negative') : (sides[field] ?? '');
}
