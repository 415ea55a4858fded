import { FoType, type TradeRow } from '@ob/trade';
import type { FileRecord } from './file-orders';
import { cancelRowOf } from './file-requests';
import { type FileRow, instrRowOf } from './row-results';

// Files that an earlier run of the terminal has left, as their user reads of them.

export const notSentRemark = (count: number) => (count ? `【${count}】条未处理指令因退出登录归入失败数量内` : '');
export const openRemark = (count: number) =>
  count ? `【${count}】条未处理指令因退出登录需在指令明细中确认是否处理完成` : '';

/** Rows without a result, as they stand in their file. */
export function leftRows({ type }: Pick<FileRecord, 'type'>, rows: readonly TradeRow[]): FileRow[] {
  return rows.map(type === FoType.cancel ? cancelRowOf : instrRowOf);
}
