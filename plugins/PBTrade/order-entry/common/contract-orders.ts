import {
  asset_path_type,
  bsFlagConst,
  CashType,
  ContractWay,
  Dict,
  type Disposable,
  DisposableStore,
  GSDT_DIRECTIONCTRL,
  numberOf,
  opTypeConst,
  storeEvent,
  toDisposable,
} from '@ob/trade';
import { reaction } from 'mobx';
import { realPriceType } from '../../rules/common/order-rows';
import type { CreditContractSelectStore } from './contract-selection';
import { type CounterReturns, isCounted, type ReturnQuestion } from './counter-returns';
import { creditFields, onCredit } from './credit-orders';
import { type OrderBusiness, stockForm } from './order-business';
import type { OrderModel } from './order-model';

// The order form that ends contracts of credit accounts: it buys what was borrowed, or sells what is there to repay a
// loan. The counter takes them in its own order, unless the user names them.

const { ContractBuy, ContractSale } = opTypeConst;
const { MQHQ, ZXMQHQ, MQHK } = bsFlagConst;

/** Contracts of credit accounts, and what their counters say. */
export interface CreditDesk {
  /** Those that an order of this kind can give back. */
  contracts(opType: string): CreditContractSelectStore;
  readonly returns: CounterReturns;
}

/** A description of orders that give back, with what they need for it. */
export type OnContracts = OrderBusiness & { readonly credit: CreditDesk };
export const creditOf = ({ business }: OrderModel) => (business as Partial<OnContracts>).credit;
export const contractsOf = (order: OrderModel) => creditOf(order)?.contracts(order.form.values.opType);
export const areChosen = ({ form }: OrderModel): boolean => form.values['contractWay'] === ContractWay.specify;

/** From everybody's pool, or from what was kept for the account. Chosen contracts tell it themselves. */
function returnedCash(order: OrderModel): string {
  if (order.form.values.opType !== ContractBuy) return CashType.NORMAL_CASH;
  return (areChosen(order) && contractsOf(order)?.cashType) || String(order.form.values['cashType']);
}

export const contracts: OrderBusiness = {
  ...stockForm,
  ...onCredit,
  type: 'instr_contract',
  sides: [
    { value: ContractBuy, label: '买券还券', theme: 'buy' },
    { value: ContractSale, label: '卖券还款', theme: 'sell' },
  ],
  fields: (order) => [
    ...creditFields(order),
    {
      name: 'contractWay',
      label: '合约',
      value: ContractWay.notSpecify,
      kind: 'contractWay',
      validators: [
        (way) => way === ContractWay.specify && !contractsOf(order)?.selected.length && '请勾选要归还的合约',
      ],
    },
    {
      name: 'cashType',
      label: '头寸',
      value: CashType.NORMAL_CASH,
      kind: 'select',
      hidden: () => order.form.values.opType !== ContractBuy || areChosen(order),
      props: { options: Object.entries(Dict.cashType).map(([value, label]) => ({ value, label })) },
    },
  ],
  lines: ['opType', 'stock', ['contractWay', 'cashType'], ...stockForm.lines.slice(2)],
  hint(order) {
    const { checkTips } = order.preValidData;
    if (checkTips) return checkTips;
    if (!order.funds.length || order.form.values.opType !== ContractSale) return '';
    return areChosen(order) ? '优先偿还您选择的负债' : '优先偿还最近到期负债';
  },
  flags(order) {
    if (order.form.values.opType === ContractSale) return { bsflag: MQHK, bsflagctrl: GSDT_DIRECTIONCTRL.RQMC };
    const isPrivate = returnedCash(order) === CashType.PRIVATE_CASH;
    return { bsflag: isPrivate ? ZXMQHQ : MQHQ, bsflagctrl: GSDT_DIRECTIONCTRL.RZMR };
  },
  input: (order) => ({
    cashType: returnedCash(order),
    ...(areChosen(order) && { specifyContractList: contractsOf(order)?.selected ?? [] }),
    ...(creditOf(order) && { counted: creditOf(order)!.returns.amounts }),
  }),
  events: [storeEvent.CalcCreditContractChange, storeEvent.CalcOrderChange, storeEvent.CalcMatchChange],
  watch,
};

export const contractOrders = (credit: CreditDesk): OnContracts => ({ ...contracts, credit });

/** Keeps the contracts that can be chosen, and what counters say, in step with the form. */
function watch(order: OrderModel): Disposable {
  const credit = creditOf(order);
  const watching = new DisposableStore();
  if (!credit) return watching;
  let seen: Disposable | undefined;
  const offer = reaction(
    () => [areChosen(order), order.form.values.opType, order.funds, order.stock] as const,
    ([isChosen, opType, funds, stock]) => {
      seen?.dispose();
      if (!isChosen) return;
      const store = credit.contracts(opType);
      const accounts = funds.map(({ asset }) => asset).filter((asset) => asset.isCreditAsset());
      store.offer({ accounts, market: stock?.market, stkcode: stock?.stkcode });
      seen = store.watch();
    },
    { fireImmediately: true },
  );
  let before = '';
  const ask = reaction(
    () => {
      const question = questionOf(order);
      return question && JSON.stringify({ ...question, accounts: question.accounts.map(({ projectid }) => projectid) });
    },
    () => {
      const question = questionOf(order);
      const { accounts = [], isBuy, market, stkcode } = question ?? {};
      const about = [isBuy, market, stkcode, ...accounts.map(({ projectid }) => projectid)].join();
      credit.returns.ask(question, about !== before);
      before = about;
    },
    { fireImmediately: true },
  );
  watching.add(credit.returns.watch());
  for (const stop of [offer, ask, () => seen?.dispose()]) watching.add(toDisposable(stop));
  return watching;
}

/** What counters have to be asked. Securities from everybody's pool are among the contracts that are pushed. */
function questionOf(order: OrderModel): ReturnQuestion | undefined {
  const { stock, quote, bsflag, value } = order;
  const isBuy = value.opType === ContractBuy;
  const limit = isBuy ? quote?.maxrisevalue : quote?.maxdownvalue;
  // in its first days a share has no limits
  const price = (order.isUnpriced && numberOf(limit)) || numberOf(value.price) || 0;
  if (!stock || !(price > 0)) return undefined;
  const cashType = returnedCash(order);
  const kept = order.funds.map(({ asset }) => asset).filter(isCounted);
  const accounts = areChosen(order)
    ? kept.filter(({ pathtype }) => pathtype === asset_path_type.ATP)
    : isBuy && cashType !== CashType.PRIVATE_CASH
      ? []
      : kept;
  const { market, stkcode } = stock;
  const { priceMode: pricemode = '' } = value;
  // a loan is what it is at any price
  const priced = { price: isBuy ? price : 0, pricemode, realpricetype: realPriceType(value) };
  return { accounts, isBuy, market, stkcode, bsflag, cashType, ...priced };
}
