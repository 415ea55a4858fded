import {
  Deci,
  PBDicts as F,
  formatDate,
  hedgeRulesStkUnit,
  hedgeStrategyStatus,
  instr_sub_type_const,
  numberOf,
  PriceMode,
  price_amend_val,
  price_diff_type,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { queryOf } from '../../order-entry/common/code-templates';
import { instrRequests } from '../../rules/common/instr-requests';
import type { BasketRules } from '../../rules/common/minstr-rules';
import type { HedgeOrder } from './hedge-order';
import { hedgeMonitorTexts } from './hedge-texts';
import type { HedgeParams } from './hedge-types';

// A hedge as it is sent: one request with both legs, so that the firm takes them together or not at all.

const PLACES = 12;

/** The terms that both instructions carry. `now`: the local time. */
export function createHedgeParams(
  hedge: HedgeOrder,
  details: { stocks: number; futures: number },
  now: Date,
): HedgeParams {
  const { values, stockChoice, stockAccount, futuresAccount, futuresRows, order, stockUnitText } = hedge;
  const { priority, stkUnit, ftQty, isBasis, basis, symbol, isCheckScheme, schemeid, code, numType, num } = values;
  const linked = numberOf(values.stkQty) || 0;
  const { market = '', stkcode = '' } = order.stock ?? {};
  const [futures] = futuresRows;
  return {
    ...{
      status: hedgeStrategyStatus.invalid,
      priority,
      stkUnit,
      ftQty,
      isBasis,
      basis,
      symbol,
      isCheckScheme,
      schemeid,
    },
    stkQty: stkUnit === hedgeRulesStkUnit.rate ? new Deci(linked).div(100).round(PLACES).toNumber() : linked,
    ...{ stkOrderQty: values.stkNum, stkQtyType: stockChoice.numType },
    ...{ ftOrderQty: futures?.qty ?? 0, ftQtyType: numType, ftOrderQtyDisp: futures?.qty ?? 0 },
    ...{ basketDetailQty: details.stocks, ftDetailQty: details.futures },
    monitor: {
      [F.FN_EX_HEDGE_MONITOR_TIME]: formatDate('hh:mm:ss', now),
      [F.FN_EX_HEDGE_MONITOR_HEDGEMODE]: hedge.mode,
      stock: {
        [F.FN_EX_HEDGE_STOCK_MONITOR_BASKETID]: code ? code.stkcode : '',
        [F.FN_EX_HEDGE_STOCK_MONITOR_BASKETNAME]: code ? code.name : '',
        [F.FN_EX_HEDGE_STOCK_MONITOR_NUM]: values.stkNum,
        [F.FN_EX_HEDGE_STOCK_MONITOR_SCHEMENAME]: stockAccount.schemename,
        [F.FN_EX_HEDGE_STOCK_MONITOR_SCHEMEID]: stockAccount.schemeid,
        [F.FN_EX_HEDGE_STOCK_MONITOR_PRICEMODE]: hedgeMonitorTexts.getStockPriceStr({
          ...stockChoice,
          code: undefined,
        }),
        [F.FN_EX_HEDGE_STOCK_MONITOR_QTYSTR]: `${values.stkNum}${stockUnitText}`,
      },
      futures: {
        ...{ [F.FN_EX_HEDGE_FT_MONITOR_CODE]: stkcode, [F.FN_EX_HEDGE_FT_MONITOR_MARKET]: market },
        [F.FN_EX_HEDGE_FT_MONITOR_SCHEMENAME]: futuresAccount.schemename,
        [F.FN_EX_HEDGE_FT_MONITOR_SCHEMEID]: futuresAccount.schemeid,
        [F.FN_EX_HEDGE_FT_MONITOR_PRICEMODE]: hedgeMonitorTexts.getFuturesPriceStr({
          ...{ priceMode: values.priceMode, priceType: values.priceType },
          priceTypeCFFX: textOf(futures?.['pricetype']),
        }),
        [F.FN_EX_HEDGE_FT_MONITOR_QTYSTR]: `${num}${hedgeMonitorTexts.getFuturesUnit(values)}`,
      },
    },
  };
}

/** What the shares are, and how far from the price that they follow. */
export function getBatchInstrOrderParams({ stockChoice, values }: HedgeOrder) {
  const { priceMode, priceDiff, priceDiffType, templetType } = stockChoice;
  const queryparam = values.code ? queryOf(templetType, values.code) : '';
  const { ABS_PRICE_CTRL, RATE_CTRL } = price_amend_val;
  const offset = numberOf(priceDiff) || 0;
  if (priceMode !== PriceMode.FOLLOW_PRICE) return { queryparam, offsettype: ABS_PRICE_CTRL, offset: 0 };
  if (priceDiffType !== price_diff_type.Ratio) return { queryparam, offsettype: ABS_PRICE_CTRL, offset };
  return { queryparam, offsettype: RATE_CTRL, offset: new Deci(offset).div(100).round(PLACES).toNumber() };
}

export interface HedgeRows {
  /** Of the stock leg, as the basket's rules have worked them out. */
  readonly stocks: readonly TradeRow[];
  readonly futures: readonly TradeRow[];
}

/** How the shares are chased, or nothing. */
export type Chase = TradeRow | undefined;

/**
 * Holds what the form says now. What comes back makes the request of it, under the hedge's id: a form that changes while
 * the user is asked changes nothing in what he agrees to.
 */
export function createHedgeOrderDataMulti(
  hedge: HedgeOrder,
  rules: Pick<BasketRules, 'createOrderDataMulti'>,
  { stocks, futures }: HedgeRows,
  { now, chase }: { now: Date; chase?: Chase },
): (hedgeuuid: string, remark?: string) => TradeRow {
  const { isClosing, stockAccount, futuresAccount, stockChoice } = hedge;
  const isNew = !isClosing && stockAccount.schemeid === '0';
  const form = { opType: stockChoice.opType, schemeName: isNew ? stockAccount.schemename : '' };
  const { params, multiAccount } = rules.createOrderDataMulti({ datas: stocks, form });
  const hedgeparams = createHedgeParams(hedge, { stocks: stocks.length, futures: futures.length }, now);
  const common = {
    ...{ ...params, ...getBatchInstrOrderParams(hedge), ishedgestategy: '1', hedgeparams: JSON.stringify(hedgeparams) },
    // the shares alone are chased
    ftinstrsubtype: instr_sub_type_const.instr,
    ...{ schemeid: isNew ? 0 : stockAccount.schemeid, hedge_ft_schemeid: isNew ? 0 : futuresAccount.schemeid },
  };
  const shares = multiAccount.flatMap(({ data }) => data);
  const lots = futures.map(({ projectid, pricemode, pricetype, price, qty, market, stkcode, bsflag, hedgeFlag }) => ({
    ...{ projectid, combid: 0, pricemode, pricetype, price, qty, market, stkcode, bsflag, hedgeflag: hedgeFlag },
    // as the shares do, it has the request's number: by that the records of both legs are known where the answer is lost
    ori_paramvalue: '{}',
  }));
  return (hedgeuuid, remark = '') => {
    const told = { ...common, hedgeuuid, investstrategy: remark, utf2gbk: 'investstrategy' };
    const [request] = instrRequests({ datas: shares, params: { ...told, ...(chase && { $autoAddOrder: chase }) } });
    const [others] = instrRequests({ datas: lots, params: told });
    return { ...request, ft_instrstk: others?.['instrstk'] };
  };
}
