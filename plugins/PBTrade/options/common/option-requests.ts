import { mul, numberOf, OriParamValue, PriceMode, risk_precalc, sub, type TradeRow, textOf, toFixed } from '@ob/trade';
import type { InstrOrderRequest } from '../../rules/common/instr-requests';
import type { RequestWishes } from '../../rules/common/order-request';

// Orders in options on their way to the firm, and what is to be known of their prices first.

/** So far from the last auction's price trading is interrupted, unless that is just a few steps. */
const BREAK = 0.5;
const STEPS = 10 * 0.0001;

/** Why an order at this price may interrupt the trade in its contract; '' when it doesn't. */
export function interruptionRisk(price: unknown, quote: TradeRow | undefined): string {
  const reference = [quote?.opt_auctionPrice, quote?.openprice, quote?.closeprice].find((one) => numberOf(one) > 0);
  const [wanted, last] = [numberOf(price), numberOf(reference)];
  if (!(wanted > 0 && last > 0)) return '';
  const distance = Math.abs(sub(wanted, last));
  if (distance < mul(last, BREAK) || distance < STEPS) return '';
  return `委托价格 ${toFixed(wanted, 4)} 偏离参考价 ${toFixed(last, 4)} 达到50%，成交可能触发熔断`;
}

/** Only prices of the order's own can do so. */
export function hasOwnPrice({ pricemode }: TradeRow): boolean {
  return [PriceMode.LIMIT_PRICE, PriceMode.FOLLOW_PRICE].includes(textOf(pricemode) as typeof PriceMode.LIMIT_PRICE);
}

/** `isInterrupting`: the user knows that it may interrupt the trade. */
export function optionRequest(row: TradeRow, wishes: RequestWishes, isInterrupting = false): InstrOrderRequest {
  const { remark = '', isTrial, algorithm } = wishes;
  const { StockOption, TradePanel } = OriParamValue.Module;
  const told = { isFOK: Boolean(row['isFOK']), stockOptionPriceRisk: isInterrupting };
  const { projectid, market, stkcode, bsflag, price, qty, pricemode, pricetype } = row;
  const ori_paramvalue = OriParamValue.setVal(OriParamValue.setVal('{}', StockOption, told), TradePanel, told);
  const algoParam = algorithm?.orderName && !algorithm.error ? { [algorithm.orderName]: algorithm.value } : {};
  return {
    datas: [{ projectid, market, stkcode, bsflag, price, qty, pricemode, pricetype, ori_paramvalue }],
    params: { investstrategy: remark, risk_precalc: isTrial ? risk_precalc : '0', algoParam },
  };
}
