// Live quotes as the quote worker gives them to windows.

/** A number with the text to show for it, and as it was received. */
export interface QuoteValue {
  readonly display: string;
  readonly value: number;
  readonly origin: number;
}

export interface QuoteLevel {
  readonly bid: QuoteValue;
  readonly bidSize: QuoteValue;
  readonly ask: QuoteValue;
  readonly askSize: QuoteValue;
}

/** How many members of an index or sector rise and fall, and who leads. */
export interface QuoteBreadth {
  readonly rise: number;
  readonly draw: number;
  readonly fall: number;
  readonly leads: readonly QuoteRecord[];
}

/** Prices are held between two others, in Hong Kong: in its closing auction, */
export interface ClosingAuction extends HeldPrices {
  /** On which side more is wanted than offered: 1 to buy, 2 to sell. */
  readonly imbDirection: number;
  readonly imbVolume: QuoteValue;
}

/** and for a while after they moved too fast. Times have 17 digits. */
export interface VolatilityControl extends HeldPrices {
  readonly start: string;
  readonly end: string;
}

interface HeldPrices {
  readonly refPrice: QuoteValue;
  readonly lowerPrice: QuoteValue;
  readonly upperPrice: QuoteValue;
}

/** `market` is "sh", "sz", "ggt", "szgt", "sect" or "". `time` has 17 digits. */
export interface QuoteRecord {
  exchange: number;
  market: string;
  volumeAfter: QuoteValue;
  amountAfter: QuoteValue;
  code: string;
  name: string;
  type: number;
  credit: number;
  time: string;
  volume: QuoteValue;
  amount: QuoteValue;
  now: QuoteValue;
  low: QuoteValue;
  high: QuoteValue;
  openprice: QuoteValue;
  closeprice: QuoteValue;
  rise: QuoteValue;
  risepercent: QuoteValue;
  in: QuoteValue;
  out: QuoteValue;
  handover: QuoteValue;
  volumerate: QuoteValue;
  nvaps: QuoteValue;
  pe: QuoteValue;
  pb: QuoteValue;
  eps: QuoteValue;
  total: QuoteValue;
  share: QuoteValue;
  totalvalue: QuoteValue | null;
  sharevalue: QuoteValue | null;
  cittdiff: QuoteValue;
  cittthan: QuoteValue;
  amplitude: QuoteValue;
  stop: number;
  marketstatus: number;
  buysales: readonly QuoteLevel[];
  bidsize: QuoteValue;
  asksize: QuoteValue;
  avg: QuoteValue;
  noprofit: number;
  weightedVotingRights: number;
  opt_auctionPrice: QuoteValue;
  opt_upper_limit: QuoteValue;
  opt_low_limit: QuoteValue;
  accer?: QuoteValue;
  netInflow?: QuoteValue;
  contribution?: QuoteValue;
  maxrisevalue: number | null;
  maxdownvalue: number | null;
  rfstat?: QuoteBreadth;
  cas?: ClosingAuction;
  vcm?: VolatilityControl;
}

/** One option of an underlying security. Prices and volumes of a side are 0 when nobody offers. */
export interface OptionRankRow {
  exchange: number;
  code: string;
  opt_flag: number;
  totalLongPosition: number;
  exercisePrice: number;
  buyprice: number;
  buyvol: number;
  sellprice: number;
  sellvol: number;
  nowPrice: number;
  roc: string;
  startDate: string | null;
  expireDate: string | null;
  exerciseDate: string | null;
  unit: number;
  remainingDays: number;
  closeprice: number | null;
  auctionPrice: QuoteValue;
  auctionUpperLimit: QuoteValue;
  auctionLowLimit: QuoteValue;
}

/** Instead of a quote: none comes at the moment. The last one is old until the next arrives. */
export interface QuoteFailure {
  readonly error: { readonly code: number; readonly text: string };
}
