import type { TradeRow } from '@ob/trade';
import type { InstrOrderRequest } from '../../rules/common/instr-requests';
import { type RequestWishes, tabRequests } from '../../rules/common/order-request';

/** A confirmed row as an instruction that the firm books against the intention. */
export function intentionInstrOrder(row: TradeRow, wishes: RequestWishes, advicesno: string): InstrOrderRequest {
  const [request] = tabRequests([row], { ...wishes, hasCompliance: true });
  return { ...request, params: { ...request!.params, advicesno } };
}
