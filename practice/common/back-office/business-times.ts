/*
 * Holds the time windows of some functions and says whether one may run at a given time. The table
 * below fills the windows at the start; change replaces those of one function as a whole, and
 * refusal and rows read what stands then. Times are six digits with leading zeros, so comparing
 * them as text gives the order of the clock.
 */
import { type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';

// When the firm's functions may run. Outside these times it refuses them.

interface TimeWindow {
  /** "1": not within it. */
  readonly time_direct: string;
  readonly begintime: string;
  readonly endtime: string;
}

/**
 * Functions without windows are free at all times until change gives them some.
 */
const functions: readonly (readonly [
  funcid: number,
  funcname: string,
  ...windows: (readonly [begin: string, end: string])[],
])[] = [
  [PB_LBM.INSTR_ORDER_MULTI, '下达指令', ['000000', '235959']],
  [PB_LBM.BATCH_ORDER, '执行委托', ['000000', '113000'], ['113000', '235959']],
  [PB_LBM.BATCH_INSTR_CANCEL, '撤销指令'],
  [PB_LBM.BATCH_CANCEL_ORDER, '撤销委托'],
  [PB_LBM.RISK_PRECALC, '风控试算'],
];

const colons = (time: string) => time.replace(/(\d\d)(\d\d)(\d\d)/, '$1:$2:$3');
const isTime = (text: string) => /^([01]\d|2[0-3])[0-5]\d[0-5]\d$/.test(text);

export class BusinessTimes {
  private readonly windows = new Map<number, readonly TimeWindow[]>(
    functions.map(([funcid, , ...times]) => [
      funcid,
      times.map(([begintime, endtime]) => ({ time_direct: '0', begintime, endtime })),
    ]),
  );

  /** Why a function may not run now, or ''. `time` is "093000". */
  refusal(funcid: number, time: string): string {
    const windows = this.windows.get(funcid);
    // A function that isn't listed is never refused either.
    if (!windows?.length) return '';
    // Both ends belong to the window, so 113000 lies in both windows of BATCH_ORDER.
    const isIn = ({ begintime, endtime }: TimeWindow) => begintime <= time && time <= endtime;
    const allowed = windows.filter(({ time_direct }) => time_direct !== '1');
    // A forbidding window beats any allowing one. With only a forbidden 113000-130000, 120000 is
    // refused and 140000 passes, since no allowing window has to be met.
    const isFree = !windows.some((one) => one.time_direct === '1' && isIn(one));
    if (isFree && (!allowed.length || allowed.some(isIn))) return '';
    // Always found, because the map gets its keys from this table and change accepts no others.
    const [, name] = functions.find(([id]) => id === funcid)!;
    const spans = windows.map(
      (one) => `${one.time_direct === '1' ? '非' : ''}${colons(one.begintime)}-${colons(one.endtime)}`,
    );
    return `${name}仅可在${spans.join('、')}执行`;
  }

  /** Each function before its windows. */
  rows(): TradeRow[] {
    // The rows form a tree: functions hang under "0" and windows under their funcid, numbered from
    // 1.
    return functions.flatMap(([funcid, funcname]) => [
      {
        funcid,
        funcname,
        timesno: 0,
        time_direct: '',
        begintime: '',
        endtime: '',
        treenode: String(funcid),
        parentnode: '0',
      },
      ...this.windows.get(funcid)!.map((one, at) => ({
        ...{ funcid, funcname, timesno: at + 1, ...one, treenode: `${funcid}-${at + 1}`, parentnode: String(funcid) },
      })),
    ]);
  }

  /** All windows of a function at once. Answers why not, or ''. */
  change(funcid: number, rows: readonly TradeRow[]): string {
    if (!this.windows.has(funcid)) return `没有此业务功能：${funcid}`;
    const windows = rows.map((row) => ({
      ...{ time_direct: textOf(row['time_direct']) || '0', begintime: textOf(row['begintime']) },
      endtime: textOf(row['endtime']),
    }));
    // The begin must lie before the end, so a window can't run past midnight; 220000 to 060000
    // takes two.
    const wrong = windows.findIndex(
      ({ begintime, endtime }) => !isTime(begintime) || !isTime(endtime) || begintime >= endtime,
    );
    if (wrong >= 0) return `第${wrong + 1}个时段的起止时间有误`;
    // Reached only when all windows are right, so a refused change leaves the old ones. An empty
    // list lifts all limits.
    this.windows.set(funcid, windows);
    return '';
  }
}
