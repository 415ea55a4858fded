/*
 * Shows the special lending contracts in a list panel, described for the query host.
 */
import { ListPanel } from '@ob/ui';
import { queryPage } from '../../page/query-host';
import { specialContracts } from '../common/special-lending';

export default function SpecialContractsPage() {
  return <ListPanel page={queryPage('specialContracts', specialContracts)} />;
}
