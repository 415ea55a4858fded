import { User } from '@ob/renderer';
import { processLog, type TradeRow } from '@ob/trade';
import { syncRequests } from '../common/synced-accounts';
import { tradeCacheStore } from './trade-data';
import { tradeRequestService } from './trade-requests';

/** Has the firm fetch accounts' records from its counters, and ends when all have answered. What is new comes as pushes. */
export async function syncAccounts({ tradeType, datafilter }: { tradeType?: string; datafilter?: number } = {}) {
  const requests = syncRequests(tradeCacheStore.getAsset(), User.VELTA_SERVER_GROUP, tradeType);
  const ask = (request: TradeRow) =>
    new Promise<void>((resolve) =>
      tradeRequestService.syncData(request, (error) => {
        if (error) processLog.error('[syncAccounts] records may be old', request, error.errmsg);
        resolve();
      }),
    );
  await Promise.all(requests.map((request) => ask(datafilter === undefined ? request : { ...request, datafilter })));
}
