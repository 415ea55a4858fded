import { FINISH_FLAG, type TradeRow, textOf, WORK_STATE } from '@ob/trade';
import { action, makeObservable, observableRef, runInAction } from 'mobx';
import { faultIn, type ProgressAnswer } from './log-tree';
import { type RowEvent, rowsAfter, standingOf } from './progress-rows';
import { type DayEndHost, DayEndStepBase, keyOf, type StepFault, type StepInfo } from './steps';
import { type BatchOutcome, type TaskBatch, TaskLog } from './task-log';

/** A step whose rows are pieces of work, each a call of its own. */
export abstract class WorkStep extends DayEndStepBase {
  rows: readonly TradeRow[] = [];
  isLoading = false;
  isTaskRun = false;
  fault: StepFault | undefined = undefined;
  /** The rows may be old: why. */
  stale = '';
  /** The row that something has happened to last, by its key. */
  currentKid = '';
  readonly log: TaskLog;
  private latest = Promise.resolve();
  /** Why rows have failed, by their keys: the firm doesn't always say it again. */
  private readonly reasons = new Map<string, string>();

  /** `flag` is the field that says whether a row is finished. */
  constructor(
    host: DayEndHost,
    stepInfo: StepInfo,
    private readonly flag: string,
  ) {
    super(host, stepInfo);
    this.log = new TaskLog(host);
    makeObservable(this, {
      ...{ rows: observableRef, isLoading: observableRef, isTaskRun: observableRef, fault: observableRef },
      ...{ stale: observableRef, currentKid: observableRef, handlerForTableData: action },
    });
  }

  /** As the firm has them now, each with its key. */
  protected abstract ask(alertErr: boolean): Promise<readonly TradeRow[] | undefined>;
  protected abstract nameOf(row: TradeRow): string;
  /** They are there, and nothing runs. */
  protected abstract taken(rows: readonly TradeRow[]): void;

  /** Who asks while it is being loaded waits for that. */
  override refresh(isQuiet = false): Promise<void> {
    if (!this.isTaskRun && !this.isLoading) this.latest = this.load(isQuiet);
    return this.latest;
  }

  private async load(isQuiet: boolean): Promise<void> {
    if (!isQuiet) runInAction(() => (this.isLoading = true));
    const rows = await this.ask(!isQuiet);
    runInAction(() => {
      if (!isQuiet) this.isLoading = false;
      if (this.isTaskRun) return;
      this.stale = rows ? '' : `${this.stepInfo.stepname}的状态查询失败，显示的可能不是最新状态`;
      if (!rows) return;
      this.taken(rows);
      // the firm says nothing of what it refused, or never got
      const isUndone = (row: TradeRow) => row[this.flag] !== FINISH_FLAG.done && this.reasons.has(keyOf(row));
      const failed = this.rows.find((row) => row[this.flag] === FINISH_FLAG.failed) ?? this.rows.find(isUndone);
      this.fault = failed && this.faultOf(failed);
    });
  }

  handlerForTableData(event: RowEvent, changed: readonly TradeRow[], isSuccess = true): void {
    const { waiting, running } = WORK_STATE;
    this.rows = rowsAfter({ waiting, running, flag: this.flag }, event, this.rows, changed, isSuccess);
    if (event === 'start') this.currentKid = changed.map(keyOf).at(-1) ?? '';
  }

  /** Nothing further begins. What runs goes on to its end. */
  protected stop(): false {
    runInAction(() => {
      this.isTaskRun = false;
    });
    return false;
  }

  protected async runRows(
    rows: readonly TradeRow[],
    batch: Omit<TaskBatch, 'title' | 'rows' | 'changed'>,
  ): Promise<BatchOutcome> {
    runInAction(() => Object.assign(this, { isTaskRun: true, isLoading: true, fault: undefined }));
    for (const row of rows) this.reasons.delete(keyOf(row));
    this.handlerForTableData('ready', rows);
    const outcome = await this.log.doInBatch({
      ...{ ...batch, title: this.stepInfo.stepname, rows },
      changed: (event, row, isSuccess, percent, task) => {
        // how far it is stays, where an answer doesn't say
        this.handlerForTableData(event, [{ kid: row['kid'], ...(percent && { percent }) }], isSuccess);
        if (isSuccess) return;
        this.reasons.set(keyOf(row), faultIn(task));
        runInAction(() => (this.fault = this.faultOf({ ...row, remark: '' })));
      },
    });
    runInAction(() => Object.assign(this, { isTaskRun: false, isLoading: false }));
    return outcome;
  }

  /** A colleague may have begun a row in the same moment, or have done it since: done twice, it would count twice. */
  protected async leaveToColleague(
    row: TradeRow,
    verb: string,
    isDone = (one: TradeRow) => one[this.flag] === FINISH_FLAG.done,
  ) {
    const now = (await this.ask(false))?.find((one) => keyOf(one) === keyOf(row));
    if (now?.['state'] === WORK_STATE.running) throw new Error(`正在${verb}，未重复执行`);
    if (now && isDone(now) && !isDone(row)) throw new Error(`已由他人${verb}，未重复执行`);
  }

  /** How the firm says that a row stands, which was `row` before it was sent. */
  protected async standing(row: TradeRow, hasBegun: boolean): Promise<ProgressAnswer | 'none' | undefined> {
    const rows = await this.ask(false);
    const now = rows?.find((one) => keyOf(one) === keyOf(row));
    return standingOf(now, this.flag, row, hasBegun);
  }

  private faultOf(row: TradeRow): StepFault {
    const reason = textOf(row['remark']) || this.reasons.get(keyOf(row)) || '';
    return { title: `${this.nameOf(row)} 失败`, reason };
  }
}
