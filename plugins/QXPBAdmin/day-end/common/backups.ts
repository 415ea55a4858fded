import {
  ADMIN_PAGE_LBM,
  FINISH_FLAG,
  SYSTEM_STATE,
  TRADE_DATABASE,
  type TradeRow,
  textOf,
  WORK_STATE,
} from '@ob/trade';
import { makeObservable, observableRef, runInAction } from 'mobx';
import { faultIn } from './log-tree';
import { standingOf } from './progress-rows';
import { type DayEndHost, DayEndStepBase, rowsFrom, type StepFault, type StepInfo, stepCalls } from './steps';
import { TaskLog } from './task-log';

/** Where a backup goes: before the settlement, after it, or at any other time. */
export type BackupPath = 'qsq' | 'qsh' | 'temp';

const paths: Readonly<Record<number, BackupPath>> = { 10: 'qsq', 50: 'qsh' };
const FIRST_STEP = 10;
/** What a backup and a recovery are among the pieces of work of a step. Outside of the steps both belong to number 0. */
const [BACKUP, RECOVERY] = [1, 2];

/** Backs the trading database up, and brings it back to a backup of the day. */
export class DataBackupAndRecovery {
  backups: readonly TradeRow[] = [];
  isTaskRun = false;
  percent = 0;
  fault: StepFault | undefined = undefined;
  stale = '';
  /** The backup that is chosen, by its key. */
  chosen = '';
  readonly log: TaskLog;

  constructor(
    private readonly host: DayEndHost,
    readonly path: BackupPath = 'temp',
    /** The step that it is for. */
    private readonly stepno = 0,
  ) {
    this.log = new TaskLog(host);
    makeObservable(this, {
      ...{ backups: observableRef, isTaskRun: observableRef, percent: observableRef, fault: observableRef },
      ...{ stale: observableRef, chosen: observableRef },
    });
  }

  get target(): TradeRow | undefined {
    return this.backups.find(({ kid }) => kid === this.chosen);
  }

  choose(backupid: unknown): void {
    runInAction(() => (this.chosen = textOf(backupid)));
  }

  async refresh(isQuiet = false): Promise<void> {
    const rows = await rowsFrom(this.host, ADMIN_PAGE_LBM.BACKUP_QUERY, {}, { alertErr: !isQuiet });
    runInAction(() => {
      this.stale = rows ? '' : '备份列表查询失败，显示的可能不是最新状态';
      if (rows) this.backups = rows.map((row) => ({ ...row, kid: textOf(row['backupid']) }));
    });
  }

  /** Whether it went well. */
  async doBackupOrRecovery(isBackup: boolean): Promise<boolean> {
    if (this.isTaskRun) return false;
    const { chosen } = this;
    const title = isBackup ? '数据备份' : '数据恢复';
    runInAction(() => Object.assign(this, { isTaskRun: true, percent: 0, fault: undefined }));
    // by what is there now the new one is known later
    await this.refresh(true);
    if (this.stale) {
      const fault = { title: `${title}未开始`, reason: '备份列表查询失败' };
      runInAction(() => Object.assign(this, { isTaskRun: false, fault }));
      return false;
    }
    const known = new Set(this.backups.map(({ kid }) => kid));
    const chosenNow = () => this.backups.find(({ kid }) => kid === chosen);
    const before = chosenNow();
    if (!isBackup && !before) {
      const fault = { title: `${title}未开始`, reason: '所选备份已不存在' };
      runInAction(() => Object.assign(this, { isTaskRun: false, fault }));
      return false;
    }
    // a list without it says nothing of a recovery
    const isRecovered = () => {
      const now = chosenNow();
      return now !== undefined && now['recovertime'] !== before?.['recovertime'];
    };
    const kind = TRADE_DATABASE;
    const work = isBackup
      ? { funcid: ADMIN_PAGE_LBM.BACKUP_RUN, params: { kind, path: this.path, stepno: this.stepno } }
      : { funcid: ADMIN_PAGE_LBM.RECOVERY_RUN, params: { backupid: before?.['backupid'] } };
    const { failed } = await this.log.doInBatch({
      ...{ title, rows: [{ kid: '1' }], titleOf: () => '交易库' },
      changed: (_event, _row, _isSuccess, percent) => {
        runInAction(() => (this.percent = percent || this.percent));
      },
      workOf: () => ({
        ...work,
        // the list says whether a backup was made, and which one was recovered last
        ask: async (hasBegun) => {
          await this.refresh(true);
          const isDone = isBackup
            ? this.backups.some(({ kid, pathkind }) => !known.has(kid) && pathkind === this.path)
            : isRecovered();
          if (isDone) return { errcode: 0, errmsg: `${title}已完成`, data: [{ percent: 100 }] };
          const told = await this.standing(isBackup);
          // until it has begun that may be an earlier one's end
          return hasBegun || told?.state === WORK_STATE.running ? standingOf(told, 'status') : undefined;
        },
      }),
    });
    const reason = faultIn(this.log.logInfoTreeList[0]?.children[0]);
    runInAction(() => {
      this.isTaskRun = false;
      if (failed) this.fault = { title: `${title}失败`, reason };
    });
    if (isBackup) await this.refresh(true);
    return !failed;
  }

  /** How the firm says that it stands with the one that was begun last. */
  private async standing(isBackup: boolean): Promise<TradeRow | undefined> {
    const params = { stepno: this.stepno, batchno: 0, newversion: '1' };
    const funcid = ADMIN_PAGE_LBM.LIQUIDATION_STEP_SUB_STATUS_QUERY;
    const rows = await rowsFrom(this.host, funcid, params, { alertErr: false });
    return rows?.find(({ childkey }) => Number(childkey) === (isBackup ? BACKUP : RECOVERY));
  }
}

/** The trading database is backed up before the settlement, and once more after it. */
export class DataBackupStep extends DayEndStepBase {
  readonly backup: DataBackupAndRecovery;
  /** The firm is being told of it. */
  private isBeginning = false;

  constructor(host: DayEndHost, stepInfo: StepInfo) {
    super(host, stepInfo);
    this.backup = new DataBackupAndRecovery(host, paths[stepInfo.stepno] ?? 'temp', stepInfo.stepno);
    makeObservable<this, 'isBeginning'>(this, { isBeginning: observableRef });
  }

  get isTaskRun(): boolean {
    return this.isBeginning || this.backup.isTaskRun;
  }
  get isLoading(): boolean {
    return this.isTaskRun;
  }
  get fault(): StepFault | undefined {
    return this.backup.fault;
  }

  override refresh(isQuiet?: boolean): Promise<void> {
    return this.backup.refresh(isQuiet);
  }

  async doStep(): Promise<boolean> {
    if (this.isTaskRun) return false;
    const { host } = this;
    const { stepno } = this.stepInfo;
    const { closing, closed } = SYSTEM_STATE;
    runInAction(() => (this.isBeginning = true));
    try {
      if (!(await stepCalls.deal(host, stepno))) return false;
      if (!(await stepCalls.setSystemState(host, stepno === FIRST_STEP ? closing : closed))) return false;
      await stepCalls.setSubStatus(host, stepno, '1', FINISH_FLAG.open);
      const isMade = await this.backup.doBackupOrRecovery(true);
      await stepCalls.setSubStatus(host, stepno, '1', isMade ? FINISH_FLAG.done : FINISH_FLAG.failed);
      return isMade;
    } finally {
      runInAction(() => (this.isBeginning = false));
    }
  }
}
