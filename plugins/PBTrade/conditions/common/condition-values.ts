/*
 * Works out, from an order's own fields and the account and security that the cache finds for
 * them, which sides and prices a condition order may have, which securities it may be placed in
 * and what price a list shows. The code tables are set up once at load and turned into labelled
 * choices. Nothing is remembered between calls, and price choices depend on the side, so they must
 * be asked for again once the account, security or side changes. Where no security is chosen or
 * found, the ordinary choices stand in.
 */
import {
  accountBusiFlag,
  bsFlagConst,
  businessProps,
  Dict,
  isBondStkType,
  isBuyBackStkType,
  isFundStkType,
  isGpStkType,
  isHKMarket,
  isZCZShMarkPriceStkType,
  marketType,
  PriceMode,
  type Security,
  stkType_const,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { RulesCache } from '../../rules/common/order-form';

// What a condition order may be: its sides, price modes and price types, by account and security.

export const SINGLE = '1';
export const BASKET = '2';

export interface ConditionCache extends Pick<RulesCache, 'asset' | 'stock' | 'isRegistration'> {
  getBasketInfo(): readonly TradeRow[];
}

/** What is known of an order while it is being made. `market` and `stkcode` are empty until a security is chosen. */
export interface ConditionTerms extends TradeRow {
  readonly projectid?: unknown;
  readonly instr_type?: unknown;
  readonly market?: unknown;
  readonly stkcode?: unknown;
  readonly bsflag?: unknown;
  readonly price_mode?: unknown;
}

export interface Choice {
  readonly label: string;
  readonly value: string;
}

const { ZQMR, ZQMC, NHG, ZHG, BONDB, BONDS, SGMC, RZMR, RQMC, MQHQ, MQHK } = bsFlagConst;
/** All that condition orders are placed for. */
export const conditionFlags: readonly string[] = [
  ...[ZQMR, ZQMC, NHG, ZHG, BONDB, BONDS, RZMR, RQMC, MQHQ, MQHK, SGMC],
];
const trading = [ZQMR, ZQMC];
/** By kind of instruction and account. */
const flagLists: Readonly<Record<string, readonly string[]>> = {
  [`${BASKET}_${accountBusiFlag.stock}`]: trading,
  [`${BASKET}_${accountBusiFlag.credit}`]: [ZQMR, ZQMC, RZMR],
  [`${SINGLE}_${accountBusiFlag.credit}`]: [ZQMR, ZQMC, RZMR, RQMC, MQHQ, MQHK],
};

export const isBasket = ({ instr_type }: ConditionTerms) => textOf(instr_type) === BASKET;
const securityOf = (cache: ConditionCache, { market, stkcode }: ConditionTerms) =>
  cache.stock(textOf(market), textOf(stkcode));

const basketWords: Readonly<Record<string, string>> = {
  [ZQMR]: '篮子买入',
  [ZQMC]: '篮子卖出',
  [RZMR]: '篮子融资买入',
};
/** What the side of a basket is called. */
export const getTransformBsflag = (bsflag: string): string => basketWords[bsflag] ?? businessProps[bsflag]?.text ?? '';
export const flagText = (order: ConditionTerms, bsflag = textOf(order.bsflag)): string =>
  isBasket(order) ? getTransformBsflag(bsflag) : (businessProps[bsflag]?.text ?? '');

/** The sides that an order may have. The first one is what it begins with. */
export function getAllowedBsFlags(
  cache: ConditionCache,
  order: ConditionTerms,
  { isTPDOWN = false, isTPAMT = false } = {},
): { BsFlagArr: readonly Choice[]; defaultBsFlag: Choice } {
  const flags = flagsOf(cache, order, isTPDOWN, isTPAMT);
  const BsFlagArr = flags.map((value) => ({ value, label: flagText(order, value) }));
  // The assertion rests on `flagsOf` returning at least one side; an empty list would make the
  // default undefined in spite of its type.
  return { BsFlagArr, defaultBsFlag: BsFlagArr[0]! };
}

/**
 * Baskets and credit accounts are settled by the account alone, all others by the security. With
 * no account found, even a basket goes on to the checks below.
 */
function flagsOf(cache: ConditionCache, order: ConditionTerms, isTPDOWN: boolean, isTPAMT: boolean): readonly string[] {
  const account = cache.asset(order.projectid);
  if (account && (isBasket(order) || account.isCreditAsset())) {
    // The key joins both kinds, so a basket of a credit account gets ZQMR, ZQMC and RZMR. A pair
    // without an entry falls back on plain buying and selling.
    const listed = flagLists[`${textOf(order.instr_type)}_${textOf(account.busiflag)}`] ?? trading;
    // at the upper limit one buys, at the lower one sells
    const direction = isTPDOWN ? 'S' : isTPAMT ? 'B' : '';
    // The limit narrows the list and never adds to it; a flag without an entry in `businessProps`
    // drops out. If both limits are set, the lower one wins.
    return direction ? listed.filter((flag) => businessProps[flag]?.direction === direction) : listed;
  }
  if (isTPDOWN) return [ZQMC];
  if (isTPAMT) return [ZQMR];
  if (!order.market || !order.stkcode) return trading;
  const security = securityOf(cache, order);
  if (!security) return trading;
  if (isBuyBackStkType(security.stktype)) return [NHG, ZHG];
  if (isBondStkType(security.stktype, security.stkcode)) return [BONDB, BONDS];
  return isHKMarket(security.market) ? [ZQMR, ZQMC, SGMC] : trading;
}

/**
 * Each character is one code, and their order is the order of the choices: 'pqrs' gives four, 'p'
 * first. A code without a name stays in the list with an empty label.
 */
const choicesOf = (names: Readonly<Record<string, string>>, codes: string): readonly Choice[] =>
  [...codes].map((value) => ({ value, label: names[value] ?? '' }));

const { MARKET_PRICE, LIMIT_PRICE, FOLLOW_PRICE } = PriceMode;
/**
 * The codes are joined and then split by character again, so this works only for modes that are
 * one character long.
 */
const modes = (...codes: readonly string[]) => choicesOf(Dict.select_price_mode, codes.join(''));
const followed = (codes: string) => choicesOf(Dict.price_type, codes);
const FOLLOWED = 'MKLQRABCDEFGHIJPO';
const OF_BONDS = 'MABCDEFGHIJPO';
const OF_HONG_KONG = 'MFAPO';
const SOLD_SHORT = 'MKFGHIJPO';
/** Who sells at the lower limit wants to be sold out. */
const AT_LOWER_LIMIT = 'ML';
const CAGED = 'QR';
/**
 * The order within Shanghai's codes matters, as `marketTypesOf` may cut that list after the
 * second.
 */
const marketTypes: Readonly<Record<string, readonly Choice[]>> = {
  [marketType.sz]: choicesOf(Dict.minstr_price_type_sz_select, 'dcabe'),
  [marketType.sh]: choicesOf(Dict.minstr_price_type_sh_select, 'fgji'),
  [marketType.NT]: followed('pqrs'),
};

/**
 * `PriceTypeMarketArr` may be filled although the modes offer no market price, as for baskets.
 * Whether market types apply is for `PriceModeObjArr` to say.
 */
export interface PriceChoices {
  readonly PriceModeObjArr: readonly Choice[];
  readonly PriceTypeMarketArr: readonly Choice[];
  readonly PriceTypeFollowArr: readonly Choice[];
}

/** How an order may be priced. */
export function getPriceChoices(cache: ConditionCache, order: ConditionTerms, isTPDOWN = false): PriceChoices {
  const priceChoices = (
    PriceModeObjArr: readonly Choice[],
    PriceTypeMarketArr: readonly Choice[],
    follow: string,
  ): PriceChoices => ({ PriceModeObjArr, PriceTypeMarketArr, PriceTypeFollowArr: followed(follow) });
  const without = (codes: string, left: string) => [...codes].filter((code) => !left.includes(code)).join('');
  const atMarket = marketTypes[marketType.sz]!;
  if (isTPDOWN) return priceChoices(modes(FOLLOW_PRICE), atMarket, AT_LOWER_LIMIT);
  // Taking K, L, Q and R out of `FOLLOWED` leaves 'MABCDEFGHIJPO'.
  if (isBasket(order)) return priceChoices(modes(FOLLOW_PRICE), atMarket, without(FOLLOWED, `KL${CAGED}`));
  // Without a security both tests below are false, so the order gets the full list of followed
  // prices and Shenzhen's market types.
  const security = securityOf(cache, order);
  const isBond = security !== undefined && isBondLike(security);
  const isHK = security !== undefined && isHKMarket(security.market);
  const flag = textOf(order.bsflag);
  let follow = isBond ? OF_BONDS : isHK ? OF_HONG_KONG : FOLLOWED;
  // Keeps what both lists hold, in the order of `SOLD_SHORT`: for Hong Kong 'MFAPO' becomes
  // 'MFPO', while for an ordinary share all nine codes remain.
  if (flag === RQMC) follow = [...SOLD_SHORT].filter((code) => follow.includes(code)).join('');
  if (flag === MQHQ || flag === MQHK) follow = without(follow, CAGED);
  const isUnmarketed = isBond || isHK || flag === RQMC;
  return priceChoices(
    isUnmarketed ? modes(LIMIT_PRICE, FOLLOW_PRICE) : modes(MARKET_PRICE, LIMIT_PRICE, FOLLOW_PRICE),
    security ? marketTypesOf(cache, security) : atMarket,
    follow,
  );
}

export const isBondLike = ({ stktype, stkcode }: Security) =>
  isBuyBackStkType(stktype) || isBondStkType(stktype, stkcode);

function marketTypesOf(cache: ConditionCache, security: Security): readonly Choice[] {
  // Only three markets have types of their own; for any other, such as Hong Kong, the list is
  // empty.
  const types = marketTypes[security.market] ?? [];
  // An ordinary Shanghai security keeps 'f' and 'g' of 'fgji'; 'j' and 'i' are left to those with
  // a protective price.
  return security.market === marketType.sh && !isProtectedShanghai(cache, security) ? types.slice(0, 2) : types;
}

/**
 * Doesn't test the market itself: `marketTypesOf` asks it for Shanghai only, `hasProtectivePrice`
 * for whatever isn't NT.
 */
const isProtectedShanghai = (cache: ConditionCache, security: Security) =>
  security.isSTI() || isZCZShMarkPriceStkType(cache, security.market, security.stktype);

/** A market order for it says the price beyond which it must not go. */
export const hasProtectivePrice = (cache: ConditionCache, security: Security): boolean =>
  security.market === marketType.NT || isProtectedShanghai(cache, security);

const { sz, sh, NT } = marketType;
const ordinaryMarkets = [sz, sh, NT];
const creditMarkets = [sz, sh];
const NONE = '000000';

/** Kinds of securities that condition orders aren't placed for, besides indices, which the terminal doesn't know. */
export const untradable: ReadonlySet<string> = new Set(['Q', stkType_const.reits]);

/** What an order for the account may be placed in. */
export function getStockFilter(cache: ConditionCache, order: ConditionTerms): (security: Security) => boolean {
  // An account that isn't found counts as an ordinary one. The answer is fixed in the returned
  // filter, so another account needs a new filter.
  const isCredit = cache.asset(order.projectid)?.isCreditAsset() ?? false;
  return ({ market, stktype, stkcode }) => {
    if (stkcode === NONE || untradable.has(stktype)) return false;
    const isOfCredit = isGpStkType(stktype) || isFundStkType(stktype);
    // Credit accounts are held to shares and funds of two markets; depositary receipts, bonds,
    // buy-backs, NT and Hong Kong are left to the others.
    if (isCredit) return isOfCredit && creditMarkets.some((one) => one === market);
    const isKind = isOfCredit || stktype === stkType_const.cdr || isBondStkType(stktype) || isBuyBackStkType(stktype);
    return isKind && (isHKMarket(market) || ordinaryMarkets.some((one) => one === market));
  };
}

/** The price that lists show: one that is followed isn't known before. */
export function getPrice(cache: ConditionCache, order: ConditionTerms & { readonly price?: unknown }): unknown {
  const mode = textOf(order.price_mode);
  if (mode === LIMIT_PRICE) return order.price;
  // A basket has no single security, so at market price it shows an empty price, as does an order
  // whose security isn't found.
  const security = isBasket(order) ? undefined : securityOf(cache, order);
  return mode === MARKET_PRICE && security && hasProtectivePrice(cache, security) ? order.price : '';
}
