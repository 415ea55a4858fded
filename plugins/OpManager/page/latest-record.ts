import { type ListPage, type TradeRow, textOf } from '@ob/trade';
import { confirm } from '@ob/ui';

const asking = new Set<ListPage>();

/**
 * A record of a list as the firm has it now. Lists may be hours old, and who saved what stands there would undo what others
 * have changed since. Nothing when it can't be had: then the user knows why.
 */
export async function latestRecord(page: ListPage, row: TradeRow, key: string): Promise<TradeRow | undefined> {
  // whoever clicks again while it is asked for wants one form
  if (asking.has(page)) return undefined;
  asking.add(page);
  try {
    for await (const rows of page.all(() => true) ?? []) {
      const found = rows.find((one) => textOf(one[key]) === textOf(row[key]));
      if (found) return found;
    }
    page.reload();
    void confirm({ message: '该记录已不在列表中，请核对后再修改', cancelText: '' });
  } catch (error) {
    void confirm({ message: `未能取得最新记录，请稍后再修改：${(error as Error).message}`, cancelText: '' });
  } finally {
    asking.delete(page);
  }
  return undefined;
}
