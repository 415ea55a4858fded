/*
 * Shows the gaps in specially lent securities, described for the query host.
 */
import { ListPanel } from '@ob/ui';
import { queryPage } from '../../page/query-host';
import { specialStockGaps } from '../common/special-lending';

export default function SpecialGapsPage() {
  return <ListPanel page={queryPage('specialStockGaps', specialStockGaps)} />;
}
