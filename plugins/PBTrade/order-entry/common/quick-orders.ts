import { div, mul, numberOf, opTypeConst, PB_MENU, PriceMode, type Security, toFixed } from '@ob/trade';
import { type BondRules, bondTrade } from '../../bonds/common/bond-trade';
import { collateral, margin } from './credit-orders';
import { fundTrade } from './fund-orders';
import { hongKong } from './hong-kong-orders';
import { aShares, type ChosenSecurity, type OrderBusiness, starMarket } from './order-business';
import type { OrderModel } from './order-model';
import type { OrderTab } from './order-tabs';

// Which of the order forms is for a security that is ordered from where it is looked at.

/** What stands in its form before the user has a hand in it. */
export interface QuickChoice {
  readonly stock: ChosenSecurity & Security;
  /** `opTypeConst`. */
  readonly opType: string;
  /** As it was read where it was clicked. */
  readonly price: string;
  /** In which prices move there, where this one may lie between two that can be ordered. */
  readonly step?: number;
}

/** Whoever ordered another security would do so at this one's price. */
const forOne = (business: OrderBusiness): OrderBusiness => ({
  ...business,
  fields: (order) =>
    business.fields(order).map((field) => (field.name === 'stock' ? { ...field, readOnly: true } : field)),
});
const tab = (menuid: number, business: OrderBusiness): OrderTab => {
  return { type: business.type, menuid, forms: [forOne(business)] };
};

const { SINGLE_INST_A, SINGLE_INST_KCB, SINGLE_INST_HK, SINGLE_INST_RARQ, SINGLE_INST_LRDB } = PB_MENU;
const { FUND_INST_MM, BOND_INST_ZQMM } = PB_MENU;
const ofLoans = new Set<string>([opTypeConst.MarginBuy, opTypeConst.MarginSale]);

/** Nothing where no form orders it so. */
export function quickTab(
  rules: Pick<BondRules, 'trade'>,
  { stock, opType }: Pick<QuickChoice, 'stock' | 'opType'>,
  isOnCredit: boolean,
): OrderTab | undefined {
  const onCredit = ofLoans.has(opType) ? tab(SINGLE_INST_RARQ, margin) : tab(SINGLE_INST_LRDB, collateral);
  const offered = isOnCredit
    ? [onCredit]
    : [
        stock.isSTI() ? tab(SINGLE_INST_KCB, starMarket) : tab(SINGLE_INST_A, aShares),
        tab(SINGLE_INST_HK, hongKong),
        tab(FUND_INST_MM, fundTrade),
        tab(BOND_INST_ZQMM, bondTrade(rules)),
      ];
  return offered.find(({ forms }) => forms[0]!.admits(stock));
}

/** The price that was clicked is the one that goes out, whatever the user's orders begin with. */
export function fillIn(order: OrderModel, { stock, opType, price, step }: QuickChoice): void {
  order.form.set({ stock, opType, priceMode: PriceMode.LIMIT_PRICE });
  if (price) order.typePrice(onStep(price, step));
}

/** Between two steps of a price a chart has others, at which no exchange takes an order. */
function onStep(price: string, step = 0): string {
  const value = numberOf(price);
  if (!(step > 0 && value > 0)) return price;
  const nearest = mul(Math.max(1, Math.round(div(value, step))), step);
  return nearest === value ? price : toFixed(nearest, price.split('.')[1]?.length ?? 0);
}
