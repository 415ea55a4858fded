// What the detail of a security can show of it, and in which order.

export const chartKinds = {
  time: '分时',
  multi: '五日',
  '1min': '1分',
  '5min': '5分',
  '15min': '15分',
  '30min': '30分',
  '60min': '60分',
  day: '日K',
  week: '周K',
  month: '月K',
} as const;
export type ChartKind = keyof typeof chartKinds;

export const chartGroups: readonly (readonly ChartKind[])[] = [
  ['time', 'multi'],
  ['1min', '5min', '15min', '30min', '60min'],
  ['day', 'week', 'month'],
];
const [, minutes = [], days = []] = chartGroups;
const periods = [...days, ...minutes];

export const isIntraday = (kind: ChartKind): kind is 'time' | 'multi' => kind === 'time' || kind === 'multi';

const preferred: Readonly<Record<string, ChartKind>> = {
  time_series: 'time',
  mulday_kline: 'multi',
  day_kline: 'day',
  week_kline: 'week',
  month_kline: 'month',
};

/** What the user has chosen to see first, while there is trading and while there is none. */
export function firstKind(settings: Readonly<Record<string, unknown>>, isTrading: boolean): ChartKind {
  const chosen = settings[isTrading ? 'trade_time_index' : 'closed_time_index'];
  return preferred[String(chosen)] ?? (isTrading ? 'time' : 'day');
}

/** The next period of the bars; they begin with the day's. */
export function nextPeriod(kind: ChartKind): ChartKind {
  return periods[(periods.indexOf(kind) + 1) % periods.length]!;
}
