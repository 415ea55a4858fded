import { ADMIN_PAGE_LBM, processLog, SYSTEM_STATE, type TradeRow, textOf, WORK_STATE } from '@ob/trade';
import { action, makeObservable, observableRef, runInAction } from 'mobx';
import { faultIn } from './log-tree';
import { type RowCodes, type RowEvent, rowsAfter, standingOf } from './progress-rows';
import { type DayEndHost, DayEndStepBase, keyOf, rowsFrom, type StepFault, type StepInfo, stepCalls } from './steps';
import { TaskLog } from './task-log';

const codes: RowCodes = { waiting: WORK_STATE.waiting, running: WORK_STATE.running, flag: 'clsstatus' };
const begin = (row: TradeRow): TradeRow => ({
  ...{ ...row, percent: Number(row['percent']) || 0 },
  state: textOf(row['state']) || (Number(row['percent']) ? '' : WORK_STATE.waiting),
});

/** How many tables may be under way at the same time. */
export const MOST_TASKS = 30;

/** Brings tables from the trading database to the history, several beside each other, and all of them whatever fails. */
export class archiveRunner extends DayEndStepBase {
  rows: readonly TradeRow[] = [];
  isLoading = false;
  isTaskRun = false;
  fault: StepFault | undefined = undefined;
  stale = '';
  /** The row that something has happened to last, by its key. */
  currentKid = '';
  taskNum = '5';
  readonly log: TaskLog;

  constructor(host: DayEndHost, stepInfo: StepInfo) {
    super(host, stepInfo);
    this.log = new TaskLog(host);
    makeObservable(this, {
      ...{ rows: observableRef, isLoading: observableRef, isTaskRun: observableRef, fault: observableRef },
      ...{ stale: observableRef, currentKid: observableRef, taskNum: observableRef, handlerForTableData: action },
    });
  }

  setTaskNum(text: string): void {
    runInAction(() => (this.taskNum = text));
  }

  override async refresh(isQuiet = false): Promise<void> {
    if (this.isTaskRun || this.isLoading) return;
    if (!isQuiet) runInAction(() => (this.isLoading = true));
    const rows = await this.ask(!isQuiet);
    runInAction(() => {
      if (!isQuiet) this.isLoading = false;
      if (this.isTaskRun) return;
      this.stale = rows ? '' : '归档表查询失败，显示的可能不是最新状态';
      if (rows) this.rows = rows.map(begin);
    });
  }

  async doStep(): Promise<boolean> {
    if (this.isTaskRun) {
      // the tables that wait are archived all the same
      runInAction(() => (this.isTaskRun = false));
      return false;
    }
    return this.isLoading ? false : this.doHandler();
  }

  private async doHandler(): Promise<boolean> {
    const { rows } = this;
    if (!rows.length) {
      this.host.notice('暂无数据可执行！');
      return false;
    }
    runInAction(() => Object.assign(this, { isTaskRun: true, isLoading: true, fault: undefined }));
    this.handlerForTableData('ready', rows);
    const faults: string[] = [];
    const { failed } = await this.log.doInBatch({
      ...{ title: this.stepInfo.stepname, rows, titleOf: (row) => textOf(row['tablename']) },
      taskNum: Math.min(MOST_TASKS, Math.max(1, Math.floor(Number(this.taskNum)) || 1)),
      workOf: (row) => this.workOf(row),
      answered({ tablename }, { errcode, data }, isDone) {
        if (!isDone) return;
        const [info] = data.flat();
        const said = [`[tablename: ${textOf(tablename)}]`, `[info: ${JSON.stringify(info)}]`, `[isDone: ${isDone}]`];
        processLog.info('QXPBAdmin', ...said, `[errcode: ${errcode}]`);
      },
      changed: (event, row, isSuccess, percent) => {
        // how far it is stays, where an answer doesn't say
        this.handlerForTableData(event, [{ kid: row['kid'], ...(percent && { percent }) }], isSuccess);
        if (!isSuccess) faults.push(textOf(row['tablename']));
      },
    });
    const reason = faultIn(this.log.logInfoTreeList[0]?.children.find(({ iconType }) => iconType === 'red'));
    runInAction(() => {
      Object.assign(this, { isTaskRun: false, isLoading: false });
      if (failed) this.fault = { title: `${failed} 张表归档失败`, reason: `${faults.join('、')}：${reason}` };
    });
    return !failed && stepCalls.setSystemState(this.host, SYSTEM_STATE.closed);
  }

  handlerForTableData(event: RowEvent, changed: readonly TradeRow[], isSuccess = true): void {
    this.rows = rowsAfter(codes, event, this.rows, changed, isSuccess);
    if (event === 'start') this.currentKid = changed.map(keyOf).at(-1) ?? '';
  }

  private workOf(row: TradeRow) {
    return {
      funcid: ADMIN_PAGE_LBM.ACTION_ARCHIVE_DATA,
      params: { sno: row['sno'], ...this.stepParams },
      retries: 1,
      ask: async () => {
        const rows = await this.ask(false);
        return standingOf(
          rows?.find((one) => keyOf(one) === keyOf(row)),
          'clsstatus',
        );
      },
    };
  }

  private async ask(alertErr: boolean): Promise<readonly TradeRow[] | undefined> {
    const rows = await rowsFrom(this.host, ADMIN_PAGE_LBM.QUERY_ARCHIVE_DATA, {}, { alertErr });
    return rows?.map((row) => ({ ...row, kid: textOf(row['sno']) }));
  }
}
