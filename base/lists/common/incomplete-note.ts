import type { TradeRow } from '../../core/common/trade/row';
import { accountNameOf } from './row-host';

/** Who was asked and didn't tell all, as a note above the rows. */
export function incompleteNote(accounts: readonly TradeRow[], what: string): string {
  const [first] = accounts;
  if (!first) return '';
  return `${accountNameOf(first)}${accounts.length > 1 ? `等${accounts.length}个账户` : ''}的${what}未能查询，列表可能不完整`;
}
