import { ListPanel } from '@ob/ui';
import { queryPage } from '../../page/query-host';
import { bankTransfers } from '../common/money-flows';

export default function BankTransfersPage() {
  return <ListPanel page={queryPage('bankTransfers', bankTransfers)} />;
}
