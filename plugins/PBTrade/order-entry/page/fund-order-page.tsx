import type { MenuPageProps } from '../../screens/page/menu-pages';
import { fundTabs } from '../common/fund-orders';
import type { OrderModel } from '../common/order-model';
import { OrderBook } from './book/order-book';
import { fundHost } from './fund-desk';
import { FundFacts } from './fund-facts';
import { FundLists } from './fund-lists';
import { OrderPage, type OrderPageParts } from './order-page';

const parts: OrderPageParts = {
  catalog: 'fund',
  tabs: fundTabs,
  hostOf: fundHost,
  Book: FundBook,
  details: (order) => <FundFacts order={order} />,
  Lists: FundLists,
};

/** An issuer makes the price himself: none is clicked into a request to him. */
function FundBook({ order }: { order: OrderModel }) {
  return <OrderBook source={order} target={order.business.isRequest ? undefined : order} />;
}

/** Funds, on the exchange and from their issuers. */
export default function FundOrderPage({ isShown }: MenuPageProps) {
  return <OrderPage parts={parts} isShown={isShown} />;
}
