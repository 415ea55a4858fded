/*
 * Converts raw numbers from quote records into values that windows can show and calculate with.
 * Option ranking rows and new shares are built by hand, because their columns have names of their
 * own and some need several fields at once. Other records go through `prepared`, which looks up
 * each numeric field in one of the exported tables and calls the conversion found there with the
 * record's price base. Nothing here keeps state, so calls can come in any order.
 */
import type { NewStockInfo, RankRow } from '@ob/quotes';
import {
  changeOf,
  dataDetail,
  dateOf,
  infoDetail,
  type OptionRankRow,
  prepAmount,
  prepRate,
  priceOf,
  type QuoteValue,
  quotedMarketOf,
  volumeOf,
} from '@ob/trade';

// Turns what the quote servers say into what windows read. Live quotes do it themselves (`LiveQuote`).

export function optionRankRowOf({ id, quote, info, priceBase: base }: RankRow): OptionRankRow {
  const detail = dataDetail(quote);
  const secu = infoDetail(info);
  // Only the first level is read. Without one, `level` is undefined and its prices and sizes start
  // from 0.
  const [level] = detail.position ?? [];
  const day = (date = 0) => (date ? dateOf(date).display : null);
  // A close whose value is 0 becomes null, while the other prices stay numbers. The three auction
  // fields keep the whole result of `priceOf`, not just its value.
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

const THOUSANDTHS = 1000;
const none: QuoteValue = { display: '--', value: 0, origin: 0 };
const fixed = (value: number, origin: number, unit = ''): QuoteValue => ({
  display: value.toFixed(2) + unit,
  value,
  origin,
});
/**
 * 12340 shows as '12.34', while 0 shows as '--'.
 */
const paid = (origin: number) => (origin ? fixed(origin / THOUSANDTHS, origin) : none);
/**
 * Unlike in `paid`, 0 is a real value here and shows as '0.00%'.
 */
const rated = (origin: number) => fixed(origin / THOUSANDTHS, origin, '%');

const states: Readonly<Record<string, string>> = { open: '打开', close: '连板', reclose: '回封' };
/** What is bought with one lot of a new share. */
const LOT = 1000;

/** A new share, with the names that lists of quotes have for their columns. */
export function newStockOf(one: NewStockInfo): object {
  const [price, issued] = [one.Price / THOUSANDTHS, one.IpoPrice / THOUSANDTHS];
  // With Price 15000 and IpoPrice 10000 the share went from 10 to 15, so one lot earns 5000 and
  // the rate is 50. An IpoPrice of 0 would divide by zero, which is why both results are used only
  // when `isPriced` holds.
  const [income, rate] = [LOT * (price - issued), (price / issued - 1) * 100];
  const isPriced = Boolean(price && issued);
  // In `IpoShares`, 25000000 shows as '2500.00万股', but the value is set back to the plain count.
  return {
    exchange: one.id?.exchange,
    market: quotedMarketOf(one.id?.exchange ?? 0),
    code: one.id?.code,
    name: one.name,
    IpoPrice: paid(one.IpoPrice),
    price: paid(one.Price),
    Stat: { display: states[one.Stat] ?? '', value: one.Stat, origin: one.Stat },
    StopCnt: one.StopCnt,
    HitRate: rated(one.HitRate),
    handover: rated(one.TradeRate),
    risepercent: rated(one.DayRise),
    TotalRise: rated(one.TotalRise),
    BoardPE: paid(one.BoardPE),
    pe: paid(one.PE),
    IpoInCome: isPriced ? fixed(income, income) : none,
    IpoInComeRate: isPriced ? fixed(rate, rate, '%') : none,
    IpoShares: { ...fixed(one.IpoShares / 10_000, one.IpoShares, '万股'), value: one.IpoShares },
    IpoDate: one.IpoDate ? dateOf(one.IpoDate) : none,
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
  // 12345678 becomes 12.345678 and shows as '12.35' with a base of 2. The base sets the decimals
  // of the text and does not scale the number.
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
      // Only numbers are converted. A field that already holds a prepared object passes through,
      // so preparing a record twice does no harm.
      const prepare = typeof raw === 'number' ? kinds[name] : undefined;
      return [name, prepare ? prepare(raw, base) : raw];
    }),
  );
}
