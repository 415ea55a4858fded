import { BINARY_CALLS, PB_LBM } from '../../core/common/vocabulary/function-ids';

// Which functions have a request message, and which. The back end's table names them by the message in capitals, with
// the position in the table where one message serves several functions.

/** Functions of the counter systems. They share one message, and the table does not say which of them is which entry. */
const counterCalls = [
  PB_LBM.QUERY_AMOUNT_FROM_UF20,
  PB_LBM.QUERY_AMOUNT_FROM_UFT,
  PB_LBM.QUERY_AMOUNT_FROM_UF20JG,
  PB_LBM.QUERY_AMOUNT_FROM_ATP,
  PB_LBM.QUERY_AMOUNT_FROM_CREDIT_ATP,
  PB_LBM.QUERY_AMOUNT_FROM_IX_ATP,
  PB_LBM.QUERY_AMOUNT_FROM_IF_ATP,
  PB_LBM.QUERY_AMOUNT_FROM_HTS,
  PB_LBM.QUERY_AMOUNT_FROM_UF20_OBOP,
  PB_LBM.QUERY_AMOUNT_FROM_UFT_OBOP,
  PB_LBM.QUERY_AMOUNT_FROM_UF20JG_OBOP,
];

const messages = new Map<number, string>([
  ...Object.entries(BINARY_CALLS).map(([key, funcid]): [number, string] => [funcid, key.replace(/_\d+$/, '')]),
  ...counterCalls.map((funcid): [number, string] => [funcid, 'CMRF_REQUEST']),
]);

/** The name, in capitals, of the message that a function's request carries. */
export function requestMessage(funcid: number): string | undefined {
  return messages.get(funcid);
}

/** The header has 16 bits for the function. */
const LAST_BINARY = 0xffff;

/** Whether a call travels as a binary frame. All others are JSON texts. */
export function isBinaryCall(funcid: number): boolean {
  return funcid <= LAST_BINARY && messages.has(funcid);
}
