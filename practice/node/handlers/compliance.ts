import { textOf } from '../../../base/core/common/trade/row';
import { riskDetailStatus } from '../../../base/core/common/vocabulary/codes';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import type { Handlers } from '../calls';

// The compliance service of a client, whose board secretary may not trade in his own company's shares at any time.

const LARGE = 10_000;
let checks = 0;

export const complianceHandlers: Handlers = {
  /** Many shares at once are banned; any other order is told of. */
  [PB_LBM.PELLMAR_RISK_CONTROL_INTERFACE]({ params }) {
    const { projectid, stkcode, accumulatedQty } = Object(params.body);
    if (!projectid || !stkcode)
      return { body: { entrustStatus: 'error', pellmarStatus: riskDetailStatus.entrustError } };
    const isLarge = Number(accumulatedQty) > LARGE;
    const told = isLarge ? `当日累计${accumulatedQty}股，超过窗口期上限${LARGE}股` : '窗口期内交易，请留痕';
    return {
      body: {
        ...{ entrustStatus: 'normal', pellmarName: '董监高窗口期', msg: told, serialNum: `${projectid}-${++checks}` },
        pellmarStatus: isLarge ? riskDetailStatus.ban : riskDetailStatus.success,
      },
    };
  },

  [PB_LBM.PELLMAR_RISK_RECORD_INTERFACE]({ params }, { complianceTraces }) {
    complianceTraces.push(textOf(Object(params.url_params).serialNum));
    return { body: { success: true } };
  },
};
