import { User } from '@ob/renderer';
import { processLog, syncRequests, type TradeRow } from '@ob/trade';
import { toast } from '@ob/ui';
import { tradeCacheStore } from './trade-data';
import { tradeRequestService } from './trade-requests';

/**
 * Has the firm fetch accounts' records from its counters, and ends when all have answered. What is new comes as pushes; the
 * user is told when some can't.
 */
export async function syncAccounts({ tradeType, datafilter }: { tradeType?: string; datafilter?: number } = {}) {
  const requests = syncRequests(tradeCacheStore.getAsset(), User.VELTA_SERVER_GROUP, tradeType);
  const ask = (request: TradeRow) =>
    new Promise<string>((resolve) =>
      tradeRequestService.syncData(request, (error) => {
        if (error) processLog.error('[syncAccounts] records may be old', request, error.errmsg);
        resolve(error ? error.errmsg || '原因未知' : '');
      }),
    );
  const answers = requests.map((request) => ask(datafilter === undefined ? request : { ...request, datafilter }));
  const faults = (await Promise.all(answers)).filter((fault) => fault !== '');
  if (!faults.length) return;
  const who = faults.length === requests.length ? '账户' : `${faults.length}个账户`;
  toast({ type: 'warning', content: `${who}未能从柜台同步，所示记录可能不是最新：${faults[0]}` });
}
