import {
  add,
  Constants,
  div,
  PBDicts as F,
  instr_status_const,
  isInstrFinalState,
  numberOf,
  storedAlgoStatus,
  sub,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { HedgeLeg } from '../../data/common/hedge-index';

// What the firm's records say of the two legs of a hedge, row by row.

const { ex_instr_status_const: shown, instr_algo_status } = Constants;
const awaited = new Set<string>([shown.NotExec, shown.NotApprove]);

export const legNames = { stock: '现货', futures: '期货' } as const;
export type LegName = keyof typeof legNames;

/** The legs of a hedge, by what they are made of. */
export function legsOf<Leg extends { isFtMarket: boolean }>(match: Readonly<Record<string, Leg>>) {
  const legs = Object.values(match);
  return { stock: legs.find((leg) => !leg.isFtMarket), futures: legs.find((leg) => leg.isFtMarket) };
}

export const rowsOf = (leg: Pick<HedgeLeg, 'data'> | undefined): TradeRow[] => Object.values(leg?.data ?? {});
export const quantityOf = (row: TradeRow): number => numberOf(row[F.FN_INSTRQTY]) || 0;
export const orderedOf = (row: TradeRow): number => numberOf(row[F.FN_ORDERQTY]) || 0;
const matchedOf = (row: TradeRow): number => numberOf(row[F.FN_MATCHQTY]) || 0;
export const unmatchedOf = (row: TradeRow): number => sub(quantityOf(row), matchedOf(row));

/** Nothing more of it can be ordered or matched: it is complete, taken back or refused. */
export const isOver = isInstrFinalState;
/** The same before it was complete. */
export const isGone = (row: TradeRow): boolean => isOver(row) && unmatchedOf(row) > 0;
/** Somebody has still to say yes to it, or to its cancel. */
export const isAwaited = (row: TradeRow): boolean => !isOver(row) && awaited.has(textOf(row[F.FN_EX_INSTRSTATUS]));

/** An order of it waits there, or a chase is about to send the next one: not while that is held. */
export function isInMarket(row: TradeRow, isHeld: boolean): boolean {
  if (isOver(row)) return false;
  const isChased = !isHeld && storedAlgoStatus(row) === instr_algo_status.executing;
  const isBeingTakenBack = textOf(row[F.FN_INSTRSTKSTATUS]) === instr_status_const.cancelling;
  return orderedOf(row) > matchedOf(row) || isChased || isBeingTakenBack;
}

/** The part of a leg that was matched or still can be. */
export function attainablePart(rows: readonly TradeRow[]): number {
  const whole = add(0, ...rows.map(quantityOf));
  const most = add(0, ...rows.map((row) => (isGone(row) ? matchedOf(row) : quantityOf(row))));
  return whole ? div(most, whole) : 0;
}

/** Nothing will come of one leg, and the other one waits in the market. */
export function isAlone(match: Readonly<Record<string, HedgeLeg>>): boolean {
  const legs = legsOf(match);
  const [stock, futures] = [rowsOf(legs.stock), rowsOf(legs.futures)];
  // one whose records still come isn't lost
  const isLost = (rows: readonly TradeRow[]) => rows.length > 0 && !attainablePart(rows);
  const waits = (rows: readonly TradeRow[]) => rows.some((row) => isInMarket(row, false));
  return (isLost(stock) && waits(futures)) || (isLost(futures) && waits(stock));
}

/** So many are named. */
const NAMED = 3;

/** Each in words, or the first of many. */
export function namedOf(texts: readonly string[]): string {
  return texts.slice(0, NAMED).join('、') + (texts.length > NAMED ? `等${texts.length}只` : '');
}

/** What of a hedge is not matched, in words: nothing when all is. */
export function openText(match: Readonly<Record<string, HedgeLeg>>, names: readonly LegName[] = ['stock', 'futures']) {
  const legs = legsOf(match);
  const texts = names.map((name) => {
    const open = rowsOf(legs[name]).filter((row) => unmatchedOf(row) > 0);
    const unit = name === 'stock' ? '股' : '手';
    const named = open.map((row) => `${textOf(row[F.FN_STKCODE])}剩余${unmatchedOf(row)}${unit}`);
    return open.length ? `${legNames[name]}${namedOf(named)}` : '';
  });
  return texts.filter(Boolean).join('，');
}
