/*
 * Describes the form for paying for a placement as a variation of the ordinary stock form. It
 * takes over that form's fields, hides or drops those about price modes and adds one for the
 * account. The price is read from the chosen security, so the form shows it as a note.
 */
import {
  type Account,
  accountBusiFlag,
  bsFlagConst,
  GSDT_DIRECTIONCTRL,
  isAGpStkType,
  isReitsStkType,
  numberOf,
  numTypeConst,
  opTypeConst,
  stkType_const,
} from '@ob/trade';
import { type OrderBusiness, stockFields, stockForm } from './order-business';
import type { OrderModel } from './order-model';

// Pays for what a company issues to its shareholders. The form names the account, and the issuer has made the price.

const ofMarket = new Set(['priceMode', 'priceType', 'priceTypeSH', 'priceTypeSZ']);
/**
 * 0 while no security is chosen or it has no usable `fixprice`; `priceNote` is then empty.
 */
const priceOf = ({ security }: OrderModel) =>
  numberOf((security as { readonly fixprice?: number } | undefined)?.fixprice) || 0;

const holdsShares = ({ busiflag }: Account) =>
  busiflag === accountBusiFlag.stock || busiflag === accountBusiFlag.credit;

export const placement: OrderBusiness = {
  ...stockForm,
  type: 'instr_place',
  sides: [{ value: opTypeConst.Buy, label: '配售', theme: 'buy' }],
  accountField: 'projectid',
  // Market price fields stay in the list but hidden; only `priceTypeNT` is dropped. The account
  // field offers stock and credit accounts alone.
  fields: (order) => [
    ...stockFields(order)
      .filter(({ name }) => name !== 'priceTypeNT')
      .map((field) => (ofMarket.has(field.name) ? { ...field, hidden: true } : field)),
    {
      name: 'projectid',
      label: '委托账户',
      kind: 'account',
      required: '请选择委托账户',
      props: { trade: true, canShowTags: false, onFilter: holdsShares },
    },
  ],
  lines: ['stock', 'projectid', 'price', ['num', 'numType']],
  steps: ['stock', 'projectid', 'price', 'num'],
  numTypes: [numTypeConst.NUM_TYPE, numTypeConst.MONEY_TYPE],
  rules: ({ instr }) => instr.place,
  // The same for every order of this form: it only buys.
  flags: () => ({ bsflag: bsFlagConst.PGJK, bsflagctrl: GSDT_DIRECTIONCTRL.ONLYBUY }),
  priceOf,
  priceNote: (order) => (priceOf(order) ? `配售价格 ${priceOf(order)}` : ''),
  hasNoQuickKeys: true,
  admits: ({ stktype, market }) =>
    stktype === stkType_const.zhzq || isAGpStkType(stktype, market) || isReitsStkType(stktype),
};
