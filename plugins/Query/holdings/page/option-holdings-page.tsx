/*
 * Shows the list of option holdings in one panel and calls useSecurities for 'options' beside it.
 */
import { ListPanel } from '@ob/ui';
import { queryPage } from '../../page/query-host';
import { useSecurities } from '../../page/use-securities';
import { optionHoldings } from '../common/option-holdings';

export default function OptionHoldingsPage() {
  useSecurities('options');
  return <ListPanel page={queryPage('optionHoldings', optionHoldings)} />;
}
