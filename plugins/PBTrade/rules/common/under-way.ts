import {
  add,
  bsFlagConst,
  businessProps,
  PBDicts as F,
  isAlgoInstr,
  isInstrFinalState,
  numberOf,
  opTypeConst,
  sub,
  type TradeRow,
  textOf,
} from '@ob/trade';

/** How much instructions are still going to buy, and to sell. */
export interface UnderWay {
  readonly bought: number;
  readonly sold: number;
}
export const nothingUnderWay: UnderWay = { bought: 0, sold: 0 };
export const ON_TARGET_SOON = '在途指令成交后即达到目标数量，无需再次下达';

const tradesHoldings = new Set<unknown>([
  ...[bsFlagConst.ZQMR, bsFlagConst.ZQMC, bsFlagConst.BONDB, bsFlagConst.BONDS, bsFlagConst.SPGJMR],
  ...[bsFlagConst.SPGJMC, bsFlagConst.RZMR, bsFlagConst.MQHK],
]);

/** By what `keyOf` says of an instruction; those for which it says nothing aren't meant. */
export function underWayBy(
  instrs: Iterable<TradeRow>,
  keyOf: (instr: TradeRow) => string | undefined,
): ReadonlyMap<string, UnderWay> {
  const underWay = new Map<string, UnderWay>();
  for (const instr of instrs) {
    const bsflag = textOf(instr[F.FN_BSFLAG]);
    const key = tradesHoldings.has(bsflag) ? keyOf(instr) : undefined;
    if (key === undefined || isInstrFinalState(instr)) continue;
    // orders that were taken back one by one come again only when somebody chases them
    const isOrdered = numberOf(instr[F.FN_ORDER_COUNTS]) > 0 && !isAlgoInstr(instr);
    const qty = numberOf(instr[isOrdered ? F.FN_ORDERQTY : F.FN_INSTRQTY]) || 0;
    const open = Math.max(0, sub(qty, numberOf(instr[F.FN_MATCHQTY]) || 0));
    const { bought, sold } = underWay.get(key) ?? nothingUnderWay;
    const isSale = businessProps[bsflag]?.opType === opTypeConst.Sale;
    underWay.set(key, isSale ? { bought, sold: add(sold, open) } : { bought: add(bought, open), sold });
  }
  return underWay;
}
