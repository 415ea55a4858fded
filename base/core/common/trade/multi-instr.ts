import { add, sub } from '../decimal';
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
  status.confirmRejected,
  status.dispatchRejected,
  status.OrderFail,
  status.AllMatch,
  status.settle,
];

/** The same for automatic chases. */
const algoStatuses: readonly string[] = [algo.executing, algo.notExec, algo.stop, algo.end];

const sums = [FN_INSTRQTY, FN_ORDERQTY, FN_MATCHQTY, FN_MATCHAMT, FN_INSTRFROZEN_BAL];
const shared = [FN_BSFLAG, FN_PRICEMODE, FN_PRICETYPE] as const;
type Counted = (typeof shared)[number] | 'operation' | 'chase' | 'status';

/** The values of one field in a basket's instructions, with their number. */
class Tally {
  private readonly counts = new Map<string, { value: unknown; count: number }>();

  change(value: unknown, by: 1 | -1): void {
    const key = textOf(value);
    const known = this.counts.get(key) ?? { value, count: 0 };
    known.count += by;
    if (known.count > 0) this.counts.set(key, known);
    else this.counts.delete(key);
  }

  get present(): ReadonlyMap<string, unknown> {
    return this.counts;
  }

  /** What all have, or the value that grids show as 混合. */
  get common(): unknown {
    const [first] = this.counts.values();
    return this.counts.size > 1 ? MIXED : first?.value;
  }
}

/**
 * What a basket's row says of the instructions inside it. An instruction that comes again replaces what it said before,
 * so that a change costs the same in a basket of two and of two thousand.
 */
export class BasketTotals {
  private readonly known = new Map<unknown, { counted: Record<Counted, unknown>; amounts: number[] }>();
  private readonly tallies: Record<Counted, Tally> = {
    ...{ [FN_BSFLAG]: new Tally(), [FN_PRICEMODE]: new Tally(), [FN_PRICETYPE]: new Tally() },
    ...{ operation: new Tally(), chase: new Tally(), status: new Tally() },
  } as Record<Counted, Tally>;
  private readonly totals = sums.map(() => 0);

  put(id: unknown, detail: TradeRow): void {
    const before = this.known.get(id);
    const counted = {
      ...Object.fromEntries(shared.map((field) => [field, detail[field]])),
      operation: textOf(detail[FN_EX_CURRENT_INSTROPERTYPE]),
      chase: storedAlgoStatus(detail),
      status: textOf(detail[FN_EX_INSTRSTATUS]),
    } as Record<Counted, unknown>;
    const amounts = sums.map((field) => numberOf(detail[field]) || 0);
    this.known.set(id, { counted, amounts });
    for (const [name, tally] of Object.entries(this.tallies) as [Counted, Tally][]) {
      if (before && textOf(before.counted[name]) === textOf(counted[name])) continue;
      tally.change(counted[name], 1);
      if (before) tally.change(before.counted[name], -1);
    }
    for (const [index, amount] of amounts.entries()) {
      const more = sub(amount, before?.amounts[index] ?? 0);
      if (more) this.totals[index] = add(this.totals[index], more);
    }
  }

  /** The fields that follow from the instructions, to be written into the basket's row. */
  get status(): TradeRow {
    const { operation, chase, status: states } = this.tallies;
    const shown = calcExMinstrStatus(states.present);
    if (!this.known.size) return { [FN_EX_INSTRSTATUS]: shown };
    return {
      [FN_BSFLAG]: flagOf(this.tallies[FN_BSFLAG]),
      [FN_PRICEMODE]: this.tallies[FN_PRICEMODE].common,
      [FN_PRICETYPE]: this.tallies[FN_PRICETYPE].common,
      [FN_EX_CURRENT_INSTROPERTYPE]: operationOf(operation),
      [FN_ALGOSTATUS]: algoStatuses.find((state) => chase.present.has(state)) ?? '',
      [FN_EX_INSTRSTATUS]: shown,
    };
  }

  /** Quantities and amounts, summed over the instructions. */
  get amounts(): TradeRow {
    return Object.fromEntries(sums.map((field, index) => [field, this.totals[index]]));
  }
}

function totalsOf(group: TradeRow): BasketTotals {
  const totals = new BasketTotals();
  for (const [index, detail] of detailsOf(group).entries()) totals.put(index, detail);
  return totals;
}

/** For a row that is read once, such as a list's. One that lives on keeps its `BasketTotals`. */
export function calcMinstrStatus(group: TradeRow): TradeRow {
  return totalsOf(group).status;
}

export function calcMinstrAmount(group: TradeRow): TradeRow {
  return totalsOf(group).amounts;
}

export function calcExMinstrStatus(present: { has(state: string): boolean }): string {
  return statuses.find((state) => present.has(state)) ?? status.OrderComplete;
}

/** Several flags of one side still make a buying or a selling basket. */
function flagOf(flags: Tally): unknown {
  if (flags.common !== MIXED) return flags.common;
  const sides = new Set([...flags.present.keys()].map((flag) => businessProps[flag]?.opType));
  if (sides.size > 1) return MIXED;
  if (sides.has(opTypeConst.Buy)) return common_buy;
  return sides.has(opTypeConst.Sale) ? common_sale : MIXED;
}

/** Adding to a basket, cancelling or stopping it is told before the order itself. */
function operationOf(operations: Tally): string {
  return [...operations.present.keys()].find((operation) => operation !== '' && operation !== Order) ?? Order;
}
