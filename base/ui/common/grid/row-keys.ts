import { processLog } from '../../../core/common/process-log';
import type { GridRow } from './types';

export interface KeyRules {
  /** Rows without a key are refused. */
  shouldNotEmpty: boolean;
  /** Of several rows with one key, the first is taken. */
  shouldNotDuplicated: boolean;
  /** What is no row at all is refused. */
  shouldVerifyArray: boolean;
}

export const keyRules: KeyRules = { shouldNotEmpty: true, shouldNotDuplicated: false, shouldVerifyArray: true };

/** The rows that a grid can hold, as a new list. The others are told to the log. */
export function checkRows<Row extends GridRow>(rows: readonly Row[], primary: string, rules: KeyRules): Row[] {
  const seen = rules.shouldNotDuplicated ? new Set<string>() : undefined;
  const accepted: Row[] = [];
  let fault = '';
  let refused = 0;
  for (const row of rows) {
    const problem = problemOf(row, primary, rules, seen);
    if (!problem) accepted.push(row);
    else if (!refused++) fault = problem;
  }
  if (refused) processLog.warn(`[Table][Grid] ${refused} 行数据被忽略，主键 ${primary}：${fault}`);
  return accepted;
}

function problemOf(row: GridRow, primary: string, rules: KeyRules, seen: Set<string> | undefined): string {
  if (typeof row !== 'object' || row === null) return rules.shouldVerifyArray ? '不是数据行' : '为空';
  const key = row[primary];
  if (rules.shouldNotEmpty && (key === undefined || key === null || key === '')) return '为空';
  if (!seen) return '';
  const id = String(key);
  if (seen.has(id)) return `重复 ${id}`;
  seen.add(id);
  return '';
}
