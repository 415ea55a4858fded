import { numberOf, processLog, round, type TradeRow } from '@ob/trade';

const PLACES = 3;

/** Rates at which bonds count as standard bonds, by market and code joined by ":". Loaded when somebody needs them. */
export class ExchangeRates {
  readonly rows = new Map<string, number>();
  private loading: Promise<void> | undefined;
  /** Another day has begun since the login. */
  private isAnotherDay = false;

  /** `load` gives the whole list, or nothing when it can't be had now. `isAnew`: not as it was at the login. */
  constructor(private readonly load: (isAnew: boolean) => Promise<readonly TradeRow[] | undefined>) {}

  get(market: string, stkcode: string): number | undefined {
    return this.rows.get(`${market}:${stkcode}`);
  }

  /** Once: only a load that failed is made again. */
  queryExchrateFromServer(): Promise<void> {
    this.loading ??= this.fill();
    return this.loading;
  }

  /** Each day has its own. Those of the day before hold until they have come; it throws when they haven't. */
  async renew(): Promise<void> {
    this.isAnotherDay = true;
    this.loading = undefined;
    if (!this.rows.size) return;
    await this.queryExchrateFromServer();
    if (!this.loading) throw new Error('the rates of pledged bonds are those of the day before');
  }

  private async fill(): Promise<void> {
    const rows = await this.load(this.isAnotherDay).catch(
      (error) => void processLog.error('[queryExchrateFromServer]', error),
    );
    // no rates at all are no news of those that there were
    if (!rows || (!rows.length && this.rows.size)) {
      this.loading = undefined;
      return;
    }
    this.rows.clear();
    for (const { market, stkcode, exchrate } of rows) {
      this.rows.set(`${market}:${stkcode}`, round(numberOf(exchrate), PLACES));
    }
  }
}
