import { PBDicts as F, order_status_const, type TradeRow, textOf } from '@ob/trade';
import type { RecentRequests } from '../../data/common/recent-requests';
import type { TradeCacheStore } from '../../data/common/trade-cache-store';
import type { OrderEnd } from './cancel-reorder';

const { complete, hasSettled, completeRevoke, parisRevoke, wasteOrder } = order_status_const;
const filled = new Set<string>([complete, hasSettled]);
const cancelled = new Set<string>([completeRevoke, parisRevoke, wasteOrder]);

/** What becomes of orders. Until one has come the line of its request stands for it. */
export class OrderEnds {
  constructor(
    private readonly cache: Pick<TradeCacheStore, 'getOrder' | 'ordersOf'>,
    private readonly recent: Pick<RecentRequests, 'instrsOf'>,
  ) {}

  /** What has come of a line of a request that went out just now. */
  ofLine(line: string): readonly TradeRow[] {
    return this.recent.instrsOf(line).flatMap((kid) => this.cache.ordersOf(kid));
  }

  ordersFor(kid: string): readonly TradeRow[] {
    const order = this.cache.getOrder(kid);
    return order ? [order] : this.ofLine(kid);
  }

  /** Of a line several orders may come: it was cancelled when none of them is open, or was filled. */
  endOf(kid: string): OrderEnd {
    const statuses = this.ordersFor(kid).map((order) => textOf(order[F.FN_ORDERSTATUS]));
    const hasEnded = (status: string) => filled.has(status) || cancelled.has(status);
    if (!statuses.length || !statuses.every(hasEnded)) return 'open';
    return statuses.some((status) => filled.has(status)) ? 'filled' : 'cancelled';
  }
}
