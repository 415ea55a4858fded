/*
 * Puts the STAR market's and depositary receipts' own rules on top of the common share sides and
 * checks. The checks look at the form before an order is made, while the quantity remark looks at
 * a finished row and speaks up for fixed price orders alone.
 */
import { businessProps, numberOf, opTypeConst, tradeNum } from '@ob/trade';
import type { OrderForm, OrderRow } from './order-form';
import type { Business } from './order-rules-base';
import { shares } from './sides';
import {
  buyUnits,
  type Check,
  hasProtectionPrice,
  isMarketPrice,
  isWithinMarketPrice,
  newListing,
  protectionPrice,
} from './stock-checks';

// The STAR market, and depositary receipts on every exchange.

const marketPrice: Check = (form) => {
  const { input, security } = form;
  // An empty list means that the check doesn't apply. Where it does, an entry comes back even for
  // a good price, with `isError` false.
  if (!isMarketPrice(input) || hasProtectionPrice(form) || !isStarOrReceipt(form)) return [];
  return [
    {
      isError: !isWithinMarketPrice(input.price),
      errorField: 'price',
      errorMsg: `${security?.isSTI() ? '科创板' : 'CDR'}市价价格范围是(0,10000)`,
    },
  ];
};

function isStarOrReceipt({ security }: OrderForm): boolean {
  return Boolean(security?.isSTI() || security?.isCDR());
}

const TEN_THOUSAND = 10_000;

/** After hours the exchange has a cap of its own. */
function fixedPriceRemark({ bsflag, qty }: OrderRow, { input }: OrderForm): string | undefined {
  if (!input.isFixedPriceMode) return undefined;
  // The cap itself is still allowed; one more brings the remark.
  if (qty <= tradeNum.fixedMax) return '';
  const side = businessProps[bsflag]?.opType === opTypeConst.Buy ? '买入' : '卖出';
  return `账户${side}数量超过交易所规定单笔最大可交易数量（${tradeNum.fixedMax / TEN_THOUSAND}万），请确认核实`;
}

export const starStock: Business = {
  sides: shares,
  checks: [protectionPrice, marketPrice, buyUnits, newListing],
  // A price of 0 and one that isn't a number both count as missing.
  isUnpriced: (form) => isStarOrReceipt(form) && !numberOf(form.input.price),
  quantityRemark: fixedPriceRemark,
};
