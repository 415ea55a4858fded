/*
 * Shows the RTGS settlements in a list panel, under the id `settlements`.
 */
import { ListPanel } from '@ob/ui';
import { queryPage } from '../../page/query-host';
import { settlements } from '../common/settlements';

export default function SettlementsPage() {
  return <ListPanel page={queryPage('settlements', settlements)} />;
}
