import {
  bsFlagConst,
  formatQty,
  isETFStkType,
  isFundStkType,
  isLofStkType,
  isReitsStkType,
  numberOf,
  numTypeConst,
  opTypeConst,
  PriceMode,
  PriceType,
  type TradeRow,
  textOf,
  toDisposable,
  toFixed,
} from '@ob/trade';
import { reaction } from 'mobx';
import { isByAmount } from '../../rules/common/fund-redemption';
import { type ChosenSecurity, type OrderBusiness, type OrderField, stockFields } from './order-business';
import type { OrderModel } from './order-model';

// Shares of listed funds, as their issuers make them and take them back: of an ETF for its basket, of a LOF for money.

const {
  FundOrAssetManagementPurchase: PURCHASE,
  FundOrAssetManagementRedeem: REDEEM,
  FundOrAssetManagementCall: CALL,
  MultiFundOrAssetManagementPurchase: CARD_PURCHASE,
  MultiFundOrAssetManagementRedeem: CARD_REDEEM,
  MultiFundOrAssetManagementCall: CARD_CALL,
} = opTypeConst;
const { ETFSG, ETFSH, WSXJRG, JJSG, JJSH, JJRG } = bsFlagConst;

const [ETF, LOF] = ['ETF', 'LOF'] as const;
const flags: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  [ETF]: { [PURCHASE]: ETFSG, [REDEEM]: ETFSH, [CALL]: WSXJRG },
  [LOF]: {
    ...{ [PURCHASE]: JJSG, [REDEEM]: JJSH, [CALL]: JJRG },
    ...{ [CARD_PURCHASE]: JJSG, [CARD_REDEEM]: JJSH, [CARD_CALL]: JJRG },
  },
};

/** What the issuers of listed funds offer. All of it is observable, and undefined until it is known. */
export interface FundDesk {
  /** The ways in which an ETF can be had from its issuer and given back, with their terms. */
  ways(fund: ChosenSecurity): readonly TradeRow[];
  /** What an ETF consists of, in that way. */
  constituents(fund: ChosenSecurity, way: string): readonly TradeRow[] | undefined;
  /** How a LOF stands, and what it asks for at least. */
  lof(fund: ChosenSecurity): TradeRow | undefined;
}

/** A description of what issuers are asked for, with what they offer. */
type OfIssuers = OrderBusiness & { readonly issuers: FundDesk };
export const issuersOf = ({ business }: OrderModel) => (business as Partial<OfIssuers>).issuers;

const flagOf = ({ form }: OrderModel): string => flags[textOf(form.values['templetType'])]?.[form.values.opType] ?? '';
const isForMoney = (order: OrderModel) => isByAmount({ bsflag: flagOf(order), market: order.stock?.market ?? '' });

/** An ETF is bought for its shares, or given back for them: not while it is being issued. */
export const hasBasket = ({ form }: OrderModel): boolean =>
  form.values['templetType'] === ETF && form.values.opType !== CALL;

/** The way that is chosen, with its terms. */
export function wayOf(order: OrderModel): TradeRow | undefined {
  const ways = order.stock && hasBasket(order) ? (issuersOf(order)?.ways(order.stock) ?? []) : [];
  return ways.find(({ chaneltype }) => textOf(chaneltype) === order.form.values['chaneltype']) ?? ways[0];
}

/** The way that each ETF has. */
const ORDINARY = '0';
const wayCodeOf = (order: OrderModel) => textOf(wayOf(order)?.['chaneltype']) || ORDINARY;

/** What the ETF consists of, as far as it is known. */
export function basketOf(order: OrderModel): readonly TradeRow[] {
  const { stock } = order;
  return (stock && hasBasket(order) && issuersOf(order)?.constituents(stock, wayCodeOf(order))) || [];
}

const unitOf = (order: OrderModel) => numberOf(wayOf(order)?.['tradeunit']) || 0;

function requestFields(order: OrderModel): readonly OrderField[] {
  const { hasCards = false } = order.business;
  const what = () => (isForMoney(order) ? '金额' : '数量');
  const isMissing = () => `请输入正确的${what()}`;
  return [
    ...stockFields(order).filter(({ name }) => ['opType', 'stock', 'fundMode'].includes(name)),
    {
      name: 'templetType',
      label: '基金类型',
      value: hasCards ? LOF : ETF,
      kind: 'radio',
      hidden: hasCards,
      props: () => ({
        joined: true,
        options: [ETF, LOF].map((value) => ({ value, label: value })),
        // a code belongs to one of them
        onChange: (templetType: string) => order.form.set({ templetType, stock: '', num: '' }),
      }),
    },
    {
      name: 'chaneltype',
      label: '申赎通道',
      value: ORDINARY,
      kind: 'select',
      hidden: () => !order.stock || !hasBasket(order) || (issuersOf(order)?.ways(order.stock).length ?? 0) < 2,
      props: () => ({
        options: (order.stock ? (issuersOf(order)?.ways(order.stock) ?? []) : []).map(({ chaneltype, wayname }) => ({
          value: textOf(chaneltype),
          label: textOf(wayname) || textOf(chaneltype),
        })),
      }),
    },
    {
      name: 'num',
      label: what,
      kind: 'orderQuantity',
      required: isMissing,
      validators: [
        (num) => !(numberOf(num) > 0) && isMissing(),
        (num) => {
          const unit = unitOf(order);
          return unit > 0 && numberOf(num) % unit !== 0 && `数量须为最小申赎单位${formatQty(unit)}份的整数倍`;
        },
      ],
    },
    { name: 'numType', value: numTypeConst.NUM_TYPE, hidden: true },
    { name: 'price', value: '', hidden: true },
    { name: 'priceMode', value: PriceMode.LIMIT_PRICE, hidden: true },
    { name: 'priceType', value: PriceType.LAST_PRICE, hidden: true },
  ];
}

export const fundRequest = (issuers: FundDesk): OfIssuers => ({
  issuers,
  type: 'fund_redemption',
  isRequest: true,
  hasNoQuickKeys: true,
  moneyLabel: '金额',
  unit: '份',
  sides: [
    { value: PURCHASE, label: '申购', theme: 'buy' },
    { value: REDEEM, label: '赎回', theme: 'sell' },
    { value: CALL, label: '认购', theme: 'buy' },
  ],
  fields: requestFields,
  lines: ['opType', 'templetType', 'stock', 'chaneltype', 'num'],
  steps: ['stock', 'num'],
  rules: ({ fund }) => fund.redemption,
  flags: (order) => ({ bsflag: flagOf(order), bsflagctrl: '' }),
  input(order) {
    const { opType, templetType } = order.form.values;
    // the price of an issue is fixed; any other is made when it is done
    const isCall = opType === CALL || opType === CARD_CALL;
    const fixed =
      templetType === LOF && isCall ? numberOf((order.security as TradeRow | undefined)?.['fixprice']) || 0 : 0;
    return { price: toFixed(fixed, 3), chaneltype: wayCodeOf(order), datas: basketOf(order) };
  },
  hint(order) {
    if (!order.stock) return '';
    const unit = unitOf(order);
    if (unit) return `最小申赎单位 ${formatQty(unit)} 份`;
    const limits = hasBasket(order) ? undefined : issuersOf(order)?.lof(order.stock);
    const { minamountbyinst, minvolbyinst } = limits ?? {};
    if (isForMoney(order)) return minamountbyinst ? `最低金额 ${formatQty(minamountbyinst)} 元` : '';
    return minvolbyinst ? `最低份额 ${formatQty(minvolbyinst)} 份` : '';
  },
  watch(order) {
    const { form } = order;
    const follow = reaction(
      () => [order.stock?.stktype, isForMoney(order)] as const,
      ([stktype, isMoney]) => {
        if (stktype) form.set({ templetType: isETFStkType(stktype) ? ETF : LOF });
        const numType = isMoney ? numTypeConst.MONEY_TYPE : numTypeConst.NUM_TYPE;
        // the number was meant in the old unit
        if (form.values.numType !== numType) form.set({ numType, num: '' });
      },
      { fireImmediately: true },
    );
    // a way was chosen for one ETF: the next one begins with its ordinary basket
    let fund = order.stockKey;
    const renew = reaction(
      () => order.stockKey,
      (key) => {
        if (key && key !== fund) form.set({ chaneltype: ORDINARY });
        fund = key || fund;
      },
    );
    return toDisposable(() => {
      follow();
      renew();
    });
  },
  isForProfessionals: ({ form }) => form.values.opType !== REDEEM,
  admits: ({ stktype }) => isFundStkType(stktype) || isReitsStkType(stktype),
});

/** The same for shareholder cards. An ETF's basket can't be split among them. */
export const cardFundRequest = (issuers: FundDesk): OfIssuers => {
  const request = fundRequest(issuers);
  return {
    ...request,
    ...{ type: 'multi_fund_redemption', hasCards: true },
    sides: request.sides.map((side, at) => ({ ...side, value: [CARD_PURCHASE, CARD_REDEEM, CARD_CALL][at]! })),
    rules: ({ multiFund }) => multiFund.redemption,
    isForProfessionals: ({ form }) => form.values.opType !== CARD_REDEEM,
    admits: ({ stktype }) => isLofStkType(stktype) || isReitsStkType(stktype),
  };
};
