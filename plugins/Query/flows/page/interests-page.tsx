/*
 * Shows interest on bonds and interest on stocks as two tabs of one page.
 */
import { QueryTabs } from '../../page/query-tabs';
import { bondInterests, stockInterests } from '../common/rollovers';

const tabs = [
  { label: '债券兑息兑付', describe: bondInterests },
  { label: '股票兑息', describe: stockInterests },
];

export default function InterestsPage() {
  return <QueryTabs id="interests" label="兑息兑付" tabs={tabs} />;
}
