import { isHKMarket, opTypeConst, toFixed } from '@ob/trade';
import { marketFields, type OrderBusiness, stockFields, stockForm } from './order-business';
import type { OrderModel } from './order-model';

/** Yuan for a Hong Kong dollar: what buyers pay, sellers get, or what lies between for who may do either. '--' before it is told. */
export function exchangeRateOf(order: OrderModel): string {
  const { buy, sale, mid } = order.exchangeRates(order.stock?.market);
  const { opType } = order.form.values;
  const rate = opType === opTypeConst.Buy ? sale : opType === opTypeConst.Sale ? buy : mid;
  return rate ? toFixed(rate, 4) : '--';
}

/** Hong Kong's shares, in dollars. They have neither market orders from here nor limits of the day. */
export const hongKong: OrderBusiness = {
  ...stockForm,
  type: 'instr_hk',
  fields: (order) => stockFields(order).filter(({ name }) => !marketFields.some((field) => field.name === name)),
  rules: ({ instr }) => instr.hk,
  admits: ({ market }) => isHKMarket(market),
  priceNote: (order) => `港元　参考汇率 ${exchangeRateOf(order)}`,
};
