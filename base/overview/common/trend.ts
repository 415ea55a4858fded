import { round } from '../../core/common/decimal';
import { formatMoneyDefault, formatPercent } from '../../core/common/format';
import { type TradeRow, textOf } from '../../core/common/trade/row';
import { amountOf, changeSince } from './asset-classes';

// What a trend shows: how far each line has come since its first day.

export interface TrendSource {
  readonly id: string;
  readonly name: string;
  /** A colour as styles have it. */
  readonly colour: string;
  readonly rows: readonly TradeRow[];
  /** Where its rows have the day and the value. */
  readonly dayField: string;
  readonly valueField: string;
}

export interface TrendLine extends Omit<TrendSource, 'rows' | 'dayField' | 'valueField'> {
  /** By the place of the day; nothing where the firm told none. */
  readonly changes: readonly (number | undefined)[];
  readonly values: readonly (number | undefined)[];
  /** The last of the changes. */
  readonly last: number | undefined;
}

export interface Trend {
  readonly days: readonly string[];
  readonly lines: readonly TrendLine[];
}

export function trendOf(sources: readonly TrendSource[]): Trend {
  const known = sources.map(({ rows, dayField, valueField }) => {
    const values = rows.flatMap((row) => {
      const value = amountOf(row[valueField]);
      return value === undefined ? [] : [[textOf(row[dayField]), value] as const];
    });
    return new Map(values.sort(([one], [other]) => (one < other ? -1 : 1)));
  });
  const days = [...new Set(known.flatMap((values) => [...values.keys()]))].sort();
  const lines = sources.map(({ id, name, colour }, index): TrendLine => {
    const own = known[index]!;
    // what was worth nothing has come no part of the way
    const first = [...own.values()].find((value) => value > 0);
    const values = days.map((day) => own.get(day));
    const changes = values.map((value) =>
      value === undefined || first === undefined ? undefined : changeSince(first, value),
    );
    return { id, name, colour, values, changes, last: changes.findLast((change) => change !== undefined) };
  });
  return { days, lines };
}

const STEPS = [0.0005, 0.001, 0.002, 0.005, 0.01, 0.02, 0.05, 0.1, 0.2, 0.5, 1, 2, 5, 10];
const MOST_LINES = 6;

/** Round values from below all changes to above them, with 0 among them. */
export function scaleOf(lines: readonly TrendLine[]): readonly number[] {
  const all = lines.flatMap(({ changes }) => changes.filter((change) => change !== undefined));
  const [low, high] = [Math.min(0, ...all), Math.max(0, ...all)];
  const countOf = (step: number) => Math.ceil(high / step) - Math.floor(low / step);
  const step = STEPS.find((one) => countOf(one) <= MOST_LINES) ?? STEPS.at(-1)!;
  const from = Math.floor(low / step);
  const count = Math.max(1, countOf(step));
  return Array.from({ length: count + 1 }, (_, index) => round((from + index) * step, 6));
}

/** +3.16%; "--" where it isn't known. */
export function changeText(change: number | undefined): string {
  if (change === undefined) return '--';
  const text = formatPercent(change);
  return change > 0 ? `+${text}` : text;
}

export const changeClass = (text: string): 'fall' | 'rise' => (text.startsWith('-') ? 'fall' : 'rise');

/** 1.29亿; "--" where it isn't known. */
export function totalText(value: number | undefined): string {
  if (value === undefined) return '--';
  const units = [
    [1e8, '亿'],
    [1e4, '万'],
  ] as const;
  const [size, unit] = units.find(([least]) => Math.abs(value) >= least) ?? [1, ''];
  return formatMoneyDefault(value / size) + unit;
}

export interface TipLine {
  readonly label: string;
  readonly text: string;
  readonly style?: 'fall' | 'rise';
  readonly colour?: string;
}

/** What a day says of the product that is looked at and of its benchmark, the product first. */
export function assetTrendTooltip(at: number, product?: TrendLine, benchmark?: TrendLine): TipLine[] {
  const change = (label: string, line: TrendLine): TipLine => {
    const text = changeText(line.changes[at]);
    return { label, text, style: changeClass(text) };
  };
  return [
    ...(product
      ? [
          { label: '产品总资产：', text: totalText(product.values[at]), colour: product.colour },
          change('产品涨跌幅：', product),
        ]
      : []),
    ...(benchmark
      ? [{ label: '基准名称：', text: benchmark.name, colour: benchmark.colour }, change('基准涨跌幅：', benchmark)]
      : []),
  ];
}
