import { businessProps } from '../vocabulary/business-props';
import { opTypeConst, instr_status_const as status } from '../vocabulary/codes';
import { Constants } from '../vocabulary/constants';
import { PBDicts } from '../vocabulary/pbdicts';
import { storedAlgoStatus } from './algo-status';
import { detailsOf, numberOf, type TradeRow, textOf } from './row';

// What a basket shows of the instructions inside it.

const {
  FN_ALGOSTATUS,
  FN_BSFLAG,
  FN_EX_CURRENT_INSTROPERTYPE,
  FN_EX_INSTRSTATUS,
  FN_INSTRFROZEN_BAL,
  FN_INSTRQTY,
  FN_MATCHAMT,
  FN_MATCHQTY,
  FN_ORDERQTY,
  FN_PRICEMODE,
  FN_PRICETYPE,
} = PBDicts;
const { common_val: MIXED, common_buy, common_sale, instr_algo_status: algo } = Constants;
const { Order } = Constants.current_instr_oper_type_const;

/** The first of these that any instruction is in is the basket's: what waits for somebody comes before what is done. */
const statuses: readonly string[] = [
  status.NotApprove,
  status.NotExec,
  status.NotOrder,
  status.OrderComplete,
  status.cancelling,
  status.canceled,
  status.ApproveReject,
  status.ExecReject,
  status.OrderFail,
  status.AllMatch,
];

/** The same for automatic chases. */
const algoStatuses: readonly string[] = [algo.executing, algo.notExec, algo.stop, algo.end];

/** The fields that follow from a basket's instructions, to be written into its row. */
export function calcMinstrStatus(group: TradeRow): TradeRow {
  const details = detailsOf(group);
  const shown = calcExMinstrStatus(new Set(details.map((detail) => textOf(detail[FN_EX_INSTRSTATUS]))));
  if (details.length === 0) return { [FN_EX_INSTRSTATUS]: shown };
  const chases = new Set(details.map(storedAlgoStatus));
  return {
    [FN_BSFLAG]: flagOf(details),
    [FN_PRICEMODE]: commonValue(details, FN_PRICEMODE),
    [FN_PRICETYPE]: commonValue(details, FN_PRICETYPE),
    [FN_EX_CURRENT_INSTROPERTYPE]: operationOf(details),
    [FN_ALGOSTATUS]: algoStatuses.find((state) => chases.has(state)) ?? '',
    [FN_EX_INSTRSTATUS]: shown,
  };
}

export function calcExMinstrStatus(present: ReadonlySet<string>): string {
  return statuses.find((state) => present.has(state)) ?? status.OrderComplete;
}

const sums = [FN_INSTRQTY, FN_ORDERQTY, FN_MATCHQTY, FN_MATCHAMT, FN_INSTRFROZEN_BAL];

/** Quantities and amounts of a basket, summed over its instructions. */
export function calcMinstrAmount(group: TradeRow): TradeRow {
  const details = detailsOf(group);
  const total = (field: string) => details.reduce((sum, detail) => sum + numberOf(detail[field]), 0);
  return Object.fromEntries(sums.map((field) => [field, total(field)]));
}

/** What all rows have in this field, or the value that grids show as 混合. */
function commonValue(rows: readonly TradeRow[], field: string): unknown {
  const first = rows[0]?.[field];
  return rows.every((row) => textOf(row[field]) === textOf(first)) ? first : MIXED;
}

/** Several flags of one side still make a buying or a selling basket. */
function flagOf(details: readonly TradeRow[]): unknown {
  const flag = commonValue(details, FN_BSFLAG);
  if (flag !== MIXED) return flag;
  const sides = new Set(details.map((detail) => businessProps[textOf(detail[FN_BSFLAG])]?.opType));
  if (sides.size > 1) return MIXED;
  if (sides.has(opTypeConst.Buy)) return common_buy;
  return sides.has(opTypeConst.Sale) ? common_sale : MIXED;
}

/** Adding to a basket, cancelling or stopping it is told before the order itself. */
function operationOf(details: readonly TradeRow[]): string {
  const operations = details.map((detail) => textOf(detail[FN_EX_CURRENT_INSTROPERTYPE]));
  return operations.find((operation) => operation !== '' && operation !== Order) ?? Order;
}
