import { numberOf, processLog, round, type TradeRow } from '@ob/trade';

const PLACES = 3;

/** Rates at which bonds count as standard bonds, by market and code joined by ":". Loaded when somebody needs them. */
export class ExchangeRates {
  readonly rows = new Map<string, number>();
  private loading: Promise<void> | undefined;

  /** `load` gives the whole list, or nothing when it can't be had now. */
  constructor(private readonly load: () => Promise<readonly TradeRow[] | undefined>) {}

  get(market: string, stkcode: string): number | undefined {
    return this.rows.get(`${market}:${stkcode}`);
  }

  /** Once: only a load that failed is made again. */
  queryExchrateFromServer(): Promise<void> {
    this.loading ??= this.fill();
    return this.loading;
  }

  private async fill(): Promise<void> {
    const rows = await this.load().catch((error) => void processLog.error('[queryExchrateFromServer]', error));
    if (!rows) this.loading = undefined;
    for (const { market, stkcode, exchrate } of rows ?? []) {
      this.rows.set(`${market}:${stkcode}`, round(numberOf(exchrate), PLACES));
    }
  }
}
