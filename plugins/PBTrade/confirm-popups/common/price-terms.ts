import type { Watched } from '@ob/trade';
import {
  type Clock,
  type Disposable,
  DisposableStore,
  numberOf,
  opTypeConst,
  PriceMode,
  type TradeCache,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { type IObservableValue, observable, runInAction } from 'mobx';
import type { RulesCache } from '../../rules/common/order-form';
import { realPriceType } from '../../rules/common/order-rows';
import { keepsProtectionPrice } from '../../rules/common/stock-checks';
import type { RowTerms } from './confirmation';
import { calcInstrPrice, type PriceParamStore } from './price-params';

// How the choice of a price reaches the rows, and keeps them in step with the market.

/** So long the first price of a row, or why there is none, is waited for. */
const PATIENCE = 3000;
/** Each price changes what is said of all rows: where there are more, prices are told together, after so many milliseconds. */
const FEW = 100;
const TOGETHER = 200;

/** The quotes of a confirmation's rows for as long as it is open. Who reads one hears of the next. */
export class RowQuotes implements Disposable {
  private readonly ticks = new Map<string, IObservableValue<number>>();
  /** Resolves when of each has come a price, or why there is none. */
  readonly told: Promise<unknown>;
  private readonly owned = new DisposableStore();

  constructor(
    private readonly cache: Pick<TradeCache, 'quote'>,
    follow: (stock: Watched, onQuote: () => void, onFault: () => void) => Disposable,
    rows: readonly TradeRow[],
    clock: Clock,
  ) {
    const told: Promise<void>[] = [];
    const heard = new Map<IObservableValue<number>, () => void>();
    const tell = () =>
      runInAction(() => {
        for (const [tick, resolve] of heard) {
          resolve();
          tick.set(tick.get() + 1);
        }
        heard.clear();
      });
    for (const row of rows) {
      const stock = { market: textOf(row['market']), stkcode: textOf(row['stkcode']) };
      const key = `${stock.market}:${stock.stkcode}`;
      if (this.ticks.has(key)) continue;
      const tick = observable.box(0);
      this.ticks.set(key, tick);
      const first = new Promise<void>((resolve) => {
        const hear = () => {
          const isFirst = !heard.size;
          heard.set(tick, resolve);
          if (rows.length <= FEW) tell();
          else if (isFirst) clock.after(TOGETHER, tell);
        };
        this.owned.add(follow(stock, hear, hear));
      });
      told.push(first);
    }
    this.told = Promise.all(told);
    const giveUp = () => {
      for (const tick of this.ticks.values()) if (!tick.get()) tick.set(1);
    };
    this.owned.add(clock.after(PATIENCE, () => runInAction(giveUp)));
  }

  /** Nothing has been heard yet: what is known of the security is from when somebody last looked at it. */
  readonly isAwaited = ({ market, stkcode }: TradeRow): boolean =>
    this.ticks.get(`${textOf(market)}:${textOf(stkcode)}`)?.get() === 0;

  readonly quote: TradeCache['quote'] = (market, stkcode) => {
    this.ticks.get(`${market}:${stkcode}`)?.get();
    return this.cache.quote(market, stkcode);
  };

  dispose(): void {
    this.owned.dispose();
  }
}

export interface ChosenPrice {
  readonly priceMode: string;
  readonly priceType?: string;
  readonly priceTypeSH?: string;
  readonly priceTypeSZ?: string;
  readonly priceTypeNT?: string;
}

/** An order row at the price that is chosen for it. Without a quote it keeps its own. */
export function pricedRow(quotes: Pick<TradeCache, 'quote'>, row: TradeRow, chosen: ChosenPrice): TradeRow {
  const { priceMode, priceTypeSH: pricetypesh, priceTypeSZ: pricetypesz, priceTypeNT: pricetypeNT } = chosen;
  const market = textOf(row['market']);
  const own = numberOf(row['price']) || 0;
  const price = priceMode === PriceMode.MARKET_PRICE ? worstPrice(quotes, row) : calcInstrPrice(quotes, row, chosen);
  const pricetype = realPriceType({ ...chosen, market });
  return { ...row, pricemode: priceMode, pricetype, pricetypesh, pricetypesz, pricetypeNT, price: price || own };
}

/** The market may go as far as the day's limit. */
function worstPrice(quotes: Pick<TradeCache, 'quote'>, row: TradeRow): number {
  const quote = quotes.quote(textOf(row['market']), textOf(row['stkcode']));
  const isSale = row['opType'] === opTypeConst.Sale;
  return numberOf(isSale ? quote?.maxdownvalue : quote?.maxrisevalue) || numberOf(quote?.lastprice) || 0;
}

export function oldQuoteWarning(quotes: Pick<TradeCache, 'quote'>, { market, stkcode }: TradeRow): string {
  return quotes.quote(textOf(market), textOf(stkcode))?.isOld ? '行情中断，价格未按最新行情校验' : '';
}

/** Each row is priced as it was chosen for its kind. */
export class PriceTerms implements RowTerms {
  /** What each row followed last: at a limit price the user goes on from there. */
  private readonly followed = new Map<unknown, unknown>();

  constructor(
    private readonly cache: RulesCache,
    private readonly store: PriceParamStore,
    private readonly quotes: Pick<TradeCache, 'quote'> & Partial<Pick<RowQuotes, 'isAwaited'>>,
    private readonly save: (choices: TradeRow) => void,
  ) {}

  applied(row: TradeRow): TradeRow {
    const { shMktPrice, szMktPrice, ntMktPrice } = this.store.choices;
    const ofMarket = { priceTypeSH: shMktPrice, priceTypeSZ: szMktPrice, priceTypeNT: ntMktPrice };
    const chosen = { ...this.store.paramsOf(row), ...ofMarket };
    const isLimit = chosen.priceMode === PriceMode.LIMIT_PRICE;
    const priced = pricedRow(this.quotes, isLimit ? this.begun(row) : row, chosen);
    if (chosen.priceMode === PriceMode.FOLLOW_PRICE) this.followed.set(row['kid'], priced['price']);
    return priced;
  }

  /** The row with the price from which a limit price is typed. */
  begun(row: TradeRow): TradeRow {
    return { ...row, price: this.followed.get(row['kid']) ?? row['price'] };
  }

  /** Who follows the market has to know where it is; who names the worst price that he takes, the day's limits. */
  faultOf(row: TradeRow): string {
    const [market, stkcode] = [textOf(row['market']), textOf(row['stkcode'])];
    const quote = this.quotes.quote(market, stkcode);
    // a price of its own is where the market was when it was placed, or bought
    const isKnown = quote !== undefined && numberOf(row['price']) > 0 && !this.quotes.isAwaited?.(row);
    if (row['pricemode'] === PriceMode.FOLLOW_PRICE && !isKnown) return '行情尚未到达，不能按跟盘价下达';
    if (row['pricemode'] !== PriceMode.MARKET_PRICE) return '';
    const security = this.cache.stock(market, stkcode);
    // others go without it, but not as if they were for nothing
    const isReckoned = quote !== undefined || !keepsProtectionPrice({ cache: this.cache, input: { market }, security });
    return isReckoned && numberOf(row['price']) > 0 ? '' : '行情尚未到达，不能按市价下达';
  }

  warningOf(row: TradeRow): string {
    return oldQuoteWarning(this.quotes, row);
  }

  get refusal(): string {
    return this.store.preventDoOrder ? this.store.tips : '';
  }

  get tips(): string {
    return this.store.tips;
  }

  get choice(): string {
    return JSON.stringify(this.store.choices);
  }

  agreed(): void {
    this.save(this.store.choices);
  }
}
