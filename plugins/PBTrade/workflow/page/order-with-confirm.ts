import { businessProps, numberOf, opTypeConst, systemClock, type TradeRow, textOf } from '@ob/trade';
import { followOutcomes, tellOutcomes, toast } from '@ob/ui';
import { withCompliance } from '../../confirm-popups/common/compliance';
import { type ConfirmationRequest, openConfirmation } from '../../confirm-popups/page/open-confirmation';
import { doubtAbout, orderHost, targetOrders } from '../../confirm-popups/page/send-order';
import { tradeCacheStore } from '../../data/page/trade-data';
import { signedForReits } from '../../disclosures/page/disclosures';
import { orderMoney } from '../../rules/common/order-money';
import { orderRows, type RowOrderHost, type RowOrders as Sent } from '../common/order-rows';
import { exchangeHost } from './exchange-host';

export interface RowOrders extends Sent, Omit<ConfirmationRequest, 'rows' | 'isOptional' | 'tryRow' | 'confirmed'> {}

const host: RowOrderHost<RowOrders> = {
  ...{ clock: systemClock, exchange: exchangeHost, unanswered: new Set(), isSigned: signedForReits, doubtAbout },
  checked,
  trace: (rows) => orderHost.trace(rows),
  day: () => orderHost.day!(),
  placedSince: () => targetOrders.placedSince(),
  ask: (orders, answer) =>
    openConfirmation({ label: orders.caption, isKeptOpen: orders.pace !== undefined, ...orders, ...answer }),
  hint: (content) => void toast({ type: 'info', content }),
  follow: followOutcomes,
};

/** What the compliance service is asked about. Nothing is seen of that: who presses again would get two questions, and order twice. */
const underCheck = new Set<unknown>();

/** The compliance service is asked with what a row comes to, which the confirmation reckons anew. */
async function checked(rows: readonly TradeRow[]): Promise<readonly TradeRow[] | undefined> {
  const kids = rows.flatMap(({ kid }) => kid ?? []);
  if (kids.some((kid) => underCheck.has(kid))) {
    host.hint('上一次的合规检查尚未完成，本次未下达，请稍候');
    return undefined;
  }
  const orders = rows.map((row) => ({ ...row, money: row['money'] ?? worthOf(row) }));
  for (const kid of kids) underCheck.add(kid);
  const { isCancelOrder, riskData } = await orderHost.checkCompliance(orders).finally(() => {
    for (const kid of kids) underCheck.delete(kid);
  });
  if (isCancelOrder) return undefined;
  if (!riskData.length) return rows;
  const told = withCompliance(orders, riskData);
  return rows.map((row, at) => {
    const { serialNum, pellmarStatus } = told[at]!;
    return { ...row, serialNum, pellmarStatus };
  });
}

function worthOf(row: TradeRow): number {
  const [market, stkcode, bsflag] = ['market', 'stkcode', 'bsflag'].map((name) => textOf(row[name]));
  const order = { market, stkcode, price: numberOf(row['price']) || 0, qty: numberOf(row['qty']) || 0 };
  return orderMoney(tradeCacheStore, order, { isSale: businessProps[bsflag!]?.opType === opTypeConst.Sale });
}

/**
 * Orders something for each ticked row, and tells once what became of them. Gives those that need nothing more, as the list
 * knows them: a row may stand for a `holding`, or for several.
 */
export async function orderWithConfirm(orders: RowOrders): Promise<readonly TradeRow[]> {
  const outcomes = tellOutcomes(orders.caption, await orderRows(host, orders));
  return outcomes.flatMap<TradeRow>((row) => (row['holding'] ?? row) as TradeRow | TradeRow[]);
}
