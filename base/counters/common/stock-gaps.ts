/*
 * Asks accounts for the special gaps that their counters report, and describes the list that shows
 * them. queryStockGaps gathers the answers and sends their rows through gapRow, which adds a key
 * and the identifiers of the account and the security. stockGapList fetches nothing itself: it
 * joins the columns, the values worked out from a row and what the host knows of accounts, and
 * passes on the source it is given.
 */
import { concurrency } from '../../core/common/async';
import { marketsOfCounters } from '../../core/common/trade/markets';
import { numberOf, type TradeRow, textOf } from '../../core/common/trade/row';
import { captionText, Dict } from '../../core/common/vocabulary/captions';
import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';
import { columnTable } from '../../lists/common/column-table';
import type { ListDescription, ListSource } from '../../lists/common/list';
import { cellClassOf } from '../../lists/common/list-look';
import { accountOrders, accountValues, type RowHost } from '../../lists/common/row-host';
import type { KeptAccount } from './counters';
import type { SpecialGaps } from './special-gaps';

// What accounts have to give back of securities that the firm keeps for them alone, as their counters say it.

const whole = (field: string) => (row: TradeRow) => Math.trunc(numberOf(row[field]) || 0);
const sortable = true;
const columns = columnTable([
  { title: F.FN_FUNDNAME_PROJECTNAME, label: '产品/账户', sortable, minWidth: 190 },
  { title: F.FN_EX_MARKET, label: '交易市场', width: 89 },
  { title: F.FN_STKCODE, label: '证券代码', sortable, width: 89 },
  { title: F.FN_STKNAME, label: '证券名称', sortable, width: 109 },
  { title: F.FN_DUE_AMOUNT, label: '专项到期数量', dataType: 'number', sortable, width: 129 },
  { title: F.FN_SLO_ENABLE_QUOTA, label: '可用数量', dataType: 'number', sortable, width: 109 },
  { title: F.FN_SHORT_AMOUNT, label: '专项缺口数量', dataType: 'number', sortable, width: 129 },
  { title: F.FN_SIPF_CURRENT_AMOUNT, label: '当前数量', dataType: 'number', sortable, width: 109 },
  { title: F.FN_CUSTID, label: '客户编号', width: 109 },
  { title: F.FN_EX_FUNDACCT, label: '资金账户', width: 109 },
]);

/**
 * The order of the spreads matters: the account's projectid and fundid replace fields of the same
 * name that the counter sent. An exchange_type that marketsOfCounters lacks leaves market
 * undefined, but the row is kept. The key joins four parts, so two positions of 600000 in one
 * account stay apart by their position_str.
 */
export function gapRow(gap: TradeRow, { projectid, fundid }: KeptAccount): TradeRow {
  const [stkcode, market] = [textOf(gap['stock_code']), marketsOfCounters.get(textOf(gap['exchange_type']))];
  return {
    // a counter may tell several of one security
    ...{ ...gap, kid: [projectid, market, stkcode, gap['position_str']].map(textOf).join('-') },
    ...{ projectid, fundid, market, stkcode },
    stkname: gap['stock_name'],
  };
}

const AT_ONCE = 5;

/** Five accounts are asked at a time. One that fails keeps nothing from the others. */
export async function queryStockGaps<Asked extends KeptAccount>(
  accounts: readonly Asked[],
  gaps: (account: Asked) => Promise<SpecialGaps>,
) {
  // Each account is wrapped in a function, so that its request starts when its turn comes and not
  // while the array is built.
  const found = await concurrency(
    accounts.map((account) => () => gaps(account)),
    AT_ONCE,
  );
  // Answers are matched to accounts by index, so both must stay in the same order. An account with
  // an error still contributes the rows it returned, and is listed as incomplete as well.
  return {
    rows: found.flatMap(({ rows }, at) => rows.map((gap) => gapRow(gap, accounts[at]!))),
    incomplete: accounts.filter((_, at) => found[at]!.error),
  };
}

export function stockGapList(host: RowHost, source: ListSource): ListDescription<'creditFunds' | 'stock'> {
  return {
    ...{ name: 'specialStockGap', source, columns },
    values: {
      ...accountValues(host),
      // Entries written after the spread replace those of accountValues for the same field.
      [F.FN_EX_MARKET]: (row) => captionText(Dict.MarketCn, row[F.FN_MARKET]),
      [F.FN_DUE_AMOUNT]: whole(F.FN_DUE_AMOUNT),
      [F.FN_SLO_ENABLE_QUOTA]: whole(F.FN_SLO_ENABLE_QUOTA),
      [F.FN_SIPF_CURRENT_AMOUNT]: whole(F.FN_SIPF_CURRENT_AMOUNT),
      // A negative gap counts as none: -300 shows 0, while 250.7 is cut to 250. The three
      // quantities above keep their sign.
      [F.FN_SHORT_AMOUNT]: (row) => Math.max(0, whole(F.FN_SHORT_AMOUNT)(row)),
    },
    orders: accountOrders(host),
    cellClass: cellClassOf(columns),
    filters: ['creditFunds', 'stock'],
    sort: { sortKey: F.FN_FUNDNAME_PROJECTNAME, asc: true },
    ...{ empty: '没有专项证券缺口', exportName: '专项证券缺口' },
  };
}
