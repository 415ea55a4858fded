/*
 * Puts the fund order page together from its tabs, host, facts and lists, and leaves the rest to
 * OrderPage. The parts are built once outside the component, so each render passes the same
 * object.
 */
import type { MenuPageProps } from '@ob/renderer';
import { fundTabs } from '../common/fund-orders';
import { fundHost } from './fund-desk';
import { FundFacts } from './fund-facts';
import { fundIssuers } from './fund-issuers';
import { FundLists } from './fund-lists';
import { OrderPage, type OrderPageParts } from './order-page';

const parts: OrderPageParts = {
  catalog: 'fund',
  tabs: fundTabs(fundIssuers),
  hostOf: fundHost,
  details: (order) => <FundFacts order={order} />,
  Lists: FundLists,
};

/** Funds, on the exchange and from their issuers. */
export default function FundOrderPage({ isShown }: MenuPageProps) {
  return <OrderPage parts={parts} isShown={isShown} />;
}
