/*
 * Asks the counter of an account for order quantities, money and credit debts, and turns the
 * differing answers into common shapes. A public query picks the question that suits the account,
 * and `ask` or `askATP` passes it to `send`, which numbers it by kind and drops the answer if a
 * later question of that kind has gone out. What is left is checked for an error, logged and read
 * from the first dataset. The counts live in the instance, so callers supersede each other's
 * questions when they share one.
 */
import {
  type Account,
  ANSWER_LIMIT,
  add,
  answerTo,
  asset_path_type,
  atpMarkets,
  type Callback,
  CashType,
  type CounterQuestion,
  counterFunction,
  counterParams,
  Deci,
  errorOf,
  getDatasetValue,
  getRowValue,
  type LbmAnswer,
  marketsOfCounters,
  marketType,
  numberOf,
  PB_LBM,
  PriceMode,
  PriceType,
  processLog,
  sub,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { HTS_DEBT, HTS_OWED } from '../../data/common/credit-counters';
import type { AskOptions } from '../../data/common/requests';
import type { CountedReturn, RulesCache } from './order-form';
import { mainCardOf } from './seats';

// How much an account can order, as its counter reckons it. Forms ask with every key, and answers overtake each other:
// only that to the latest question of a kind counts.

export interface CounterHost {
  readonly cache: Pick<RulesCache, 'asset' | 'getStkholder'>;
  /**
   * Binds the function and its options first; the function it returns sends the parameters and
   * reports through the callback.
   */
  commonRquest(funcid: number, options?: AskOptions): (params: TradeRow, callback: Callback) => void;
}

/** Users wait for the answer with their order. */
const patience: AskOptions = { isQuery: true, timeout: ANSWER_LIMIT };
/**
 * `maxQuestion` chooses among these three by account, and they expect different parameter names.
 * `quantity` uses the ATP one alone.
 */
const MAX_QUANTITY = 335001;
const MAX_QUANTITY_ATP = 400610;
const MAX_QUANTITY_HTS = 611004;
/**
 * Asked for, read from the answer and also the key of the result, so changing it changes what
 * callers receive.
 */
const field = 'theoretical_order_qty';

/**
 * These names are the keys of `columns` in both tables below, and of the results that callers get.
 */
export interface Balances {
  readonly enable: number;
  readonly frozen: number;
  /** What is held, and all together. */
  readonly market: number;
  readonly total: number;
}

const spendable = ['enable', 'frozen'] as const;
const worth = ['market', 'total'] as const;
/** ATP has words of its own. */
const balances = {
  businessid: 332254,
  columns: { enable: 'enable_balance', frozen: 'frozen_balance', market: 'market_value', total: 'asset_balance' },
  counters: { asset_prop: '0', money_type: '0' } as TradeRow,
};
/**
 * The type is taken from the other table, so a column left out here doesn't compile.
 */
const balancesAtATP: typeof balances = {
  businessid: 400611,
  columns: { enable: 'available_t1', frozen: 'frozen_t1', market: 'market_value', total: 'total_asset' },
  counters: { currency: 'CNY' },
};

export class TransmissionQuery {
  /**
   * Number of the last question sent, by kind. How finely a kind is named decides which questions
   * supersede each other.
   */
  private readonly latest = new Map<string, number>();
  private readonly others = new Map<string, TransmissionQuery>();

  constructor(private readonly host: CounterHost) {}

  /** For callers whose questions must not overtake those of others. */
  getMultiInstance(key: string): TransmissionQuery {
    // The same key must give the same instance: a new one would start counting at 1 and couldn't
    // tell that an older question is out of date.
    const other = this.others.get(key) ?? new TransmissionQuery(this.host);
    this.others.set(key, other);
    return other;
  }

  /** The answer, good or bad; nothing when a later question of this kind was asked. */
  async ask(kind: string, projectid: unknown, question: CounterQuestion): Promise<LbmAnswer | undefined> {
    const account = this.host.cache.asset(projectid);
    const funcid = account && counterFunction(account);
    // Shaped like a refusal by the counter, so callers need no case of their own. Nothing is sent
    // or counted, and an earlier question of this kind stays the latest.
    if (!account || !funcid) return { errcode: -1, errmsg: '账户所在柜台不支持该查询' };
    return this.send(kind, funcid, counterParams(account, question));
  }

  private async send(kind: string, funcid: number, params: TradeRow): Promise<LbmAnswer | undefined> {
    // The number is taken before waiting. If question 1 is followed by question 2, the answer to 1
    // finds 2 here and is dropped, even when 2 is still unanswered.
    const stamp = (this.latest.get(kind) ?? 0) + 1;
    this.latest.set(kind, stamp);
    const answer = await answerTo((callback) => this.host.commonRquest(funcid, patience)(params, callback));
    return this.latest.get(kind) === stamp ? answer : undefined;
  }

  /** Of any counter. Nothing when the account was asked about again; with a `fault` the quantity isn't known. */
  async queryMaxOrderQty(order: MaxOrder): Promise<{ amount: number; fault: string } | undefined> {
    const { projectid } = order;
    const account = this.host.cache.asset(projectid);
    const { column, ...question } = maxQuestion(order, account);
    // The kind holds the account but not the security: accounts don't disturb each other, while a
    // new order for the same account replaces the question before it.
    const answer = await this.ask(`queryMaxOrderQty:${projectid}`, projectid, question);
    if (!answer) return undefined;
    const error = errorOf(answer);
    if (error) processLog.error('查柜台最大可委托数量失败', projectid, error.errmsg);
    const amount = Math.floor(numberOf(getRowValue(answer, 0, 0)[column]));
    // The fallback text keeps `fault` from being empty after an error, so that callers can tell a
    // failure from a real 0.
    return { amount: (!error && amount) || 0, fault: error ? error.errmsg || '查询失败' : '' };
  }

  /** What an account has to give back where its counter keeps that to itself. Nothing when it was asked again. */
  async queryOwed(projectid: unknown, isBuy: boolean, security: Listed): Promise<CountedReturn | undefined> {
    const account = this.host.cache.asset(projectid) as (Account & TradeRow) | undefined;
    const isHTS = account?.pathtype === asset_path_type.hts;
    // Other counters aren't asked. Callers get the same undefined as for a superseded question.
    if (!account || !(isHTS || account.pathtype === asset_path_type.ATP)) return undefined;
    // Money and securities share this kind, so asking for one supersedes a pending question for
    // the other.
    const kind = `queryOwed:${projectid}`;
    const answer = await (isHTS
      ? this.ask(kind, projectid, { businessid: isBuy ? HTS_OWED : HTS_DEBT })
      : this.askATP(kind, account, isBuy, security));
    if (!answer) return undefined;
    const error = errorOf(answer);
    if (error) processLog.error('查柜台两融负债失败', projectid, error.errmsg);
    const rows = getDatasetValue(answer, 0);
    // who owes a counter no securities has no row there, but of money it tells even 0
    if (error || !(isBuy || rows.length)) return { fault: error?.errmsg || '柜台未返回负债' };
    // HTS wasn't told the security, so its rows have to be searched for it. ATP was, and its first
    // row is taken.
    return (isHTS ? htsReturn : atpReturn)(rows, isBuy, security);
  }

  /**
   * Goes past `ask` and `counterParams`, because these questions have functions of their own and
   * take the account's fields directly. `send` still counts them. Debts of money are asked for the
   * account as a whole, without a security.
   */
  private askATP(kind: string, account: TradeRow, isBuy: boolean, { market, stkcode }: Listed) {
    const { projectid, fundacct, pathtype } = account;
    const about = isBuy ? { market_id: atpMarkets[market], security_id: stkcode } : {};
    const funcid = isBuy ? PB_LBM.QUERY_ATP_CREDIT_SHARE_LIABILITY : PB_LBM.QUERY_ATP_CREDIT_FINANCIAL_LIABILITIES;
    return this.send(kind, funcid, { projectid, fundacct, pathtype, ...about });
  }

  queryEnableOrderAmount(...order: QuantityOrder): Promise<Quantity | null> {
    return this.quantity('queryEnableOrderAmount', 'ATP', order);
  }

  /** A text with all its digits. */
  async queryCreditEnableOrderAmount(...order: QuantityOrder): Promise<Quantity | null> {
    const found = await this.quantity('queryCreditEnableOrderAmount', 'ATP两融', order);
    // The quantity may come as a number: 1e21 becomes a 1 with 21 zeros, and an empty value
    // becomes 0.
    return found && { [field]: new Deci(textOf(found[field]) || 0).toString() };
  }

  // An account's money as its counter has it: at an exchange, or on credit. Nothing when it was asked again or isn't told.

  getSZEnableAndForzenAmount = this.balanceQuery('getSZEnableAndForzenAmount', spendable, marketType.sz);
  getSHEnableAndForzenAmount = this.balanceQuery('getSHEnableAndForzenAmount', spendable, marketType.sh);
  getSZMarketAndTotalAmount = this.balanceQuery('getSZMarketAndTotalAmount', worth, marketType.sz);
  getSHMarketAndTotalAmount = this.balanceQuery('getSHMarketAndTotalAmount', worth, marketType.sh);
  getCreditEnableAmount = this.balanceQuery('getCreditEnableAmount', ['enable']);
  getCreditFrozenAmount = this.balanceQuery('getCreditFrozenAmount', ['frozen']);

  /**
   * Makes one query for the fields above. `host` is read when the query runs, not while the fields
   * are being set up, and the arrow function keeps `this` when it is handed on by itself.
   */
  private balanceQuery<K extends keyof Balances>(kind: string, wanted: readonly K[], market = '') {
    return async (projectid: unknown): Promise<Pick<Balances, K> | null> => {
      const isATP = this.host.cache.asset(projectid)?.pathtype === asset_path_type.ATP;
      const { businessid, columns, counters } = isATP ? balancesAtATP : balances;
      const about = market ? { market } : {};
      // ATP is sent no list of fields. For others `enable` and `frozen` become `enable_balance`
      // and `frozen_balance`.
      const fields = isATP ? [] : wanted.map((name) => columns[name]);
      const answer = await this.ask(`${kind}:${projectid}`, projectid, { businessid, about, counters, fields });
      const error = answer && errorOf(answer);
      if (error) processLog.error(`[${kind}] 查柜台资金失败`, projectid, error.errmsg);
      if (!answer || error) return null;
      const row = getRowValue(answer, 0, 0);
      // Back from the counter's column to the common name: '12.5' in `available_t1` becomes
      // `enable: 12.5`. A value that is missing or no number counts as 0.
      const told = wanted.map((name) => [name, numberOf(row[columns[name]]) || 0]);
      return Object.fromEntries(told) as Pick<Balances, K>;
    };
  }

  private async quantity(kind: string, name: string, order: QuantityOrder): Promise<Quantity | null> {
    const [projectid, stkcode, market, price, bsflag] = order;
    const account = this.host.cache.asset(projectid);
    // Leaves before anything is counted, so an invalid call doesn't supersede a question under
    // way. The price isn't checked.
    if (account?.pathtype !== asset_path_type.ATP || !stkcode || !market || !bsflag) {
      processLog.warn(`[${kind}] 入参无效 arguments:`, order);
      return null;
    }
    const account_id = textOf(mainCardOf(this.host.cache, projectid, market)?.['secuid']);
    const price_ = { pricemode: PriceMode.LIMIT_PRICE, realpricetype: PriceType.SUBPIRCETYPE };
    processLog.info(`[${kind}]`, projectid, account_id);
    // Here the kind is without the account: a question for another account supersedes this one
    // too.
    const answer = await this.ask(kind, projectid, {
      ...{ businessid: MAX_QUANTITY_ATP, about: { market, stkcode, price, bsflag, ...price_ } },
      ...{ counters: { account_id }, fields: [field] },
    });
    const failed = `查${name}最大可委托数量失败`;
    const error = answer && errorOf(answer);
    if (!answer) processLog.warn(`${failed}, 过期请求`);
    else if (error) processLog.error(failed, error.errmsg);
    if (!answer || error) return null;
    const quantity = getRowValue(answer, 0, 0)[field];
    processLog.info(`查${name}最大可委托数量成功`, '数量:', quantity);
    return { [field]: quantity };
  }
}

/**
 * A missing row or value counts as 0, which lets the functions below work on empty answers.
 */
const of = (row: TradeRow | undefined, name: string) => numberOf(row?.[name]) || 0;

function atpReturn([row]: readonly TradeRow[], isBuy: boolean): CountedReturn {
  if (isBuy) return { owed: of(row, 'real_time_qty') };
  return { debt: Math.max(0, sub(of(row, 'real_time_balance'), of(row, 'unpay_interest'), of(row, 'unpay_penalty'))) };
}

/** What was sold short today can't go back before tomorrow. */
function htsReturn(rows: readonly TradeRow[], isBuy: boolean, { market, stkcode }: Listed): CountedReturn {
  if (!isBuy) return { debt: add(of(rows[0], 'rzfz'), of(rows[0], 'rzlx')) };
  // The code alone isn't enough, as exchanges can use the same one; the counter's own market code
  // is translated before comparing.
  const row = rows.find(({ jys, zqdm }) => textOf(zqdm) === stkcode && marketsOfCounters.get(textOf(jys)) === market);
  return { owed: Math.max(0, sub(of(row, 'fzsl'), of(row, 'hqcjsl'))) };
}

interface Listed {
  readonly market: string;
  readonly stkcode: string;
}

export interface MaxOrder {
  readonly projectid: unknown;
  readonly market: string;
  readonly stkcode: string;
  readonly price: unknown;
  readonly bsflag: string;
  readonly pricemode: string;
  readonly realpricetype: string;
  readonly cashType?: string;
}

/** On credit two kinds of counter have a question of their own. */
function maxQuestion(order: MaxOrder, account: Account | undefined): CounterQuestion & { column: string } {
  const { market, stkcode, price, bsflag, pricemode, realpricetype, cashType } = order;
  const isPrivate = cashType === CashType.PRIVATE_CASH;
  const counters: TradeRow = isPrivate ? { cashgroup_prop: cashType } : {};
  const about = { market, stkcode, price, bsflag, pricemode, realpricetype };
  // Empty for an unknown account or one without credit. Both get the ordinary question, as do
  // credit accounts at other counters.
  const onCredit = account?.isCreditAsset() ? account.pathtype : '';
  if (onCredit === asset_path_type.ATP) return { businessid: MAX_QUANTITY_ATP, about, counters, column: field };
  if (onCredit === asset_path_type.hts) {
    // HTS has other names for price and price type, and isn't told the kind of cash.
    return {
      businessid: MAX_QUANTITY_HTS,
      about: { market, stkcode, orderprice: price, bsflag, pricetype: pricemode, subpricetype: realpricetype },
      page: { position_str: '0', request_num: 100 },
      column: 'max_order_qty',
    };
  }
  const column = 'enable_buy_amount';
  return { businessid: MAX_QUANTITY, about, counters, fields: [column], column };
}

/**
 * Code comes before market here. Both are strings, so the compiler won't notice if they are
 * swapped.
 */
type QuantityOrder = [projectid: unknown, stkcode: string, market: string, price: unknown, bsflag: string];
type Quantity = { [field]: unknown };
