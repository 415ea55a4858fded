import {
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
import { calcSplitRules } from './hedge-split';
import type { HedgeParams } from './hedge-types';

// How a hedge is cut: what goes out first in one piece, and what follows it step by step.

const { hedgeRulesPriority: priorities, hedgeRulesStkUnit: units, businessProps } = Constants;

/** Of one leg, in the order in which they go out: the rows of each piece as they are ordered. */
export type Pieces = TradeRow[][];

export type HedgeMatch = Readonly<Record<string, Pick<HedgeLeg, 'isFtMarket' | 'FN_KID' | 'data'>>>;

/** The legs of a hedge, by what they are made of. */
export function legsOf<Leg extends { isFtMarket: boolean }>(match: Readonly<Record<string, Leg>>) {
  const legs = Object.values(match);
  return { stock: legs.find((leg) => !leg.isFtMarket), futures: legs.find((leg) => leg.isFtMarket) };
}

/** All pieces of both legs, by the keys of their instructions. What they add up to is what the instructions want. */
export function splitHedge(
  match: HedgeMatch,
  params: HedgeParams,
  stockOf: (row: TradeRow) => Pick<Stock, 'buyunit' | 'minbuyqty'> | undefined,
): Record<string, Pieces> {
  const { stock, futures } = legsOf(match);
  const [first] = Object.values(futures?.data ?? {});
  if (!stock || !futures || !first) return {};
  const shares = Object.values(stock.data);
  const lots = numberOf(first[F.FN_INSTRQTY]);
  const { priority, stkUnit, stkQty } = params;
  const whole = {
    stock: [shares.map((row) => pieceOf(row, numberOf(row[F.FN_INSTRQTY])))],
    futures: [[pieceOf(first, lots)]],
  };
  // as the user was shown it, where parts are told in per cent
  const terms = { ...params, stkQty: stkUnit === units.rate ? mul(stkQty, 100) : stkQty };
  const rule = calcSplitRules({ terms, stockNum: params.stkOrderQty, lots });
  if (priority === priorities.Stock && rule.length) {
    return { [stock.FN_KID]: whole.stock, [futures.FN_KID]: rule.map(([, qty]) => [pieceOf(first, qty)]) };
  }
  if (priority === priorities.Futures && rule.length) {
    const baskets = numberOf(params.stkOrderQty);
    const isOfBaskets = stkUnit === units.basket;
    const steps = rule.length;
    const shared = shares.map((row) => {
      const qty = numberOf(row[F.FN_INSTRQTY]);
      const wanted = isOfBaskets ? mul(div(qty, baskets), stkQty) : mul(qty, stkQty);
      return shareOut(row, steps, Math.floor(wanted), stockOf(row));
    });
    const pieces = Array.from({ length: steps }, (_, index) =>
      shares.flatMap((row, at) => (shared[at]![index] ? [pieceOf(row, shared[at]![index]!)] : [])),
    );
    return { [futures.FN_KID]: whole.futures, [stock.FN_KID]: pieces };
  }
  return { [stock.FN_KID]: whole.stock, [futures.FN_KID]: whole.futures };
}

/**
 * A row's quantity in so many parts that the exchange takes each of them: purchases in whole units, sales with the odd
 * shares in one of them. The last part is what remains.
 */
function shareOut(
  row: TradeRow,
  steps: number,
  wanted: number,
  stock?: Pick<Stock, 'buyunit' | 'minbuyqty'>,
): number[] {
  const unit = stock?.buyunit || 100;
  const minimum = stock?.minbuyqty || unit;
  const isBuy = businessProps[textOf(row[F.FN_BSFLAG])]?.opType !== opTypeConst.Sale;
  const parts: number[] = [];
  let left = numberOf(row[F.FN_INSTRQTY]);
  for (let step = 1; step < steps; step++) {
    const part = isBuy ? calcMinUtil(wanted, unit, minimum) : Math.min(left, getOddShare(wanted, left, unit));
    // nobody could order a rest below the minimum
    const rest = sub(left, part);
    const taken = isBuy && rest > 0 && rest < minimum ? 0 : Math.min(part, left);
    parts.push(taken);
    left = sub(left, taken);
  }
  return [...parts, left];
}

const taken = [
  ...[F.FN_KID, F.FN_FUNDID, F.FN_PROJECTID, F.FN_COMBID, F.FN_SCHEMEID, F.FN_INSTRSNO, F.FN_INSTRSNOMODI],
  ...[F.FN_MARKET, F.FN_STKCODE, F.FN_BSFLAG, F.FN_INSTRPRICE, F.FN_PRICEMODE, F.FN_PRICETYPE, F.FN_DISPATCHID],
  ...[F.FN_ALGOPARAM, F.FN_HEDGEFLAG, F.FN_INSTRSUBTYPE, F.FN_INSTROFFSETTYPE, F.FN_INSTROFFSET],
];

/** A part of an instruction as `batchOrder` takes it. */
function pieceOf(row: TradeRow, qty: number): TradeRow {
  return {
    ...Object.fromEntries(taken.map((field) => [field, row[field]])),
    [F.FN_EX_EXEC_ORDERPRICE]: row[F.FN_INSTRPRICE],
    [F.FN_EX_EXEC_ORDERQTY]: qty,
    [F.FN_LIMITQTY]: qty,
  };
}
