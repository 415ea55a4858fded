/*
 * Shows the confirmations of fund orders in a single tab, whose download tools are of the kind
 * 'order' and whose folder setting is the one the match confirmations use too.
 */
import { QueryTabs } from '../../page/query-tabs';
import { useSecurities } from '../../page/use-securities';
import { fundOrderConfirmations } from '../common/confirmation-lists';
import { ConfirmationSettings, confirmationHost, confirmationTools } from './confirmation-tools';

const tabs = [
  { label: '场外基金', describe: () => fundOrderConfirmations(confirmationHost, confirmationTools('order')) },
];

/** Confirmations of orders. */
export default function OrderConfirmationPanel() {
  useSecurities('funds');
  return <QueryTabs id="orderConfirmations" label="委托确认单" tabs={tabs} tools={<ConfirmationSettings />} />;
}
