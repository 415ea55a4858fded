import type { CachedQuote } from '@ob/trade';
import {
  Constants,
  followedPrice,
  isBondStkType,
  isBuyBackStkType,
  isHKMarket,
  marketType,
  numberOf,
  opTypeConst,
  PriceMode,
  PriceType,
  type TradeCache,
  type TradeRow,
  textOf,
  withinLimits,
} from '@ob/trade';
import { action, computed, makeObservable, observableRef } from 'mobx';
import type { RulesCache } from '../../rules/common/order-form';
import type { PopupKey } from './popup-keys';

// How the rows of a confirmation are priced when they become orders, and what is told of each way.

/** The refusals stand in one table with the modes, behind them. */
export const priceModeTips = {
  ...{ MARKET_PRICE: PriceMode.MARKET_PRICE, LIMIT_PRICE: PriceMode.LIMIT_PRICE, FOLLOW_PRICE: PriceMode.FOLLOW_PRICE },
  ...{ NOT_STIB: '4', ChiNext_NOT_MARKET_PRICE: '5', ChiNext_NOT_DOWN_RISE: '6' },
} as const;

const tips: Readonly<Record<string, string>> = {
  [priceModeTips.MARKET_PRICE]: '市价：所有指令明细按照市价类型进行委托',
  [priceModeTips.LIMIT_PRICE]: '限价：所有指令明细按照界面中所显示的具体指令价格进行委托',
  [priceModeTips.FOLLOW_PRICE]: '跟盘价：所有指令明细按照界面中所显示的盘口档位，根据最新市场价格进行委托',
  [priceModeTips.NOT_STIB]: '当前市价不支持非科创板股票',
  [priceModeTips.ChiNext_NOT_MARKET_PRICE]: '创业板股票上市前五日不支持市价交易',
  [priceModeTips.ChiNext_NOT_DOWN_RISE]: '创业板前五日无涨跌停价',
};
const tipsOfOptions: Readonly<Record<string, string>> = {
  [priceModeTips.MARKET_PRICE]: '市价：所有指令明细按照市价类型进行委托追单',
  [priceModeTips.FOLLOW_PRICE]: '跟盘价：所有指令明细按照追单界面中所显示的盘口档位，根据最新市场价格进行委托追单',
};

/** The choices by the names under which they are stored. */
const standard = {
  ...{ priceMode: PriceMode.FOLLOW_PRICE as string, priceType: PriceType.LAST_PRICE as string, priceAmend: '' },
  ...{ shMktPrice: PriceType.SHF as string, szMktPrice: PriceType.SZA as string, ntMktPrice: PriceType.NT_P as string },
  ...{ HKpriceMode: PriceMode.FOLLOW_PRICE as string, HKpriceType: PriceType.LAST_PRICE as string },
  ...{ bondPriceMode: PriceMode.FOLLOW_PRICE as string, bondPriceType: PriceType.LAST_PRICE as string },
};
export type PriceChoices = typeof standard;

export type PriceGroup = 'stock' | 'bond' | 'HK' | 'option';
export const modeOf: Readonly<Record<PriceGroup, keyof PriceChoices>> = {
  ...{ stock: 'priceMode', bond: 'bondPriceMode', HK: 'HKpriceMode', option: 'priceMode' },
};
export const typeOf: Readonly<Record<PriceGroup, keyof PriceChoices>> = {
  ...{ stock: 'priceType', bond: 'bondPriceType', HK: 'HKpriceType', option: 'priceType' },
};
const { MARKET_PRICE, LIMIT_PRICE, FOLLOW_PRICE } = PriceMode;
/** Only shares and options can be ordered at the market's price. */
const modesOf: Readonly<Record<PriceGroup, readonly string[]>> = {
  ...{ stock: [MARKET_PRICE, LIMIT_PRICE, FOLLOW_PRICE], option: [MARKET_PRICE, LIMIT_PRICE, FOLLOW_PRICE] },
  ...{ bond: [LIMIT_PRICE, FOLLOW_PRICE], HK: [LIMIT_PRICE, FOLLOW_PRICE] },
};

/** Of one confirmation, for as long as it is open. */
export class PriceParamStore {
  choices: PriceChoices;

  constructor(
    private readonly cache: RulesCache,
    private readonly rows: readonly TradeRow[],
    stored: TradeRow = {},
    private readonly popupKey?: PopupKey,
  ) {
    const known = Object.entries(stored).filter(([name, value]) => name in standard && value);
    const own = this.isOfOptions ? { shMktPrice: PriceType.GGQQ_SHA } : {};
    this.choices = { ...standard, ...own, ...Object.fromEntries(known) };
    makeObservable(this, { choices: observableRef, refusal: computed, tips: computed, choose: action });
  }

  /** Options that are chased have no price of their own. */
  modesOf(group: PriceGroup): readonly string[] {
    return modesOf[group].filter((mode) => !this.isOptionChase || mode !== LIMIT_PRICE);
  }

  choose(change: Partial<PriceChoices>): void {
    this.choices = { ...this.choices, ...change };
  }

  /** The kinds of rows there are: each is priced by a choice of its own. */
  get groups(): readonly PriceGroup[] {
    return [...new Set(this.rows.map((row) => this.groupOf(row)))];
  }

  get preventDoOrder(): boolean {
    return this.refusal !== undefined;
  }

  get tips(): string {
    const texts = this.isOptionChase ? tipsOfOptions : tips;
    const modes = new Set(this.groups.map((group) => this.choices[modeOf[group]]));
    // each says what becomes of all rows
    const [mode = this.choices.priceMode] = modes.size > 1 ? [''] : modes;
    return texts[this.refusal ?? mode] ?? '';
  }

  /** The exchanges among the rows that are ordered at the market's price: each has kinds of its own. */
  get markets(): ReadonlySet<string> {
    return new Set(this.rows.map((row) => textOf(row['market'])));
  }

  /** Which of the rows can't be ordered in the way that is chosen. */
  get refusal(): string | undefined {
    const { shMktPrice } = this.choices;
    const isOfStar = shMktPrice === PriceType.SHI || shMktPrice === PriceType.SHJ;
    for (const row of this.rows) {
      const market = textOf(row['market']);
      const security = this.cache.stock(market, textOf(row['stkcode']));
      const { priceMode, priceType } = this.paramsOf(row);
      const isMarket = priceMode === PriceMode.MARKET_PRICE;
      const isOther = market === marketType.sh && !security?.isSTI() && !this.cache.isRegistration();
      if (isMarket && isOfStar && isOther) return priceModeTips.NOT_STIB;
      if (!security?.isChiNext() || !security.isInIPOFirstFiveDay()) continue;
      if (isMarket) return priceModeTips.ChiNext_NOT_MARKET_PRICE;
      const isLimit = priceType === PriceType.RAISE_LIMIT_PRICE || priceType === PriceType.DOWN_LIMIT_PRICE;
      if (priceMode === PriceMode.FOLLOW_PRICE && isLimit) return priceModeTips.ChiNext_NOT_DOWN_RISE;
    }
    return undefined;
  }

  paramsOf(row: TradeRow): { priceMode: string; priceType: string } {
    const group = this.groupOf(row);
    return { priceMode: this.choices[modeOf[group]], priceType: this.choices[typeOf[group]] };
  }

  /** What panels send: a limit price follows nothing. */
  get sent(): PriceChoices {
    const { choices } = this;
    const types = (['stock', 'bond', 'HK'] as const).map((group) => {
      const isLimit = choices[modeOf[group]] === PriceMode.LIMIT_PRICE;
      return [typeOf[group], isLimit ? PriceType.SUBPIRCETYPE : choices[typeOf[group]]];
    });
    return { ...choices, ...Object.fromEntries(types) };
  }

  private get isOptionChase(): boolean {
    return this.popupKey === 'stockOptionAdditionOrder';
  }

  private get isOfOptions(): boolean {
    return this.isOptionChase || this.popupKey === 'stockOptionCloseHold';
  }

  private groupOf(row: TradeRow): PriceGroup {
    if (this.isOfOptions) return 'option';
    const [market, stkcode] = [textOf(row['market']), textOf(row['stkcode'])];
    if (isHKMarket(market)) return 'HK';
    const stktype = this.cache.stock(market, stkcode)?.stktype ?? '';
    // nobody orders repos at the market's price, either
    return isBondStkType(stktype, stkcode) || isBuyBackStkType(stktype) ? 'bond' : 'stock';
  }
}

const { businessProps } = Constants;

/** What a choice comes to for one row: a price within the day's limits, or 0 where the market makes it. */
export function calcInstrPrice(
  cache: Pick<TradeCache, 'quote'>,
  row: TradeRow,
  { priceMode = '', priceType = '' }: { priceMode?: string; priceType?: string } = {},
): number {
  const mode = priceMode || PriceMode.FOLLOW_PRICE;
  if (mode === PriceMode.LIMIT_PRICE) return numberOf(row['price'] ?? row['instrprice']);
  const quote = cache.quote(textOf(row['market']), textOf(row['stkcode']));
  if (mode !== PriceMode.FOLLOW_PRICE || !quote) return 0;
  const isBuy = (businessProps[textOf(row['bsflag'])]?.opType ?? opTypeConst.Buy) === opTypeConst.Buy;
  const price = followedPrice(quote as CachedQuote, priceType || PriceType.LAST_PRICE, isBuy);
  // no price is none, and not the lowest of the day
  return price && withinLimits(quote as CachedQuote, price);
}
