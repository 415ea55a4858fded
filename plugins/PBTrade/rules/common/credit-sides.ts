import {
  type Account,
  add,
  type CachedQuote,
  CashType,
  calcBuyAvl,
  calcBuyAvlMoney,
  calcMinUtil,
  calcSaleAvl,
  captionText,
  Dict,
  dirtyPrice,
  div,
  PBDicts as F,
  isBlankValue,
  isBondStkType,
  isZCZShMarkPriceStkType,
  lastPrice,
  leastSale,
  moneyForBuying,
  mul,
  numberOf,
  opTypeConst,
  PriceMode,
  round,
  type Security,
  sub,
  type TradeRow,
  textOf,
} from '@ob/trade';
import {
  borrowable,
  type CreditLimits,
  calcCeilUtil,
  calcCreditSaleLimitQty,
  getCreditMarginRate,
  getRqEnableQty,
  openReturns,
  repayAmounts,
  repayContracts,
  returnKey,
  returnsDone,
  returnsUnderWay,
} from './credit-calc';
import type { OrderForm, OrderInput } from './order-form';
import { overQuantityRemark, unitOf } from './order-remarks';
import type { Sides } from './order-rows';
import { lending, unlessRepo } from './repos';
import { isSelling, type Side, sellable, selling } from './sides';

// What a credit account can trade in collateral, buy and sell on credit, and has to give back.

const { Buy, Sale, Transfer, MarginBuy, MarginSale, ContractBuy, ContractSale } = opTypeConst;
const detailOf = (asset: Account, field: string) => numberOf(asset.detail?.[field]) || 0;
export const isBond = ({ security }: OrderForm) => isBondStkType(security?.stktype ?? '');
const typedPrice = ({ input }: OrderForm) => numberOf(input.price) || 0;
/** What one of them brings. */
const salePrice = (form: OrderForm) => (isBond(form) ? bondPrice(form) : typedPrice(form));
const marketPrice = ({ cache, input }: OrderForm) => {
  const quote = cache.quote(input.market ?? '', input.stkcode ?? '');
  return quote ? lastPrice(quote as CachedQuote) : 0;
};

/**
 * A market order may cost as much as the day's limit, or bring as little, unless it names a price beyond which it must
 * not go.
 */
function effectivePrice(form: OrderForm, keepsPrice: (security: Security) => boolean): number {
  const { cache, input, security } = form;
  if (input.priceMode !== PriceMode.MARKET_PRICE || !security) return typedPrice(form);
  const isOwn = isZCZShMarkPriceStkType(cache, security.market, security.stktype) || keepsPrice(security);
  const limit = isSelling(input.opType ?? '') ? input.downLimitPrice : input.raiseLimitPrice;
  return (!isOwn && numberOf(limit)) || typedPrice(form);
}

const buyingPrice = (form: OrderForm) => effectivePrice(form, (security) => security.isSTI() || security.isCDR());

function bondPrice(form: OrderForm): number {
  const { cache, input } = form;
  const follows = input.opType === Transfer && input.priceMode === PriceMode.FOLLOW_PRICE;
  return dirtyPrice(cache, input.market ?? '', input.stkcode ?? '', follows ? marketPrice(form) : typedPrice(form));
}

/** Of the STAR market single shares can be sold short. */
export const minimumOf = ({ security }: OrderForm, opType: string) =>
  opType === MarginSale && security?.isSTI() ? 1 : security?.minbuyqty;

const bondQty = (form: OrderForm, money: number) =>
  calcMinUtil(calcSaleAvl(money, bondPrice(form)), form.security?.buyunit);

/** What is there for bonds on credit. */
const bondMargin = (asset: Account, quota: string) =>
  Math.min(detailOf(asset, F.FN_CREDIT_ENABLE_MARGIN), detailOf(asset, quota));

function limitsOf(form: OrderForm, asset: Account, isFinancing: boolean): CreditLimits {
  const { cache, input, security } = form;
  const { stkcode = '', market = '', cashType } = input;
  return {
    margin: detailOf(asset, F.FN_CREDIT_ENABLE_MARGIN),
    rate: getCreditMarginRate(cache, asset, stkcode, market, isFinancing, cashType),
    quota: detailOf(asset, isFinancing ? F.FN_FIN_ENABLE_QUOTA : F.FN_SLO_ENABLE_QUOTA),
    price: isFinancing ? buyingPrice(form) : typedPrice(form),
    unit: security?.buyunit,
    minimum: minimumOf(form, isFinancing ? MarginBuy : MarginSale),
  };
}

function shortQty(form: OrderForm, asset: Account): number {
  const { cache, input } = form;
  const lendable = getRqEnableQty(cache, asset, input.stkcode ?? '', input.market ?? '', input.cashType);
  if (!isBond(form)) return calcCreditSaleLimitQty({ ...limitsOf(form, asset, false), lendable });
  if (input.cashType !== CashType.PRIVATE_CASH) return lendable;
  return Math.min(bondQty(form, bondMargin(asset, F.FN_SLO_ENABLE_QUOTA)), lendable);
}

/** Pays for whole units out of what `money` and `bonds` say. */
function buyingOn(options: { money(form: OrderForm, asset: Account): number; bonds(asset: Account): number }): Side {
  const units = ({ security }: OrderForm) => ({ unit: security?.buyunit, minimum: security?.minbuyqty });
  return {
    label: '可买',
    quantity: (form, asset) =>
      isBond(form)
        ? bondQty(form, options.bonds(asset))
        : calcBuyAvl(options.money(form, asset), buyingPrice(form), units(form)),
    amount: (form, asset) =>
      isBond(form)
        ? mul(bondQty(form, options.bonds(asset)), bondPrice(form))
        : calcBuyAvlMoney(options.money(form, asset), buyingPrice(form), units(form)),
    ofMoney: (form, money) => (isBond(form) ? bondQty(form, money) : calcBuyAvl(money, buyingPrice(form), units(form))),
    whole: ({ security }, quantity) => calcMinUtil(quantity, security?.buyunit, security?.minbuyqty),
  };
}

const shortSale: Side = {
  label: '可卖',
  quantity: shortQty,
  amount: (form, asset) => round(mul(shortQty(form, asset), salePrice(form)), 2),
  ofMoney: (form, money) => calcSaleAvl(money, salePrice(form)),
  whole: (form, quantity) => calcMinUtil(quantity, form.security?.buyunit, minimumOf(form, MarginSale)),
  money: (asset) => detailOf(asset, F.FN_CREDIT_ENABLE_MARGIN),
  held: shortQty,
};

const elsewhere = new WeakMap<OrderForm, OrderForm>();

/** Who looks for what he owes under the lender's other kind of positions would read that he owes nothing. */
function owedElsewhere(form: OrderForm, asset: Account): string {
  const { opType, cashType = CashType.NORMAL_CASH, specifyContractList } = form.input;
  // money is owed under one kind, and counters have told the chosen one alone
  if (opType !== ContractBuy || specifyContractList || countedOf(form, asset)) return '';
  const other = cashType === CashType.PRIVATE_CASH ? CashType.NORMAL_CASH : CashType.PRIVATE_CASH;
  const there = elsewhere.get(form) ?? { ...form, input: { ...form.input, cashType: other } };
  elsewhere.set(form, there);
  if (!returnsOf(there, [asset]).value) return '';
  return `应还在${captionText(Dict.cashType, other)}下，请切换头寸`;
}

/** What is ordered for so much that is owed. Single shares are on the STAR market, and the exchange takes no order for so few. */
export function orderedFor(
  due: number,
  security: Pick<Security, 'buyunit' | 'minbuyqty'> | undefined,
  isBuy: boolean,
): number {
  return due && Math.max(due, isBuy ? security?.minbuyqty || 0 : leastSale(security));
}

/**
 * What gives back is told of all accounts at once, by `returnsOf`. An account has a limit of its own beside its debts, and an
 * amount, or a part of what it has, is what its order stays within.
 */
function givingBack(
  { ofMoney, whole, money }: Pick<Side, 'ofMoney' | 'whole' | 'money'>,
  mostOf: (form: OrderForm, asset: Account) => number,
  key: 'overBuyNum' | 'overSaleNum',
): Side {
  const owed = (form: OrderForm, asset: Account) => returnsOf(form, [asset]).value;
  return {
    label: '应还',
    isSummed: true,
    quantity: (form, asset) =>
      Math.min(orderedFor(owed(form, asset), form.security, key === 'overBuyNum'), mostOf(form, asset)),
    amount: (form, asset) => mul(owed(form, asset), returnPrice(form)),
    ...{ ofMoney, whole, money },
    over(most, isCut, form, asset) {
      const unit = unitOf(form.security?.stktype ?? '');
      const { due } = returnsOf(form, [asset]);
      if (!due) return owedElsewhere(form, asset) || `该账户已无应还（在途指令已计入）${isCut ? '' : '，请确认核实'}`;
      if (most < due) return overQuantityRemark(`${key}${isCut ? 'Fix' : ''}`, most, unit);
      // who types what all accounts owe together has done nothing wrong
      if (!isCut) return `指令数量超出应还数量${due}${unit}，请确认核实`;
      return `按该账户应还数量${due}${unit}${most > due ? `、最小交易数量${most}${unit}` : ''}下单`;
    },
  };
}

const countedOf = ({ input }: OrderForm, asset: Account) => input.counted?.get(textOf(asset.projectid));

/** The chosen contracts of an account; nothing when none are to be chosen. */
export function chosenOf({ specifyContractList: chosen }: OrderInput, projectid: unknown): TradeRow[] | undefined {
  return chosen?.filter((contract) => textOf(contract[F.FN_PROJECTID]) === textOf(projectid));
}

export interface Returns {
  /** Infinite while a counter has not told it. */
  value: number;
  /** The same where accounts have the money, or the shares, for all of it. */
  due: number;
  contracts: TradeRow[];
  tips: string;
}

interface Owed {
  shares?: ReturnType<typeof repayContracts>;
  /** Counters tell what is owed, whatever is being bought or sold for it. */
  underWay?: ReturnType<typeof returnsUnderWay>;
  done?: ReturnType<typeof returnsDone>;
  /** Where contracts are chosen. */
  open?: ReturnType<typeof openReturns>;
  money?: ReturnType<typeof repayAmounts>;
}
const owed = new WeakMap<OrderForm, Owed>();

/** There may be ten thousand contracts: they are gone through once for all rows of a form. */
function owedOf(form: OrderForm, isBuy: boolean): Owed {
  const { cache, input } = form;
  const known = owed.get(form);
  if (known) return known;
  const found = {
    ...(isBuy ? { shares: repayContracts(cache, input.cashType) } : { money: repayAmounts(cache, input.cashType) }),
    ...(input.counted?.size && {
      ...{ underWay: returnsUnderWay(cache, undefined, isBuy), done: returnsDone(cache, isBuy) },
    }),
    ...(input.specifyContractList && { open: openReturns(cache, isBuy) }),
  };
  owed.set(form, found);
  return found;
}

/** How much the accounts have to buy, or to sell, until nothing is owed. */
export function returnsOf(form: OrderForm, assets: readonly Account[]): Returns {
  const { input, security } = form;
  const returns: Returns = { value: 0, due: 0, contracts: [], tips: '' };
  if (!security) return returns;
  const isBuy = input.opType === ContractBuy;
  const price = returnPrice(form);
  const { shares: owedShares, money: owedMoney, underWay, done, open = [] } = owedOf(form, isBuy);
  const [field, together] = isBuy
    ? [F.FN_UNREPAID_CONTRACT_QTY, input.unrepaidContractQty]
    : [F.FN_TOTAL_UNREPAID_CONTRACT_AMT, input.totalUnrepaidContractAmt];
  const ceil = (quantity: number) => calcCeilUtil(quantity, security.buyunit);
  /** For what is owed, less what is on its way. */
  const quantityFor = (value: number, underWay: number) => {
    const left = Math.max(0, sub(value, underWay));
    return isBuy ? ceil(left) : price > 0 ? ceil(div(left, price)) : 0;
  };
  for (const asset of assets) {
    const projectid = textOf(asset.projectid);
    const key = isBuy ? returnKey(projectid, security.market, security.stkcode) : projectid;
    const shares = owedShares?.get(projectid)?.get(`${security.stkcode}:${security.market}`);
    const money = owedMoney?.get(projectid);
    const own = chosenOf(input, projectid);
    const counted = countedOf(form, asset);
    returns.contracts.push(...(own ?? (shares ?? money)?.creditRepayContractArr ?? []));
    const chosen = own ? add(0, ...own.map((contract) => numberOf(contract[field]) || 0)) : together;
    if (isBlankValue(chosen)) {
      const value = counted ? (isBuy ? counted.owed : counted.debt) : ((isBuy ? shares?.qty : money?.amt) ?? 0);
      if (value === undefined)
        return {
          ...{ ...returns, value: Infinity, due: Infinity },
          tips: counted?.fault ? `应还未能查询：${counted.fault}` : '',
        };
      // what has come since the counter was asked is in no debt that it told
      const now = done?.get(key) ?? 0;
      const since = Math.max(0, sub(now, counted?.done ?? now));
      const left = quantityFor(value, add((counted && underWay?.get(key)) || 0, since));
      returns.value = add(returns.value, left);
      returns.due = add(returns.due, left);
      continue;
    }
    const names = new Set(own?.map((contract) => textOf(contract[F.FN_CONTRACT_SNO])));
    const isMeant = (one: (typeof open)[number]) => one.key === key && one.contracts.some((name) => names.has(name));
    const wanted = quantityFor(numberOf(chosen as number), add(0, ...open.filter(isMeant).map(({ left }) => left)));
    const most = isBuy ? (counted?.most ?? mostToReturn(form, asset, price)) : sellable(form, asset);
    returns.value = add(returns.value, Math.min(wanted, most));
    returns.due = add(returns.due, wanted);
    if (most >= wanted) continue;
    const [limit, taken] = isBuy ? ['账户最大可买数量', '账户最大可买数量'] : ['账户持仓可用', '持仓可用数量'];
    returns.tips = `指定合约应还数量超过${limit}，取${taken}${most}${unitOf(security.stktype)}`;
  }
  return returns;
}

function returnPrice(form: OrderForm): number {
  const { cache, input } = form;
  const isAny = input.priceMode === PriceMode.ANY_PRICE;
  const price = isAny ? marketPrice(form) : effectivePrice(form, (security) => security.isSTI() && security.isCDR());
  return price && isBond(form) ? dirtyPrice(cache, input.market ?? '', input.stkcode ?? '', price) : price;
}

/** What a short sale has brought buys it back, though no collateral. */
const moneyToReturn = (asset: Account) => Math.max(moneyForBuying(asset), detailOf(asset, F.FN_SLO_ENREPAID_BALANCE));

function mostToReturn(form: OrderForm, asset: Account, price: number): number {
  const { security } = form;
  return calcBuyAvl(moneyToReturn(asset), price, { unit: security?.buyunit, minimum: security?.minbuyqty });
}

const buyingBack: Pick<Side, 'ofMoney' | 'whole' | 'money'> = {
  money: moneyToReturn,
  ofMoney(form, money) {
    const { buyunit: unit, minbuyqty: minimum } = form.security ?? {};
    const price = returnPrice(form);
    return isBond(form) ? calcSaleAvl(money, price) : calcBuyAvl(money, price, { unit, minimum });
  },
  whole: ({ security }, quantity) => calcMinUtil(quantity, security?.buyunit, security?.minbuyqty),
};

const assured = (asset: Account) => detailOf(asset, F.FN_ASSURE_ENBUY_BALANCE);

export const creditSides: Sides = {
  [Buy]: buyingOn({ money: (_form, asset) => assured(asset), bonds: assured }),
  [Sale]: unlessRepo(
    { ...selling({ price: salePrice }), amount: (form, asset) => mul(sellable(form, asset), salePrice(form)) || 0 },
    lending,
  ),
  [MarginBuy]: buyingOn({
    money: (form, asset) => borrowable(limitsOf(form, asset, true)),
    bonds: (asset) => bondMargin(asset, F.FN_FIN_ENABLE_QUOTA),
  }),
  [MarginSale]: shortSale,
  [ContractBuy]: givingBack(buyingBack, (form, asset) => countedOf(form, asset)?.most ?? Infinity, 'overBuyNum'),
  [ContractSale]: givingBack(selling({ price: returnPrice }), sellable, 'overSaleNum'),
};
