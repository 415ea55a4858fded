/*
 * Brings the 'options' securities into use, then shows the option statistics in a list panel.
 */
import { ListPanel } from '@ob/ui';
import { queryPage } from '../../page/query-host';
import { useSecurities } from '../../page/use-securities';
import { optionStatistics } from '../common/statistics';

export default function OptionStatisticsPage() {
  // A hook, so it has to run on each render, before the return.
  useSecurities('options');
  return <ListPanel page={queryPage('optionStatistics', optionStatistics)} />;
}
