/*
 * Shows the movements on special lending contracts, described for the query host.
 */
import { ListPanel } from '@ob/ui';
import { queryPage } from '../../page/query-host';
import { specialFlows } from '../common/special-flows';

export default function SpecialFlowsPage() {
  return <ListPanel page={queryPage('specialFlows', specialFlows)} />;
}
