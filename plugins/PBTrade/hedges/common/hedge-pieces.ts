import {
  add,
  Constants,
  calcMinUtil,
  div,
  PBDicts as F,
  getOddShare,
  mul,
  numberOf,
  opTypeConst,
  type Stock,
  sub,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { HedgeLeg } from '../../data/common/hedge-index';
import { isOver, legsOf, orderedOf, quantityOf, rowsOf } from './hedge-legs';
import { calcSplitRules } from './hedge-split';
import type { HedgeParams } from './hedge-types';

// How a hedge is cut: what goes out first in one piece, and what follows it step by step.

const { hedgeRulesPriority: priorities, hedgeRulesStkUnit: units, businessProps } = Constants;

/** Of one leg, in the order in which they go out: the rows of each piece as they are ordered. */
export type Pieces = TradeRow[][];

export type HedgeMatch = Readonly<Record<string, Pick<HedgeLeg, 'isFtMarket' | 'FN_KID' | 'data'>>>;

/** How much of a leg should have gone out: so many of its pieces, and at least that part of each row. */
export interface Due {
  readonly pieces: number;
  readonly part: number;
}

export const ALL: Due = { pieces: Number.MAX_SAFE_INTEGER, part: 1 };

/**
 * One leg on its way out. It counts what has gone out row by row, so that saying the same twice orders nothing twice, and
 * neither what somebody has ordered by hand nor what was taken back is ordered any more.
 */
export class LegPieces {
  /** With what others had ordered of a row when its last piece left. */
  private readonly out = new Map<string, number>();

  constructor(
    private readonly whole: readonly TradeRow[],
    private readonly planned: Pieces,
    /** How much of what is left of a row can be ordered, so that this part of it has gone out. */
    private readonly restOf: (row: TradeRow, part: number, out: number) => number,
    /** The row as the firm's records have it now. */
    private readonly record: (kid: string) => TradeRow | undefined,
  ) {}

  /** What is due and has not gone out, by pieces. Whoever takes it sends it, and nobody else can. */
  take(due: Due): Pieces {
    const taken = this.open(due);
    for (const row of taken.flat()) this.count(row, this.goneOut(textOf(row[F.FN_KID])), 1);
    return taken;
  }

  /** It has certainly not left. */
  putBack(piece: readonly TradeRow[]): void {
    for (const row of piece) this.count(row, this.out.get(textOf(row[F.FN_KID])) ?? 0, -1);
  }

  /** All has gone out, and a chase may order it anew: between two of its orders the records show less. */
  close(): void {
    for (const row of this.whole) this.out.set(textOf(row[F.FN_KID]), numberOf(row[F.FN_LIMITQTY]));
  }

  /** Whether more of it is due than has gone out. */
  hasOpen(due: Due = ALL): boolean {
    return this.open(due).length > 0;
  }

  private open({ pieces, part }: Due): Pieces {
    const reached = new Map<string, number>();
    const open = this.planned.slice(0, pieces).map((piece) =>
      piece.map((row) => {
        const kid = textOf(row[F.FN_KID]);
        const [from, qty] = [reached.get(kid) ?? 0, numberOf(row[F.FN_LIMITQTY])];
        reached.set(kid, add(from, qty));
        return withQuantity(row, Math.min(qty, sub(add(from, qty), this.goneOut(kid))));
      }),
    );
    const rest = this.whole.map((row) => {
      const kid = textOf(row[F.FN_KID]);
      return withQuantity(row, this.restOf(row, part, Math.max(reached.get(kid) ?? 0, this.goneOut(kid))));
    });
    return [...open, rest]
      .map((piece) => piece.filter((row) => numberOf(row[F.FN_LIMITQTY]) > 0))
      .filter(({ length }) => length);
  }

  private goneOut(kid: string): number {
    const record = this.record(kid);
    if (record && isOver(record)) return quantityOf(record);
    return Math.max(this.out.get(kid) ?? 0, record ? orderedOf(record) : 0);
  }

  private count(row: TradeRow, before: number, sign: 1 | -1): void {
    this.out.set(textOf(row[F.FN_KID]), add(before, mul(sign, numberOf(row[F.FN_LIMITQTY]))));
  }
}

type StockOf = (row: TradeRow) => Pick<Stock, 'buyunit' | 'minbuyqty'> | undefined;

/** Both legs, by the keys of their instructions. What their pieces add up to is what the instructions want. */
export function splitHedge(
  match: HedgeMatch,
  params: HedgeParams,
  stockOf: StockOf,
  record: (kid: string) => TradeRow | undefined = () => undefined,
): Record<string, LegPieces> {
  const { stock, futures } = legsOf(match);
  const [first] = rowsOf(futures);
  if (!stock || !futures || !first) return {};
  const shares = rowsOf(stock);
  const lots = quantityOf(first);
  const whole = { stock: shares.map((row) => pieceOf(row, quantityOf(row))), futures: [pieceOf(first, lots)] };
  const planned = { stock: [whole.stock], futures: [whole.futures] };
  const { priority, stkUnit, stkQty } = params;
  // as the user was shown it, where parts are told in per cent
  const terms = { ...params, stkQty: stkUnit === units.rate ? mul(stkQty, 100) : stkQty };
  const rule = calcSplitRules({ terms, stockNum: params.stkOrderQty, lots });
  if (priority === priorities.Stock && rule.length) planned.futures = rule.map(([, qty]) => [pieceOf(first, qty)]);
  if (priority === priorities.Futures && rule.length) {
    const baskets = numberOf(params.stkOrderQty);
    const isOfBaskets = stkUnit === units.basket;
    const steps = rule.length;
    const shared = shares.map((row) => {
      const qty = quantityOf(row);
      const wanted = isOfBaskets ? mul(div(qty, baskets), stkQty) : mul(qty, stkQty);
      return shareOut(row, steps, Math.floor(wanted), stockOf(row));
    });
    planned.stock = Array.from({ length: steps }, (_, index) =>
      shares.flatMap((row, at) => (shared[at]![index] ? [pieceOf(row, shared[at]![index]!)] : [])),
    );
  }
  const restOfLots = (_row: TradeRow, part: number, out: number) => sub(Math.round(mul(part, lots)), out);
  const restOfShares = (row: TradeRow, part: number, out: number) => {
    const [wanted, left] = [sub(Math.floor(mul(part, quantityOf(row))), out), sub(quantityOf(row), out)];
    return part >= 1 ? left : wanted > 0 ? orderable(row, wanted, left, stockOf(row)) : 0;
  };
  return {
    [stock.FN_KID]: new LegPieces(whole.stock, planned.stock, restOfShares, record),
    [futures.FN_KID]: new LegPieces(whole.futures, planned.futures, restOfLots, record),
  };
}

/** A row's quantity in so many parts that the exchange takes each of them. The last part is what remains. */
function shareOut(row: TradeRow, steps: number, wanted: number, stock: ReturnType<StockOf>): number[] {
  const parts: number[] = [];
  let left = quantityOf(row);
  for (let step = 1; step < steps; step++) {
    const part = orderable(row, wanted, left, stock);
    parts.push(part);
    left = sub(left, part);
  }
  return [...parts, left];
}

/**
 * What of a wanted quantity the exchange takes, when so much is left of the row: purchases in whole units, sales with the
 * odd shares in one order. Where it counts single shares from a minimum on, it wants that of sales, too.
 */
function orderable(row: TradeRow, wanted: number, left: number, stock: ReturnType<StockOf>): number {
  const unit = stock?.buyunit || 100;
  const minimum = stock?.minbuyqty || unit;
  if (minimum <= unit && businessProps[textOf(row[F.FN_BSFLAG])]?.opType === opTypeConst.Sale) {
    return Math.min(left, getOddShare(wanted, left, unit));
  }
  const part = calcMinUtil(wanted, unit, minimum);
  // nobody could order a rest below the minimum
  const rest = sub(left, part);
  return rest > 0 && rest < minimum ? 0 : Math.min(part, left);
}

const taken = [
  ...[F.FN_KID, F.FN_FUNDID, F.FN_PROJECTID, F.FN_COMBID, F.FN_SCHEMEID, F.FN_INSTRSNO, F.FN_INSTRSNOMODI],
  ...[F.FN_MARKET, F.FN_STKCODE, F.FN_BSFLAG, F.FN_INSTRPRICE, F.FN_PRICEMODE, F.FN_PRICETYPE, F.FN_DISPATCHID],
  ...[F.FN_ALGOPARAM, F.FN_HEDGEFLAG, F.FN_INSTRSUBTYPE, F.FN_OFFSETTYPE, F.FN_OFFSET],
  // its price is as old as that
  ...[F.FN_DIRECTDATE, F.FN_DIRECTTIME],
];

/** A part of an instruction as `batchOrder` takes it. */
function pieceOf(row: TradeRow, qty: number): TradeRow {
  return {
    ...Object.fromEntries(taken.map((field) => [field, row[field]])),
    [F.FN_EX_EXEC_ORDERPRICE]: row[F.FN_INSTRPRICE],
    ...withQuantity({}, qty),
  };
}

function withQuantity(row: TradeRow, qty: number): TradeRow {
  return { ...row, [F.FN_EX_EXEC_ORDERQTY]: qty, [F.FN_LIMITQTY]: qty };
}
