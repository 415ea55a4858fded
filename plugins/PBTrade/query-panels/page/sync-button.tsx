import { User } from '@ob/renderer';
import { SYNC_ACCT_DATAFILTER, textOf } from '@ob/trade';
import { RefreshBtn } from '@ob/ui';
import { tradeCacheStore } from '../../data/page/trade-data';
import { tradeRequestService } from '../../data/page/trade-requests';

/** Has the firm fetch the accounts' records from its counters. What is new there comes as pushes. */
export function SyncButton({ datafilter = SYNC_ACCT_DATAFILTER.FILTER_ORDER_AND_MATCH }: { datafilter?: number }) {
  return <RefreshBtn onClick={() => syncAccounts(datafilter)} />;
}

function syncAccounts(datafilter: number): void {
  const groups = new Map(User.VELTA_SERVER_GROUP.map(({ projectid, servergroup }) => [textOf(projectid), servergroup]));
  for (const { projectid, fundid, fundacct } of tradeCacheStore.getAsset()) {
    const servergroup = groups.get(textOf(projectid));
    if (servergroup !== undefined) tradeRequestService.syncData({ fundid, fundacct, servergroup, datafilter });
  }
}
