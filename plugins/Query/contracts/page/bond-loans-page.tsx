/*
 * Shows the bond loans and hands in `pledgeCell` to draw what is pledged.
 */
import { ListPanel, pledgeCell } from '@ob/ui';
import { queryPage } from '../../page/query-host';
import { bondLoans } from '../common/repo-contracts';

export default function BondLoansPage() {
  return <ListPanel page={queryPage('bondLoans', (host) => bondLoans(host, pledgeCell))} />;
}
