import {
  type Account,
  bsFlagConst,
  calcBuyBackAmtAvl,
  calcMinUtil,
  div,
  isBuyBackStkType,
  moneyForBuying,
} from '@ob/trade';
import type { OrderForm } from './order-form';
import { REPO_FACE } from './order-money';
import { type Side, sellable } from './sides';

// Repos among other securities. Their price is a rate and nothing is held: what moves is the face value.

/** Flags of who borrows, and of who lends. */
export const repoFlags: ReadonlySet<unknown> = new Set([bsFlagConst.ZHG, bsFlagConst.NHG]);

export const isRepo = ({ security }: Pick<OrderForm, 'security'>): boolean => isBuyBackStkType(security?.stktype ?? '');

const lendable = ({ security }: OrderForm, asset: Account) =>
  calcBuyBackAmtAvl(moneyForBuying(asset), security?.buyunit);
const lent = (form: OrderForm, asset: Account) => div(lendable(form, asset), REPO_FACE);

/** Who sells a repo lends money. */
export const lending: Side = {
  label: '可卖',
  quantity: lent,
  amount: lendable,
  ofMoney: ({ security }, money) => calcMinUtil(div(money, REPO_FACE), security?.buyunit),
  whole: ({ security }, quantity) => calcMinUtil(quantity, security?.buyunit),
  held: lent,
};

/** Who buys one borrows against his standard bonds. How much these are good for, only the firm knows. */
export const borrowing: Side = {
  ...lending,
  label: '可买',
  quantity: () => Number.POSITIVE_INFINITY,
  amount: () => Number.POSITIVE_INFINITY,
};

/** The side of a form that takes repos too. */
export function unlessRepo(side: Side, ofRepos: Side): Side {
  const of = (form: OrderForm) => (isRepo(form) ? ofRepos : side);
  return {
    ...side,
    quantity: (form, asset) => of(form).quantity(form, asset),
    amount: (form, asset) => of(form).amount(form, asset),
    ofMoney: (form, money) => of(form).ofMoney(form, money),
    whole: (form, quantity, available) => of(form).whole(form, quantity, available),
    held: (form, asset) => (of(form).held ?? sellable)(form, asset),
  };
}
