/*
 * Shows the list of fund holdings in one panel and calls useSecurities for 'funds' beside it.
 */
import { ListPanel } from '@ob/ui';
import { queryPage } from '../../page/query-host';
import { useSecurities } from '../../page/use-securities';
import { fundHoldings } from '../common/fund-holdings';

export default function FundHoldingsPage() {
  useSecurities('funds');
  return <ListPanel page={queryPage('fundHoldings', fundHoldings)} />;
}
