import {
  type Ask,
  isHKMarket,
  numberOf,
  PB_LBM,
  processLog,
  round,
  type TradeCache,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { observable, runInAction } from 'mobx';

/** Hong Kong's prices move in steps that grow with them: so many for each kind of security. */
export class HKPriceSteps {
  private readonly bands = observable.box<readonly TradeRow[]>([], { deep: false });
  private loading: Promise<void> | undefined;

  constructor(
    private readonly ask: Ask,
    private readonly cache: Pick<TradeCache, 'stock'>,
  ) {}

  /** Once, unless it fails. */
  load(): Promise<void> {
    this.loading ??= this.ask(PB_LBM.QUERY_HK_PRICE_DIFFERENCES, {}).then(({ errcode, errmsg, data }) => {
      if (!errcode && data.length) return runInAction(() => this.bands.set(data));
      processLog.warn('[HKPriceSteps] none are known', errcode, errmsg);
      this.loading = undefined;
    });
    return this.loading;
  }

  /** Exchanges change them from a day on. Where nobody has needed them, nobody asks. It throws when they didn't come. */
  async renew(): Promise<void> {
    if (!this.bands.get().length) return;
    this.loading = undefined;
    await this.load();
    if (!this.loading) throw new Error('the price steps of Hong Kong are those of the day before');
  }

  /** The step at a price; 0 elsewhere, and where none is known. */
  of(market: string, stkcode: string, price: unknown): number {
    if (!isHKMarket(market)) return 0;
    const kind = textOf((this.cache.stock(market, stkcode) as TradeRow | undefined)?.['hk_stktype']);
    const value = numberOf(price);
    const band = this.bands
      .get()
      .find(
        ({ hk_stktype, startprice, endprice }) =>
          textOf(hk_stktype) === kind && numberOf(startprice) < value && value <= numberOf(endprice),
      );
    return round(numberOf(band?.['priceunit']) || 0, 3);
  }
}
