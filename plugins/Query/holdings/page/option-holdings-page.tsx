import { ListPanel } from '@ob/ui';
import { queryPage } from '../../page/query-host';
import { optionHoldings } from '../common/option-holdings';

export default function OptionHoldingsPage() {
  return <ListPanel page={queryPage('optionHoldings', optionHoldings)} />;
}
