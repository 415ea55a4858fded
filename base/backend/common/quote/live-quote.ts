/*
 * Turns a quote as the server sends it, with whole numbers and a count of decimal places, into the
 * record that the rest of the program reads. The constructor only picks the parts that fit the
 * kind of security; getters then scale and format single fields on demand. `toJSON` runs through
 * all these getters to make a plain object, with a list of names that is taken from the class
 * itself.
 */
import { QuoteExchange } from '../../../core/common/vocabulary/enums';
import { type QuoteDataType as Kind, QuoteDataType, SecuType1 } from '../../../schema/common/quote/enums';
import type {
  CAS,
  PriceLevel,
  Quote,
  QuoteData,
  QuoteDetail,
  RankRow,
  SecuDetail,
  SecuInfo,
  VCM,
} from '../../../schema/common/quote/records';
import type {
  ClosingAuction,
  QuoteBreadth,
  QuoteLevel,
  QuoteRecord,
  QuoteValue,
  VolatilityControl,
} from './quote-record';
import { changeOf, prepAmount, prepRate, priceOf, timesOf, volumeOf } from './quote-values';

/** The part of the static information that a kind of security has. */
const infoParts = {
  [SecuType1.ST_SECTOR]: 'sector',
  [SecuType1.ST_STOCK]: 'stock',
  [SecuType1.ST_FUND]: 'fund',
  [SecuType1.ST_BOND]: 'bond',
  [SecuType1.ST_INDEX]: 'index',
  [SecuType1.ST_OPTION]: 'opt',
} as const satisfies Partial<Record<SecuType1, keyof SecuInfo>>;

/**
 * An exchange that isn't listed here gives '' as its market.
 */
const markets: Readonly<Record<number, string>> = {
  [QuoteExchange.SZSE]: 'sz',
  [QuoteExchange.SSE]: 'sh',
  [QuoteExchange.SHGT]: 'ggt',
  [QuoteExchange.SZGT]: 'szgt',
  [QuoteExchange.SECT]: 'sect',
};

/** Empty for a kind that has none. */
export function infoDetail(info: SecuInfo | undefined): Partial<SecuDetail> {
  // Without `info`, or with a kind that isn't in the table, the lookup gives undefined and the
  // caller gets an empty object, so it can read any field without a check.
  const part = infoParts[info?.type1 as keyof typeof infoParts];
  return (part && info?.[part]) ?? {};
}

export function dataDetail(data: QuoteData | undefined): Partial<QuoteDetail> {
  // A numeric enum also maps each number back to its name, and that name is the field of
  // `QuoteData` which holds the part: type 6 gives "sector", so `data.sector` is read. A missing
  // type counts as 0.
  const part = QuoteDataType[data?.type ?? 0] as keyof typeof Kind | undefined;
  return (part && data?.[part]) ?? {};
}

/** What a ranking says of a security besides its quote. */
export type Ranked = Pick<RankRow, 'accer' | 'netInflow' | 'contribution'>;

/**
 * A quote as it came from the server. Its fields are worked out when they are read: thousands of quotes arrive each
 * second, and of most nobody looks at more than the price. So they are read like any other's, but not listed: spread
 * `toJSON()` instead. What a security doesn't have is 0.
 */
export class LiveQuote implements QuoteRecord {
  private readonly data: Partial<QuoteData>;
  private readonly detail: Partial<QuoteDetail>;
  private readonly secu: Partial<SecuDetail>;
  /**
   * Decimal places of the raw prices and amounts: with 2, a raw 1234 is 12.34.
   */
  private readonly base: number;
  private levels: QuoteLevel[] | undefined;

  /**
   * `info` given by the caller takes the place of the quote's own, for quotes that come without
   * it. `ranked` is there only for rows of a ranking.
   */
  constructor(
    private readonly quote: Quote,
    private readonly info: SecuInfo | undefined = quote.info,
    private readonly ranked?: Ranked,
  ) {
    this.data = quote.data ?? {};
    this.detail = dataDetail(quote.data);
    this.secu = infoDetail(info);
    this.base = quote.priceBase;
  }

  get exchange(): number {
    return this.quote.id?.exchange ?? 0;
  }

  get market(): string {
    return markets[this.exchange] ?? '';
  }

  get volumeAfter(): QuoteValue {
    return volumeOf(this.data.volumeAfter);
  }

  get amountAfter(): QuoteValue {
    return prepAmount(this.data.amountAfter, this.base);
  }

  get code(): string {
    return this.quote.id?.code ?? '';
  }

  get name(): string {
    return this.info?.name ?? '';
  }

  get type(): number {
    return this.data.type ?? 0;
  }

  get credit(): number {
    return this.secu.credit ?? 0;
  }

  get time(): string {
    return this.data.time ?? '';
  }

  get volume(): QuoteValue {
    return volumeOf(this.data.volume);
  }

  get amount(): QuoteValue {
    return prepAmount(this.data.amount, this.base);
  }

  get now(): QuoteValue {
    return this.price(this.data.now);
  }

  get low(): QuoteValue {
    return this.price(this.data.low);
  }

  get high(): QuoteValue {
    return this.price(this.data.high);
  }

  get openprice(): QuoteValue {
    return this.price(this.data.open);
  }

  get closeprice(): QuoteValue {
    return this.price(this.data.pclose);
  }

  get rise(): QuoteValue {
    return changeOf(this.data.change, this.base);
  }

  get risepercent(): QuoteValue {
    return prepRate(this.data.roc);
  }

  get in(): QuoteValue {
    return volumeOf(this.detail.in);
  }

  get out(): QuoteValue {
    return volumeOf(this.detail.out);
  }

  get handover(): QuoteValue {
    return prepRate(this.detail.turnoverRate);
  }

  get volumerate(): QuoteValue {
    return timesOf(this.detail.volumeRatio);
  }

  get nvaps(): QuoteValue {
    return this.price(this.secu.bvps);
  }

  get pe(): QuoteValue {
    return timesOf(this.detail.pe);
  }

  get pb(): QuoteValue {
    return timesOf(this.detail.pb);
  }

  /**
   * Earnings per share are scaled with the same decimal places as the prices.
   */
  get eps(): QuoteValue {
    return this.price(this.secu.eps);
  }

  get total(): QuoteValue {
    return volumeOf(this.secu.total);
  }

  get share(): QuoteValue {
    return volumeOf(this.secu.share);
  }

  get totalvalue(): QuoteValue | null {
    return this.worth(this.secu.total);
  }

  get sharevalue(): QuoteValue | null {
    return this.worth(this.secu.share);
  }

  get cittdiff(): QuoteValue {
    return volumeOf(this.detail.cittdiff);
  }

  get cittthan(): QuoteValue {
    return prepRate(this.detail.cittthan);
  }

  get amplitude(): QuoteValue {
    return prepRate(this.data.amp);
  }

  get stop(): number {
    return this.data.tradingStatus ?? 0;
  }

  get marketstatus(): number {
    return this.data.marketStatus ?? 0;
  }

  get buysales(): readonly QuoteLevel[] {
    // Worked out with the first read and kept, so later reads get the same array. A kind without a
    // book has an empty one, never undefined.
    this.levels ??= (this.detail.position ?? []).map((level) => levelOf(level, this.base));
    return this.levels;
  }

  get bidsize(): QuoteValue {
    return volumeOf(this.detail.bidSize);
  }

  get asksize(): QuoteValue {
    return volumeOf(this.detail.askSize);
  }

  get avg(): QuoteValue {
    return this.price(this.data.avg);
  }

  get noprofit(): number {
    return this.secu.noProfit ?? 0;
  }

  get weightedVotingRights(): number {
    return this.secu.weightedVotingRights ?? 0;
  }

  get opt_auctionPrice(): QuoteValue {
    return this.price(this.detail.auctionPrice);
  }

  get opt_upper_limit(): QuoteValue {
    return this.price(this.secu.priceUpperLimit);
  }

  get opt_low_limit(): QuoteValue {
    return this.price(this.secu.priceLowLimit);
  }

  /**
   * Undefined without a ranking, and so left out of `toJSON()`, while a ranked security that lacks
   * the figure still gets a value.
   */
  get accer(): QuoteValue | undefined {
    return this.ranked && prepRate(this.ranked.accer);
  }

  get netInflow(): QuoteValue | undefined {
    return this.ranked && prepAmount(this.ranked.netInflow, this.base);
  }

  get contribution(): QuoteValue | undefined {
    // Contributions have two decimal places, whatever the quote's `priceBase` is.
    return this.ranked && changeOf(this.ranked.contribution, 2);
  }

  /**
   * Plain number for the day's upper limit. A missing limit reads as 0 further down and becomes
   * null here, so that nobody takes 0 for a real limit.
   */
  get maxrisevalue(): number | null {
    return this.opt_upper_limit.value || null;
  }

  get maxdownvalue(): number | null {
    return this.opt_low_limit.value || null;
  }

  get rfstat(): QuoteBreadth | undefined {
    const { type } = this;
    // Other kinds don't count risers and fallers, and get undefined instead of zeros.
    if (type !== QuoteDataType.index && type !== QuoteDataType.sector) return undefined;
    const { rise = 0, draw = 0, fall = 0, leads = [] } = this.detail;
    // The leaders are quotes themselves, each with its own decimal places and its own static
    // information, so each is wrapped again and worked out only when read.
    return { rise, draw, fall, leads: leads.map((lead) => new LiveQuote(lead)) };
  }

  get cas(): ClosingAuction | undefined {
    const { cas } = this.detail;
    return cas && { ...this.held(cas), imbDirection: cas.imbDirection, imbVolume: volumeOf(cas.imbVolume) };
  }

  get vcm(): VolatilityControl | undefined {
    const { vcm } = this.detail;
    return vcm && { ...this.held(vcm), start: vcm.start, end: vcm.end };
  }

  /**
   * Reads every getter, which costs all the work that single reads save. Fields that are undefined
   * are dropped, those that are null stay. Leaders within `rfstat` remain `LiveQuote` objects,
   * which `JSON.stringify` turns into records through their own `toJSON`.
   */
  toJSON(): QuoteRecord {
    const fields = fieldNames.map((name) => [name, this[name]] as const).filter(([, value]) => value !== undefined);
    return Object.fromEntries(fields) as unknown as QuoteRecord;
  }

  /**
   * The three prices that both kinds of auction data share, scaled like any other price.
   */
  private held({ refPrice, lowerPrice, upperPrice }: CAS | VCM) {
    return { refPrice: this.price(refPrice), lowerPrice: this.price(lowerPrice), upperPrice: this.price(upperPrice) };
  }

  /**
   * The default makes a missing price 0, which is shown as "--".
   */
  private price(raw = 0): QuoteValue {
    return priceOf(raw, this.base);
  }

  private worth(shares = 0): QuoteValue | null {
    const { now = 0 } = this.data;
    // The raw price times the shares still has the price's decimal places, so the base scales it
    // properly: 1234 with base 2 times 100 shares is 123,400, or 1234. Without a price or a number
    // of shares the worth is unknown, hence null and not 0.
    return now && shares ? prepAmount(now * shares, this.base) : null;
  }
}

/**
 * Getters live on the prototype, where spreading or `Object.keys` on an instance doesn't find
 * them. Methods and the constructor have no `get` and fall out. A getter added to the class joins
 * the JSON by itself, even a private one, so helpers should stay methods.
 */
const fieldNames = Object.entries(Object.getOwnPropertyDescriptors(LiveQuote.prototype)).flatMap(([name, { get }]) =>
  get ? [name as keyof QuoteRecord] : [],
);

function levelOf({ bid, bidSize, ask, askSize }: PriceLevel, base: number): QuoteLevel {
  // Only the prices take the base; sizes are counts without decimal places of the quote.
  return { bid: priceOf(bid, base), bidSize: volumeOf(bidSize), ask: priceOf(ask, base), askSize: volumeOf(askSize) };
}
