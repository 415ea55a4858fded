/*
 * Builds the column lists for files that create, change and stop tasks. What a task is to do is
 * taken from the tips for condition sheets, so that both are told in the same words. A change
 * carries all columns of a new task behind a number of its own, because it describes the task
 * afresh; a stop needs only its own number, the account and the task.
 */
import { conditionTips } from '../../conditions/common/condition-import';
import type { FileColumn } from './file-columns';

// The columns of task files, as the help beside their template tells them. What a task is to do has the words of sheets.

const text = { type: '字符串', maxLength: 255 } as const;
const number = (name: string, caption: string, meaning: string): FileColumn => ({
  ...{ name, caption, ...text, isRequired: true, meaning },
});
const task = number(
  'local_task_no',
  '本地任务编号',
  '下单方自己的编号，反馈、修改和停止都以它指明任务；同一资产单元中，前一个同编号任务结束前不能重复使用',
);
const projectid: FileColumn = {
  ...{ name: 'projectid', caption: '资产单元编号', type: '整数', maxLength: 10, isRequired: true },
  meaning: '任务所属的资产单元，也可写作 project_id',
};
const required = new Set(['stk_id', 'bs_flag', 'price_mode', 'valid_period', 'condition']);
/**
 * `project_id` is dropped because `projectid` above already stands for the account. Without a
 * first config the list is empty, not an error.
 */
const words = (conditionTips.configs[0]?.data ?? [])
  .filter(({ 字段: name }) => name !== 'project_id')
  .map(
    ({ 字段: name, 字段类型: type, 字段说明: meaning }): FileColumn => ({
      ...{ name, caption: name, type: type as FileColumn['type'], maxLength: name === 'condition' ? 60 : 20 },
      ...(required.has(name) && { isRequired: true }),
      meaning: name === 'condition' ? `${meaning}含逗号的条件前后各加一个制表符。` : meaning,
    }),
  );

export const taskFileColumns = {
  task_new: [projectid, task, ...words],
  task_modify: [
    number('local_modify_no', '本地修改编号', '下单方自己的编号，反馈文件以它指明该行'),
    ...[
      projectid,
      { ...task, meaning: '要修改的任务，须未触发、未停止。原任务先停止，再按本行的全部内容重新创建' },
      ...words,
    ],
  ],
  task_cancel: [
    number('local_cancel_no', '本地停止编号', '下单方自己的编号，反馈文件以它指明该行'),
    ...[projectid, { ...task, meaning: '要停止的任务' }],
  ],
} satisfies Record<string, readonly FileColumn[]>;
