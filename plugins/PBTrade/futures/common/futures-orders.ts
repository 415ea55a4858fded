import { GSDT_DIRECTIONCTRL, PB_GSDT_BUSIN_CLASS, PriceType, risk_precalc, type TradeRow } from '@ob/trade';
import type { InstrOrderRequest } from '../../rules/common/instr-requests';

/** The instruction of one row. Each goes alone: what is closed of Shanghai's lots is said of the whole instruction. */
export function futuresRequest(row: TradeRow, { remark = '', isTrial = false } = {}): InstrOrderRequest {
  const { projectid, pricemode, pricetype, price, qty, market, stkcode, bsflag, hedgeFlag, td_close } = row;
  const scheme = { schemeid: row['schemeid'] || 0, schemename: row['schemename'] || '' };
  return {
    datas: [
      {
        ...{ projectid, combid: 0, pricemode, pricetype: pricetype || PriceType.LAST_PRICE, price, qty },
        ...{ market, stkcode, bsflag, hedgeflag: hedgeFlag, schemeid: scheme.schemeid },
        // has the request's number, by which its records are known where the answer is lost
        ori_paramvalue: '{}',
      },
    ],
    params: {
      ...{ bsflagctrl: GSDT_DIRECTIONCTRL.ONLYBUY, businclass: PB_GSDT_BUSIN_CLASS.FUTURE, td_close },
      ...{ newscheme: '', ...scheme, investstrategy: remark },
      risk_precalc: isTrial ? risk_precalc : '0',
    },
  };
}
