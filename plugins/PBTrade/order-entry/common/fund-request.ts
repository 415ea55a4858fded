import { OriParamValue, risk_precalc, type TradeRow } from '@ob/trade';
import { type InstrOrderRequest, instrRowOf } from '../../rules/common/instr-requests';
import type { RequestWishes } from '../../rules/common/order-request';

/** A fund that is bought or sold on the exchange. No compliance service has a say in it. */
export function fundTradeRequest(
  row: TradeRow,
  { remark = '', isTrial, algorithm, checks }: RequestWishes,
): InstrOrderRequest {
  const { inputNum, numType, stkType, opType, avlcheckflag = checks } = row;
  const typed = OriParamValue.setVal('{}', OriParamValue.Module.TradePanel, { inputNum, numType, stkType, opType });
  return {
    datas: [instrRowOf(row, typed)],
    params: {
      ...{ investstrategy: remark, risk_precalc: isTrial ? risk_precalc : '0' },
      ...(avlcheckflag === undefined ? {} : { avlcheckflag }),
      ...(algorithm?.orderName && !algorithm.error ? { [algorithm.orderName]: algorithm.value } : {}),
    },
  };
}

/** Shares that an issuer makes, or takes back. What was signed for them goes along. */
export function fundIssueRequest(row: TradeRow, { remark = '', isTrial }: RequestWishes): InstrOrderRequest {
  const { money, chaneltype, tradeDeclare } = row;
  return {
    datas: [{ ...instrRowOf(row, tradeDeclare), instramt: money || 0, chaneltype }],
    params: { investstrategy: remark, risk_precalc: isTrial ? risk_precalc : '0' },
  };
}
