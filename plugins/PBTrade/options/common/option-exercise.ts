/*
 * Describes the exercise of options as a kind of order, built on what all contract orders share.
 * The stock fields are taken over and narrowed to contract and quantity, with the direction fixed
 * and the price out of sight. A chosen holding fills in the quantity, and the chosen contract
 * decides the flag that is sent.
 */
import { GSDT_DIRECTIONCTRL, numTypeConst } from '@ob/trade';
import { type OrderBusiness, type OrderField, stockFields } from '../../order-entry/common/order-business';
import type { OrderModel } from '../../order-entry/common/order-model';
import { exercisableOf, exerciseFlag } from './option-positions';
import { type ContractSecurity, contracts } from './option-trade';

const EXERCISE = 'Exercise';

function fields(order: OrderModel): readonly OrderField[] {
  const wanted = new Set(['stock', 'num', 'numType', 'fundMode']);
  const others = new Set(['price', 'priceMode', 'priceType']);
  // Fields named nowhere here are dropped. Price and quantity type are hidden instead, so they
  // remain part of the order's fields though the user can't change them.
  return stockFields(order).flatMap((field): OrderField[] => {
    if (field.name === 'stock') return [{ ...field, label: '合约', required: '请输入期权合约代码' }];
    if (field.name === 'num') return [{ ...field, label: '行权数量' }];
    if (field.name === 'numType') return [{ ...field, value: numTypeConst.NUM_TYPE, hidden: true }];
    if (field.name === 'opType') return [{ ...field, value: EXERCISE, hidden: true }];
    // the price is the contract's
    if (others.has(field.name)) return [{ ...field, hidden: true }];
    return wanted.has(field.name) ? [field] : [];
  });
}

/** Who bought options has them exercised, on the day of that. */
export const optionExercise: OrderBusiness = {
  ...contracts,
  type: 'stockoption_execute',
  isRequest: true,
  sides: [{ value: EXERCISE, label: '行权', theme: 'buy' }],
  caption: () => '行权',
  // Nothing to exercise leaves the quantity empty: 0 || '' gives '', where 0 alone would be
  // written as "0".
  endOf: (holding) => ({ opType: EXERCISE, num: String(exercisableOf(holding) || '') }),
  fields,
  lines: ['stock', 'num'],
  steps: ['stock', 'num'],
  rules: ({ stockOption }) => stockOption.execute,
  flags(order) {
    // The flag depends on the contract, so it is empty until one is chosen; the control flag is
    // ONLYBUY either way.
    const contract = order.security as ContractSecurity | undefined;
    return { bsflag: contract ? exerciseFlag(contract) : '', bsflagctrl: GSDT_DIRECTIONCTRL.ONLYBUY };
  },
};
