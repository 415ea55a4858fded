import {
  type Account,
  add,
  bsFlagConst,
  CashType,
  calcBuyAvl,
  calcBuyAvlMoney,
  calcMinUtil,
  calcSaleAvl,
  div,
  PBDicts as F,
  isBlankValue,
  isBondStkType,
  isZCZShMarkPriceStkType,
  moneyForBuying,
  mul,
  numberOf,
  numTypeConst,
  opTypeConst,
  PriceMode,
  round,
  type Security,
  type TradeRow,
  textOf,
  uderlying,
} from '@ob/trade';
import { dirtyPrice } from './bond-prices';
import {
  borrowable,
  type CreditLimits,
  calcCeilUtil,
  calcCreditBuyQty,
  calcCreditSaleLimitQty,
  getCreditMarginRate,
  getRqEnableQty,
  repayAmounts,
  repayContracts,
} from './credit-calc';
import { InstrRules } from './instr-rules';
import {
  type Availability,
  createValidateResponse,
  type InputResult,
  type OrderForm,
  type OrderInput,
  type OrderRow,
} from './order-form';
import { unitOf } from './order-remarks';
import { orderRowsOf } from './order-rows';
import type { Business, RulesHost } from './order-rules-base';
import { type Side, sellable, selling } from './sides';
import { type Check, newListing, protectionPrice } from './stock-checks';

// Credit accounts: trades in collateral, purchases and short sales on credit, and what gives these back.

const { Buy, Sale, Transfer, MarginBuy, MarginSale, MarginTransfer, ContractBuy, ContractSale } = opTypeConst;
const detailOf = (asset: Account, field: string) => numberOf(asset.detail?.[field]) || 0;
const isBond = ({ security }: OrderForm) => isBondStkType(security?.stktype ?? '');
const typedPrice = ({ input }: OrderForm) => numberOf(input.price) || 0;
const lastPrice = ({ cache, input }: OrderForm) =>
  numberOf(cache.quote(input.market ?? '', input.stkcode ?? '')?.lastprice) || 0;

/** A market order may cost as much as the day's limit, unless it names a price beyond which it must not go. */
function effectivePrice(form: OrderForm, keepsPrice: (security: Security) => boolean): number {
  const { cache, input, security } = form;
  if (input.priceMode !== PriceMode.MARKET_PRICE || !security) return typedPrice(form);
  const isOwn = isZCZShMarkPriceStkType(cache, security.market, security.stktype) || keepsPrice(security);
  return (!isOwn && numberOf(input.raiseLimitPrice)) || typedPrice(form);
}

const buyingPrice = (form: OrderForm) => effectivePrice(form, (security) => security.isSTI() || security.isCDR());

function bondPrice(form: OrderForm): number {
  const { cache, input } = form;
  const follows = input.opType === Transfer && input.priceMode === PriceMode.FOLLOW_PRICE;
  return dirtyPrice(cache, input.market ?? '', input.stkcode ?? '', follows ? lastPrice(form) : typedPrice(form));
}

/** Of the STAR market single shares can be sold short. */
const minimumOf = ({ security }: OrderForm, opType: string) =>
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
  amount: (form, asset) => round(mul(shortQty(form, asset), isBond(form) ? bondPrice(form) : typedPrice(form)), 2),
  ofMoney: (form, money) => calcSaleAvl(money, typedPrice(form)),
  whole: (form, quantity) => calcMinUtil(quantity, form.security?.buyunit, minimumOf(form, MarginSale)),
  money: (asset) => detailOf(asset, F.FN_CREDIT_ENABLE_MARGIN),
  held: shortQty,
};

/** What gives back is told of all accounts at once, by `returnsOf`. */
const givingBack: Side = {
  label: '应还',
  quantity: (form, asset) => returnsOf(form, [asset]).value,
  amount: (form, asset) => mul(returnsOf(form, [asset]).value, typedPrice(form)),
  ofMoney: (form, money) => calcSaleAvl(money, typedPrice(form)),
  whole: ({ security }, quantity) => calcCeilUtil(quantity, security?.buyunit),
};

interface Returns {
  value: number;
  contracts: TradeRow[];
  tips: string;
}

interface Owed {
  shares?: ReturnType<typeof repayContracts>;
  money?: ReturnType<typeof repayAmounts>;
}
const owed = new WeakMap<OrderForm, Owed>();

/** There may be ten thousand contracts: they are gone through once for all rows of a form. */
function owedOf(form: OrderForm, isBuy: boolean): Owed {
  const { cache, input } = form;
  const known = owed.get(form);
  if (known) return known;
  const found = isBuy
    ? { shares: repayContracts(cache, input.cashType) }
    : { money: repayAmounts(cache, input.cashType) };
  owed.set(form, found);
  return found;
}

/** How much the accounts have to buy, or to sell, until nothing is owed. */
function returnsOf(form: OrderForm, assets: readonly Account[]): Returns {
  const { input, security } = form;
  const returns: Returns = { value: 0, contracts: [], tips: '' };
  if (!security) return returns;
  const isBuy = input.opType === ContractBuy;
  const price = returnPrice(form);
  const { shares: owedShares, money: owedMoney } = owedOf(form, isBuy);
  const chosen = isBuy ? input.unrepaidContractQty : input.totalUnrepaidContractAmt;
  const ceil = (quantity: number) => calcCeilUtil(quantity, security.buyunit);
  const quantityFor = (amount: number) => (price > 0 ? ceil(div(amount, price)) : 0);
  for (const asset of assets) {
    const projectid = textOf(asset.projectid);
    const shares = owedShares?.get(projectid)?.get(`${security.stkcode}:${security.market}`);
    const money = owedMoney?.get(projectid);
    returns.contracts.push(...((shares ?? money)?.creditRepayContractArr ?? []));
    if (isBlankValue(chosen)) {
      returns.value = add(returns.value, isBuy ? ceil(shares?.qty ?? 0) : quantityFor(money?.amt ?? 0));
      continue;
    }
    const wanted = isBuy ? ceil(numberOf(chosen as number)) : quantityFor(numberOf(chosen as number));
    const most = isBuy ? mostToReturn(form, asset, price) : sellable(form, asset);
    returns.value = add(returns.value, Math.min(wanted, most));
    if (most >= wanted) continue;
    const [limit, taken] = isBuy ? ['账户最大可买数量', '账户最大可买数量'] : ['账户持仓可用', '持仓可用数量'];
    returns.tips = `指定合约应还数量超过${limit}，取${taken}${most}${unitOf(security.stktype)}`;
  }
  return returns;
}

function returnPrice(form: OrderForm): number {
  if (form.input.priceMode === PriceMode.ANY_PRICE) return lastPrice(form);
  if (isBond(form) && form.input.priceMode !== PriceMode.MARKET_PRICE) return bondPrice(form);
  return effectivePrice(form, (security) => security.isSTI() && security.isCDR());
}

function mostToReturn(form: OrderForm, asset: Account, price: number): number {
  const { security } = form;
  return calcBuyAvl(moneyForBuying(asset), price, { unit: security?.buyunit, minimum: security?.minbuyqty });
}

const flags: Readonly<Record<string, string>> = {
  [MarginBuy]: bsFlagConst.RZMR,
  [MarginSale]: bsFlagConst.RQMC,
  [MarginTransfer]: bsFlagConst.RZMR,
};
const wholeTypes = new Set<string | undefined>([Buy, MarginSale, MarginBuy, ContractBuy]);

/** What comes in whole units, and reaches the smallest quantity. */
const units: Check = (form) => {
  const { input, security } = form;
  const { num, numType = numTypeConst.NUM_TYPE, opType } = input;
  if (!security || numType !== numTypeConst.NUM_TYPE || !wholeTypes.has(opType)) return [];
  const quantity = numberOf(num) || 0;
  const minimum = minimumOf(form, opType ?? '') ?? 0;
  return [
    {
      isError: quantity < minimum || quantity % (security.buyunit || 1) !== 0,
      errorField: 'num',
      errorMsg: '交易数量非最小数量变动单位',
    },
  ];
};

/** An amount or a share may come to nothing. */
const effective: Check = (form) => {
  const { num, numType = numTypeConst.NUM_TYPE } = form.input;
  if (numType === numTypeConst.NUM_TYPE || isBlankValue(num)) return [];
  const rows = orderRowsOf(form, credit.sides);
  return [
    {
      isError: rows.length > 0 && rows.every(({ qty }) => !(qty > 0)),
      errorField: 'num',
      errorMsg: isBond(form) ? '债券交易数量需为1000张或者其整数倍' : '有效指令为0，请输入正确可用资金比例!',
    },
  ];
};

/** A form of several accounts goes on as long as one of them can take part: the others are told at their rows. */
const admitted: Check = ({ cache, input }) => {
  const { funds = [], market = '', stkcode = '', opType = '', bsflag = flags[opType], cashType } = input;
  const answers = funds.map(({ asset }) =>
    stockRefusal(cache, asset.projectid, { market, stkcode, opType, bsflag, cashType }),
  );
  const isError = answers.length > 0 && answers.every((answer) => answer !== undefined);
  return [{ isError, errorField: answers[0]?.field ?? '', errorMsg: answers[0]?.text ?? '' }];
};

const credit: Business = {
  sides: {
    [Buy]: buyingOn({ money: (_form, asset) => assured(asset), bonds: assured }),
    [Sale]: { ...selling(), amount: (form, asset) => mul(sellable(form, asset), typedPrice(form)) || 0 },
    [MarginBuy]: {
      ...buyingOn({
        money: (form, asset) => borrowable(limitsOf(form, asset, true)),
        bonds: (asset) => bondMargin(asset, F.FN_FIN_ENABLE_QUOTA),
      }),
      quantity: (form, asset) =>
        isBond(form)
          ? bondQty(form, bondMargin(asset, F.FN_FIN_ENABLE_QUOTA))
          : calcCreditBuyQty(limitsOf(form, asset, true)),
    },
    [MarginSale]: shortSale,
    [ContractBuy]: givingBack,
    [ContractSale]: givingBack,
  },
  checks: [admitted, protectionPrice, newListing, units, effective],
};

function assured(asset: Account): number {
  return detailOf(asset, F.FN_ASSURE_ENBUY_BALANCE);
}

interface StockOrder {
  market: string;
  stkcode: string;
  opType: string;
  bsflag?: string | undefined;
  cashType?: string | undefined;
}

type Kind = 'account' | 'collateral' | 'private' | 'target';

interface Refusal {
  kind: Kind;
  field: string;
  text: string;
}

const targetTexts: Readonly<Record<string, string>> = {
  [bsFlagConst.RZMR]: '该证券不属于融资标的证券范围',
  [bsFlagConst.RQMC]: '该证券不属于融券标的证券范围',
};

/** Why an account can't order a security in this way. */
function stockRefusal(
  cache: OrderForm['cache'],
  projectid: unknown,
  { market, stkcode, opType, bsflag = '', cashType }: StockOrder,
): Refusal | undefined {
  const refuse = (kind: Kind, text: string, field = 'stkcode') => ({ kind, field, text });
  const asset = cache.asset(projectid);
  if (!asset) return undefined;
  if (!asset.isCreditAsset()) return refuse('account', '请选择信用交易账户', 'account');
  if (opType === ContractSale || opType === ContractBuy || opType === Sale) return undefined;
  if (opType === Buy || opType === Transfer) {
    return asset.getCollateral?.(market, stkcode) ? undefined : refuse('collateral', '该证券不属于担保证券范围');
  }
  if (opType === MarginSale && cashType === CashType.PRIVATE_CASH) {
    const isPrivate = cache.getCreditPrivate(projectid, market, stkcode) !== undefined;
    return isPrivate ? undefined : refuse('private', '请输入有效专项证券代码');
  }
  const target = asset.getTargetStock?.(market, stkcode);
  const allows = (right: string) => textOf(target?.[right]) === uderlying.yes;
  const isTarget =
    (opType === MarginTransfer && bsflag !== bsFlagConst.ZQMC) ||
    (opType === MarginBuy && allows('creditfundctrl')) ||
    (opType === MarginSale && allows('creditstkctrl'));
  return target && isTarget ? undefined : refuse('target', targetTexts[bsflag] ?? '');
}

export interface CreditAvailability extends Availability {
  /** What the user has to know of the quantity. */
  checkTips: string;
  /** The contracts that a return or a repayment covers. */
  repayContractInfo?: TradeRow[];
}

export interface StockCheck {
  result: boolean;
  /** No collateral, not lent to this account alone, or no target of credit. */
  bCtrlInfo: boolean;
  bCreditPrivateStk: boolean;
  bTargetStk: boolean;
}

export class CreditRules extends InstrRules {
  constructor(host: RulesHost) {
    super(host, credit);
  }

  /** One account has a quantity and an amount; what is to be given back is the sum of all. */
  override calcNumMoneyAvail(input: OrderInput): CreditAvailability {
    const { market = '', stkcode = '', price, opType = '', numType, funds = [], cashType } = input;
    const nothing = { numAvail: 0, placeholder: '', checkTips: '' };
    if (!stkcode || isBlankValue(price) || !opType || !numType || !funds.length) return nothing;
    const label = this.business.sides[opType]?.label ?? '';
    const [only] = funds.length === 1 ? funds : [];
    if (only && !this.validateStock(only.asset.projectid, market, stkcode, opType, undefined, cashType).result) {
      return { ...nothing, placeholder: `${label}0` };
    }
    const isReturn = opType === ContractBuy || opType === ContractSale;
    if (!isReturn || numType !== numTypeConst.NUM_TYPE) {
      if (isRatio(numType)) return { ...nothing, numAvail: 100, placeholder: `${label}100` };
      if (isReturn || !label) return { ...nothing, numAvail: -1 };
      return { ...super.calcNumMoneyAvail(input), checkTips: '' };
    }
    const form = this.formOf(input);
    const { value, contracts, tips } = returnsOf(
      form,
      funds.map(({ asset }) => asset),
    );
    return { numAvail: value, placeholder: `${label}${value}`, checkTips: tips, repayContractInfo: contracts };
  }

  override calcOrderData(input: OrderInput, isFixedPriceMode?: boolean): OrderRow[] {
    const rows = super.calcOrderData(input, isFixedPriceMode);
    for (const row of rows) row['cashType'] = input.cashType ?? CashType.NORMAL_CASH;
    return rows;
  }

  /** Accounts have collateral and targets of their own, so one row may be refused and the next one not. */
  override addCalcRemark(row: OrderRow, form: OrderForm = this.formOf({})): string {
    if (isBlankValue(row['inputNum'])) return '';
    const { market, stkcode, bsflag } = row;
    const { cashType, opType = textOf(row['opType']) } = form.input;
    const isSold = opType === MarginTransfer && bsflag === bsFlagConst.ZQMC;
    const order = { market, stkcode, opType: isSold ? Sale : opType, bsflag, cashType };
    const isShort = opType === MarginSale && form.security?.isSTI();
    return (
      this.accountCatalogRemark(row.projectid) ||
      (stockRefusal(this.host.cache, row.projectid, order)?.text ?? '') ||
      super.addCalcRemark(isShort ? { ...row, minbuyqty: 1 } : row, form)
    );
  }

  validateStock(
    projectid: unknown,
    market: string,
    stkcode: string,
    opType: string,
    bsflag?: string,
    cashType?: string,
  ): InputResult {
    const refusal = stockRefusal(this.host.cache, projectid, { market, stkcode, opType, bsflag, cashType });
    return refusal ? createValidateResponse(false, refusal.field, refusal.text) : createValidateResponse();
  }

  /** The same for lists, which mark their rows. Purchases of a rebalancing need a target that may be financed. */
  checkStock(projectid: unknown, order: StockOrder | undefined): StockCheck {
    const passed = { result: true, bCtrlInfo: false, bCreditPrivateStk: false, bTargetStk: false };
    if (!projectid || !order) return passed;
    const { market, stkcode, opType, bsflag } = order;
    const { cache } = this.host;
    const isFinanced = opType === MarginTransfer && bsflag === bsFlagConst.RZMR;
    const target = isFinanced ? cache.asset(projectid)?.getTargetStock?.(market, stkcode) : undefined;
    const isBarred = isFinanced && textOf(target?.['creditfundctrl']) !== uderlying.yes;
    const kind = isBarred ? 'target' : stockRefusal(cache, projectid, order)?.kind;
    if (!kind || kind === 'account') return passed;
    return {
      result: false,
      ...{ bCtrlInfo: kind === 'collateral', bCreditPrivateStk: kind === 'private', bTargetStk: kind === 'target' },
    };
  }
}

function isRatio(numType: string): boolean {
  return numType !== numTypeConst.NUM_TYPE && numType !== numTypeConst.MONEY_TYPE;
}
