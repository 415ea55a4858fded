/*
 * Shows the flows of money in a list panel, under the id `fundFlows`.
 */
import { ListPanel } from '@ob/ui';
import { queryPage } from '../../page/query-host';
import { fundFlows } from '../common/money-flows';

export default function FundFlowsPage() {
  return <ListPanel page={queryPage('fundFlows', fundFlows)} />;
}
