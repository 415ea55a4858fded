import { add, Constants, div, PBDicts as F, instr_status_const, numberOf, type TradeRow, textOf } from '@ob/trade';
import type { HedgeNode } from '../../data/common/hedge-index';
import { legsOf } from './hedge-pieces';
import type { HedgeParams } from './hedge-types';

const { hedgeRulesPriority: priorities, hedgeRulesStkUnit: units } = Constants;

/** A hedge as the window hands it to the workers that watch over it. */
export interface WatchedHedge {
  readonly hedgeuuid: string;
  readonly hedgeparams: HedgeParams;
  /** `keyId` names the leg's instruction. */
  readonly stock: { readonly keyId: string };
  readonly futures: { readonly keyId: string; readonly market: string; readonly stkcode: string };
  /** The contract's last quote with a basis. */
  readonly quote?: TradeRow;
}

export interface LegProgress {
  /** The matched part, up to 1. */
  readonly part: number;
  readonly qty: number;
  readonly amount: number;
  /** No more of it can be matched: it was taken back. */
  readonly isOver: boolean;
}

/** How far the firm's records say that a hedge has come. */
export interface HedgeProgress {
  readonly hedgeuuid: string;
  readonly status: number;
  readonly stock: LegProgress;
  readonly futures: LegProgress;
}

export function progressOf({ uuid, hedgeParams, match }: HedgeNode): HedgeProgress | undefined {
  const { stock, futures } = legsOf(match);
  if (!stock || !futures) return undefined;
  const leg = ({ data, FN_MATCHQTY_INSTRQTY = 0 }: typeof stock): LegProgress => {
    const rows = Object.values(data);
    const sum = (field: string) => rows.reduce((total, row) => add(total, numberOf(row[field]) || 0), 0);
    const isInForce = rows.some((row) => textOf(row[F.FN_INSTRSTKSTATUS]) === instr_status_const.valid);
    const isOver = FN_MATCHQTY_INSTRQTY < 1 && !isInForce;
    return { part: FN_MATCHQTY_INSTRQTY, qty: sum(F.FN_MATCHQTY), amount: sum(F.FN_MATCHAMT), isOver };
  };
  return { hedgeuuid: uuid, status: Number(hedgeParams['status']), stock: leg(stock), futures: leg(futures) };
}

/** More than any leg has. */
const ALL = 1_000_000;
const MONEY_UNIT = 10_000;

/** How many pieces of each leg should have gone out by now, once the hedge has started. */
export function piecesDue(params: HedgeParams, { stock, futures }: Pick<HedgeProgress, 'stock' | 'futures'>) {
  const { priority, stkUnit, stkQty } = params;
  const steps = (leader: LegProgress, done: number, step: number) =>
    leader.part >= 1 ? ALL : Math.floor(div(done, step));
  if (priority === priorities.Stock) {
    const isOfMoney = stkUnit === units.money;
    const done = isOfMoney ? div(stock.amount, MONEY_UNIT) : stock.part;
    return { stock: 1, futures: steps(stock, done, stkQty) };
  }
  if (priority === priorities.Futures)
    return { stock: steps(futures, futures.qty, numberOf(params.ftQty)), futures: 1 };
  return { stock: 1, futures: 1 };
}
