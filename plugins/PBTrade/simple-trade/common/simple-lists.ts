import {
  cancellableOrderStatuses,
  captionText,
  Dict,
  PBDicts as F,
  PB_GSDT_InstrType,
  type TradeRow,
  textOf,
} from '@ob/trade';

/** Its order is a part of a basket, or was made for a scheme. */
export function isOfCombination(instr: TradeRow | undefined): boolean {
  const scheme = textOf(instr?.['schemeid']);
  return textOf(instr?.[F.FN_INSTRTYPE]) === PB_GSDT_InstrType.Combine || (scheme !== '' && scheme !== '0');
}

/** The firm takes back whole instructions: what else is still open of those that these orders belong to. */
export function othersOf(orders: readonly TradeRow[], all: Iterable<TradeRow>): readonly TradeRow[] {
  const instrs = new Set(orders.map((row) => textOf(row[F.FN_INSTRKID])));
  const own = new Set(orders.map((row) => textOf(row[F.FN_KID])));
  return [...all].filter(
    (row) =>
      instrs.has(textOf(row[F.FN_INSTRKID])) &&
      !own.has(textOf(row[F.FN_KID])) &&
      textOf(row[F.FN_CACELFLAG]) !== 'T' &&
      cancellableOrderStatuses.has(textOf(row[F.FN_ORDERSTATUS])),
  );
}

/** A row of the list of orders as the question before it is cancelled has it: in the words of its counter. */
export function asAtCounter(row: TradeRow): TradeRow {
  const told = textOf(row[F.FN_ORDERTIME]);
  // most firms leave out the milliseconds, all of them the first zero
  const time = told.length > 6 ? told.padStart(9, '0') : `${told.padStart(6, '0')}000`;
  return {
    ...row,
    ...{ transact_time: `${textOf(row[F.FN_ORDERDATE])}${time}`, side: row[F.FN_BSFLAG] },
    ...{ security_id: row[F.FN_STKCODE], security_symbol: row[F.FN_STKNAME], cl_ord_no: row[F.FN_ORDERSNO] },
    ...{ order_price: row[F.FN_ORDERPRICE], order_qty: row[F.FN_ORDERQTY], cum_qty: row[F.FN_MATCHQTY] },
    ...{
      ord_status: row[F.FN_ORDERSTATUS],
      [F.FN_ORDERSTATUS_S]: captionText(Dict.order_status, row[F.FN_ORDERSTATUS]),
    },
  };
}
