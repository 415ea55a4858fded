import { accountNameOf, captionText, Dict, PBDicts as F, type ListDescription, type TradeRow } from '@ob/trade';

// What the lists of this room say alike.

export const marketName = (row: TradeRow): string => captionText(Dict.MarketCn, row[F.FN_MARKET]);

/** Names of securities are yellow, and numbers stand on the right. */
export function cellClassOf(columns: ListDescription['columns']) {
  const numbers = new Set(columns.filter(({ dataType }) => dataType).map(({ title }) => title));
  return (field: string): string =>
    field === F.FN_STKNAME ? 'yellow1 text-left' : numbers.has(field) ? 'white data' : 'white text-left';
}

/** Who was asked and didn't tell all, as a note above the rows. */
export function incompleteNote(accounts: readonly TradeRow[], what: string): string {
  const [first] = accounts;
  if (!first) return '';
  return `${accountNameOf(first)}${accounts.length > 1 ? `等${accounts.length}个账户` : ''}的${what}未能查询，列表可能不完整`;
}
