import {
  ADMIN_PAGE_LBM,
  FINISH_FLAG,
  processLog,
  SYSTEM_STATE,
  TIMED_OUT,
  type TradeRow,
  textOf,
  WORK_STATE,
} from '@ob/trade';
import { makeObservable, observableRef, runInAction } from 'mobx';
import { type DayEndHost, isStepDone, keyOf, rowsFrom, type StepInfo, stepCalls } from './steps';
import { WorkStep } from './work-step';

const begin = (row: TradeRow): TradeRow => ({
  ...{ ...row, percent: Number(row['percent']) || 0 },
  state: textOf(row['state']) || (Number(row['percent']) ? '' : WORK_STATE.waiting),
});

const markOf = ({ clsstatus, lastdate, lastrowcnt }: TradeRow) => [clsstatus, lastdate, lastrowcnt].map(textOf).join();

/** What the next page of a terminal that was started anew has to know of this run: the tables' own marks don't tell it. */
interface Kept {
  readonly batchno: number;
  /** Of tables that haven't gone out: what those say that have is of this run, if it has the day's date. */
  readonly before: readonly (readonly [string, string])[];
  /** What those said that have, until then, and when the last one went. */
  readonly sent?: readonly (readonly [string, string])[];
  readonly at?: number;
}
const KEPT = 'Admin::Archiving';
/** No run takes longer. The next one may have the same number. */
const LONGEST_RUN = 12 * 3_600_000;

/** How many tables may be under way at the same time. */
export const MOST_TASKS = 30;

/**
 * Brings tables from the trading database to the history, several beside each other, and all of them whatever fails. Begun again
 * after a failure it is about the others alone: what is in the history already would stand there twice.
 */
export class archiveRunner extends WorkStep {
  taskNum = '5';
  /** The last run from here didn't close the day. Where colleagues have archived the rest by now, that alone is left. */
  private isUnclosed = false;
  /** The tables that went there from here: while the firm can't be asked, their dates don't say it. */
  private readonly archived = new Set<string>();
  /** What tables said when the firm was last asked. Their rows also say what became of them here. */
  private told: ReadonlyMap<string, string> = new Map();
  /** What tables said when nothing of this day's end had gone there yet. One that ran past midnight leaves them today's date. */
  private readonly before = new Map<string, string>();
  /** The firm goes on with these, whatever becomes of this page. They say something else once they are there. */
  private readonly sent = new Map<string, string>();

  constructor(host: DayEndHost, stepInfo: StepInfo) {
    super(host, stepInfo, 'clsstatus');
    makeObservable(this, { taskNum: observableRef });
    const kept = host.kept.getItem(KEPT) as Kept | null;
    if (!kept || kept.batchno !== stepInfo.batchno) return;
    for (const [key, mark] of kept.before) this.before.set(key, mark);
    if (host.clock.now() - (kept.at ?? 0) > LONGEST_RUN) return;
    for (const [key, mark] of kept.sent ?? []) this.sent.set(key, mark);
  }

  private keep(): void {
    const { batchno } = this.stepInfo;
    const before = [...this.before].filter(([key]) => !this.sent.has(key));
    const at = this.host.clock.now();
    this.host.kept.setItem(KEPT, { batchno, before, sent: [...this.sent], at } satisfies Kept);
  }

  setTaskNum(text: string): void {
    runInAction(() => (this.taskNum = text));
  }

  async doStep(): Promise<boolean> {
    // the tables that wait are archived all the same
    if (this.isTaskRun) return this.stop();
    return this.isLoading ? false : this.doHandler();
  }

  private async doHandler(): Promise<boolean> {
    if (!this.rows.length) {
      this.host.notice('暂无数据可执行！');
      return false;
    }
    if (this.rows.some((row) => this.isOfToday(row)) && !(await this.noteEarlier())) return false;
    const left = this.rows.filter((row) => !this.isInHistory(row));
    // also where this terminal was started anew before it could close the day
    if (!left.length && (this.isUnclosed || !isStepDone(this.stepInfo))) return this.close();
    // what is left to whoever is at it already hasn't been refused
    const gone = new Set<TradeRow>();
    // who repeats the whole step means all of them
    const { failed } = await this.runRows(left.length ? left : this.rows, {
      titleOf: ({ tablename }) => textOf(tablename),
      taskNum: Math.min(MOST_TASKS, Math.max(1, Math.floor(Number(this.taskNum)) || 1)),
      workOf: async (row) => {
        const work = await this.archive(row);
        gone.add(row);
        return work;
      },
      answered: (row, { errcode, data }, isDone) => {
        if (!isDone) return;
        if (errcode && errcode !== TIMED_OUT && gone.has(row) && !this.host.isOver()) this.takeBack(row);
        const { tablename } = row;
        const [info] = data.flat();
        const said = [`[tablename: ${textOf(tablename)}]`, `[info: ${JSON.stringify(info)}]`, `[isDone: ${isDone}]`];
        processLog.info('QXPBAdmin', ...said, `[errcode: ${errcode}]`);
      },
    });
    for (const row of this.rows) if (row['clsstatus'] === FINISH_FLAG.done) this.archived.add(keyOf(row));
    this.isUnclosed = failed > 0;
    return !failed && this.close();
  }

  private async archive(row: TradeRow) {
    await this.leaveToColleague(row, '归档', (one) => this.isInHistory(one));
    this.sent.set(keyOf(row), this.told.get(keyOf(row))!);
    this.keep();
    return {
      funcid: ADMIN_PAGE_LBM.ACTION_ARCHIVE_DATA,
      params: { sno: row['sno'], ...this.stepParams },
      retries: 1,
      ask: (hasBegun: boolean) => this.standing(row, hasBegun),
    };
  }

  /** The firm has refused it: what it says is still that of before. */
  private takeBack(row: TradeRow): void {
    if (this.sent.delete(keyOf(row))) this.keep();
  }

  private async close(): Promise<boolean> {
    const isClosed = await stepCalls.setSystemState(this.host, SYSTEM_STATE.closed);
    this.isUnclosed = !isClosed;
    return isClosed;
  }

  /** Of this day's end, whose tables may have the date of the day after. A flag alone may be that of an earlier one. */
  private isInHistory(row: TradeRow): boolean {
    const [key, mark] = [keyOf(row), markOf(row)];
    const isOfRun = textOf(row['lastdate']) >= this.day && this.before.get(key) !== mark;
    // where the firm doesn't tell its day, that is another one past midnight
    const hasCome = this.sent.has(key) && this.sent.get(key) !== mark;
    return row['clsstatus'] === FINISH_FLAG.done && (isOfRun || hasCome || this.archived.has(key));
  }

  /** Of this day's end, or of the one before past midnight. */
  private isOfToday(row: TradeRow): boolean {
    return this.isInHistory(row) && textOf(row['lastdate']) <= this.day && !this.archived.has(keyOf(row));
  }

  /** Where this step hasn't begun, tables that are done are so since an earlier day's end. Answers whether the firm could be asked. */
  private async noteEarlier(): Promise<boolean> {
    const { told } = this;
    const { stepno, batchno } = this.stepInfo;
    // nothing else begins meanwhile
    runInAction(() => (this.isLoading = true));
    const steps = await rowsFrom(this.host, ADMIN_PAGE_LBM.DAY_END_QUERY, {}, { tryUpOneDataset: false });
    runInAction(() => (this.isLoading = false));
    const now = steps?.find((one) => Number(one['stepno']) === stepno && one['batchno'] === batchno);
    if (textOf(now?.['begintime']) === '0') {
      this.sent.clear();
      for (const [key, mark] of told) this.before.set(key, mark);
    }
    return steps !== undefined;
  }

  protected nameOf = ({ tablename }: TradeRow): string => textOf(tablename);

  protected taken(rows: readonly TradeRow[]): void {
    this.rows = rows.map(begin);
    this.told = new Map(rows.map((row) => [keyOf(row), markOf(row)]));
  }

  protected async ask(alertErr: boolean): Promise<readonly TradeRow[] | undefined> {
    const rows = await rowsFrom(this.host, ADMIN_PAGE_LBM.QUERY_ARCHIVE_DATA, {}, { alertErr });
    return rows?.map((row) => ({ ...row, kid: textOf(row['sno']) }));
  }
}
