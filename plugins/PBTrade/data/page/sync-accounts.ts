import { User } from '@ob/renderer';
import { syncRequests } from '../common/synced-accounts';
import { tradeCacheStore } from './trade-data';
import { tradeRequestService } from './trade-requests';

/** Has the firm fetch accounts' records from its counters. What is new there comes as pushes. */
export function syncAccounts({ tradeType, datafilter }: { tradeType?: string; datafilter?: number } = {}): void {
  for (const request of syncRequests(tradeCacheStore.getAsset(), User.VELTA_SERVER_GROUP, tradeType)) {
    tradeRequestService.syncData(datafilter === undefined ? request : { ...request, datafilter });
  }
}
