import type { MenuPageProps } from '../../screens/page/menu-pages';
import { fundTabs } from '../common/fund-orders';
import { fundHost } from './fund-desk';
import { OrderPage, type OrderPageParts } from './order-page';

const parts: OrderPageParts = { catalog: 'fund', tabs: fundTabs, hostOf: fundHost };

/** Funds, on the exchange and from their issuers. */
export default function FundOrderPage({ isShown }: MenuPageProps) {
  return <OrderPage parts={parts} isShown={isShown} />;
}
