/*
 * Shows the statistics of spot trades in a list panel, with no securities asked for first.
 */
import { ListPanel } from '@ob/ui';
import { queryPage } from '../../page/query-host';
import { spotStatistics } from '../common/statistics';

export default function SpotStatisticsPage() {
  return <ListPanel page={queryPage('spotStatistics', spotStatistics)} />;
}
