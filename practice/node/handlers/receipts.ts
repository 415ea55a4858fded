/*
 * Answers the two calls about receipts in the envelope that told builds, where an empty errorMsg
 * means success. The receipts object does the finding and managing, and gets the user's own
 * project ids with each request.
 */
import type { TradeRow } from '../../../base/core/common/trade/row';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { projectIds } from '../../common/seed-projects';
import type { Call, Handlers, Reply } from '../calls';
import type { Session } from '../logins';

const told = (errorMsg: string, data: unknown = ''): Reply => ({
  body: { errorCode: errorMsg ? '280340301' : '0', errorMsg, data },
});
/**
 * The ids are made strings because a Set doesn't convert: the number 7 wouldn't match '7'.
 */
const ownOf = ({ session }: Call & { session: Session }) => new Set(projectIds(session.user.projects).map(String));

/** The service that mails receipts. */
export const receiptHandlers: Handlers = {
  [PB_LBM.RECEIPT_SENDING_SENTING_QUERY_INTERFACE](call, { receipts }) {
    return told('', receipts.find(Object(call.params['url_params']) as TradeRow, ownOf(call)));
  },
  [PB_LBM.RECEIPT_SENDING_SENTING_MANAGE_INTERFACE](call, { receipts }) {
    if (call.params['method'] !== 'POST') return told('请求方式应为POST');
    // manage gives back a text, which told reads as a refusal unless it is empty.
    return told(receipts.manage(Object(call.params['body']) as TradeRow, ownOf(call)));
  },
};
