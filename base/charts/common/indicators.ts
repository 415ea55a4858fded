import { experts } from './experts';
import { type Bars, EMPTY, type Formula, type Params } from './indicator-bars';
import type { Column } from './indicator-math';
import builtIn from './indicators.json';
import { macd, mainLines } from './main-lines';
import { oscillators } from './oscillators';
import { trends } from './trends';
import { volumes } from './volumes';

/** Over the bars, in a pane of its own, or marks on the bars. */
export const IndicatorType = { main: 0, sub: 1, expert: 2 } as const;

export interface IndicatorParam {
  name: string;
  value: number;
}
export interface IndicatorLine {
  name: string;
  /** Six hexadecimal digits. */
  color: string;
  hide: boolean;
}
/** How an indicator is worked out and drawn. Parameters and lines count by their places; there are at most six of each. */
export interface IndicatorConf {
  type: number;
  label: string;
  param: readonly IndicatorParam[];
  line: readonly IndicatorLine[];
}

/** What every terminal begins with. `indicators.json` is the only place that names periods, lines and colours. */
export const indicatorConf: readonly (IndicatorConf & { name: string; desc: string })[] = builtIn;

const formulas: Readonly<Record<number, Readonly<Record<string, Formula>>>> = {
  [IndicatorType.main]: mainLines,
  [IndicatorType.sub]: { ...oscillators, ...trends, ...volumes, MACD: macd },
  [IndicatorType.expert]: experts,
};

/** How a line looks that is none: sticks from zero up and down, volumes, dots. */
const looks: Readonly<Record<string, readonly ('line' | 'sticks' | 'volume' | 'dots')[]>> = {
  VOL: ['volume'],
  MACD: ['line', 'line', 'sticks'],
  CYW: ['sticks'],
  SAR: ['dots'],
};

export function lookOf(label: string, line: number) {
  return looks[label]?.[line] ?? 'line';
}

export function findConf(
  confs: readonly IndicatorConf[] | undefined,
  type: number,
  label: string,
): IndicatorConf | undefined {
  const matches = (one: IndicatorConf) => one.type === type && one.label === label;
  return confs?.find(matches) ?? indicatorConf.find(matches);
}

/** One column for each line of the indicator; none for an indicator that nobody knows. */
export function calculate({ type, label, param }: IndicatorConf, bars: Bars): Column[] {
  const formula = formulas[type]?.[label];
  return formula ? formula(bars, param.map(({ value }) => value) as unknown as Params) : [];
}

/** The lowest and the highest value that is seen; sticks begin at zero wherever one is missing. */
export function rangeOf(label: string, columns: readonly Column[], begin: number, end: number): [number, number] {
  let [low, high] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
  for (const [line, values] of columns.entries()) {
    const look = lookOf(label, line);
    if (look === 'volume') low = Math.min(low, 0);
    for (let index = begin; index <= end; index++) {
      const value = values[index] ?? EMPTY;
      const known = look === 'sticks' && Number.isNaN(value) ? 0 : value;
      if (known < low) low = known;
      if (known > high) high = known;
    }
  }
  return low > high ? [0, 0] : [low, high];
}
