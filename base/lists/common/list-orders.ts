import { div, sub } from '../../core/common/decimal';
import type { TradeCache } from '../../core/common/trade/cache';
import { isFtMarket } from '../../core/common/trade/markets';
import { calcMinUtil } from '../../core/common/trade/quantities';
import { numberOf, type TradeRow, textOf } from '../../core/common/trade/row';
import { Dict } from '../../core/common/vocabulary/captions';
import { marketType, PriceMode } from '../../core/common/vocabulary/codes';
import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';

// What columns are sorted by where their stored field won't do. Numbers: a list of 100,000 rows is sorted by them in a
// fraction of the time that texts take.

/** A number of a row, or several of which the first difference decides. */
export type OrderOf = ((row: TradeRow) => number) | readonly ((row: TradeRow) => number)[];

/** Codes of options have as many. More don't fit into a number. */
const CHARACTERS = 8;
const FIRST = ' '.charCodeAt(0);
/** Those that can be printed, and none. */
const PLACES = 96;

/** Short codes by their characters: "08" before "0B" before "1". */
export function codeOrder(field: string): (row: TradeRow) => number {
  return (row) => {
    const code = textOf(row[field]);
    let order = 0;
    for (let at = 0; at < CHARACTERS; at++) {
      const place = at < code.length ? code.charCodeAt(at) - FIRST + 1 : 0;
      order = order * PLACES + Math.min(place, PLACES - 1);
    }
    return order;
  };
}

export function codeOrders(...fields: string[]): Record<string, OrderOf> {
  return Object.fromEntries(fields.map((field) => [field, codeOrder(field)]));
}

/** Shareholder cards have ten digits and letters: these fit into a number. */
export function cardOrder(row: TradeRow): number {
  const card = textOf(row[F.FN_SECUID]);
  let order = 0;
  for (let at = 0; at < 10; at++) order = order * 37 + (Number.parseInt(card.charAt(at), 36) + 1 || 0);
  return order;
}

const collator = new Intl.Collator('zh-CN');
/** Room for names between two others. */
const STEP = 2 ** 40;

/** Gives names places in their order. A place stays as it is when other names come. */
export class NameOrder {
  private readonly places = new Map<unknown, number>();
  private readonly sorted: { name: string; place: number }[];

  /** Those that are known before the first place is asked for. */
  constructor(names: Iterable<string> = []) {
    const known = [...new Set(names)].sort(collator.compare);
    this.sorted = known.map((name, index) => ({ name, place: index * STEP }));
  }

  placeOf(key: unknown, nameOf: () => string): number {
    let place = this.places.get(key);
    if (place === undefined) {
      place = this.find(nameOf());
      this.places.set(key, place);
    }
    return place;
  }

  private find(name: string): number {
    let [from, to] = [0, this.sorted.length];
    while (from < to) {
      const middle = (from + to) >> 1;
      const order = collator.compare(this.sorted[middle]!.name, name);
      if (!order) return this.sorted[middle]!.place;
      if (order < 0) from = middle + 1;
      else to = middle;
    }
    const [before, after] = [this.sorted[from - 1]?.place, this.sorted[from]?.place];
    const place =
      before === undefined ? (after ?? STEP) - STEP : after === undefined ? before + STEP : (before + after) / 2;
    this.sorted.splice(from, 0, { name, place });
    return place;
  }
}

/** Names that stand in the rows themselves. */
export function nameOrder(field: string): (row: TradeRow) => number {
  const names = new NameOrder();
  return (row) => names.placeOf(row[field], () => textOf(row[field]));
}

// Orders of the trade

/** Times carry no day, and a terminal that is left on has yesterday's records too. */
const timeOrder = (day: string, time: string) => (row: TradeRow) =>
  ((numberOf(row[day]) || FIRST_DAY) - FIRST_DAY) * 1e9 + (numberOf(row[time]) || 0);
/** Days since then leave room for milliseconds in a whole number. */
const FIRST_DAY = 20_000_000;

export const orderedAt = timeOrder(F.FN_ORDERDATE, F.FN_ORDERTIME);
export const instructedAt = timeOrder(F.FN_DIRECTDATE, F.FN_DIRECTTIME);
export const matchedAt = timeOrder(F.FN_TRDDATE, F.FN_MATCHTIME);

const numberIn = (field: string) => (row: TradeRow) => numberOf(row[field]) || 0;

/** For columns that every list of records has, unless it says otherwise. */
export const usualOrders: Readonly<Record<string, OrderOf>> = {
  [F.FN_DIRECTTIME]: instructedAt,
  [F.FN_ORDERTIME]: orderedAt,
  [F.FN_MATCHTIME]: matchedAt,
  [F.FN_COUNTER_ORDER_TIME_S]: numberIn(F.FN_COUNTER_ORDER_TIME),
  [F.FN_ORDERPRICE_S]: (row) => numberOf(orderPrice(row)) || 0,
  [F.FN_BSFLAG_S]: codeOrder(F.FN_BSFLAG),
  [F.FN_HEDGEFLAG_S]: codeOrder(F.FN_HEDGEFLAG),
  [F.FN_EX_CURRENT_INSTROPERTYPE_S]: codeOrder(F.FN_EX_CURRENT_INSTROPERTYPE),
};

const AT_LIMIT = '1';

/** What is given back, or moved, has none. */
export function orderPrice(row: TradeRow): unknown {
  const price = textOf(row[F.FN_PRICETYPE]) === AT_LIMIT ? row[F.FN_REALPRICE] : row[F.FN_ORDERPRICE];
  return numberOf(price) ? price : '';
}

/** What an instruction has still to match, in whole units of its security. */
export function remainingOrder(field: string, cache: Pick<TradeCache, 'stock'>): OrderOf {
  return (row) => {
    const own = numberOf(row[field]);
    if (own) return own;
    const limit = numberOf(row[F.FN_LIMITQTY]) || 0;
    const wanted = limit === -1 ? numberOf(row[F.FN_INSTRQTY]) || 0 : limit;
    const left = sub(wanted, numberOf(row[F.FN_MATCHQTY]) || 0);
    const stock = cache.stock(textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE]));
    return stock ? calcMinUtil(left, stock.buyunit, stock.minbuyqty) : left;
  };
}

type Captions = Readonly<Record<string, string>>;

/** The words for the price type that an instruction is placed with: at the market's price each exchange has its own. */
export function instrPriceTypeText(row: TradeRow): string {
  if (textOf(row[F.FN_PRICEMODE]) !== PriceMode.MARKET_PRICE) {
    return (Dict.price_type as Captions)[textOf(row[F.FN_INSTR_PRICE_TYPE])] ?? '';
  }
  switch (textOf(row[F.FN_MARKET])) {
    case marketType.sz:
      return (Dict.market_price_sz as Captions)[textOf(row[F.FN_INSTR_PRICE_TYPE_SZ])] ?? '';
    case marketType.sh:
      return (Dict.market_price_sh as Captions)[textOf(row[F.FN_INSTR_PRICE_TYPE_SH])] ?? '';
    case marketType.NT:
      return (Dict.market_price_nt as Captions)[textOf(row[F.FN_INSTR_PRICE_TYPE_NT])] ?? '';
    default:
      return '';
  }
}

export const schemeOrder: OrderOf = [F.FN_SCHEMEID, F.FN_FUNDID, F.FN_PROJECTID].map(
  (field) => (row: TradeRow) => Number(row[field]) || 0,
);

/** What is sold short counts against what is held. */
export function marketValueOrder(row: TradeRow): number {
  const value = numberOf(row[F.FN_STKMKTVALUE]) || 0;
  if (!isFtMarket(textOf(row[F.FN_MARKET])) || !row[F.FN_DIRECTION]) return value;
  return textOf(row[F.FN_DIRECTION]) === 'B' ? Math.abs(value) : -Math.abs(value);
}

/** How far a holding has come to its target, in percent. Without a scheme it has none. */
export function targetOrder(row: TradeRow): number {
  if (!Number(row[F.FN_SCHEMEID])) return -1;
  const [target, held] = [numberOf(row[F.FN_TARGETQTY]) || 0, numberOf(row[F.FN_STKHOLDQTY]) || 0];
  if (!target) return held ? 0 : 100;
  return div(100 * held, target);
}

const instanceStates = ['5', '3', '6', '2', '1'];

export const instanceOrder: OrderOf = (row) => instanceStates.indexOf(textOf(row['INSTANCE_STATUS']));
