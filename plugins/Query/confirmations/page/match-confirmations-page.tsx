/*
 * Shows the confirmations of matches in two tabs, funds over the counter and securities on
 * exchanges, where each tab builds its list through describe with download tools of its own kind,
 * 'fund' or 'instock'.
 */
import { QueryTabs } from '../../page/query-tabs';
import { useSecurities } from '../../page/use-securities';
import { fundMatchConfirmations, stockMatchConfirmations } from '../common/confirmation-lists';
import { ConfirmationSettings, confirmationHost, confirmationTools } from './confirmation-tools';

const tabs = [
  { label: '场外基金', describe: () => fundMatchConfirmations(confirmationHost, confirmationTools('fund')) },
  { label: '场内证券', describe: () => stockMatchConfirmations(confirmationHost, confirmationTools('instock')) },
];

/** Confirmations of what was matched. */
export default function MatchConfirmations() {
  useSecurities('funds');
  return <QueryTabs id="matchConfirmations" label="成交确认单" tabs={tabs} tools={<ConfirmationSettings />} />;
}
