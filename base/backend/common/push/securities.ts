import { processLog } from '../../../core/common/process-log';
import { isRecord, type TradeRow, textOf } from '../../../core/common/trade/row';
import { type ToldSecurity, toldSecurities } from '../../../core/common/trade/told-securities';
import { marketType } from '../../../core/common/vocabulary/codes';

const IPO_SUBSCRIPTION = '0D';
const exchanges: Readonly<Record<string, string>> = { ss: marketType.sh, sz: marketType.sz };

/** What the trading window tells the push sides of securities, new issues and baskets. */
export class Securities {
  /** Read when the first record comes: only one of the push sides gets any. */
  private told: unknown;
  private stocks: ReadonlyMap<string, ToldSecurity> | undefined;
  private issues: readonly TradeRow[] = [];
  private baskets: readonly TradeRow[] = [];

  hear(type: string, payload: unknown): void {
    const values = isRecord(payload) ? payload : {};
    if (type === 'READY') {
      this.told = isRecord(values['CACHE']) ? values['CACHE']['stockInfo'] : undefined;
      this.stocks = undefined;
    } else if (type === 'CacheBasketInfoChangeNoneDetail') {
      this.baskets = listOf(payload);
      processLog.log('[dataHandler]', type);
    } else if (type === 'CacheIPOStockInfoChange') {
      this.issues = listOf(values['datas'] ?? payload);
      processLog.log('[dataHandler]', type);
    }
  }

  stockType(row: TradeRow): unknown {
    return this.stockOf(row)?.stktype ?? row['stktype'];
  }

  /** The name of a record's security; its code when nobody knows it. */
  nameOf(row: TradeRow): unknown {
    const { stkcode, bsflag } = row;
    const issue = bsflag === IPO_SUBSCRIPTION ? this.issues.find((one) => one['stkcode'] === stkcode) : undefined;
    return issue?.['stkname'] || this.stockOf(row)?.name || row['stkname'] || stkcode;
  }

  /** A basket's own name, or that of the security whose code and exchange its identifier is. */
  basketNameOf(row: TradeRow): string {
    const id = textOf(row['bastketid']);
    if (!id) return '';
    const basket = this.baskets.find(({ indexid }) => textOf(indexid) === id);
    if (basket) return textOf(basket['indexname']);
    const market = id.length === 8 ? exchanges[id.slice(6).toLowerCase()] : undefined;
    return (market && this.stockOf({ market, stkcode: id.slice(0, 6) })?.name) || '';
  }

  private stockOf({ market, stkcode }: TradeRow) {
    this.stocks ??= toldSecurities(this.told);
    return this.stocks.get(`${market}:${stkcode}`);
  }
}

function listOf(value: unknown): TradeRow[] {
  return Array.isArray(value) ? value : [];
}
