/*
 * Shows the Shanghai agreed repos in a panel, described for the query host.
 */
import { ListPanel } from '@ob/ui';
import { queryPage } from '../../page/query-host';
import { shanghaiRepos } from '../common/repo-contracts';

export default function ShanghaiReposPage() {
  return <ListPanel page={queryPage('shanghaiRepos', shanghaiRepos)} />;
}
