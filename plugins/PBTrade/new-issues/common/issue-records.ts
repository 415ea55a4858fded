import { bsFlagConst, businessProps, PBDicts as F, type ListDescription, type TradeRow, textOf } from '@ob/trade';
import type { SearchFilterKey } from '../../lists/common/filters';
import { isNewBond } from './issue-desk';
import { issueDecimals } from './issue-lists';

// What has become of subscriptions: the day's instructions and orders, as this page shows them.

type List = ListDescription<SearchFilterKey>;

export const isSubscription = (row: TradeRow): boolean => textOf(row[F.FN_BSFLAG]) === bsFlagConst.XGSG;

/** Single instructions, and those of conditions. */
const ordinary: readonly string[] = ['1', '6'];

export interface RecordsHost {
  /** Today's issues, as far as they are known. */
  issues(): readonly TradeRow[];
  securityOf(market: string, stkcode: string): object | undefined;
}

const prices: ReadonlySet<string> = new Set([F.FN_INSTRPRICE, F.FN_ORDERPRICE_S]);
const { text, subText = text } = businessProps[bsFlagConst.XGSG]!;

/** New bonds are told from new shares by today's list, or by what else is known of the security. */
function bondsIn({ issues, securityOf }: RecordsHost) {
  return (row: TradeRow): boolean => {
    const [market, stkcode] = [textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])];
    const issue = issues().find((one) => textOf(one['market']) === market && textOf(one['stkcode']) === stkcode);
    return isNewBond(issue ?? (securityOf(market, stkcode) as TradeRow | undefined) ?? row);
  };
}

/** What bonds are called, and how exactly they are priced. */
function issued(list: List, host: RecordsHost): Pick<List, 'values' | 'columns'> {
  const isBond = bondsIn(host);
  const dataTypeParam = (row: TradeRow) => issueDecimals(isBond(row));
  return {
    values: { ...list.values, [F.FN_BSFLAG_S]: (row) => (isBond(row) ? subText : text) },
    columns: list.columns.map((column) => (prices.has(column.title) ? { ...column, dataTypeParam } : column)),
  };
}

export function subscriptions(list: List, host: RecordsHost): List {
  return {
    ...{ ...list, name: 'IPOInstrDetail_DataInfoGridEx', exportName: '申购指令', empty: '今天还没有申购指令' },
    accepts: (row) => isSubscription(row) && (list.accepts?.(row) ?? true),
    ...issued(list, host),
    filters: ['stFunds', 'exInstrStatus', 'instrNo', 'stock', 'allowCancelOrder'],
  };
}

export function subscriptionOrders(list: List, host: RecordsHost, instrType: readonly string[] = ordinary): List {
  const isAllowed = (row: TradeRow) => !instrType.length || instrType.includes(textOf(row[F.FN_INSTRTYPE]));
  return {
    ...{ ...list, name: 'IPOQueryOrderDataGridEx', exportName: '申购委托', empty: '今天还没有申购委托' },
    accepts: (row) => isSubscription(row) && isAllowed(row) && (list.accepts?.(row) ?? true),
    ...issued(list, host),
    filters: ['stFunds', 'ipoOrderStatus'],
  };
}
