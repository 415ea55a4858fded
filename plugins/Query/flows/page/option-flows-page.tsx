/*
 * Shows the option clearing flows in a list panel, under the id `optionFlows`.
 */
import { ListPanel } from '@ob/ui';
import { queryPage } from '../../page/query-host';
import { optionFlows } from '../common/option-flows';

export default function OptionFlowsPage() {
  return <ListPanel page={queryPage('optionFlows', optionFlows)} />;
}
