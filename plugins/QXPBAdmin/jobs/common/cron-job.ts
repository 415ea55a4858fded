import { type TradeRow, textOf } from '@ob/trade';
import { makeObservable, observableRef, runInAction } from 'mobx';

// A job of the firm's servers, and when it runs: any number of settings, which are edited one at a time.

export const timeKeys = [
  ...(['begindate', 'runmode', 'begintime', 'interval', 'enddate', 'actiontype', 'endtime', 'actiondays'] as const),
];
type TimeKey = (typeof timeKeys)[number];
export type TimeSetting = Readonly<Record<TimeKey, string>>;

export const runModes = '0|每天;1|交易日;2|非交易日';
export const actionTypes = '0|执行一次;1|循环执行';
const LOOP = '1';

const settingOf = (row: TradeRow): TimeSetting =>
  Object.fromEntries(timeKeys.map((key) => [key, textOf(row[key])])) as unknown as TimeSetting;

/** Why a setting can't be kept, or ''. */
export function timeFault({ begindate, enddate, begintime, endtime, actiontype, interval }: TimeSetting): string {
  const isTime = (text: string) => /^([01]\d|2[0-3])[0-5]\d[0-5]\d$/.test(text);
  if (!begindate || !enddate || begindate > enddate) return '结束日期不能早于开始日期';
  if (!isTime(begintime) || !isTime(endtime)) return '时间应为6位数字，如093000';
  if (begintime > endtime) return '结束时间不能早于开始时间';
  return actiontype === LOOP && !(Number(interval) > 0) ? '循环执行的间隔应大于0秒' : '';
}

/** When a job runs. */
export class JobTimes {
  timeListData: readonly TimeSetting[];
  /** The place of the one that is chosen; -1 for none. */
  index: number;
  isEdit = false;
  private isNew = false;

  constructor(rows: readonly TradeRow[]) {
    this.timeListData = rows.map(settingOf);
    this.index = rows.length ? 0 : -1;
    makeObservable(this, { timeListData: observableRef, index: observableRef, isEdit: observableRef });
  }

  /** What the form begins with. */
  get current(): TimeSetting {
    return this.timeListData[this.index] ?? settingOf({});
  }

  choose(index: number): void {
    if (!this.isEdit) this.set({ index });
  }

  /** Another one, which begins as the chosen one is. */
  additem(): void {
    this.isNew = true;
    this.set({ isEdit: true });
  }

  modifyItem(): boolean {
    if (this.index < 0) return false;
    this.isNew = false;
    this.set({ isEdit: true });
    return true;
  }

  delitem(): boolean {
    if (this.index < 0) return false;
    const timeListData = this.timeListData.filter((_, at) => at !== this.index);
    this.set({ timeListData, index: Math.min(this.index, timeListData.length - 1) });
    return true;
  }

  /** Answers why it isn't kept, or ''. */
  saveEdit(filled: TradeRow): string {
    const setting = settingOf({ ...this.current, ...filled });
    const fault = timeFault(setting);
    if (fault) return fault;
    const at = this.isNew ? this.timeListData.length : this.index;
    const timeListData = [...this.timeListData.slice(0, at), setting, ...this.timeListData.slice(at + 1)];
    this.set({ timeListData, index: at, isEdit: false });
    return '';
  }

  cancelEdit(): void {
    this.set({ isEdit: false });
  }

  private set(part: Partial<Pick<JobTimes, 'timeListData' | 'index' | 'isEdit'>>): void {
    runInAction(() => Object.assign(this, part));
  }
}

export interface EditedJob {
  readonly isModify: boolean;
  readonly row: TradeRow;
  /** What was filled in. */
  readonly reqParams: TradeRow;
  readonly times: readonly TimeSetting[];
}

/** All that the firm is told of a job. On which days it runs follows from its mode. */
export function getReqParams({ isModify, row, reqParams, times }: EditedJob): TradeRow {
  const ids = ['taskid', 'serverid', 'tasksourceid', 'taskstatus'].map((name) => [name, row[name] ?? '']);
  return {
    ...reqParams,
    ...{ action: isModify ? 'U' : 'A', ...Object.fromEntries(ids) },
    datapack: {
      keys: timeKeys,
      rows: times.map((time) => timeKeys.map((key) => (key === 'actiondays' ? '0' : time[key]))),
    },
  };
}

/** A job as the firm has it, and when it runs. */
export interface StoredJob {
  readonly row: TradeRow;
  readonly times: readonly TradeRow[];
}

const told = ['taskid', 'taskname', 'taskcontent', 'serverid', 'tasksourceid', 'taskstatus', 'remark'];

/** Whether a job is still as it was opened. It is saved whole: one that a colleague has stopped since would run again. */
export function isSameJob(...[opened, now]: readonly [StoredJob, StoredJob]): boolean {
  const [before, after] = [opened, now].map(({ row, times }) =>
    JSON.stringify([told.map((name) => textOf(row[name])), times.map(settingOf)]),
  );
  return before === after;
}
