/*
 * Lays out the task page: the list on one side, and the details and plan of the focused task on
 * the other. Adding and changing open a record form whose saving reloads the list; deleting sends
 * the row directly and reloads as well. While a plan is being edited, the plan panel sets
 * isPlanning, which makes list and details inert so that the focus can't move away from what is
 * typed.
 */
import { formartDate, type TradeRow, textOf } from '@ob/trade';
import { Button, confirm, Empty, ListPanel, pageOf, ResizePanel, toast } from '@ob/ui';
import { useEffect, useState } from 'react';
import { latestRecord } from '../../page/latest-record';
import { openRecord } from '../../page/record-popup';
import { knowSecurity, knowUsers, screenHost } from '../../page/screen-host';
import { sendTask, taskCatalog, taskColumns, taskEdit, taskList, taskValues } from '../common/trade-tasks';
import { TradePlanPanel } from './trade-plan';
import './trade-tasks.css';

const tasks = () =>
  pageOf(
    'TradeTasksManagement',
    () => taskList(screenHost, (row) => void edit(row)),
    () => taskCatalog(screenHost),
  );
const reload = () => tasks().reload();

async function edit(row?: TradeRow): Promise<void> {
  // The form asks the host for the security at once, to find the decimals of the limit, so it has
  // to be known before the form opens.
  if (row) await knowSecurity(row);
  openRecord({
    ...{ title: row ? '修改交易任务' : '新增交易任务', edit: taskEdit(screenHost, row), saved: reload },
    ...{ columns: 2, width: 720, ...(row && { latest: () => latestRecord(tasks(), row, 'tasksno') }) },
  });
}

async function remove(row: TradeRow): Promise<void> {
  const title = '删除交易任务';
  if (!(await confirm({ title, message: `确定删除交易任务${textOf(row['tasksno'])}？` }))) return;
  const { errcode, errmsg } = await sendTask(screenHost, 'D', row);
  // A refusal is shown in a dialog without a cancel button, and nothing waits for its answer.
  if (errcode) void confirm({ title, message: errmsg, cancelText: '' });
  else toast({ type: 'success', content: '删除成功' });
  // Reloaded after a refusal too, as the row may no longer be what the list shows.
  reload();
}

const values = taskValues(screenHost);
/**
 * Lets a column title without a function of its own yield undefined, and the detail panel then
 * falls back to the raw field.
 */
type Shown = Readonly<Record<string, ((row: TradeRow) => unknown) | undefined>>;

/** All that is known of the task that has the focus. */
function TaskDetail({ task, isLocked }: { task: TradeRow; isLocked: boolean }) {
  return (
    <section className="task-detail" aria-label="任务详情" inert={isLocked}>
      <header>
        <h2>任务 {textOf(task['tasksno'])}</h2>
        <Button size="s" onClick={() => void edit(task)}>
          修改
        </Button>
        <Button size="s" kind="link" className="danger" onClick={() => void remove(task)}>
          删除
        </Button>
      </header>
      <dl>
        {taskColumns.slice(1).map(({ title, label, dataType }) => (
          <div key={title}>
            <dt>{label}</dt>
            <dd>
              {dataType === 'date'
                ? formartDate(textOf(task[title]))
                : textOf((values as Shown)[title]?.(task) ?? task[title])}
            </dd>
          </div>
        ))}
      </dl>
    </section>
  );
}

/** A plan is about these. */
const planned = ['tasksno', 'begindate', 'deadline', 'tasktradetype', 'tradeqty', 'bidtradeqty', 'blocktradeqty'];

/** Tasks, and beside them the one that has the focus. */
export default function TradeTasksManagement() {
  const [task, select] = useState<TradeRow>();
  // The value is never read. Setting it draws the page once more when the user names are there,
  // since taskValues looks them up while drawing.
  const [, know] = useState(false);
  const [isPlanning, setPlanning] = useState(false);
  useEffect(() => {
    void knowUsers().then(() => know(true));
  }, []);
  const tools = (
    <Button size="s" kind="main" onClick={() => void edit()}>
      新增交易任务
    </Button>
  );
  // The plan panel's key joins the fields in planned. A new row object with the same figures keeps
  // the panel and what is typed in it, while a changed deadline, say, mounts a fresh one that
  // loads its plan again.
  return (
    <div className="task-plans">
      <ResizePanel width="68%" minWidth={480}>
        <section aria-label="交易任务" inert={isPlanning}>
          <h2>交易任务</h2>
          <ListPanel page={tasks()} hasTicks={false} hasCurrent onFocus={select} tools={tools} />
        </section>
      </ResizePanel>
      {task ? (
        <div className="task-side">
          <TaskDetail task={task} isLocked={isPlanning} />
          <TradePlanPanel key={planned.map((name) => textOf(task[name])).join()} task={task} onEditing={setPlanning} />
        </div>
      ) : (
        <Empty title="请先选择交易任务" />
      )}
    </div>
  );
}
