import {
  type PriceLevel,
  type Quote,
  QuoteDataType,
  type QuoteDetail,
  type RankRow,
  type SecuDetail,
  type SecuInfo,
  SecuType1,
} from '@ob/quotes';
import { type OptionRankRow, QuoteExchange, type QuoteLevel, type QuoteRecord, type QuoteValue } from '@ob/trade';
import { changeOf, dateOf, prepAmount, prepRate, priceOf, timesOf, volumeOf } from './values';

// Turns what the quote servers say into what windows read.

/** The part of the static information that a kind of security has. */
const infoParts = {
  [SecuType1.ST_SECTOR]: 'sector',
  [SecuType1.ST_STOCK]: 'stock',
  [SecuType1.ST_FUND]: 'fund',
  [SecuType1.ST_BOND]: 'bond',
  [SecuType1.ST_INDEX]: 'index',
  [SecuType1.ST_OPTION]: 'opt',
} as const satisfies Partial<Record<SecuType1, keyof SecuInfo>>;

const markets: Readonly<Record<number, string>> = {
  [QuoteExchange.SZSE]: 'sz',
  [QuoteExchange.SSE]: 'sh',
  [QuoteExchange.SHGT]: 'ggt',
  [QuoteExchange.SZGT]: 'szgt',
  [QuoteExchange.SECT]: 'sect',
};

type PartialDetail = Partial<SecuDetail>;

export function infoDetail(info: SecuInfo | undefined): PartialDetail {
  const part = infoParts[info?.type1 as keyof typeof infoParts];
  return (part && info?.[part]) ?? {};
}

function dataDetail({ data }: Pick<Quote, 'data'>): Partial<QuoteDetail> {
  const part = QuoteDataType[data?.type ?? 0] as keyof typeof QuoteDataType | undefined;
  return (part && data?.[part]) ?? {};
}

/** What a ranking says of a security besides its quote. */
export type Ranked = Pick<RankRow, 'accer' | 'netInflow' | 'contribution'>;

/** The flat record of a quote. Fields that the security doesn't have are 0. */
export function quoteRecordOf(quote: Quote, ranked?: Ranked): QuoteRecord {
  const { id, info, priceBase: base } = quote;
  const data = quote.data ?? NO_DATA;
  const detail = dataDetail(quote);
  const secu = infoDetail(info);
  const [upper, lower] = [priceOf(secu.priceUpperLimit ?? 0, base), priceOf(secu.priceLowLimit ?? 0, base)];
  const exchange = id?.exchange ?? 0;
  const record: QuoteRecord = {
    exchange,
    market: markets[exchange] ?? '',
    volumeAfter: volumeOf(data.volumeAfter),
    amountAfter: prepAmount(data.amountAfter, base),
    code: id?.code ?? '',
    name: info?.name ?? '',
    type: data.type,
    credit: secu.credit ?? 0,
    time: data.time,
    volume: volumeOf(data.volume),
    amount: prepAmount(data.amount, base),
    now: priceOf(data.now, base),
    low: priceOf(data.low, base),
    high: priceOf(data.high, base),
    openprice: priceOf(data.open, base),
    closeprice: priceOf(data.pclose, base),
    rise: changeOf(data.change, base),
    risepercent: prepRate(data.roc),
    in: volumeOf(detail.in ?? 0),
    out: volumeOf(detail.out ?? 0),
    handover: prepRate(detail.turnoverRate ?? 0),
    volumerate: timesOf(detail.volumeRatio ?? 0),
    nvaps: priceOf(secu.bvps ?? 0, base),
    pe: timesOf(detail.pe ?? 0),
    pb: timesOf(detail.pb ?? 0),
    eps: priceOf(secu.eps ?? 0, base),
    total: volumeOf(secu.total ?? 0),
    share: volumeOf(secu.share ?? 0),
    totalvalue: worth(data.now, secu.total, base),
    sharevalue: worth(data.now, secu.share, base),
    cittdiff: volumeOf(detail.cittdiff ?? 0),
    cittthan: prepRate(detail.cittthan ?? 0),
    amplitude: prepRate(data.amp),
    stop: data.tradingStatus,
    marketstatus: data.marketStatus,
    buysales: levelsOf(detail.position, base),
    bidsize: volumeOf(detail.bidSize ?? 0),
    asksize: volumeOf(detail.askSize ?? 0),
    avg: priceOf(data.avg, base),
    noprofit: secu.noProfit ?? 0,
    weightedVotingRights: secu.weightedVotingRights ?? 0,
    opt_auctionPrice: priceOf(detail.auctionPrice ?? 0, base),
    opt_upper_limit: upper,
    opt_low_limit: lower,
    ...(ranked && {
      accer: prepRate(ranked.accer),
      netInflow: prepAmount(ranked.netInflow, base),
      contribution: changeOf(ranked.contribution, 2),
    }),
    maxrisevalue: upper.value || null,
    maxdownvalue: lower.value || null,
  };
  if (data.type !== QuoteDataType.index && data.type !== QuoteDataType.sector) return record;
  const { rise = 0, draw = 0, fall = 0, leads = [] } = detail;
  return { ...record, rfstat: { rise, draw, fall, leads: leads.map((lead) => quoteRecordOf(lead)) } };
}

const NO_DATA: NonNullable<Quote['data']> = {
  ...{ type: 0, time: '', tradingStatus: 0, marketStatus: 0, pclose: 0, open: 0, now: 0, high: 0, low: 0, close: 0 },
  ...{ change: 0, avg: 0, accer: 0, roc: 0, amp: 0, volume: 0, volumeAfter: 0, amount: 0, amountAfter: 0 },
};

function levelsOf(levels: readonly PriceLevel[] = [], base: number): QuoteLevel[] {
  return levels.map(({ bid, bidSize, ask, askSize }) => ({
    bid: priceOf(bid, base),
    bidSize: volumeOf(bidSize),
    ask: priceOf(ask, base),
    askSize: volumeOf(askSize),
  }));
}

function worth(price: number, shares: number | undefined, base: number): QuoteValue | null {
  return price && shares ? prepAmount(price * shares, base) : null;
}

export function optionRankRowOf({ id, quote, info, priceBase: base }: RankRow): OptionRankRow {
  const detail = dataDetail({ data: quote });
  const secu = infoDetail(info);
  const [level] = detail.position ?? [];
  const day = (date = 0) => (date ? dateOf(date).display : null);
  return {
    exchange: id?.exchange ?? 0,
    code: id?.code ?? '',
    opt_flag: secu.callPutFlag ?? 0,
    totalLongPosition: detail.totalLongPosition ?? 0,
    exercisePrice: priceOf(secu.exercisePrice ?? 0, base).value,
    buyprice: priceOf(level?.bid ?? 0, base).value,
    buyvol: level?.bidSize ?? 0,
    sellprice: priceOf(level?.ask ?? 0, base).value,
    sellvol: level?.askSize ?? 0,
    nowPrice: priceOf(quote?.now ?? 0, base).value,
    roc: prepRate(quote?.roc ?? 0).display,
    startDate: day(secu.startDate),
    expireDate: day(secu.expireDate),
    exerciseDate: day(secu.exerciseDate),
    unit: secu.contractMultiplierUnit ?? 0,
    remainingDays: secu.remainingDays ?? 0,
    closeprice: priceOf(quote?.pclose ?? 0, base).value || null,
    auctionPrice: priceOf(detail.auctionPrice ?? 0, base),
    auctionUpperLimit: priceOf(secu.priceUpperLimit ?? 0, base),
    auctionLowLimit: priceOf(secu.priceLowLimit ?? 0, base),
  };
}

// Lists (bars, points, ticks, capital flow) are prepared field by field, as their tables say.

type Prepare = (raw: number, base: number) => QuoteValue;
type Kinds = Readonly<Record<string, Prepare>>;

const each = (prepare: Prepare, ...fields: string[]): Kinds => Object.fromEntries(fields.map((one) => [one, prepare]));

export const barKinds: Kinds = {
  ...each(priceOf, 'pclose', 'open', 'close', 'high', 'low', 'avg', 'settlPrice'),
  ...each(changeOf, 'change'),
  ...each(volumeOf, 'volume', 'volumeAfter', 'totalLongPosition', 'differencePosition'),
  ...each(prepAmount, 'amount', 'amountAfter'),
  ...each(prepRate, 'roc', 'turnoverRate'),
};

/** Average prices come in millionths. */
const averageOf: Prepare = (origin, base) => {
  const value = origin / 1e6;
  return { display: value.toFixed(base), value, origin };
};

export const pointKinds: Kinds = {
  ...each(priceOf, 'pclose', 'price'),
  ...each(changeOf, 'change'),
  ...each(averageOf, 'avg', 'avgIndex'),
  ...each(volumeOf, 'volume', 'matchVol', 'unmatchVol', 'totalLongPosition'),
  ...each(prepAmount, 'amount'),
  ...each(prepRate, 'roc'),
};

export const commonKinds: Kinds = {
  ...each(priceOf, 'pclose', 'price', 'avg', 'bid', 'ask', 'refPrice', 'lowerPrice', 'upperPrice'),
  ...each(changeOf, 'change'),
  ...each(volumeOf, 'volume', 'bidSize', 'askSize', 'differencePosition', 'total', 'share', 'tick'),
  ...each(prepAmount, 'amount', 'hin', 'bin', 'min', 'sin', 'hout', 'bout', 'mout', 'sout'),
  ...each(prepAmount, 'nethin', 'netbin', 'netmin', 'netsin', 'netin', 'in', 'out', 'netmainforce'),
  ...each(prepRate, 'roc', 'hinprop', 'binprop', 'minprop', 'sinprop', 'houtprop', 'boutprop', 'moutprop', 'soutprop'),
};

/** The record with its numbers prepared. Fields without a kind stay as they are. */
export function prepared(record: object, kinds: Kinds, base = 0): Record<string, unknown> {
  return Object.fromEntries(
    Object.entries(record).map(([name, raw]) => {
      const prepare = typeof raw === 'number' ? kinds[name] : undefined;
      return [name, prepare ? prepare(raw, base) : raw];
    }),
  );
}
