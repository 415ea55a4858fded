import { Exchange } from '../../../base/core/common/vocabulary/enums';
import type {
  GroupMeta,
  SecuId,
  StockAlert,
  StockGroup,
  SyncStockReq,
} from '../../../base/schema/common/quote/records';

// What users keep at the quote servers: lists of securities, and prices of which they want to hear.

const shanghai = (...codes: string[]): SecuId[] => codes.map((code) => ({ exchange: Exchange.SSE, code }));

const begun = (): StockGroup[] => [
  { id: '1', name: '自选股', version: 1, stocks: shanghai('600000', '600004') },
  { id: '2', name: '关注', version: 1, stocks: shanghai('510010') },
];

export class KeptStocks {
  private groups = begun();
  private readonly prices = new Map<string, StockAlert>();

  get meta(): GroupMeta[] {
    return this.groups.map(({ id, name, version, stocks }) => ({ id, name, version, count: stocks.length }));
  }

  get alerts(): StockAlert[] {
    return [...this.prices.values()];
  }

  /** Nothing for a group that there isn't. What was changed from an old version would undo what another one did since. */
  sync({ group: id, version, stocks }: SyncStockReq): StockGroup | undefined {
    const group = this.groups.find((one) => one.id === id);
    if (group && version === group.version) Object.assign(group, { stocks, version: version + 1 });
    return group;
  }

  /** False when these are not all of the groups. */
  resort(ids: readonly string[]): boolean {
    const sorted = ids.flatMap((id) => this.groups.find((one) => one.id === id) ?? []);
    const isWhole = sorted.length === this.groups.length && new Set(sorted).size === sorted.length;
    if (isWhole) this.groups = sorted;
    return isWhole;
  }

  setAlert(alert: StockAlert): void {
    const key = `${alert.id?.exchange}:${alert.id?.code}`;
    if (alert.above || alert.below) this.prices.set(key, alert);
    else this.prices.delete(key);
  }
}
