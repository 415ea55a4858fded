import { toldOf } from '../../backend/common/ask';
import { ANSWER_LIMIT } from '../../backend/common/calls';
import { api, User } from '../../backend/page/backend';
import { type TradeRow, textOf } from '../../core/common/trade/row';
import { oper_type, sign_main_type } from '../../core/common/vocabulary/codes/client';
import { PB_LBM } from '../../core/common/vocabulary/function-ids';
import { host } from '../../host/page/host';
import type { SignAnswer } from '../common/signing-fault';

const queries = new Set<unknown>([oper_type.queryStatus, oper_type.queryText]);

/** Agreements: asks how they stand, for their text, or signs them. One answer a request; it never rejects. */
export async function requestSign(requests: TradeRow | readonly TradeRow[]): Promise<SignAnswer[]> {
  const list = Array.isArray(requests) ? (requests as readonly TradeRow[]) : [requests as TradeRow];
  return Promise.all(
    list.map(async (request) => {
      // what opens an account or signs is sent once, whatever becomes of the line
      const isQuery = queries.has(request['oper_type']);
      const result = await api.callLBMAsync(
        PB_LBM.CMBL_AGREEMENTSIGNREQUEST,
        { agreesign_req_list: [request] },
        isQuery ? { isQuery } : { givesUpAfter: ANSWER_LIMIT },
      );
      const { errcode, errmsg, data } = toldOf(result);
      return { errcode, errmsg, results: [data] };
    }),
  );
}

/** The same for the user himself, unless somebody else is named. */
export const eSignClient = {
  queryStatus: (params: TradeRow) => requestSign(signed(params, oper_type.queryStatus)),
  queryText: (params: TradeRow) => requestSign(signed(params, oper_type.queryText)),
  sign: (params: TradeRow) => requestSign(signed(params, oper_type.sign)),
};

function signed(params: TradeRow, operation: oper_type): TradeRow {
  const signer = textOf(host.loginInfo.getTradeLoginId() ?? User.PB_GPARAMS.g_userid);
  return { sign_main_id: signer, sign_main_type: sign_main_type.userid, ...params, oper_type: operation };
}
