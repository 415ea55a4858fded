import { instrSource as source, instr_sub_type_const as subType, PB_GSDT_InstrType as type } from '../vocabulary/codes';
import { PBDicts } from '../vocabulary/pbdicts';
import { bsFlagConst } from '../vocabulary/trade-types';
import { isFtMarket } from './markets';
import { type TradeRow, textOf } from './row';

// What kind of instruction a row is and where it came from. Panels, tables and exports filter by these tests.

const { FN_BSFLAG, FN_INSTRSOURCE, FN_INSTRSUBTYPE, FN_INSTRTYPE, FN_ISHEDGESTATEGY, FN_MARKET } = PBDicts;

type Row = TradeRow | null | undefined;
type RowTest = (row: Row) => boolean;

/** Sources whose instructions the terminal shows. Those without one are its own. */
const known = new Set<string>([
  '',
  source.ob,
  source.schemestock,
  source.fileOrder,
  source.condition_order,
  source.innertype_fix,
  source.timer_strategy,
  source.t0,
  source.t0_standard,
  source.strategy,
  source.ZX,
  source.T0Multi,
  source.multiInstr,
  source.universal,
  source.instrImport,
  source.apiConn,
  source.simpleOrder,
]);

/** A subscription for new shares and the four futures flags make kinds of their own. */
const notSingle = new Set<string>([
  bsFlagConst.XGSG,
  bsFlagConst.MRKC,
  bsFlagConst.MCPC,
  bsFlagConst.MCKC,
  bsFlagConst.MRPC,
]);

export function checkInstrSource(row: Row): row is TradeRow {
  return !!row && known.has(textOf(row[FN_INSTRSOURCE]));
}

export const filterSingleFunc: RowTest = (row) =>
  checkInstrSource(row) && textOf(row[FN_INSTRTYPE]) === type.Single && !notSingle.has(textOf(row[FN_BSFLAG]));

export const filterCombineFunc: RowTest = (row) =>
  checkInstrSource(row) && textOf(row[FN_INSTRTYPE]) === type.Combine && !isHedge(row);

export const filterConditionFunc: RowTest = (row) =>
  checkInstrSource(row) && textOf(row[FN_INSTRSUBTYPE]) === subType.conditionOrder;

export const filterIPOFunc: RowTest = (row) =>
  checkInstrSource(row) && textOf(row[FN_INSTRTYPE]) === type.Single && textOf(row[FN_BSFLAG]) === bsFlagConst.XGSG;

export const filterFtFunc: RowTest = (row) =>
  checkInstrSource(row) && isFtMarket(textOf(row[FN_MARKET])) && !isHedge(row);

export const filterHedgeFunc: RowTest = (row) => {
  const code = textOf(row?.[FN_INSTRSOURCE]);
  return !!row && isHedge(row) && (code === '' || code === source.ob || code === source.schemestock);
};

export const filterMultiInstrFunc: RowTest = from(source.multiInstr);
export const filterT0MultiFunc: RowTest = from(source.T0Multi);
export const filterT0Func: RowTest = from(source.t0);
export const filterT0StandardFunc: RowTest = from(source.t0_standard);
export const filterFileFunc: RowTest = from(source.fileOrder);
export const filterStrategyFunc: RowTest = from(source.strategy);
export const filterZhanxinFunc: RowTest = from(source.ZX);
export const filterInstrInportFunc: RowTest = from(source.instrImport);
export const filterapiConnFunc: RowTest = from(source.apiConn);

export const isAlgoInstr: RowTest = (row) => textOf(row?.[FN_INSTRSUBTYPE]) === subType.algo;

/** The first kind that fits decides what a screen calls the instruction. */
const kinds: readonly (readonly [string, RowTest])[] = [
  [source.multiInstr, filterMultiInstrFunc],
  [source.T0Multi, filterT0MultiFunc],
  [source.t0, filterT0Func],
  [source.t0_standard, filterT0StandardFunc],
  [source.fileOrder, filterFileFunc],
  [source.instr, filterSingleFunc],
  [source.minstr, filterCombineFunc],
  [source.futures, filterFtFunc],
  [source.hedge, filterHedgeFunc],
  [source.strategy, filterStrategyFunc],
  [source.instr, filterIPOFunc],
  [source.ZX, filterZhanxinFunc],
  [source.instrImport, filterInstrInportFunc],
  [source.apiConn, filterapiConnFunc],
];

/** All kinds that a row is of, to be stored as `FN_EX_SOURCE`. */
export function filterInstrSource(row: TradeRow): string[] {
  const sub = textOf(row[FN_INSTRSUBTYPE]);
  if (sub === subType.algo) return [source.algo];
  if (sub === subType.autoAddOrder) return [source.autoOrder];
  const found: string[] = [];
  for (const [kind, test] of kinds) if (test(row)) found.push(kind);
  return found;
}

/** Shares and futures against each other, whichever way it was placed. */
export function isHedge(row: TradeRow): boolean {
  return textOf(row[FN_ISHEDGESTATEGY]) === '1';
}

/** Lists show it below the others that were placed with it. */
export function isPartOfBasket(row: TradeRow): boolean {
  return filterCombineFunc(row) || isHedge(row);
}

function from(code: string): RowTest {
  return (row) => textOf(row?.[FN_INSTRSOURCE]) === code;
}
