/*
 * Fills in the receipt system and GET for a request, then leaves the sending to
 * callQueryConnector.
 */
import { PB_LBM, type TradeRow } from '@ob/trade';
import { type CallConnector, callQueryConnector, type QueryConnectorRequest } from '../../common/query-connector';

export type ReceiptRequest = Omit<QueryConnectorRequest, 'system_id'> & { readonly system_id?: number };

/** Asks the firm's service that mails receipts by itself. */
export const callReceiptInterface = (
  callConnector: CallConnector,
  request: ReceiptRequest,
  heard?: (told: TradeRow) => void,
): Promise<TradeRow> => {
  // Spread first, so a method of POST in the request replaces GET.
  const own = { system_id: PB_LBM.RECEIPT_SENDING_SENTING_SYSTEM, method: 'GET' } as const;
  return callQueryConnector(callConnector, { ...own, ...request }, heard);
};
