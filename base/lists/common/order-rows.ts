/*
 * Turns the raw fields of an order into what lists show: values by field, cell classes, progress,
 * and counts by status for the figures above a list. The value functions take a row and return the
 * cell's content, with the host needed for account fields and for the fee of repurchase orders.
 * Status codes drive the counts, the colours and the set of orders that can be cancelled, each
 * through its own table, so a new status has to be considered in all of them.
 */
import { sub } from '../../core/common/decimal';
import { isMoneyMovement, isRepurchaseAgreement } from '../../core/common/trade/flags';
import { getPassthroughParameFromInstr } from '../../core/common/trade/ori-param-value';
import { getBsflagColor, getBsflagName, getStkName } from '../../core/common/trade/record-display';
import { numberOf, type TradeRow, textOf } from '../../core/common/trade/row';
import { Dict } from '../../core/common/vocabulary/captions';
import { marketType, order_status_const as status } from '../../core/common/vocabulary/codes';
import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';
import { bsFlagConst as flag } from '../../core/common/vocabulary/trade-types';
import type { Measures, Sums } from '../../ui/common/grid/row-tally';
import { averagePrice } from './instr-rows';
import type { ValueOf } from './list-look';
import { orderPrice } from './list-orders';
import { progressOf } from './progress';
import { accountValues, currencyWord, type RowHost } from './row-host';

// What lists show of an order, by field.

type Captions = Readonly<Record<string, string>>;

const flagOf = (row: TradeRow) => textOf(row[F.FN_BSFLAG]);

/** Over the counter either the quantity or the amount of an order means something. */
const isFund = (row: TradeRow) => textOf(row[F.FN_MARKET]) === marketType.CW;
/**
 * These two flags mark the fund orders that are counted in quantity; other fund orders are counted
 * in amount.
 */
const isByQuantity = (row: TradeRow) => flagOf(row) === flag.JJSH || flagOf(row) === flag.JJZH;
/**
 * A fund order by amount shows 0 as its quantity, whatever the row holds. Orders of other markets
 * pass through unchanged.
 */
const quantity = (field: string) => (row: TradeRow) => (isFund(row) && !isByQuantity(row) ? 0 : row[field]);

interface OrderHost extends RowHost {
  instruction?(kid: unknown): TradeRow | undefined;
}

export function orderValues(host: OrderHost): Readonly<Record<string, ValueOf>> {
  return {
    ...accountValues(host),
    [F.FN_ORDERTIME_S]: (row: TradeRow) => row[F.FN_ORDERTIME],
    // A time of zero, or one that is no number, is shown as a dash.
    [F.FN_COUNTER_ORDER_TIME_S]: (row: TradeRow) =>
      numberOf(row[F.FN_COUNTER_ORDER_TIME]) ? row[F.FN_COUNTER_ORDER_TIME] : '-',
    [F.FN_STKNAME]: getStkName,
    [F.FN_BSFLAG_S]: (row: TradeRow) => getBsflagName(row, 'order'),
    [F.FN_MARKET_S]: (row: TradeRow) => (Dict.MarketCn as Captions)[textOf(row[F.FN_MARKET])] ?? '',
    [F.FN_EX_TRADE_MARKET]: (row: TradeRow) => (Dict.MarketCn as Captions)[textOf(row[F.FN_MARKET])] ?? '',
    [F.FN_ORDERPRICE_S]: orderPrice,
    [F.FN_ORDERQTY]: quantity(F.FN_ORDERQTY),
    [F.FN_MATCHQTY]: quantity(F.FN_MATCHQTY),
    // The counterpart of quantity: a fund order by quantity shows 0 as its amount, unless it is
    // marked with this flag, in which case the amount is kept.
    [F.FN_ORDERAMT]: (row: TradeRow) =>
      isFund(row) && isByQuantity(row) && !row[F.FN_ISOTCONORDER] ? 0 : row[F.FN_ORDERAMT],
    [F.FN_MATCHAMT_S]: (row: TradeRow) => row[F.FN_MATCHAMT],
    [F.FN_ORDERFROZEN_BAL_S]: (row: TradeRow) => row[F.FN_ORDERFROZEN_BAL],
    [F.FN_ORDERSTATUS_S]: (row: TradeRow) => (Dict.order_status as Captions)[textOf(row[F.FN_ORDERSTATUS])] ?? '',
    [F.FN_AVG_MATCHPRIVE]: (row: TradeRow) => averagePrice(row, 3),
    [F.FN_MATCHQTY_ORDERQTY]: orderProgress,
    [F.FN_HS_CLEARFEE]: (row: TradeRow) => orderFee(row, host),
  };
}

const matched = new Set<string>([status.complete, status.hasSettled]);
const cancelled = new Set<string>([status.completeRevoke, status.parisRevoke]);
const stateOf = (row: TradeRow) => textOf(row[F.FN_ORDERSTATUS]);

/** Orders by what became of them, for the figures above their lists. */
export const orderStateSums: Measures = {
  // Each measure gives 1 or 0 for a row, so that their sums are counts. No status may fall under
  // two of them, because orderStateCounts subtracts all three from the total.
  match: (row) => Number(matched.has(stateOf(row))),
  discard: (row) => Number(stateOf(row) === status.wasteOrder),
  cancel: (row) => Number(cancelled.has(stateOf(row))),
};

/**
 * Unmatched orders are what remains: of 10 rows with 4 matched, 1 discarded and 2 cancelled, 3 are
 * left. Partly matched orders are therefore among the unmatched. Sums that are absent count as 0.
 */
export const orderStateCounts = ({ rows = 0, match = 0, discard = 0, cancel = 0 }: Sums) =>
  [
    ['ORDER_STATUS_ALL', rows],
    ['ORDER_STATUS_MATCH', match],
    ['ORDER_STATUS_NO_MATCH', rows - match - discard - cancel],
    ['ORDER_STATUS_CANCEL', cancel],
    ['ORDER_STATUS_DISCARD', discard],
  ] as const;

/** Movements of money have no quantity that could be matched. */
export function orderProgress(row: TradeRow): number {
  // A completed movement of money counts as 100 percent; until then it goes through the same
  // calculation as other orders.
  const isMoved = textOf(row[F.FN_ORDERSTATUS]) === status.complete && isMoneyMovement(flagOf(row));
  return isMoved ? 100 : progressOf(row[F.FN_MATCHQTY], row[F.FN_ORDERQTY]);
}

/**
 * Works out the fee in steps: orders other than repurchase agreements show the raw field, a host
 * with external repo fees shows the synchronised one, and the rest are reduced to a number with 0
 * for anything unreadable. Only a buy-back with a fee other than zero goes on to have its interest
 * taken off.
 */
function orderFee(row: TradeRow, host: OrderHost): unknown {
  if (!isRepurchaseAgreement(flagOf(row))) return row[F.FN_HS_CLEARFEE];
  if (host.isRepoFeeExternal?.()) return row[F.FN_EXT_TRADEFEE_SYNC];
  const fee = numberOf(row[F.FN_HS_CLEARFEE]) || 0;
  if (flagOf(row) !== flag.XYZHGGH || !fee) return fee;
  // a repo that is bought back pays its interest with its fee, and only its instruction tells how much that is
  const terms = getPassthroughParameFromInstr(host.instruction?.(row[F.FN_INSTRKID]) ?? {});
  // A fee of 12.5 with an interest of 10 gives 2.5. If the interest is absent or no number, the
  // whole fee is shown.
  return sub(fee, numberOf(terms[F.FN_REPUR_EX_INTEREST]) || 0);
}

/**
 * Statuses that are not listed here come out gray in orderCellClass.
 */
const statusColors: Captions = {
  ...{ [status.completeReported]: 'green', [status.parisRevoke]: 'green', [status.completeRevoke]: 'green' },
  ...{ [status.complete]: 'green', [status.hasSettled]: 'green', [status.wasteOrder]: 'red' },
  ...{ [status.reporting]: 'yellow', [status.completeReportedWaitForRevoke]: 'yellow' },
  ...{ [status.partsCompleteReportedWaitForRevoke]: 'yellow', [status.partsComplete]: 'yellow' },
  [status.waitForReported]: 'yellow',
};

const numbers = new Set<string>([
  ...[F.FN_ORDERPRICE_S, F.FN_CANCELQTY, F.FN_ORDERFROZEN_BAL_S, F.FN_MATCHAMT_S, F.FN_ORDERAMT, F.FN_AVG_MATCHPRIVE],
  ...[F.FN_HS_CLEARFEE, F.FN_HS_CLEARAMT, F.FN_ACCRUED_INTR, F.FN_MATCHQTY_ORDERQTY],
]);

/** Colour and place of a cell in a list of orders. */
export function orderCellClass(field: string, row: TradeRow): string {
  // These fields are settled before the switch, so a case for one of them below would never be
  // reached. The currency word is joined on without a space, so any separator has to come from
  // currencyWord.
  if (numbers.has(field)) return `white data${currencyWord(field, row)}`;
  switch (field) {
    case F.FN_EX_CONTRACT_ID:
    case F.FN_STKNAME:
      return 'yellow1 text-left';
    case F.FN_ORDERQTY:
    case F.FN_MATCHQTY:
      return 'yellow1 data';
    case F.FN_BSFLAG_S:
    case F.FN_REPUR_ENTRUST_BS:
      // The name and the colour are both asked for with 'order', so that text and class follow the
      // same reading of the flag.
      return `${getBsflagColor(row, 'order') || 'white'} text-left`;
    case F.FN_ORDERSTATUS_S:
      return `${statusColors[textOf(row[F.FN_ORDERSTATUS])] ?? 'gray'} text-left`;
    default:
      return 'white text-left';
  }
}

/** Orders that the exchange has and that may still be taken back. */
export const cancellableOrderStatuses: ReadonlySet<string> = new Set<string>([
  ...[status.completeReported, status.completeReportedWaitForRevoke],
  ...[status.partsCompleteReportedWaitForRevoke, status.partsComplete],
]);
