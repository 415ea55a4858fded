import {
  asset_path_type,
  CashType,
  calcMinUtil,
  isStockOptionStkType,
  marketType,
  opTypeConst,
  type Security,
  sub,
  toDisposable,
} from '@ob/trade';
import { reaction } from 'mobx';
import { type CreditDesk, contracts, type OnContracts } from '../../order-entry/common/contract-orders';
import { margin } from '../../order-entry/common/credit-orders';
import {
  type OrderBusiness,
  type OrderSide,
  stockFields,
  stockFlags,
  stockForm,
} from '../../order-entry/common/order-business';
import type { OrderModel } from '../../order-entry/common/order-model';
import type { FastOrder } from './fast-order';
import type { FastSettings } from './fast-settings';

// The order form of one side of a fast trading screen, as a description, and what credit accounts can do there.

export type Side = 'Buy' | 'Sale';

const { Buy, Sale, MarginBuy, MarginSale, ContractBuy, ContractSale } = opTypeConst;

/** Bought on financing as far as that goes, and the rest with the account's own money. */
export const FINANCED_AND_OWN = `${MarginBuy}_${Buy}`;

const kinds: Readonly<Record<Side, readonly OrderSide[]>> = {
  Buy: [
    { value: Buy, label: '买入', theme: 'buy' },
    { value: MarginBuy, label: '融资买', theme: 'buy' },
    { value: ContractBuy, label: '买券还', theme: 'buy' },
    { value: FINANCED_AND_OWN, label: '融资买+买入', theme: 'buy' },
  ],
  Sale: [
    { value: Sale, label: '卖出', theme: 'sell' },
    { value: ContractSale, label: '卖券还', theme: 'sell' },
    { value: MarginSale, label: '融券卖', theme: 'sell' },
  ],
};

/**
 * How much of such a purchase is financed. Each of its two orders is as much as the exchange takes: what would be left for the
 * account's own money may be too little, and is taken from the other one.
 */
export function financedPart(
  wanted: number,
  financed: number,
  { buyunit, minbuyqty }: Pick<Security, 'buyunit' | 'minbuyqty'>,
): number {
  const unit = buyunit || 1;
  const least = Math.max(unit, minbuyqty || 0);
  const part = calcMinUtil(Math.min(wanted, financed), unit, least);
  const rest = sub(wanted, part);
  return rest === 0 || rest >= least ? part : calcMinUtil(sub(wanted, least), unit, least);
}

/** What an account can do. This counter repays loans by itself; the joined purchase is for day traders. */
export function offersKind(kind: string, account: OrderModel['funds'][number]['asset'] | undefined): boolean {
  if (kind === Buy || kind === Sale) return true;
  return Boolean(account?.isCreditAsset()) && !(kind === ContractSale && account?.pathtype === asset_path_type.ATP);
}

/** It gives back what the account owes. */
export const isReturn = ({ form }: OrderModel): boolean =>
  form.values.opType === ContractBuy || form.values.opType === ContractSale;

/** The description of the business whose way an order of this kind goes. */
function wayOf(order: OrderModel): Pick<OrderBusiness, 'flags' | 'input'> {
  const { opType } = order.form.values;
  if (isReturn(order)) return contracts;
  return opType === MarginBuy || opType === MarginSale ? margin : { flags: stockFlags };
}

export function businessOf(
  side: Side,
  isForDayTraders: boolean,
  fast: Pick<FastSettings, 'values'>,
  credit?: CreditDesk,
): Partial<OnContracts> & OrderBusiness {
  return {
    ...(credit && { credit }),
    ...stockForm,
    type: 'fastTrade',
    sides: kinds[side].filter(({ value }) => isForDayTraders || value !== FINANCED_AND_OWN),
    fields: (order) => [
      ...stockFields(order)
        .filter(({ name }) => name === 'priceType' || !name.startsWith('priceType'))
        .map((field) => (field.name === 'num' ? { ...field, disabled: () => (order as FastOrder).isAllIn } : field)),
      { name: 'cashType', value: CashType.NORMAL_CASH, hidden: true },
      { name: 'contractWay', value: '', hidden: true },
    ],
    rules: (_registry, order) => (order as FastOrder).rulesOfOrder,
    flags: (order) => wayOf(order).flags(order),
    // what is lent has a choice of its own, which no purchase or sale of the account's own is about
    input: (order) => ({ cashType: CashType.NORMAL_CASH, ...wayOf(order).input?.(order) }),
    admits: () => true,
    events: margin.events!,
    watch(order) {
      // what is to be given back is asked for while that is ordered
      let asking = toDisposable(() => {});
      const stop = reaction(
        () => isReturn(order),
        (isWanted) => {
          asking.dispose();
          if (isWanted) asking = contracts.watch!(order);
        },
        { fireImmediately: true },
      );
      const lend = reaction(
        () => fast.values['cash_type'] || CashType.NORMAL_CASH,
        (cashType) => order.form.set({ cashType }),
        { fireImmediately: true },
      );
      return toDisposable(() => {
        stop();
        lend();
        asking.dispose();
      });
    },
  };
}

export interface KindPlaces {
  /** Their places among what each side offers. */
  readonly buy: number;
  readonly sale: number;
}

/** How many ways there are to buy on credit. */
const WAYS = 4;

/** One key moves both sides on to the next pair of a credit account. Where they are no pair, the side that is edited leads. */
export function nextKinds({ buy, sale }: KindPlaces, side: Side, isATP: boolean, ways = WAYS): KindPlaces {
  const pairOf = (at: number) => (isATP ? Math.floor(at / 2) : Math.min(at, 2));
  if (sale === pairOf(buy) || (isATP && buy === 3)) {
    const next = (buy + 1) % ways;
    return { buy: next, sale: pairOf(next) };
  }
  if (side === 'Buy') return { buy, sale: isATP ? pairOf(buy) : buy % 3 };
  return { buy: isATP ? sale * 2 : sale, sale };
}

/** Which securities can be traded here. */
export function admitsOf(settings: FastSettings): (security: Security & { returnflag?: unknown }) => boolean {
  const types = new Set(settings.list('tradeType'));
  const idOf = (id: string) => id.toUpperCase().replace('.', '').replace(/SH$/, 'SS');
  const barred = new Set(settings.list('stock_backlist').map(idOf));
  return ({ market, stkcode, stktype, stkid = '', returnflag }) =>
    (market === marketType.sh || market === marketType.sz) &&
    stkcode !== '000000' &&
    !isStockOptionStkType(stktype) &&
    (settings.isOn('gp_flag') || returnflag !== 'F') &&
    (types.size === 0 || types.has(stktype)) &&
    !barred.has(stkid);
}
