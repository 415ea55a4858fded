import { accountNameOf, businessProps, formatQty, numberOf, type TradeRow, textOf } from '@ob/trade';
import { tradeCacheStore } from '../../data/page/trade-data';

const MOST = 3;

/**
 * The first of these orders, as a question tells them: rows change places, and who has hit another one than he meant has to see
 * it before he says yes.
 */
export function namedFew(orders: readonly TradeRow[], termsOf?: (order: TradeRow) => string): string {
  const names = orders.slice(0, MOST).map((order) => {
    const { projectid, bsflag, stkname, stkcode, orderqty, qty } = order;
    const quantity = numberOf(orderqty ?? qty) > 0 ? formatQty(orderqty ?? qty) : '';
    const side = businessProps[textOf(bsflag)]?.text;
    return [accountNameOf(tradeCacheStore.asset(projectid)), side, stkname, stkcode, quantity, termsOf?.(order)]
      .map(textOf)
      .filter(Boolean)
      .join(' ');
  });
  return `${names.join('、')}${orders.length > MOST ? '等' : ''}`;
}
