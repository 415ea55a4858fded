/*
 * Lists the firm's jobs and lets an administrator add, change or delete one. A change reads the
 * job twice: once on opening, to fill the form, and again on saving, to compare it with what was
 * opened. It is sent only if both agree, because the request replaces the job together with its
 * times. After each dialog the list is asked for again.
 */
import type { MenuPageProps, sendChange } from '@ob/renderer';
import { ADMIN_PAGE_LBM as F, type TradeRow, textOf } from '@ob/trade';
import { Button, ShowMessageBox } from '@ob/ui';
import { useEffect, useRef } from 'react';
import { askUntilTaken } from '../../forms/page/action-popup';
import { PagedGrid, type PagedGridHandle } from '../../forms/page/paged-grid';
import { dictionaries } from '../../page/admin-host';
import { changeRecord } from '../../page/change-record';
import { askRows, change } from '../../page/requests';
import { useRows } from '../../page/use-rows';
import { isSameJob, type StoredJob } from '../common/cron-job';
import { CronJobEdit, taskSources } from './cron-job-edit';

const states = '0|停用;1|启用';
const columns = [
  { title: 'taskid', label: '任务编号', width: 80 },
  { title: 'taskname', label: '任务名称', width: 180 },
  { title: 'taskcontent', label: '任务内容', width: 140 },
  { title: 'serverid', label: '服务器', width: 80 },
  { title: 'taskstatus', label: '状态', width: 70 },
  { title: 'remark', label: '备注', width: 260 },
];
const viewOf = (row: TradeRow): TradeRow => ({
  ...row,
  taskcontent: dictionaries.getDictSubItemName(taskSources, row['taskcontent']),
  taskstatus: dictionaries.getDictSubItemName(states, row['taskstatus']),
});

/**
 * Asks for the jobs and the times of this one together, then finds the job by its id as text. A
 * failed query or a job that is gone gives a fault, with {} as row in the latter case, so callers
 * must look at the fault before they use the rest.
 */
async function jobNow(taskid: unknown): Promise<StoredJob & { readonly fault: string }> {
  const [jobs, times] = await Promise.all([askRows(F.CRON_JOB_QUERY), askRows(F.CRON_JOB_TIMES_QUERY, { taskid })]);
  const row = jobs.rows.find((one) => textOf(one['taskid']) === textOf(taskid));
  return { row: row ?? {}, times: times.rows, fault: jobs.fault || times.fault || (row ? '' : '该任务已不存在') };
}

/** What the firm's servers do by themselves. */
export default function CronJobManager({ isShown }: MenuPageProps) {
  const { rows, isLoading, fault, ask } = useRows(F.CRON_JOB_QUERY);
  const grid = useRef<PagedGridHandle>(null);
  // Runs each time the page comes into view, so a return to it refreshes the list.
  useEffect(() => {
    if (isShown) void ask();
  }, [isShown, ask]);

  async function edit(isModify: boolean): Promise<void> {
    // Adding needs no row: the empty object merely passes the check below.
    const chosen = isModify ? grid.current?.getFocusRow(true)?.row : {};
    if (!chosen) return;
    // The form starts from a new reading, not from the grid's row, which may be older and has no
    // times.
    const opened = isModify ? await jobNow(chosen['taskid']) : { row: {}, times: [], fault: '' };
    // saved without its times, the job would never run again
    if (opened.fault) return void ShowMessageBox('提示', `未能取得任务的最新设置，暂不能修改：${opened.fault}`);
    const { row, times } = opened;
    const save = async (params: TradeRow, add: typeof sendChange) => {
      // A new job has nothing to compare with, so it is compared with itself and passes.
      const now = isModify ? await jobNow(row['taskid']) : opened;
      // This must come before the comparison: a failed reading has no complete job in it and would
      // be reported as changed by someone else.
      if (now.fault) return `未保存：${now.fault}`;
      if (!isSameJob(opened, now)) return '该任务在打开之后已被修改，本次未保存：请取消后重新打开';
      // The sender given by the popup is passed on only for a new job; a change leaves it
      // undefined.
      return (await change(F.CRON_JOB_MODIFY, params, isModify ? undefined : add)).refusal;
    };
    await askUntilTaken(
      `${isModify ? '修改' : '增加'}定时任务`,
      <CronJobEdit {...{ isModify, row, save }} timeListData={times} />,
    );
    // Asked whatever became of the dialog, so a colleague's change that blocked the save also
    // shows up in the list.
    await ask();
  }

  async function remove(): Promise<void> {
    const row = grid.current?.getFocusRow(true)?.row;
    if (!row) return;
    // Number and name together tell the administrator which job is meant; the request itself
    // carries only the id.
    const subject = `${textOf(row['taskid'])} ${textOf(row['taskname'])}`;
    const params = { taskid: row['taskid'] };
    await changeRecord({ title: '删除定时任务', funcid: F.CRON_JOB_MODIFY, action: 'D', params, subject });
    await ask();
  }

  return (
    <div className="universal-query">
      <div className="universal-page">
        <PagedGrid
          ref={grid}
          keyId="CronJobManager"
          headers={columns}
          data={rows.map((row): TradeRow => ({ ...row, kid: textOf(row['taskid']) }))}
          isLoading={isLoading}
          stale={fault && `刷新失败，列表可能已过时：${fault}`}
          gridConfig={{ dataForRow: viewOf }}
          gridProps={{ onDblClick: () => void edit(true) }}
        />
        <footer className="page-actions">
          <Button disabled={isLoading} onClick={() => void ask()}>
            刷新
          </Button>
          <Button className="bg-green" disabled={isLoading} onClick={() => void edit(false)}>
            增加
          </Button>
          <Button className="bg-blue" disabled={isLoading} onClick={() => void edit(true)}>
            修改
          </Button>
          <Button className="bg-red" disabled={isLoading} onClick={() => void remove()}>
            删除
          </Button>
        </footer>
      </div>
    </div>
  );
}
