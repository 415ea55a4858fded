/*
 * Checks one row of a cancel file and gives what is wrong with it as text. The sets in the context
 * become named checks beside the plain ones, each cell is registered with a RowValidator under the
 * names that apply to it, and starting the validator gives the answer.
 */
import { textOf } from '@ob/trade';
import type { RowNumber } from './numbered-file';
import type { CheckRow, RowContext } from './row-context';
import { plainChecks, type RowCheck, RowValidator } from './row-validator';

export const cancelNumber: RowNumber = { column: 'local_cancel_no', caption: '本地撤单编号' };

/** What is wrong with the row on a line of its file, or ''. Other programs may read the texts: the marks are theirs. */
export const validateCancelRow: CheckRow = (row, line, context) => {
  const validator = new RowValidator(checks(context));
  // The check and the message get the same text of the cell, so codes are compared as '0' and '1',
  // not as numbers.
  const add = (name: string, check: string, message: (value: string) => string) => {
    const value = textOf(row[name]);
    validator.add(value, check, `第${line}行：${message(value)}`);
  };
  add('local_cancel_no', 'isNonEmpty', () => '本地撤单编号为空');
  // The limit stands in the check's name and in the message, and cancelFileColumns has it too:
  // change them together.
  add('local_cancel_no', 'maxLength:255', (value) => `本地撤单编号${value}超过限制长度255字符`);
  add('local_cancel_no', 'isLegalString', (value) => `本地撤单编号${value}不符合要求`);
  add('group_flag', 'isNonEmpty', () => '批量处理标记为空');
  add('group_flag', 'isGroupFlag', (value) => `批量标识“${value}”不合法，0单笔；1批量`);
  add('local_no', 'isNonEmpty', () => '本地报单组编号为空');
  add('local_no', 'maxLength:255', (value) => `本地报单组编号${value}超过限制长度255字符`);
  add('projectid', 'isNonEmpty', () => '资产单元编号为空');
  add('projectid', 'isCanOrder', (value) => `资产单元“${value}”不在用户“${context.uname}”的产品操作范围内'`);
  add('projectid', 'isAutoScanProject', (value) => `资产单元“${value}”不能进行自动扫描'`);
  add('projectid', 'isCancelInstrProject', (value) => `资产单元“${value}”不具备文件单撤单权限`);
  return String(validator.start());
};

const checks = ({ combids, isAutoScan, autoScanProjectIds, permitCancelProjectIds }: RowContext) =>
  ({
    ...plainChecks,
    isGroupFlag: (flag) => flag === '0' || flag === '1',
    isCanOrder: (projectid) => combids.has(projectid),
    // Without automatic scanning every account passes; with it, only those in autoScanProjectIds.
    isAutoScanProject: (projectid) => !isAutoScan || autoScanProjectIds.has(projectid),
    isCancelInstrProject: (projectid) => permitCancelProjectIds.has(projectid),
  }) satisfies Record<string, RowCheck>;
