import { ADMIN_PAGE_LBM, FINISH_FLAG, processLog, SYSTEM_INIT, type TradeRow, textOf, WORK_STATE } from '@ob/trade';
import { makeObservable, observableRef } from 'mobx';
import type { RowEvent } from './progress-rows';
import { type DayEndHost, keyOf, rowsFrom, type StepInfo, type Ticks } from './steps';
import { WorkStep } from './work-step';

/** Of a sub-step that the firm tells no progress of. */
function begin(row: TradeRow): TradeRow {
  if (textOf(row['percent']) || textOf(row['state'])) return row;
  return row['status'] === FINISH_FLAG.done
    ? { ...row, state: WORK_STATE.done, percent: 100 }
    : { ...row, state: WORK_STATE.waiting, percent: 0 };
}

const isDone = (row: TradeRow) => row['status'] === FINISH_FLAG.done;

/** A step with sub-steps: each is a function of the firm. They run one after another, up to the first that fails. */
export class HandlerForSubStep extends WorkStep {
  curTradeDay = '';
  nextTradeDay = '';
  readonly isSysInit: boolean;
  readonly ticks: Ticks;

  constructor(host: DayEndHost, stepInfo: StepInfo) {
    super(host, stepInfo, 'status');
    this.isSysInit = stepInfo.deliverytype === SYSTEM_INIT;
    this.ticks = host.newTicks();
    makeObservable(this, { curTradeDay: observableRef, nextTradeDay: observableRef });
  }

  async doStep(): Promise<boolean> {
    if (this.isTaskRun) return this.stop();
    if (this.isLoading) return false;
    const chosen = new Set(this.ticks.keys);
    const rows = this.rows.filter((row) => chosen.has(keyOf(row)));
    if (!rows.length) {
      this.host.notice('请勾选要执行的子步骤');
      return false;
    }
    const { begun, failed } = await this.runRows(rows, {
      titleOf: ({ childname }) => textOf(childname),
      workOf: async (row) => {
        await this.leaveToColleague(row, '执行');
        return {
          funcid: Number(row['lbmid']),
          params: { nextdate: this.isSysInit ? this.nextDay : 0, ...this.stepParams },
          ask: (hasBegun) => this.standing(row, hasBegun),
        };
      },
      answered({ lbmid }, { errcode, data }, done) {
        const info = JSON.stringify(data.flat().at(-1));
        const funcid = textOf(lbmid);
        processLog.info(
          `[PBAdmin][runSubTask][Funcid: ${funcid}][isDone: ${done}][errcode: ${errcode}][info: ${info}]`,
        );
      },
      isHeld: (failures) => failures > 0 || !this.isTaskRun,
    });
    return !failed && begun === rows.length;
  }

  override handlerForTableData(event: RowEvent, changed: readonly TradeRow[], isSuccess = true): void {
    super.handlerForTableData(event, changed, isSuccess);
    if (event === 'done' && isSuccess) this.ticks.setAll(changed.map(keyOf), false);
  }

  protected nameOf = ({ childkey, childname }: TradeRow): string => `${textOf(childkey)} ${textOf(childname)}`;

  /** What isn't finished is ticked. What the user has ticked stays, unless it is another now. */
  protected taken(rows: readonly TradeRow[]): void {
    if (this.isSysInit) [this.curTradeDay, this.nextTradeDay] = [this.day, this.nextDay];
    const before = new Map(this.rows.map((row) => [keyOf(row), isDone(row)]));
    this.rows = rows.map(begin);
    const changed = this.rows.filter((row) => before.get(keyOf(row)) !== isDone(row));
    for (const state of [true, false]) {
      this.ticks.setAll(changed.filter((row) => isDone(row) !== state).map(keyOf), state);
    }
  }

  protected async ask(alertErr: boolean): Promise<readonly TradeRow[] | undefined> {
    const { stepno, batchno } = this.stepInfo;
    const params = { stepno, batchno, newversion: '1' };
    const rows = await rowsFrom(this.host, ADMIN_PAGE_LBM.LIQUIDATION_STEP_SUB_STATUS_QUERY, params, { alertErr });
    return rows?.map((row) => ({ ...row, kid: textOf(row['childkey']) }));
  }
}
