import { ListPanel } from '@ob/ui';
import { queryPage } from '../../page/query-host';
import { pledgeLibrary } from '../common/pledge-library';

export default function PledgeLibraryPage() {
  return <ListPanel page={queryPage('pledgeLibrary', pledgeLibrary)} />;
}
