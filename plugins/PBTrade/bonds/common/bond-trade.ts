import { isBondStkType, type Security, standardBonds } from '@ob/trade';
import { type OrderBusiness, type OrderField, stockFields, stockForm } from '../../order-entry/common/order-business';
import type { OrderModel } from '../../order-entry/common/order-model';
import type { createBondRules } from '../../rules/common/bond-registry';

export type BondRules = ReturnType<typeof createBondRules>;

type Changes = Readonly<Record<string, Partial<OrderField>>>;

/** The fields of a form whose quantity can be typed as a face value too: as the user did last in this form. */
export function bondFields(order: OrderModel, changes: Changes = {}, isFace = '0'): readonly OrderField[] {
  const unit: OrderField = { name: 'isRMB', value: order.setting('isRMB') || isFace, hidden: true };
  return [...stockFields(order), unit].map((field): OrderField => ({ ...field, ...changes[field.name] }));
}

/** Standard bonds only tell what others are worth as a pledge. */
export const isTradedBond = ({ stktype, stkcode }: Pick<Security, 'stktype' | 'stkcode'>): boolean =>
  isBondStkType(stktype) && !standardBonds.has(stkcode);

/** What all forms for bonds have. */
export const bondForm = { ...stockForm, unit: '张', quickKeysOf: 'INSTR' } as const;

/** Bonds on the exchanges. */
export const bondTrade = ({ trade }: Pick<BondRules, 'trade'>): OrderBusiness => ({
  ...bondForm,
  type: 'bond_trade',
  fields: (order) => bondFields(order),
  rules: () => trade,
  admits: isTradedBond,
  priceNote: ({ value, orderData }) => trade.priceNote(value, orderData),
});
