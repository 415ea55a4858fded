import { User } from '@ob/renderer';
import { SYNC_ACCT_DATAFILTER, textOf } from '@ob/trade';
import { RefreshBtn } from '@ob/ui';
import { tradeCacheStore } from '../../data/page/trade-data';
import { tradeRequestService } from '../../data/page/trade-requests';

export interface SyncButtonProps {
  datafilter?: number;
  /** Names a list that may refresh by itself. */
  refreshSource?: string;
  /** What else is to be asked for. */
  onRefresh?(): void;
}

/** Has the firm fetch the accounts' records from its counters. What is new there comes as pushes. */
export function SyncButton(props: SyncButtonProps) {
  const { datafilter = SYNC_ACCT_DATAFILTER.FILTER_ORDER_AND_MATCH, refreshSource, onRefresh } = props;
  const refresh = () => {
    syncAccounts(datafilter);
    onRefresh?.();
  };
  return <RefreshBtn onClick={refresh} {...(refreshSource && { refreshSource })} />;
}

function syncAccounts(datafilter: number): void {
  const groups = new Map(User.VELTA_SERVER_GROUP.map(({ projectid, servergroup }) => [textOf(projectid), servergroup]));
  for (const { projectid, fundid, fundacct } of tradeCacheStore.getAsset()) {
    const servergroup = groups.get(textOf(projectid));
    if (servergroup !== undefined) tradeRequestService.syncData({ fundid, fundacct, servergroup, datafilter });
  }
}
