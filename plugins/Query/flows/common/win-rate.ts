import { formatSecondToTime, type TradeRow, textOf } from '@ob/trade';

// What was dealt in one security, from which the rate of gains is worked out.

export const deliveryColumns = [
  { title: 'tradeDate', label: '成交日期', width: 90 },
  { title: 'tradeTime', label: '成交时间', width: 90 },
  { title: 'businessFlag', label: '业务标志', width: 120 },
  { title: 'businessPrice', label: '成交价格', width: 100 },
  { title: 'adjBusinessPrice', label: '复权成交价格', width: 110 },
  { title: 'businessAmount', label: '成交数量', width: 110 },
  { title: 'businessBalance', label: '成交金额', width: 130 },
];

/** Deliveries as rows. `flagName` tells what a business flag is called. */
export function deliveryRows(delivers: readonly TradeRow[], flagName: (flag: string) => string): TradeRow[] {
  return delivers.map((record, index) => {
    const { tradeDate, tradeTime, businessFlag, adjBusinessPrice } = record;
    return {
      ...record,
      kid: `${textOf(tradeDate)}-${textOf(tradeTime)}-${index}`,
      tradeTime: textOf(tradeTime) && formatSecondToTime(textOf(tradeTime)),
      businessFlag: flagName(textOf(businessFlag)) || textOf(businessFlag),
      adjBusinessPrice: textOf(adjBusinessPrice),
    };
  });
}

/** A delivery as the report takes it. */
export const deliveryOf = (flow: TradeRow): TradeRow => ({
  ...{ tradeDate: flow['init_date'], tradeTime: flow['exchange_time'], businessFlag: flow['business_flag'] },
  ...{ businessPrice: flow['business_price'], businessAmount: flow['business_amount'] },
  businessBalance: flow['business_balance'],
});
