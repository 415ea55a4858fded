/*
 * Checks, sends and prices orders that put bonds back or turn them into shares. The form's row is
 * judged by validate and sent by instrOrder; neither calls the other, so a caller that skips the
 * check sends quantities off the lot of ten. Prices, frozen codes and holdings are read from the
 * host's cache at the time of the call, and nothing is kept here between calls.
 */
import {
  bsFlagConst,
  PBDicts as F,
  type LbmAnswer,
  marketType,
  netpriceflag,
  numberOf,
  numTypeConst,
  OriParamValue,
  round,
  summarizeValidation,
  type TradeRow,
  textOf,
  type ValidationSummary,
} from '@ob/trade';
import type { OrderRulesBase, RulesHost } from './order-rules-base';

// Bonds that are put back to who issued them, or become shares.

const UNIT = 10;
const FACE = 100;

export class BondPutOptionRules {
  constructor(
    private readonly host: RulesHost,
    private readonly orders: Pick<OrderRulesBase, 'instrOrderMulti'>,
  ) {}

  /**
   * A withdrawal of 0 passes, since 0 % 10 is 0, while a Shanghai order of 0 is refused by its own
   * test. Elsewhere an order of 15 passes, but a withdrawal of 15 does not.
   */
  validate({ num, bsFlag, market }: TradeRow): ValidationSummary {
    const qty = numberOf(num) || 0;
    const isRevoked = bsFlag === bsFlagConst.ZQHSCX;
    const isOfShanghai = !isRevoked && textOf(market) === marketType.sh;
    const what = bsFlag === bsFlagConst.ZQZG ? '转股' : '回售';
    return summarizeValidation([
      { isError: isRevoked && qty % UNIT !== 0, errorMsg: '回售撤单数量最小交易单位为10张', errorField: 'num' },
      {
        isError: isOfShanghai && (!qty || qty % UNIT !== 0),
        errorMsg: `上海${what}数量最小交易单位为10张`,
        errorField: 'num',
      },
    ]);
  }

  instrOrder(input: TradeRow): Promise<LbmAnswer[]> {
    const { projectid, price, num, market, stkcode, bsFlag, stkType, sharesClass, risk_precalc = 0 } = input;
    const typed = { numType: numTypeConst.NUM_TYPE, stkType };
    const ori_paramvalue = OriParamValue.setVal('{}', OriParamValue.Module.TradePanel, typed);
    return this.orders.instrOrderMulti({
      datas: [
        {
          ...{ projectid, combid: 0, price: numberOf(price) || 0, instrqty: numberOf(num), market, stkcode },
          ...{ bsflag: bsFlag, ori_paramvalue },
        },
      ],
      params: { risk_precalc, stock_property: sharesClass || '', investstrategy: input['investstrategy'] ?? '' },
    });
  }

  getOperationPrice(market: string, code: string, places = 3): number {
    // Zero and NaN are both falsy, so a bond without a price falls back to its face value;
    // 100.1236 becomes 100.124.
    return round(numberOf(this.host.cache.bond(market, code)?.operationprice), places) || FACE;
  }

  getChangePrice(market: string, code: string, places = 3): number {
    return round(numberOf(this.host.cache.bond(market, code)?.changeprice), places) || 0;
  }

  /** What is frozen to be put back is held under a code of its own. */
  getCalcInfo({ projectid, market, stkcode }: TradeRow) {
    const nothing = { numAvail: 0, placeholder: '', tradePriceType: netpriceflag.netprice };
    if (!stkcode || !projectid) return nothing;
    const frozen = textOf(this.host.cache.stock(textOf(market), textOf(stkcode))?.frzstkid);
    // The last two characters are cut off to reach the code that the holding stands under:
    // 019501SS gives 019501.
    const code = frozen ? frozen.slice(0, -2) : textOf(stkcode);
    const numAvail = numberOf(this.host.cache.holding(projectid, textOf(market), code)?.[F.FN_T0STKAVL]) || 0;
    return { ...nothing, numAvail, placeholder: `持仓可用${numAvail}张` };
  }
}
