/*
 * Shows the results of put-backs in a list panel, from the page that `queryPage` gives for their
 * description.
 */
import { ListPanel } from '@ob/ui';
import { queryPage } from '../../page/query-host';
import { putBackResults } from '../common/put-backs';

export default function PutBacksPage() {
  return <ListPanel page={queryPage('putBackResults', putBackResults)} />;
}
