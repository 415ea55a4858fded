/*
 * Shows numbers in the draw and lots that won as two tabs of one page.
 */
import { QueryTabs } from '../../page/query-tabs';
import { subscriptionNumbers, winningLots } from '../common/rollovers';

const tabs = [
  { label: '申购配号', describe: subscriptionNumbers },
  { label: '中签流水', describe: winningLots },
];

export default function NewIssuesPage() {
  return <QueryTabs id="newIssues" label="申购配号" tabs={tabs} />;
}
