/*
 * Asks the firm for the securities that qualify, and describes the list that shows them. The query
 * only gives the rows their kid; the description gets its source from the caller and turns market
 * and type into text when a cell is read.
 */
import {
  type Ask,
  answerRows,
  cellClassOf,
  codeOrder,
  columnTable,
  PBDicts as F,
  getFundStkTypeStr,
  type ListDescription,
  type ListSource,
  SECURITIES_LENDING_SALE_MONEY_STOCK,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { SearchFilterKey } from '../../lists/common/filters';
import { marketName } from './list-parts';

// Money from short sales stays where it is until the securities are back. Only these may be bought with it meanwhile.

const sortable = true;
const columns = columnTable([
  { title: F.FN_EX_MARKET, label: '交易市场', width: 109 },
  { title: F.FN_STKCODE, label: '证券代码', sortable, width: 129 },
  { title: F.FN_STKNAME, label: '证券名称', sortable, width: 189 },
  { title: F.FN_STKTYPE, label: '证券类别', minWidth: 129 },
]);

/** It throws when the firm doesn't say. */
export async function querySaleMoneySecurities(ask: Ask): Promise<TradeRow[]> {
  const data = answerRows(await ask(SECURITIES_LENDING_SALE_MONEY_STOCK));
  // The kid needs the market too, as one code can stand for different securities in two markets:
  // market 1 and code 600010 give 1:600010. It is set after the spread, so it replaces a kid that
  // the answer brings.
  return data.map((row) => ({ ...row, kid: `${textOf(row[F.FN_MARKET])}:${textOf(row[F.FN_STKCODE])}` }));
}

export const saleMoneyList = (source: ListSource): ListDescription<SearchFilterKey> => ({
  ...{ name: 'SecuritiesLendingSaleMoneyStockQry', source, columns },
  values: {
    [F.FN_EX_MARKET]: marketName,
    // The type's caption depends on market and code as well, so all three are handed over.
    [F.FN_STKTYPE]: (row) =>
      getFundStkTypeStr(textOf(row[F.FN_STKTYPE]), textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])),
  },
  orders: { [F.FN_STKCODE]: codeOrder(F.FN_STKCODE) },
  cellClass: cellClassOf(columns),
  filters: ['stock', 'stkType'],
  sort: { sortKey: F.FN_STKCODE, asc: false },
  ...{ empty: '没有融券资金可买的证券', exportName: '融券资金可买证券' },
});
