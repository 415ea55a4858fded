import { formatMoneyDefault, formatQty, textOf } from '@ob/trade';
import type { OrderRow } from '../../rules/common/order-form';
import { isSelling } from '../../rules/common/sides';

export interface OrderTotal {
  /** How many of its rows have a quantity. */
  count: number;
  qty: number;
  money: number;
}

/** What a form comes to for all its accounts. A rebalancing buys for some and sells for others, and these don't add up. */
export function totalsOf(rows: readonly OrderRow[]): Record<'all' | 'bought' | 'sold', Readonly<OrderTotal>> {
  const [all, bought, sold] = [0, 1, 2].map((): OrderTotal => ({ count: 0, qty: 0, money: 0 })) as [
    OrderTotal,
    OrderTotal,
    OrderTotal,
  ];
  for (const { opType, qty, money, isHasError } of rows) {
    // it can't go out
    if (isHasError) continue;
    for (const total of [all, isSelling(String(opType)) ? sold : bought]) {
      total.count += Number(qty > 0);
      total.qty += qty || 0;
      total.money += money || 0;
    }
  }
  return { all, bought, sold };
}

/** What an account has of it, and on which side where that differs. Issuers of funds are asked for an amount. */
export function orderedOf(order: OrderRow | undefined, unit: string, isRebalancing: boolean): string {
  const side = isRebalancing ? (isSelling(textOf(order?.['opType'])) ? '卖 ' : '买 ') : '';
  if (order?.qty) return `${side}${formatQty(order.qty)} ${unit}`;
  return order?.['isHasError'] === false && order.money ? `${formatMoneyDefault(order.money, 0)} 元` : '—';
}
