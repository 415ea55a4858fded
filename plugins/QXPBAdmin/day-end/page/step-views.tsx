/*
 * Draws the body of three kinds of day-end step: sub-steps, archiving of tables, and backups. Each
 * view reads rows and log from the object it is given, has a viewOf function turn the rows into
 * texts and elements, and lays both out with UpperPart. The head comes ready-made from the caller
 * and is put first. BackupPanel takes a backup object instead of a step, so it can also stand
 * outside a step, where hasLower adds the buttons to back up and recover.
 */
import { formartDate, type GridColumn, type TradeRow, textOf } from '@ob/trade';
import { Button, confirm, Empty, IntegerInput, ProgressBar, ResizePanel } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { type archiveRunner, MOST_TASKS } from '../common/archive';
import type { DataBackupAndRecovery, DataBackupStep } from '../common/backups';
import { timeOfDay } from '../common/day-end';
import type { StepInfo } from '../common/steps';
import type { HandlerForSubStep } from '../common/sub-steps';
import { OperationLogTree } from './operation-log-tree';
import { ofDictionary, progressOf, stateText, WorkGrid } from './work-grid';

// What each kind of step is done with: its rows above, what it says below.

const dayText = (day: unknown) => (Number(day) ? formartDate(textOf(day), '-') : '');

/** Its height is the user's. */
export function UpperPart({ children, log }: { children: ReactNode; log: ReactNode }) {
  return (
    <div className="step-parts">
      <ResizePanel position="bottom" height="56%" minHeight={110} className="admin-panel">
        {children}
      </ResizePanel>
      {log}
    </div>
  );
}

/**
 * The percent, state and status cells are drawn from what viewOfSubStep makes of them.
 */
const subStepColumns: readonly GridColumn[] = [
  { title: 'childkey', label: '步骤号', dataType: 'number', width: 76 },
  { title: 'childname', label: '步骤名称', width: 220 },
  { title: 'percent', label: '完成进度', width: 420 },
  { title: 'state', label: '处理状态', width: 120 },
  { title: 'status', label: '完成标识', width: 110 },
];

/**
 * The status is a code of its own beside state. Its text comes from the dictionary, and '2' is
 * also marked as failed.
 */
const viewOfSubStep = (row: TradeRow): TradeRow => ({
  ...{ ...row, percent: progressOf(row), state: stateText(row['state']) },
  status: (
    <span className={textOf(row['status']) === '2' ? 'is-failed' : ''}>{ofDictionary('70012', row['status'])}</span>
  ),
});

export const SubStepView = observer(function SubStepView({ step, head }: StepViewProps<HandlerForSubStep>) {
  const { rows, isLoading, isTaskRun, log, stale, isSysInit, ticks } = step;
  // The two trading days are shown only when isSysInit is set. The call to log in again needs all
  // rows at status '1': with 1, 1 and 0 it stays away. The length is tested too, since every holds
  // for an empty list and the message would otherwise appear before the rows have loaded.
  return (
    <UpperPart log={<OperationLogTree logInfoTreeList={log.logInfoTreeList} showHeader isUpdating={isTaskRun} />}>
      {head}
      {isSysInit && (
        <div className="two-days">
          <span>上一交易日</span>
          <b>{dayText(step.curTradeDay)}</b>
          <span>下一交易日</span>
          <b>{dayText(step.nextTradeDay)}</b>
          {rows.length > 0 && rows.every(({ status }) => textOf(status) === '1') && (
            <span className="is-done">已进入下一交易日，请重新登录</span>
          )}
        </div>
      )}
      <WorkGrid
        keyId={`handlerForSubStep_${step.stepInfo.stepno}`}
        {...{
          headers: subStepColumns,
          rows,
          viewOf: viewOfSubStep,
          stale,
          ticks,
          unit: '步',
          currentKid: step.currentKid,
        }}
        isLoading={isLoading && !isTaskRun && !rows.length}
      />
    </UpperPart>
  );
});

/**
 * These titles are row keys as well; the two table names and the row count are drawn as they come,
 * while dates, progress and codes pass through viewOfTable.
 */
const archiveColumns: readonly GridColumn[] = [
  { title: 'sno', label: '归档ID', dataType: 'number', width: 70 },
  { title: 'trdtableid', label: '交易数据库表名', width: 145 },
  { title: 'histableid', label: '历史数据库表名', width: 145 },
  { title: 'tablename', label: '中文提示名', width: 110 },
  { title: 'lastrowcnt', label: '归档行数', dataType: 'number', width: 80 },
  { title: 'lastdate', label: '上次归档日期', width: 110 },
  { title: 'percent', label: '完成进度', width: 150 },
  { title: 'state', label: '处理状态', width: 90 },
  { title: 'clsstatus', label: '完成标志', width: 90 },
];

/**
 * A lastdate of 0 or blank leaves the cell empty, because dayText formats only a number other than
 * zero.
 */
const viewOfTable = (row: TradeRow): TradeRow => ({
  ...{ ...row, percent: progressOf(row), state: stateText(row['state']), lastdate: dayText(row['lastdate']) },
  clsstatus: ofDictionary('70017', row['clsstatus']),
});

export const ArchiveView = observer(function ArchiveView({ step, head }: StepViewProps<archiveRunner>) {
  const { rows, isLoading, isTaskRun, log, stale, taskNum } = step;
  // The log counts as updating for as long as isLoading holds, not just during the run itself.
  // OperationLogTree therefore refuses to clear it for that whole time, and the number of threads,
  // between 1 and MOST_TASKS, is locked equally long.
  return (
    <UpperPart
      log={
        <OperationLogTree
          logInfoTreeList={log.logInfoTreeList}
          showHeader
          isUpdating={isLoading}
          onClear={() => log.clear()}
        />
      }
    >
      {head}
      <div className="task-num">
        <label htmlFor="task-num">线程：</label>
        <IntegerInput
          id="task-num"
          value={taskNum}
          min={1}
          max={MOST_TASKS}
          disabled={isLoading}
          onChange={(value: unknown) => step.setTaskNum(textOf(value))}
        />
      </div>
      <WorkGrid
        keyId={`DataFiling_${step.stepInfo.stepno}`}
        {...{ headers: archiveColumns, rows, viewOf: viewOfTable, stale, unit: '张表', currentKid: step.currentKid }}
        isLoading={isLoading && !isTaskRun && !rows.length}
      />
    </UpperPart>
  );
});

/**
 * The kind column isn't read from the data: viewOfBackup writes the same text into each row.
 */
const backupColumns: readonly GridColumn[] = [
  { title: 'backupid', label: '序号', dataType: 'number', width: 60 },
  { title: 'kind', label: '数据库类型', width: 100 },
  { title: 'pathkind', label: '备份时点', width: 100 },
  { title: 'path', label: '备份路径', width: 320 },
  { title: 'backupdate', label: '备份日期', width: 100 },
  { title: 'backuptime', label: '备份时间', width: 90 },
  { title: 'username', label: '操作人', width: 100 },
  { title: 'recovertime', label: '最近恢复时间', width: 110 },
];
/**
 * Used for the pathkind of each backup listed and for the path that the panel shows above them.
 */
const moments: Readonly<Record<string, string>> = { qsq: '清算前', qsh: '清算后', temp: '临时' };

/**
 * A pathkind that moments doesn't know is shown as its raw code. Date and times become text here,
 * and recover uses the same function for its message.
 */
const viewOfBackup = (row: TradeRow): TradeRow => ({
  ...{ ...row, kind: '交易库', pathkind: moments[textOf(row['pathkind'])] ?? row['pathkind'] },
  ...{
    backupdate: dayText(row['backupdate']),
    backuptime: timeOfDay(row['backuptime']),
    recovertime: timeOfDay(row['recovertime']),
  },
});

interface BackupPanelProps {
  backup: DataBackupAndRecovery;
  head?: ReactNode;
  /** Backups and recoveries at any time; a step only shows what there is. */
  hasLower?: boolean;
}

/** One kind of database is there to choose. */
export const BackupPanel = observer(function BackupPanel({ backup, head, hasLower = false }: BackupPanelProps) {
  const { backups, isTaskRun, percent, log, stale, target, path, fault } = backup;

  // Asks before it recovers, as everything entered after the backup is lost. The message takes
  // date and time from viewOfBackup, so they read just as in the grid.
  async function recover(): Promise<void> {
    // The button is locked without a target; this test also lets the type checker know that there
    // is one.
    if (!target) return;
    const { backupdate, backuptime } = viewOfBackup(target);
    const message = `确定将交易库恢复到 ${textOf(backupdate)} ${textOf(backuptime)} 的备份？此后的指令、委托、成交和资金变动都将丢失，所有用户需重新登录。`;
    // The argument chooses the direction: false recovers, while the backup button passes true.
    if (await confirm({ title: '数据恢复', message, confirmText: '恢复' })) await backup.doBackupOrRecovery(false);
  }
  // The grid is kept when loading has failed and there are no backups, because the message and the
  // retry button sit in its stale part. The empty text appears only when there is neither a backup
  // nor such a message. A fault is drawn here only with hasLower.
  return (
    <UpperPart log={<OperationLogTree logInfoTreeList={log.logInfoTreeList} showHeader isUpdating={isTaskRun} />}>
      {head}
      <div className="backup-kind">
        <span>数据库类型</span>
        <b>交易库</b>
        <span>备份时点</span>
        <b>{moments[path]}</b>
        {isTaskRun && <ProgressBar type="green" progress={percent} label="备份进度" />}
        {hasLower && (
          <>
            <span className="room" />
            <Button kind="main" busy={isTaskRun} onClick={() => void backup.doBackupOrRecovery(true)}>
              备份
            </Button>
            <Button kind="danger" disabled={isTaskRun || !target} onClick={() => void recover()}>
              恢复所选备份
            </Button>
          </>
        )}
      </div>
      {hasLower && fault && (
        <p className="step-fault" role="alert">
          <b>{fault.title}</b> {fault.reason}
        </p>
      )}
      {backups.length || stale ? (
        <WorkGrid
          keyId="dataBackupAndRecovery"
          {...{ headers: backupColumns, rows: backups, viewOf: viewOfBackup }}
          stale={
            stale && (
              <>
                {stale}
                <Button size="s" onClick={() => void backup.refresh()}>
                  重试
                </Button>
              </>
            )
          }
          gridProps={{
            // Selecting and clicking both report the backupid, not the position, so the choice
            // doesn't depend on the order of the rows.
            onSelect: (_at, row) => backup.choose(row['backupid']),
            onClick: (_view, raw) => backup.choose(raw['backupid']),
          }}
        />
      ) : (
        <Empty title="尚无备份" hint="备份完成后在这里列出。" />
      )}
    </UpperPart>
  );
});

/**
 * Leaves hasLower at false, so within a step the backups are listed without buttons, and a fault
 * has to be told by the head.
 */
export const BackupStepView = ({ step, head }: StepViewProps<DataBackupStep>) => (
  <BackupPanel backup={step.backup} head={head} />
);

/**
 * The constraint lets the views rely on stepInfo, whose stepno sets the grids of different steps
 * apart by keyId. The interface can stand below its uses because types don't depend on the order
 * of declaration.
 */
interface StepViewProps<Step extends { readonly stepInfo: StepInfo }> {
  step: Step;
  /** Its title, and what went wrong. */
  head: ReactNode;
}
