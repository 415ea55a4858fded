/*
 * Builds an instruction request with a single entry from a row and a set of fixed settings. The
 * row's bsflag is passed on unchanged, so the row itself decides what kind of repayment is asked
 * for.
 */
import {
  CashType,
  GSDT_DIRECTIONCTRL,
  numberOf,
  numTypeConst,
  OriParamValue,
  PB_CIF,
  PB_GSDT_BUSIN_CLASS,
  PB_GSDT_InstrType,
  price_amend_val,
  risk_precalc,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { InstrOrderRequest } from '../../rules/common/instr-requests';

/** Pays back money, or gives back securities: one request a row. Nothing for a row without an amount. */
export function repayRequest(row: TradeRow, { isTrial = false } = {}): InstrOrderRequest | undefined {
  const { projectid, market, stkcode, bsflag } = row;
  const qty = numberOf(row['qty']);
  // The negated comparison also refuses NaN, for which qty <= 0 would be false and let the row
  // through.
  if (!(qty > 0)) return undefined;
  // The same value goes into cashgroup_prop and ori_paramvalue, so the two can't disagree. An
  // empty cash type counts as normal cash.
  const cashType = textOf(row['cash_type']) || CashType.NORMAL_CASH;
  const ori_paramvalue = OriParamValue.setVal('{}', 'TradePanel', { cash_type: cashType });
  return {
    datas: [
      {
        ...{ projectid, combid: 0, pricemode: '', pricetype: '', instramt: 0, price: 0, qty },
        ...{ market: market || '1', stkcode: stkcode || '', bsflag, hedgeflag: '0' },
        ...{ cashgroup_prop: cashType, ori_paramvalue },
      },
    ],
    params: {
      ...{ instrflag: PB_CIF.Intst_Direct, bsflagctrl: GSDT_DIRECTIONCTRL.ONLYBUY, targettype: numTypeConst.NUM_TYPE },
      ...{ targetvalue: 0, businclass: PB_GSDT_BUSIN_CLASS.MKT, remark: '', instrsource: 'A', offset: 0 },
      ...{ offsettype: price_amend_val.ABS_PRICE_CTRL, instrtype: PB_GSDT_InstrType.Single, investstrategy: '' },
      risk_precalc: isTrial ? risk_precalc : '0',
    },
  };
}
