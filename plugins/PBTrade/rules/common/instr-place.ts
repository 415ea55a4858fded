import { calcMinUtil, opTypeConst } from '@ob/trade';
import { unitOf } from './order-remarks';
import type { Business } from './order-rules-base';
import { buying, type Side, sellable, typedPrice } from './sides';
import { buyUnits } from './stock-checks';

// What a company issues to its shareholders alone. An account holds as much of it as it may pay for.

const purchase = buying({ price: typedPrice });
const allotted: Side = {
  ...purchase,
  label: '可配',
  quantity: (form, asset) =>
    Math.min(purchase.quantity(form, asset), calcMinUtil(sellable(form, asset), form.security?.buyunit)),
  held: sellable,
  over(most, isCut, { security }) {
    const told = `指令数量超出账户可配售数量${isCut ? '，取可配售数量' : ''}${most}${unitOf(security?.stktype ?? '')}`;
    return isCut ? told : `${told}，请确认核实`;
  },
};

export const placement: Business = { sides: { [opTypeConst.Buy]: allotted }, checks: [buyUnits] };
