import { ListPanel } from '@ob/ui';
import { queryPage } from '../../page/query-host';
import { fundHoldings } from '../common/fund-holdings';

export default function FundHoldingsPage() {
  return <ListPanel page={queryPage('fundHoldings', fundHoldings)} />;
}
