import { PBDicts as F, isInstrFinalState, numberOf, type TradeRow, textOf } from '@ob/trade';

const keyOf = (...parts: readonly unknown[]) => parts.map(textOf).join(':');

/**
 * The rows that look like instructions of today. A page that was loaded anew has forgotten what became of a sheet, and who
 * chooses it once more would order what has gone out already.
 */
export function placedBefore(instrs: Iterable<TradeRow>, rows: readonly TradeRow[]): TradeRow[] {
  const placed = new Set<string>();
  for (const instr of instrs) {
    // what was taken back may well be ordered again
    if (isInstrFinalState(instr) && !(numberOf(instr[F.FN_MATCHQTY]) > 0)) continue;
    const { projectid, market, stkcode, bsflag } = instr;
    placed.add(keyOf(projectid, market, stkcode, bsflag, numberOf(instr[F.FN_INSTRQTY])));
  }
  return rows.filter(({ projectid, market, stkcode, bsflag, qty }) =>
    placed.has(keyOf(projectid, market, stkcode, bsflag, numberOf(qty))),
  );
}
