import { type TradeRow, textOf } from '@ob/trade';

// When business functions may run: each has any number of windows, which are saved together.

export interface FunctionRow {
  /** By its place in the answer: a function may come twice. */
  readonly key: string;
  readonly row: TradeRow;
  readonly children: readonly TradeRow[];
}

export interface TimeWindow {
  readonly time_direct: string;
  readonly begintime: string;
  readonly endtime: string;
}

const told = [
  'funcid',
  'funcname',
  'timesno',
  'time_direct',
  'begintime',
  'endtime',
  'treenode',
  'parentnode',
] as const;
const TOP = '0';

/** A function's windows follow it. One that is there already ends them. */
export function functionTreeOf(rows: readonly TradeRow[]): readonly FunctionRow[] {
  return rows.flatMap((row, at) => {
    if (textOf(row['parentnode']) !== TOP) return [];
    const funcid = textOf(row['funcid']);
    const seen = new Set<string>();
    const children: TradeRow[] = [];
    for (const next of rows.slice(at + 1)) {
      const what = JSON.stringify(told.map((name) => textOf(next[name])));
      if (textOf(next['funcid']) !== funcid || textOf(next['parentnode']) !== funcid || seen.has(what)) break;
      seen.add(what);
      children.push(next);
    }
    return [{ key: `${at}-${funcid}`, row, children }];
  });
}

/** "093000", whichever way it came. */
export const timeOf = (value: unknown): string => {
  const digits = textOf(value).replaceAll(':', '').trim();
  return digits ? digits.padStart(6, '0') : '';
};

/** Whether these are the same windows, in the same order. */
export const isSameTimes = (rows: readonly TradeRow[], others: readonly TradeRow[]): boolean => {
  const told = (windows: readonly TradeRow[]) =>
    windows
      .map((one) => [textOf(one['time_direct']) || '0', timeOf(one['begintime']), timeOf(one['endtime'])].join('-'))
      .join();
  return told(rows) === told(others);
};

export const directions = { '0': '时段内允许', '1': '时段内禁止' } as const;

/** Why these windows can't be saved, by their places. */
export const faultsOf = (windows: readonly TimeWindow[]): readonly string[] =>
  windows.map(({ begintime, endtime }) => {
    if (begintime.length !== 6 || endtime.length !== 6) return '请填写起止时间';
    return begintime < endtime ? '' : '结束时间应晚于开始时间';
  });

export function timesOf(windows: readonly TimeWindow[]): { keys: string[]; rows: unknown[][] } {
  return {
    keys: ['timesno', 'time_direct', 'begintime', 'endtime'],
    rows: windows.map(({ time_direct, begintime, endtime }, at) => [at + 1, time_direct, begintime, endtime]),
  };
}
