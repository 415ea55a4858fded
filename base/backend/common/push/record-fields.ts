import { div, mul, sub } from '../../../core/common/decimal';
import * as flags from '../../../core/common/trade/flags';
import { isMoneyMovement } from '../../../core/common/trade/flags';
import { getCurrentProcessor, getFlowPoint, getFlowPointPost } from '../../../core/common/trade/flow-point';
import { filterCombineFunc, filterSingleFunc } from '../../../core/common/trade/instr-source';
import { OriParamValue } from '../../../core/common/trade/ori-param-value';
import { numberOf, type TradeRow, textOf } from '../../../core/common/trade/row';
import { standardBonds } from '../../../core/common/trade/security-kinds';
import { filterOper } from '../../../core/common/trade/workflow-users';
import { Dict } from '../../../core/common/vocabulary/captions';
import { marketType } from '../../../core/common/vocabulary/codes';
import { PBDicts } from '../../../core/common/vocabulary/pbdicts';

// Panels filter and sort the local tables by these.

/**
 * The record to store, for the user whose share in instructions it tells. It is the row itself, which nobody but the
 * keeper of the tables has: copying one costs as much as storing it.
 */
export function storedRecord(topic: string, row: TradeRow, uid: unknown): TradeRow {
  switch (topic) {
    case 'instr':
      return Object.assign(row, instrFields(row, uid), kindFlags(row));
    case 'order':
      row['ratio'] = orderRatio(row);
      row['etfcode'] = etfCode(row[PBDicts.FN_ORI_PARAM_VALUE]);
      return Object.assign(row, kindFlags(row));
    case 'match':
      row['etfcode'] = etfCode(row[PBDicts.FN_ORI_PARAM_VALUE]);
      return Object.assign(row, kindFlags(row));
    case 'stkhold':
      row['cost'] = holdingCost(row);
      row['isQuoteRepoType'] = Number(flags.isHoldQuoteRepoData(row['stktype']));
      return row;
    default:
      return row;
  }
}

function instrFields(row: TradeRow, uid: unknown): TradeRow {
  const point = getFlowPoint(row);
  const { td_sellmatchqty, td_buymatchqty } = row;
  return {
    ratio: share(row['matchqty'], row['instrqty']),
    FN_EX_FLOWPOINT_S: Dict.postCn[getFlowPointPost(row[PBDicts.FN_FLOWTYPE], point)],
    FN_EX_CURRENT_PROCESSOR: getCurrentProcessor(point, row),
    etfcode: etfCode(row[PBDicts.FN_ORI_PARAM_VALUE_INSTR_STK]),
    isCurrentOper: Number(filterOper(row, uid)),
    isSingleInstr: Number(filterSingleFunc(row)),
    isCombineInstr: Number(filterCombineFunc(row)),
    exposureCount: Math.abs(sub(numberOf(td_sellmatchqty), numberOf(td_buymatchqty))),
  };
}

function kindFlags(row: TradeRow): TradeRow {
  const flag = textOf(row[PBDicts.FN_BSFLAG]);
  return {
    isAgreementTradeType: Number(flags.isAgreementTrade(flag)),
    isRepurchaseAgreement: Number(flags.isRepurchaseAgreement(flag)),
    isStockoptionType: Number(flags.isStockOptionFlag(flag)),
    isPreferredStockassign: Number(flags.isPreferredStockAssign(flag)),
    isQuoteRepoType: Number(flags.isQuoteRepoTrade(flag)),
    isCW: Number(row[PBDicts.FN_MARKET] === marketType.CW),
  };
}

const ORDER_COMPLETE = '8';

/** Movements of money have no quantity that could be matched. */
function orderRatio(row: TradeRow): number {
  if (textOf(row['orderstatus']) === ORDER_COMPLETE && isMoneyMovement(row[PBDicts.FN_BSFLAG])) return 1;
  return share(row['matchqty'], row['orderqty']);
}

function share(matched: unknown, wanted: unknown): number {
  const [part, whole] = [numberOf(matched), numberOf(wanted)];
  return part && whole > 0 ? div(part, whole) : 0;
}

function holdingCost(row: TradeRow): unknown {
  // in lots of a hundred
  if (standardBonds.has(textOf(row['stkcode']))) return mul(100, numberOf(row['stkholdqty']));
  if (row['market'] === marketType.CW) return row['cost'];
  return mul(numberOf(row['stkholdqty']), numberOf(row['costprice']));
}

function etfCode(params: unknown): unknown {
  if (typeof params !== 'string' || !params.includes(OriParamValue.Module.ETFArbitrage)) return null;
  return OriParamValue.getVal(params, OriParamValue.Module.ETFArbitrage)['etfcode'] ?? null;
}
