/*
 * Shows the fund deliveries in a list panel, on the page registered as `fundDeliveries`.
 */
import { ListPanel } from '@ob/ui';
import { queryPage } from '../../page/query-host';
import { fundDeliveries } from '../common/fund-deliveries';

export default function FundDeliveriesPage() {
  return <ListPanel page={queryPage('fundDeliveries', fundDeliveries)} />;
}
