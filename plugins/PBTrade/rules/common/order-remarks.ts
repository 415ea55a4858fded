import {
  type Account,
  bsFlagConst,
  hasTradeRight,
  isBlankValue,
  isHKMarket,
  isReitsStkType,
  marketType,
  numberOf,
  PB_TradeRight,
  PriceMode,
  type Security,
  textOf,
  tradeNum,
  unitNameOf,
  type Validator,
} from '@ob/trade';
import type { AlgoSelection, OrderInput, OrderRow, RulesCache } from './order-form';

// What is told of a row's quantity and account before it goes out.

export type RemarkKey = 'overBuyNum' | 'overBuyNumFix' | 'overSaleNum' | 'overSaleNumFix';

export const unitOf = unitNameOf;

/** `Fix`: the quantity was cut to what the account can do. */
export function overQuantityRemark(key: string, quantity: unknown, unit: string): string {
  const texts: Readonly<Record<RemarkKey, string>> = {
    overBuyNum: `指令数量超出账户最大可买入数量${quantity}${unit}，请确认核实`,
    overBuyNumFix: `指令数量超出账户最大可买入数量，取账户最大可买数量${quantity}${unit}`,
    overSaleNum: `指令数量超出账户最大可卖出数量${quantity}${unit}，请确认核实`,
    overSaleNumFix: `指令数量超出账户最大可卖出数量，取账户最大可卖数量${quantity}${unit}`,
  };
  return texts[key as RemarkKey] ?? '';
}

/** What is said of an account's limits while its records may be missing: these aren't 0. */
export const unknownLimit = (cache: Pick<RulesCache, 'lacksRecords'>, projectid: unknown): string =>
  cache.lacksRecords?.(projectid) ? '今日记录不全，可用数量未知' : '';

/** The largest quantity that the exchange takes as one order. */
export function getMaxQty(security: Security, pricemode: string): number {
  const isMarket = pricemode === PriceMode.MARKET_PRICE;
  const told = numberOf(isMarket ? security.mktpricemaxqty : security.maxqty);
  const standard = standardMax(security, isMarket);
  return told > 0 ? Math.min(told, standard) : standard;
}

function standardMax(security: Security, isMarket: boolean): number {
  const { limitPriceMax, marketPriceMax, normalMax, hkMax, reitsSHMax, reitsSZMax } = tradeNum;
  if (security.isSTI()) return isMarket ? marketPriceMax : limitPriceMax;
  if (isHKMarket(security.market)) return hkMax;
  if (isReitsStkType(security.stktype)) return security.market === marketType.sz ? reitsSZMax : reitsSHMax;
  return normalMax;
}

/** An algorithm sends many small orders, so the cap of one is none of its concern. */
export function orderQtyRemark(cache: RulesCache, row: OrderRow, isQXAlgo = false): string {
  const security = cache.stock(row.market, row.stkcode);
  const most = security ? getMaxQty(security, row.pricemode) : Number.POSITIVE_INFINITY;
  return !isQXAlgo && row.qty > most ? `下达数量超过交易所单笔上限${most}` : '';
}

export function lowQuantityRemark({ qty, inputNum, minbuyqty }: OrderRow): string {
  const isLow = !isBlankValue(inputNum) && qty < numberOf(minbuyqty);
  return isLow ? `指令下达数量低于最小交易数量${minbuyqty}，请确认核实` : '';
}

/** What is paid for in dollars of Hong Kong comes to no sum of yuan before the rate of the day is there. */
export function rateRemark(cache: Pick<RulesCache, 'getHKExchangeRate'>, market: string): string {
  return isHKMarket(market) && !(cache.getHKExchangeRate(market).mid > 0) ? '尚无港币汇率，金额未知' : '';
}

/** Why the firm would refuse whatever the account orders. */
export function accountRemark(asset: Account | undefined): string {
  if (asset?.isUnavailable?.()) return '账户未激活，不能下单';
  return textOf(asset?.isFreeze) === '1' ? '账户已冻结，不能下单' : '';
}

/** What the user may do with an account is the firm's to judge: he is told before, and may order all the same. */
export function rightRemark(asset: Account | undefined): string {
  const isMissing = textOf(asset?.traderight) && !hasTradeRight(asset?.traderight, PB_TradeRight.instr_order);
  return isMissing ? '没有该账户的指令下达权限' : '';
}

const unpriced = new Set<unknown>([PriceMode.MARKET_PRICE, PriceMode.ANY_PRICE]);

/**
 * Where the market makes the price, the day's limit or the last price says what an order may cost. Without a quote it would
 * pass for one that costs nothing.
 */
export function costRemark({ pricemode, price }: Pick<OrderRow, 'pricemode' | 'price'>): string {
  return unpriced.has(pricemode) && !(price > 0) ? '没有行情，无法核算委托金额，请稍后重试或改用限价' : '';
}

/** Nothing is collateral, or can be traded on credit, before its lists are there: that says nothing of the security. */
export const creditListsRemark = (asset: Account | undefined): string =>
  asset?.lacksCreditLists ? '该账户的担保品和融资融券标的清单尚未取得，请稍后再试' : '';

/** Credit accounts buy what counts as collateral, in whatever form. */
export function collateralRemark(asset: Account | undefined, { market, stkcode, bsflag }: OrderRow): string {
  const isPurchase = bsflag === bsFlagConst.ZQMR || bsflag === bsFlagConst.BONDB;
  const isBarred = isPurchase && asset?.isCreditAsset() && asset.getCollateral?.(market, stkcode) === undefined;
  return isBarred ? creditListsRemark(asset) || '该证券不属于担保证券范围' : '';
}

function algorithmError({ selectType, selectStore }: AlgoSelection = {}): string {
  return selectType ? textOf(selectStore?.errorMsg || selectStore?.error) : '';
}

/** What every form is held against last. */
export function sharedConditions({ funds = [], paramStore }: OrderInput): readonly Validator[] {
  const accounts = funds.map(({ asset }) => accountRemark(asset));
  return [
    {
      // without its parameters the order would go out as an ordinary one
      isError: algorithmError(paramStore) !== '',
      errorField: 'instrtype',
      errorMsg: algorithmError(paramStore),
    },
    { isError: accounts.length > 0 && !accounts.includes(''), errorField: 'assets', errorMsg: accounts[0] },
  ];
}
