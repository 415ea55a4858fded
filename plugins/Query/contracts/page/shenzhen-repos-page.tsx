/*
 * Shows the Shenzhen agreed repos, with columns that depend on the query host.
 */
import { ListPanel } from '@ob/ui';
import { queryPage } from '../../page/query-host';
import { shenzhenRepos } from '../common/repo-contracts';

export default function ShenzhenReposPage() {
  return <ListPanel page={queryPage('shenzhenRepos', shenzhenRepos)} />;
}
