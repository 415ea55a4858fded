import { ADMIN_PAGE_LBM, FINISH_FLAG, processLog, SYSTEM_INIT, type TradeRow, textOf, WORK_STATE } from '@ob/trade';
import { action, makeObservable, observableRef, runInAction } from 'mobx';
import { faultIn } from './log-tree';
import { type RowCodes, type RowEvent, rowsAfter, standingOf } from './progress-rows';
import { type DayEndHost, DayEndStepBase, keyOf, rowsFrom, type StepFault, type StepInfo, type Ticks } from './steps';
import { TaskLog } from './task-log';

const codes: RowCodes = { waiting: WORK_STATE.waiting, running: WORK_STATE.running, flag: 'status' };

/** Of a sub-step that the firm tells no progress of. */
function begin(row: TradeRow): TradeRow {
  if (textOf(row['percent']) || textOf(row['state'])) return row;
  return row['status'] === FINISH_FLAG.done
    ? { ...row, state: WORK_STATE.done, percent: 100 }
    : { ...row, state: WORK_STATE.waiting, percent: 0 };
}

const isDone = (row: TradeRow) => row['status'] === FINISH_FLAG.done;

/** A step with sub-steps: each is a function of the firm. They run one after another, up to the first that fails. */
export class HandlerForSubStep extends DayEndStepBase {
  rows: readonly TradeRow[] = [];
  isLoading = false;
  isTaskRun = false;
  fault: StepFault | undefined = undefined;
  /** The rows may be old: why. */
  stale = '';
  /** The row that something has happened to last, by its key. */
  currentKid = '';
  curTradeDay = '';
  nextTradeDay = '';
  readonly isSysInit: boolean;
  readonly ticks: Ticks;
  readonly log: TaskLog;

  constructor(host: DayEndHost, stepInfo: StepInfo) {
    super(host, stepInfo);
    this.isSysInit = stepInfo.deliverytype === SYSTEM_INIT;
    this.ticks = host.newTicks();
    this.log = new TaskLog(host);
    makeObservable(this, {
      ...{ rows: observableRef, isLoading: observableRef, isTaskRun: observableRef, fault: observableRef },
      ...{
        stale: observableRef,
        currentKid: observableRef,
        curTradeDay: observableRef,
        nextTradeDay: observableRef,
        handlerForTableData: action,
      },
    });
  }

  override async refresh(isQuiet = false): Promise<void> {
    if (this.isTaskRun || this.isLoading) return;
    if (!isQuiet) runInAction(() => (this.isLoading = true));
    const rows = await this.ask(!isQuiet);
    runInAction(() => {
      if (!isQuiet) this.isLoading = false;
      if (this.isTaskRun) return;
      this.stale = rows ? '' : '子步骤状态查询失败，显示的可能不是最新状态';
      if (this.isSysInit) [this.curTradeDay, this.nextTradeDay] = [this.host.today(), this.host.nextDay()];
      if (!rows) return;
      const before = new Map(this.rows.map((row) => [keyOf(row), isDone(row)]));
      this.rows = rows.map(begin);
      // what the user has ticked stays, unless it is another now
      const changed = this.rows.filter((row) => before.get(keyOf(row)) !== isDone(row));
      for (const state of [true, false]) {
        this.ticks.setAll(changed.filter((row) => isDone(row) !== state).map(keyOf), state);
      }
      const failed = this.rows.find(({ status }) => status === FINISH_FLAG.failed);
      this.fault = failed && {
        title: this.titleOf(failed),
        reason: textOf(failed['remark']) || this.fault?.reason || '',
      };
    });
  }

  async doStep(): Promise<boolean> {
    if (this.isTaskRun) {
      runInAction(() => (this.isTaskRun = false));
      return false;
    }
    if (this.isLoading) return false;
    const chosen = new Set(this.ticks.keys);
    const rows = this.rows.filter((row) => chosen.has(keyOf(row)));
    if (!rows.length) {
      this.host.notice('请勾选要执行的子步骤');
      return false;
    }
    runInAction(() => Object.assign(this, { isTaskRun: true, isLoading: true, fault: undefined }));
    this.handlerForTableData('ready', rows);
    const { begun, failed } = await this.log.doInBatch({
      ...{ title: this.stepInfo.stepname, rows, titleOf: (row) => textOf(row['childname']) },
      workOf: (row) => this.workOf(row),
      changed: (event, row, isSuccess, percent) => {
        // how far it is stays, where an answer doesn't say
        this.handlerForTableData(event, [{ kid: row['kid'], ...(percent && { percent }) }], isSuccess);
        if (!isSuccess) this.tellFault(row);
      },
      answered({ lbmid }, { errcode, data }, isDone) {
        const info = JSON.stringify(data.flat().at(-1));
        const funcid = textOf(lbmid);
        processLog.info(
          `[PBAdmin][runSubTask][Funcid: ${funcid}][isDone: ${isDone}][errcode: ${errcode}][info: ${info}]`,
        );
      },
      isHeld: (failures) => failures > 0 || !this.isTaskRun,
    });
    runInAction(() => Object.assign(this, { isTaskRun: false, isLoading: false }));
    return !failed && begun === rows.length;
  }

  handlerForTableData(event: RowEvent, changed: readonly TradeRow[], isSuccess = true): void {
    this.rows = rowsAfter(codes, event, this.rows, changed, isSuccess);
    if (event === 'start') this.currentKid = changed.map(keyOf).at(-1) ?? '';
    if (event === 'done' && isSuccess) this.ticks.setAll(changed.map(keyOf), false);
  }

  private titleOf = (row: TradeRow) => `${textOf(row['childkey'])} ${textOf(row['childname'])} 失败`;

  private tellFault(row: TradeRow): void {
    const run = this.log.logInfoTreeList.at(-1);
    runInAction(() => {
      this.fault = { title: this.titleOf(row), reason: faultIn(run?.children.at(-1)) };
    });
  }

  private workOf(row: TradeRow) {
    const nextdate = this.isSysInit ? this.host.nextDay() : 0;
    return {
      funcid: Number(row['lbmid']),
      params: { nextdate, ...this.stepParams },
      ask: async () => {
        const rows = await this.ask(false);
        return standingOf(
          rows?.find((one) => keyOf(one) === keyOf(row)),
          'status',
        );
      },
    };
  }

  private async ask(alertErr: boolean): Promise<readonly TradeRow[] | undefined> {
    const { stepno, batchno } = this.stepInfo;
    const params = { stepno, batchno, newversion: '1' };
    const rows = await rowsFrom(this.host, ADMIN_PAGE_LBM.LIQUIDATION_STEP_SUB_STATUS_QUERY, params, { alertErr });
    return rows?.map((row) => ({ ...row, kid: textOf(row['childkey']) }));
  }
}
