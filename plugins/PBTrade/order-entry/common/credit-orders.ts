import {
  bsFlagConst,
  CashType,
  Dict,
  GSDT_DIRECTIONCTRL,
  isAGpStkType,
  isBondStkType,
  isBuyBackStkType,
  isFundStkType,
  opTypeConst,
  type Security,
  storeEvent,
} from '@ob/trade';
import { type OrderBusiness, type OrderField, stockFields, stockFlags, stockForm } from './order-business';
import type { OrderModel } from './order-model';

// The order forms of credit accounts. Which securities an account may trade in which way is for the rules to say: the
// user is told why not, instead of finding no such code.

const { MarginBuy, MarginSale, MarginTransfer } = opTypeConst;
const { ADJUST, ONLYBUY, ONLYSELL } = GSDT_DIRECTIONCTRL;
const { RZMR, RQMC, ZXRQMC, ZHG, NHG } = bsFlagConst;

export const onCredit = {
  rules: ({ crdt }) => crdt,
  admits: (security: Security) =>
    isAGpStkType(security.stktype, security.market) ||
    [isFundStkType, isBondStkType, isBuyBackStkType].some((isKind) => isKind(security.stktype)) ||
    security.isCDR(),
} satisfies Partial<OrderBusiness>;

/** Beijing's market orders have kinds that these forms don't offer. */
export const creditFields = (order: OrderModel): readonly OrderField[] =>
  stockFields(order).filter(({ name }) => name !== 'priceTypeNT');

/** What the account has of its own. */
export const collateral: OrderBusiness = {
  ...stockForm,
  ...onCredit,
  type: 'instr_credit',
  fields: creditFields,
  flags: stockFlags,
};

/** From everybody's pool, or from what the firm keeps for the account: only securities are lent so. */
const cashTypeOf = ({ form }: OrderModel): string =>
  form.values.opType === MarginSale ? String(form.values['cashType']) : CashType.NORMAL_CASH;

/** Buys with borrowed money, and sells borrowed securities. */
export const margin: OrderBusiness = {
  ...stockForm,
  ...onCredit,
  type: 'instr_margin',
  sides: [
    { value: MarginBuy, label: '融资买入', theme: 'buy' },
    { value: MarginSale, label: '融券卖出', theme: 'sell' },
    { value: MarginTransfer, label: '两融调仓', theme: 'transfer' },
  ],
  fields: (order) => [
    ...creditFields(order),
    {
      name: 'cashType',
      label: '头寸',
      value: CashType.NORMAL_CASH,
      kind: 'radio',
      hidden: () => order.form.values.opType !== MarginSale,
      props: { options: Object.entries(Dict.cashType).map(([value, label]) => ({ value, label })) },
    },
  ],
  lines: [...stockForm.lines, 'cashType'],
  flags(order) {
    const { opType } = order.form.values;
    const isBuyBack = isBuyBackStkType(order.stock?.stktype ?? '');
    if (opType === MarginBuy) return { bsflag: isBuyBack ? ZHG : RZMR, bsflagctrl: ONLYBUY };
    if (opType === MarginTransfer) return { bsflag: RZMR, bsflagctrl: ADJUST };
    const lent = cashTypeOf(order) === CashType.PRIVATE_CASH ? ZXRQMC : RQMC;
    return { bsflag: isBuyBack ? NHG : lent, bsflagctrl: ONLYSELL };
  },
  input: (order) => ({ cashType: cashTypeOf(order) }),
  // others borrow from the same pool
  events: [storeEvent.PublicCreditStkEnableQtyChange, storeEvent.CreditPrivateStkChange],
};
