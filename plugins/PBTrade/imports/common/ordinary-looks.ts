/*
 * Says how a sheet of ordinary orders is totalled and coloured. Each sum is a function of one row
 * that gives 0 where the row doesn't belong, built on the amounts and sides that the summary of
 * accounts uses too. The totals refer to the sums by key, some with a further sum in needs.
 */
import {
  businessProps,
  type ImportLooks,
  type ListTotal,
  numberOf,
  opTypeConst,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { type AmountsHost, amountOf, isOnMargin, netOf, sideOf } from './amounts';

// What stands below the rows, and how they are coloured.

const total = (label: string, sum: string, needs?: string): ListTotal => ({
  ...{ label, sum, decimals: 2 },
  ...(needs && { needs }),
});

export function ordinaryLooks(host: AmountsHost): ImportLooks {
  const isBuy = (row: TradeRow) => sideOf(row['bsflag']) === opTypeConst.Buy;
  const isSale = (row: TradeRow) => sideOf(row['bsflag']) === opTypeConst.Sale;
  // Makes a sum out of a test on the row, so amountOf, which may ask for a price, runs only for
  // rows that pass.
  const amount = (passes: (row: TradeRow) => boolean) => (row: TradeRow) => (passes(row) ? amountOf(host, row) : 0);
  const quoteOf = ({ market, stkcode }: TradeRow) => host.cache.quote(textOf(market), textOf(stkcode));
  const atLimit = (field: 'maxrisevalue' | 'maxdownvalue') => (row: TradeRow) => {
    const quote = quoteOf(row);
    // A last price of 0 or none counts as not at the limit, even where the limit is 0 or missing
    // too.
    return quote?.lastprice && quote.lastprice === quote[field] ? numberOf(row['qty']) || 0 : 0;
  };
  return {
    label: '指令下达',
    sums: {
      ...{ buys: amount(isBuy), sales: amount(isSale), net: (row) => (row['bsflag'] ? netOf(host, row) : 0) },
      normalBuys: amount((row) => !isOnMargin(row) && isBuy(row)),
      normalSales: amount((row) => !isOnMargin(row) && isSale(row)),
      // A row without bsflag would come out of netOf as a sale, so it is kept at 0.
      normalNet: (row) => (row['bsflag'] && !isOnMargin(row) ? netOf(host, row) : 0),
      marginBuys: amount((row) => isOnMargin(row) && isBuy(row)),
      marginSales: amount((row) => isOnMargin(row) && isSale(row)),
      marginNet: (row) => (isOnMargin(row) ? netOf(host, row) : 0),
      // Adds up to the number of rows on margin, which the split totals name in needs.
      onMargin: (row) => Number(isOnMargin(row)),
      ...{ quantity: (row) => numberOf(row['qty']) || 0, up: atLimit('maxrisevalue'), down: atLimit('maxdownvalue') },
    },
    totals: [
      ...[total('买入金额', 'buys'), total('卖出金额', 'sales'), total('轧差', 'net')],
      // without rows on margin the others are all there are
      ...[total('普通买入', 'normalBuys', 'onMargin'), total('普通卖出', 'normalSales', 'onMargin')],
      ...[total('普通轧差', 'normalNet', 'onMargin'), total('两融买入', 'marginBuys', 'onMargin')],
      ...[total('两融卖出', 'marginSales', 'onMargin'), total('两融轧差', 'marginNet', 'onMargin')],
      ...[
        { label: '总数量', sum: 'quantity' },
        { label: '涨停数量', sum: 'up', needs: 'up' },
      ],
      { label: '跌停数量', sum: 'down', needs: 'down' },
    ],
    cellClass(field, row) {
      if (field === 'instrtype') return `${row['goesWithout'] ? 'yellow' : 'white'} text-left`;
      if (field !== 'business') return '';
      return `${businessProps[textOf(row['bsflag'])]?.color || 'white'} text-left`;
    },
  };
}
