import { ListPanel } from '@ob/ui';
import { queryPage } from '../../page/query-host';
import { optionStatistics } from '../common/statistics';

export default function OptionStatisticsPage() {
  return <ListPanel page={queryPage('optionStatistics', optionStatistics)} />;
}
