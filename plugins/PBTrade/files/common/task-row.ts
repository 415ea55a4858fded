/*
 * Checks the rows of task files and turns them into what is sent. The check covers only the
 * numbers and the account; the words of the task are carried over as they stand, keyed by
 * condition field, and are judged elsewhere.
 */
import { numberOf, type TradeRow, textOf } from '@ob/trade';
import { type ConditionWords, conditionColumns } from '../../conditions/common/condition-row';
import type { RowNumber } from './numbered-file';
import type { OrderKind } from './order-kinds';
import type { CheckRow } from './row-context';
import type { FileRow } from './row-results';
import { plainChecks, RowValidator } from './row-validator';

// A row of a file that creates, changes or stops a task. What the task is to do stands there in the words of condition
// orders, and is held against their checks in the window, which knows securities and accounts.

type TaskKind = Exclude<OrderKind['kind'], 'instr' | 'cancel'>;

export const taskNumbers: Readonly<Record<TaskKind, RowNumber>> = {
  task_new: { column: 'local_task_no', caption: '本地任务编号' },
  task_modify: { column: 'local_modify_no', caption: '本地修改编号' },
  task_cancel: { column: 'local_cancel_no', caption: '本地停止编号' },
};

export function checkTaskRow(kind: TaskKind): CheckRow {
  const { task_new: task } = taskNumbers;
  // A change or a stop has its own number and that of the task it is about: `task_modify` is
  // checked for `local_modify_no`, then for `local_task_no`.
  const numbers = kind === 'task_new' ? [task] : [taskNumbers[kind], task];
  return (row, line, { uname, combids }) => {
    const validator = new RowValidator({ ...plainChecks, isCanOrder: (projectid) => combids.has(projectid) });
    for (const { column, caption } of numbers) {
      const number = textOf(row[column]);
      validator.add(number, 'isNonEmpty', `第${line}行：${caption}为空`);
      validator.add(number, 'maxLength:255', `第${line}行：${caption}${number}超过限制长度255字符`);
      validator.add(number, 'isLegalString', `第${line}行：${caption}${number}不符合要求`);
    }
    const projectid = textOf(row['projectid']);
    // Emptiness is asked first: an empty account would fail `isCanOrder` too, with a message that
    // names nothing.
    validator.add(projectid, 'isNonEmpty', `第${line}行：资产单元编号为空`);
    validator.add(projectid, 'isCanOrder', `第${line}行：资产单元“${projectid}”不在用户“${uname}”的产品操作范围内`);
    return String(validator.start());
  };
}

export interface TaskRow extends FileRow {
  /** Which task it is. */
  readonly local_task_no: string;
  readonly words: ConditionWords;
}

export function taskRowOf(rowNo: string, row: TradeRow): TaskRow {
  // A column that the file lacks gives an undefined field. `projectid` is set after these, so its
  // text form wins over a raw value. A `dataLine` of 0 becomes undefined.
  const words = Object.entries(conditionColumns).map(([column, field]) => [field, row[column]]);
  const projectid = textOf(row['projectid']);
  return {
    ...{ no: textOf(row[rowNo]), projectid, local_task_no: textOf(row['local_task_no']) },
    ...{ dataLine: numberOf(row['dataLine']) || undefined, words: { ...Object.fromEntries(words), projectid } },
  };
}
