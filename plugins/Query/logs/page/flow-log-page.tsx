/*
 * Shows the flow log as a page with one list panel.
 */
import { ListPanel } from '@ob/ui';
import { queryPage } from '../../page/query-host';
import { flowLog } from '../common/flow-log';

export default function FlowLogPage() {
  return <ListPanel page={queryPage('flowLog', flowLog)} />;
}
