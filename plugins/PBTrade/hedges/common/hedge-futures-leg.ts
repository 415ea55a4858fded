/*
 * Turns what was typed for the futures leg into order rows. Money is first converted into whole
 * lots, the shared futures rules then build the rows from these, and each row is cut to what can
 * be opened or closed and given its worth and margin. `futuresFault` reads the results, such as
 * `calcQty` and `ftMarginRate`.
 */
import {
  div,
  ftBuySellFlag,
  ftDirection,
  ftPositionType,
  getFtMarginRate,
  mul,
  numberOf,
  numTypeConst,
  PriceMode,
  round,
} from '@ob/trade';
import { marketPriceType } from '../../futures/common/futures-form';
import type { OrderInput, OrderRow } from '../../rules/common/order-form';
import { isBeyondWorth } from '../../rules/common/order-quantities';
import type { HedgeHost, HedgeOrder } from './hedge-order';

const { NUM_TYPE, MONEY_TYPE } = numTypeConst;

/** As many lots as were asked for, and no more than the account can open or the scheme close. */
export function futuresLegRows(
  { values, isClosing, closable, futuresAccount, mode }: HedgeOrder,
  { cache, rules }: HedgeHost['order'],
  input: OrderInput,
): OrderRow[] {
  const { numType, priceMode, hedgeflag } = values;
  const { market = '', stkcode = '' } = input;
  const { schemeid, schemename, projectid } = futuresAccount;
  const typed = numberOf(input.num) || 0;
  const isMarket = priceMode === PriceMode.MARKET_PRICE;
  // Closing buys, so the highest price allowed is the worst; opening sells, so it is the lowest.
  const worst = numberOf(isClosing ? input.raiseLimitPrice : input.downLimitPrice) || 0;
  const price = isMarket ? worst : numberOf(input.price as number) || 0;
  const priceType = isMarket ? marketPriceType(market, '') : (input.priceType ?? '');
  // what a lot is worth hangs on the last price, not on how far an order may go
  const isFar = isBeyondWorth({ priceMode, priceType: input.priceType });
  // Without a last price the order's own price has to do.
  const valued = (isFar && numberOf(cache.quote(market, stkcode)?.lastprice)) || price;
  const lotValue = mul(valued, cache.futures(market, stkcode)?.convertunit || 0);
  // With lots worth 1,200,000, a typed 3,000,000 gives 2. A worth of 0 gives no lots instead of a
  // division by zero.
  const wanted = numType === MONEY_TYPE ? (lotValue ? Math.floor(div(typed, lotValue)) : 0) : typed;
  const { datas } = rules.futures.calcOrderData({
    ...{ ...input, price, priceType, num: wanted, numType: NUM_TYPE },
    ...{ hedgeFlag: hedgeflag, schemeid, schemename },
  });
  return (datas as OrderRow[]).map((row) => {
    // Of 5 lots wanted with 3 available, `qty` becomes 3 while `calcQty` keeps the 5.
    const avlQty = isClosing ? closable : numberOf(row['calcQty']) || 0;
    const qty = Math.min(wanted, avlQty);
    // An unknown rate becomes 0, which `futuresFault` refuses when opening.
    const ftMarginRate = getFtMarginRate(cache, projectid, market, stkcode, hedgeflag, ftPositionType.Short) ?? 0;
    const contrVal = round(mul(lotValue, qty), 2);
    return {
      ...{ ...row, qty, contrVal, money: isClosing ? 0 : round(mul(contrVal, ftMarginRate), 2) },
      ...{ kid: 'ft_0', inputQty: typed, calcQty: wanted, avlQty, ftMarginRate, numType, hedgeMode: mode },
      ...{ buysell: isClosing ? ftBuySellFlag.Buy : ftBuySellFlag.Sell, remark: '' },
      direction: isClosing ? ftDirection.Close : ftDirection.Open,
    };
  });
}
