import { SYNC_ACCT_DATAFILTER } from '@ob/trade';
import { RefreshBtn } from '@ob/ui';
import { syncAccounts } from '../../data/page/sync-accounts';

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
    void syncAccounts({ datafilter });
    onRefresh?.();
  };
  return <RefreshBtn onClick={refresh} {...(refreshSource && { refreshSource })} />;
}
