import { calcMinUtil, fundMode, numberOf, numTypeConst, opTypeConst } from '@ob/trade';
import type { InputResult, OrderInput } from './order-form';
import type { Sides } from './order-rows';
import { type Business, OrderRulesBase } from './order-rules-base';
import { borrowing, lending, unlessRepo } from './repos';
import { buying, type Side, type SideOptions, selling, sellingPrice } from './sides';
import { type Check, protectionPrice } from './stock-checks';

// Funds on the exchange. Their forms take repos too, where money is lent and nothing is held.

/** Borrowing is no business of these forms. */
const nothing: Side = { ...borrowing, quantity: () => 0, amount: () => 0 };

export function fundSides({ buy, sell }: { buy?: SideOptions; sell?: SideOptions } = {}): Sides {
  return {
    Buy: unlessRepo(buying(buy), nothing),
    Sale: unlessRepo(selling({ price: sellingPrice, ...sell }), lending),
  };
}

/** The typed number comes to something that can be ordered. */
export const fundQuantity =
  (sides: Sides): Check =>
  (form) => {
    const { input, security } = form;
    const { numType = numTypeConst.NUM_TYPE, opType = '' } = input;
    const num = numberOf(input.num) || 0;
    const whole = () => calcMinUtil(num, security?.buyunit, security?.minbuyqty);
    const isNone = () => num === 0 || !(Math.floor(sides[opType]?.ofMoney(form, num) ?? 1) > 0);
    const ofType: Readonly<Record<string, readonly [() => boolean, string]>> = {
      [numTypeConst.NUM_TYPE]: [
        () => opType === opTypeConst.Buy && (num === 0 || whole() !== num),
        '请输入正确固定数量！',
      ],
      [numTypeConst.MONEY_TYPE]: [isNone, '请输入正确固定金额！'],
      [numTypeConst.AVL_NUM_RATIO_TYPE]: [() => num === 0, '请输入正确可用持仓比例！'],
    };
    const [isError, errorMsg] = ofType[numType] ?? [];
    return isError ? [{ isError, errorField: 'num', errorMsg }] : [];
  };

const sides = fundSides();
const quantity = fundQuantity(sides);

export const fundTrade: Business = {
  sides,
  // what accounts share comes to whole units by itself
  checks: [
    protectionPrice,
    (form, setting) => (form.input.fundMode === fundMode.apportion ? [] : quantity(form, setting)),
  ],
};

export class FundRules extends OrderRulesBase {
  /** The name under which screens for funds ask. */
  validInputData(input: OrderInput): InputResult {
    return this.validate(input);
  }
}
