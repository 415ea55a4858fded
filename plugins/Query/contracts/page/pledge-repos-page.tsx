/*
 * Shows the pledged repos in a list panel, described for the query host.
 */
import { ListPanel } from '@ob/ui';
import { queryPage } from '../../page/query-host';
import { pledgeRepos } from '../common/repo-contracts';

export default function PledgeReposPage() {
  return <ListPanel page={queryPage('pledgeRepos', pledgeRepos)} />;
}
