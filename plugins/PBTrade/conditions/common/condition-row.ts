/*
 * Turns the loose words of an order into a `ConditionRow` and finds the first thing that keeps it
 * from being sent. `conditionRowOf` trims, fills in and blanks words but judges nothing;
 * `conditionFault` then runs the row through `conditionChecks` in their order and stops at the
 * first message. Later checks lean on earlier ones, for instance on the security having been
 * found, so moving one changes both what is told and what the rest may assume. What is known of
 * accounts, securities and baskets comes from the cache of the desk.
 */
import {
  ConditionOffsetType,
  checkIsTPAMTOrTPDOWN,
  checkLP,
  checkRiseFall,
  checkRP,
  checkTPAMT,
  checkTPDOWN,
  conditionOrderValidPeriod,
  isHKMarket,
  marketType,
  type OrderCondition,
  PriceMode,
  parseStkid,
  readCondition,
  right_type_val,
  type Security,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { getMaxQty } from '../../rules/common/order-remarks';
import {
  BASKET,
  type ConditionCache,
  conditionFlags,
  getAllowedBsFlags,
  getPriceChoices,
  hasProtectivePrice,
  isBasket,
  isBondLike,
  SINGLE,
  untradable,
} from './condition-values';

// A condition order as it is written down: by hand in the form, in a line of a sheet, or in one of a file. All three
// become the same row, are held against the same checks and go out as the same request.

/** The words of a line, by the names that sheets and files have for them. */
export const conditionColumns = {
  project_id: 'projectid',
  instr_type: 'instr_type',
  stk_id: 'stkid',
  bs_flag: 'bsflag',
  price_mode: 'price_mode',
  price_type: 'price_type',
  offset_type: 'offset_type',
  offset_vol: 'offset_vol',
  price: 'price',
  qty: 'qty',
  amt: 'amt',
  effect_time: 'effect_time',
  valid_period: 'valid_period',
  condition: 'condition',
} as const;
/**
 * The names on the right side of the columns, such as `projectid` and not `project_id`. It is
 * derived, so a new column becomes a field here without a second list.
 */
export type ConditionField = (typeof conditionColumns)[keyof typeof conditionColumns];

/** What each field says, as a text, by the names of the records. */
export type ConditionWords = Readonly<Partial<Record<ConditionField, unknown>>>;

/**
 * The values are texts, so modes, types and flags are compared as strings, and sizes become
 * numbers inside the checks.
 */
export interface ConditionRow extends TradeRow {
  projectid: string;
  instr_type: string;
  /** The security or basket as it was written, and of a security the code alone. */
  fx_stkid: string;
  /**
   * Holds the same as `stkcode`: '' for a basket and for a text that can't be parsed. Compare with
   * `fx_stkid` where the suffix matters.
   */
  stkid: string;
  stkcode: string;
  /**
   * Taken from the suffix of the security; a basket gets the value of `marketType.sz`.
   */
  market: string;
  stkname: string;
  bsflag: string;
  price_mode: string;
  price_type: string;
  /**
   * Both parts of the offset are blank unless the row follows a price and its condition is of a
   * kind that takes one.
   */
  offset_type: string;
  offset_vol: string;
  price: string;
  qty: string;
  amt: string;
  /** As 93000-150000; empty for at once. */
  effect_time: string;
  valid_period: string;
  condition: string;
}

const { MARKET_PRICE, LIMIT_PRICE, FOLLOW_PRICE } = PriceMode;
/** A limit has no type. */
const UNLIMITED = '9';

/**
 * Doesn't refuse anything: a security that can't be read leaves code and market empty, and a
 * missing `instr_type` counts as a single security. The checks speak about the rest.
 */
export function conditionRowOf(cache: ConditionCache, words: ConditionWords): ConditionRow {
  const word = (field: ConditionField) => textOf(words[field]).trim();
  const [instr_type, fx_stkid] = [word('instr_type') || SINGLE, word('stkid')];
  const [price_mode, condition] = [word('price_mode'), word('condition')];
  // Read in capitals, so 600000ss still gets its code, market and name. `checkSecurity` parses the
  // text as it was written and holds that row back all the same.
  const security = instr_type === SINGLE ? parseStkid(fx_stkid.toUpperCase()) : undefined;
  const { market = '', stkcode = '' } = security ?? {};
  const basket = instr_type === SINGLE ? undefined : basketOf(cache, fx_stkid);
  // An offset written for another price mode or another kind of condition is dropped without a
  // message, so `checkOffset` sees none.
  const hasOffset =
    price_mode === FOLLOW_PRICE && (checkLP(condition) || checkRP(condition) || checkRiseFall(condition));
  // For a limit the written `price_type` is replaced, so whatever a sheet says there can't fail
  // the check of the type.
  return {
    ...{ projectid: word('projectid'), instr_type, fx_stkid, stkid: stkcode, stkcode, condition },
    market: instr_type === SINGLE ? market : marketType.sz,
    stkname: security
      ? textOf((cache.stock(market, stkcode) as TradeRow | undefined)?.['stkname'])
      : textOf(basket?.['indexname']),
    ...{ bsflag: word('bsflag'), price_mode, price: word('price'), qty: word('qty'), amt: word('amt') },
    price_type: price_mode === LIMIT_PRICE ? UNLIMITED : word('price_type'),
    offset_type: hasOffset ? word('offset_type') : '',
    offset_vol: hasOffset ? word('offset_vol') : '',
    ...{ effect_time: word('effect_time'), valid_period: word('valid_period') },
  };
}

/**
 * The number has to match exactly. An unknown one gives undefined, which `checkSecurity` reports
 * as a wrong `stk_id`.
 */
const basketOf = (cache: ConditionCache, indexid: string) =>
  cache.getBasketInfo().find((basket) => textOf(basket['indexid']) === indexid);

/** Who places condition orders, and for whom. */
export interface ConditionDesk {
  readonly cache: ConditionCache;
  /** The account is among those that may place them. */
  isAllowed(projectid: string): boolean;
  /** The user trades accounts without their passwords. */
  isFreeUser(): boolean;
}

/**
 * Gives the message to show, or '' when it has nothing to say. It may rely on the checks before it
 * having passed.
 */
type Check = (row: ConditionRow, desk: ConditionDesk) => string;

/**
 * Takes a sign, 5. and .5, but neither an empty text nor 1e3, both of which `Number` alone would
 * accept.
 */
const isNumeric = (text: string) => /^[+-]?(\d+(\.\d*)?|\.\d+)$/.test(text);
/**
 * Digits alone, above zero and small enough to be exact as a number: 100 passes, while 0, 1.5 and
 * +5 don't.
 */
const isCount = (text: string) => /^\d+$/.test(text) && Number.isSafeInteger(Number(text)) && Number(text) > 0;
/**
 * Undefined for a basket as well, because its code is empty; callers have to expect that.
 */
const securityOf = ({ cache }: ConditionDesk, { market, stkcode }: ConditionRow): Security | undefined =>
  stkcode ? cache.stock(market, stkcode) : undefined;
/**
 * An account that the cache doesn't know counts as an ordinary one.
 */
const isCredit = ({ cache }: ConditionDesk, { projectid }: ConditionRow) =>
  cache.asset(projectid)?.isCreditAsset() ?? false;
const sidesOf = (row: ConditionRow) => ({ isTPAMT: checkTPAMT(row.condition), isTPDOWN: checkTPDOWN(row.condition) });

/** In this order; what the first one says of a row is told, and the row isn't sent. */
export const conditionChecks: readonly Check[] = [
  (row, desk) => {
    if (!row.projectid) return '请填入project_id 字段值';
    if (!desk.isAllowed(row.projectid)) return 'project_id 值不在条件单允许的产品范围内';
    // A missing account, or one without `isUnavailable`, counts as open. A free user may go on
    // even when it is closed.
    const isClosed = desk.cache.asset(row.projectid)?.isUnavailable?.() ?? false;
    return isClosed && !desk.isFreeUser() ? '该产品/账户处于未激活状态，请激活' : '';
  },
  ({ instr_type }) =>
    instr_type === SINGLE || instr_type === BASKET ? '' : '请填入正确的 instr_type 字段值（1：单券；2：篮子）',
  checkSecurity,
  checkFlag,
  (row, { cache }) => {
    const { price_mode } = row;
    const wrong = '请填入正确的 price_mode 字段值';
    // An empty mode isn't refused here. It finds no types in the next check, and the user is told
    // about `price_type`; the rules for limits and baskets below do catch it.
    if (price_mode && ![MARKET_PRICE, LIMIT_PRICE, FOLLOW_PRICE].some((mode) => mode === price_mode)) return wrong;
    const { isTPAMT, isTPDOWN } = sidesOf(row);
    if (isTPAMT && price_mode !== LIMIT_PRICE) return `价格模式 price_mode 必须为${LIMIT_PRICE}`;
    if (isTPDOWN && price_mode !== FOLLOW_PRICE) return `价格模式 price_mode 必须为${FOLLOW_PRICE}`;
    if (isBasket(row) && price_mode !== FOLLOW_PRICE) return '篮子指令只支持跟盘价模式';
    // bonds, Hong Kong's securities and short sales have no market orders
    const { PriceModeObjArr } = getPriceChoices(cache, row, isTPDOWN);
    return price_mode && !PriceModeObjArr.some(({ value }) => value === price_mode) ? wrong : '';
  },
  (row, { cache }) => {
    const { price_mode, price_type } = row;
    const { PriceTypeMarketArr, PriceTypeFollowArr } = getPriceChoices(cache, row, checkTPDOWN(row.condition));
    // A limit or an empty mode has no entry and gets an empty list, so `some` is false for it and
    // the limit needs its own comparison below.
    const types = { [MARKET_PRICE]: PriceTypeMarketArr, [FOLLOW_PRICE]: PriceTypeFollowArr }[price_mode] ?? [];
    const isRight =
      price_mode === LIMIT_PRICE ? price_type === UNLIMITED : types.some(({ value }) => value === price_type);
    return isRight ? '' : '请填入正确的 price_type 字段值';
  },
  checkOffset,
  checkPrice,
  (row, desk) => {
    if (checkTPAMT(row.condition)) {
      // Only a filled `qty` is refused at this point. A missing `amt` is told by the last check.
      return row.qty ? '【涨停价买入】类型只支持按金额报单，qty必须为空，amt不能为空' : '';
    }
    const security = securityOf(desk, row);
    // No security means a basket here, since `checkSecurity` has stopped single orders without
    // one. A basket has no upper bound, but its quantity must still be a whole number above zero.
    const most = security ? getMaxQty(security, row.price_mode) : Number.POSITIVE_INFINITY;
    return isCount(row.qty) && Number(row.qty) <= most ? '' : '请填入正确的 qty 字段值';
  },
  checkTimes,
  checkCondition,
  ({ valid_period, condition }) => {
    if (!valid_period) return '请填入有效时长valid_period字段值';
    const { once, permanent } = conditionOrderValidPeriod;
    if (valid_period !== once && valid_period !== permanent) return '请输入正确的valid_period字段值';
    const isOfToday = checkIsTPAMTOrTPDOWN(condition);
    return isOfToday && valid_period !== once ? '涨停买入、跌停卖出只在当日有效，valid_period 须为0' : '';
  },
  ({ condition, amt }) => {
    // The counterpart of the check of `qty`: an order has either an amount or a quantity, and
    // TPAMT decides which.
    if (!checkTPAMT(condition)) return amt ? '非【涨停价买入】类型只支持按数量报单，amt必须为空，qty不能为空' : '';
    if (!isCount(amt)) return '请输入正确的 amt 字段值';
    // The bound itself may go: 1000000000 passes and 1000000001 is refused.
    return Number(amt) > MOST_MONEY ? `amt最大报单金额不超过${MOST_MONEY}` : '';
  },
];
/**
 * Can stand below the array because it is read when a check runs, not when the array is built.
 */
const MOST_MONEY = 1_000_000_000;

/** What is wrong with it first, or ''. `unread`: why there is no condition yet, in the words of who asks for its parts. */
export function conditionFault(desk: ConditionDesk, row: ConditionRow, unread = ''): string {
  let fault = '';
  // `||=` doesn't run the remaining checks once there is a message. `unread` takes the place of
  // the answer of `checkCondition`, so faults of earlier fields are still told before it. This
  // compares the function itself: wrapped in another function inside the array, `unread` would go
  // unheard.
  for (const check of conditionChecks) fault ||= (check === checkCondition && unread) || check(row, desk);
  return fault;
}

function checkCondition({ condition, fx_stkid, instr_type }: ConditionRow): string {
  const { condition: read, fault } = readCondition(condition);
  return read ? limitFault(read, fx_stkid, instr_type) : fault;
}

/** Who buys at the upper limit, or sells at the lower one, waits for what he trades. */
function limitFault({ kind, stkid }: OrderCondition, traded: string, instr_type: string): string {
  // Compared with the text as written, suffix included: TPAMT(000001SZ) doesn't go with 600000SS.
  // A basket can't match, so it is refused for both kinds.
  const isLimit = kind === 'TPAMT' || kind === 'TPDOWN';
  return isLimit && (instr_type !== SINGLE || stkid !== traded) ? `${kind} 条件中的证券须与 stk_id 相同` : '';
}

function checkSecurity(row: ConditionRow, desk: ConditionDesk): string {
  const { fx_stkid } = row;
  if (!fx_stkid) return '请填入 stk_id 字段值';
  if (isBasket(row)) {
    // An unknown basket and one of another right type get the same answer.
    const isQuantity = textOf(basketOf(desk.cache, fx_stkid)?.['righttype']) === right_type_val.QUANTITY_MODE;
    return isQuantity ? '' : '请填入正确的 stk_id 字段值（篮子模板代码）';
  }
  const wrong = '请填入正确的 stk_id 字段值（代码+后缀）';
  if (!parseStkid(fx_stkid)) return wrong;
  const security = securityOf(desk, row);
  // Asked before the general refusal, so that a credit account hears the real reason. The market
  // comes from the suffix, so the answer about Hong Kong is given even for a code that the cache
  // doesn't have.
  if (isCredit(desk, row)) {
    if (security && isBondLike(security)) return '两融账户不支持债券';
    if (isHKMarket(row.market)) return '两融账户不支持港股';
  }
  return security && !untradable.has(security.stktype) ? '' : wrong;
}

function checkFlag(row: ConditionRow, desk: ConditionDesk): string {
  const { bsflag } = row;
  if (!bsflag) return '请填入 bs_flag 字段值';
  // First whether the flag exists for condition orders at all, then whether this account, security
  // and condition allow it.
  if (!conditionFlags.includes(bsflag)) return '请填入正确的 bs_flag 字段值';
  const allowed = getAllowedBsFlags(desk.cache, row, sidesOf(row)).BsFlagArr;
  if (allowed.some(({ value }) => value === bsflag)) return '';
  // From here on the order is refused, and only the wording is chosen. The basket goes first
  // because it has no security to ask about; 3B for 00700GG ends at the message for Hong Kong.
  if (isBasket(row)) return '篮子买卖方向不正确';
  const security = securityOf(desk, row);
  if (isCredit(desk, row) || !security) return '请输入正确的 bs_flag 字段值';
  if (isBondLike(security)) return security.stktype === REPO ? '债券回购方向不正确' : '债券买卖方向不正确';
  return isHKMarket(row.market) ? '港股买卖方向不正确' : '请输入正确的 bs_flag 字段值';
}
const REPO = 'G';

function checkOffset(row: ConditionRow, desk: ConditionDesk): string {
  const { price_mode, offset_type, offset_vol } = row;
  // No offset at all is fine, but half of one isn't: whichever part is missing is asked for.
  if (price_mode !== FOLLOW_PRICE || (!offset_type && !offset_vol)) return '';
  if (!offset_vol) return '请设置offset_vol';
  if (!offset_type) return '请设置offset_type';
  const { num, rate } = ConditionOffsetType;
  if (offset_type !== num && offset_type !== rate) return '请填入正确的 offset_type 字段值';
  if (!isNumeric(offset_vol)) return '请填入正确的 offset_vol 字段值';
  // A rate has two decimals, an amount as many as the security's price, or two for a basket. So
  // 0.555 is refused as a rate, while 0.005 passes as an amount where the precision is 3.
  const digits = offset_type === rate ? 2 : (securityOf(desk, row)?.precision ?? 2);
  const [, decimals = ''] = offset_vol.split('.');
  return decimals.length > digits ? `最大仅允许${digits}位小数` : '';
}

function checkPrice(row: ConditionRow, desk: ConditionDesk): string {
  const { price, price_mode } = row;
  const security = securityOf(desk, row);
  // Such a market order needs a price strictly between 0 and 10000, so 10000 itself is refused.
  // Market orders elsewhere fall through to the looser rules below.
  if (price_mode === MARKET_PRICE && security && hasProtectivePrice(desk.cache, security)) {
    const market = row.market === marketType.NT ? '北交所' : '沪市';
    if (!price) return `${market}市价交易需填入保护价格，请确认核实`;
    const isWithin = isNumeric(price) && Number(price) > 0 && Number(price) < 10_000;
    return isWithin ? '' : `${market}市价交易价格范围需为（0,10000），请确认核实`;
  }
  // A price that isn't needed may be left out, but if one is written it has to be a number.
  if (price && !isNumeric(price)) return '请填入正确的 price 字段值';
  if (price_mode !== LIMIT_PRICE) return '';
  if (!price) return '请填入price字段值';
  return Number(price) > 0 ? '' : '请填入正确的 price 字段值';
}

/**
 * Nine and sixteen o'clock as HHmmss numbers; both bounds are themselves allowed.
 */
const [EARLIEST, LATEST] = [90_000, 160_000];

function checkTimes({ effect_time, condition }: ConditionRow): string {
  if (!effect_time) return '';
  if (checkIsTPAMTOrTPDOWN(condition)) return 'TPAMT类型条件单导入effect_time字段必须为空';
  const { begin, end, isRight } = timesOf(effect_time);
  if (!isRight) return '请填入正确的 effect_time 字段值';
  if (end > LATEST) return '生效时间最晚时间为16：00点';
  // Has to come before the comparison with `begin`, or 93000-000000 would be told as a beginning
  // after its end. Equal times pass.
  if (end === 0) return '结束时间不能为0点';
  if (begin < EARLIEST) return '生效起始时间不能早于9点';
  return begin > end ? '生效起始时间大于结束时间' : '';
}

/** HHmmss as numbers; both 0 for at once. */
export function timesOf(effect_time: string): { begin: number; end: number; isRight: boolean } {
  // A text that doesn't fit leaves '0' in `first`. The pattern wants five or six digits, so a real
  // time can't be that single zero, and midnight as 000000 stays distinct from it.
  const [, first = '0', second = '0'] = /^(\d{5,6})-(\d{5,6})$/.exec(effect_time) ?? [];
  const [begin, end] = [Number(first), Number(second)];
  // Looks at seconds and minutes: 96100 gives 961, then 61, and is wrong. Hours aren't looked at
  // here; the bounds in `checkTimes` hold them.
  const isTime = (time: number) => time % 100 < 60 && Math.floor(time / 100) % 100 < 60;
  return { begin, end, isRight: first !== '0' && isTime(begin) && isTime(end) };
}
