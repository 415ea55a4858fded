import { ListPanel } from '@ob/ui';
import { queryPage } from '../../page/query-host';
import { bondLoans } from '../common/repo-contracts';

export default function BondLoansPage() {
  return <ListPanel page={queryPage('bondLoans', bondLoans)} />;
}
