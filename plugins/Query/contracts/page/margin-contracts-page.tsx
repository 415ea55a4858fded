/*
 * Shows the margin contracts in a list panel, on the host that `queryPage` provides.
 */
import { ListPanel } from '@ob/ui';
import { queryPage } from '../../page/query-host';
import { marginContracts } from '../common/margin-contracts';

export default function MarginContractsPage() {
  return <ListPanel page={queryPage('marginContracts', marginContracts)} />;
}
