import { QueryTabs } from '../../page/query-tabs';
import { contractExtensions } from '../common/contract-extensions';
import { pledgeLibrary } from '../common/pledge-library';

const tabs = [
  { label: '质押库', describe: pledgeLibrary },
  { label: '两融合约展期', describe: contractExtensions },
];

/** What accounts have in pledge, and which of their contracts on margin end later than they did. */
export default function PledgeLibraryPage() {
  return <QueryTabs id="pledgeLibrary" label="质押库" tabs={tabs} />;
}
