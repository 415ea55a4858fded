import { type Account, calcBuyAvl, calcMinUtil, moneyForBuying, mul, numberOf, opTypeConst } from '@ob/trade';
import type { OrderForm } from './order-form';
import { unitOf } from './order-remarks';
import type { Business } from './order-rules-base';
import { buying, type Side, sellable, typedPrice } from './sides';
import { buyUnits } from './stock-checks';

// What a company issues to its shareholders alone. An account holds as much of it as it may pay for, and pays no fee.

const paid = ({ input, security }: OrderForm, money: number) =>
  calcBuyAvl(money, numberOf(input.price), { unit: security?.buyunit, minimum: security?.minbuyqty, fee: 0 });
const most = (form: OrderForm, asset: Account) =>
  Math.min(paid(form, moneyForBuying(asset)), calcMinUtil(sellable(form, asset), form.security?.buyunit));
const allotted: Side = {
  ...buying({ price: typedPrice }),
  label: '可配',
  quantity: most,
  amount: (form, asset) => mul(most(form, asset), numberOf(form.input.price)),
  ofMoney: paid,
  held: sellable,
  over(limit, isCut, { security }) {
    const told = `指令数量超出账户可配售数量${isCut ? '，取可配售数量' : ''}${limit}${unitOf(security?.stktype ?? '')}`;
    return isCut ? told : `${told}，请确认核实`;
  },
};

export const placement: Business = { sides: { [opTypeConst.Buy]: allotted }, checks: [buyUnits] };
