import {
  type Account,
  accountBusiFlag,
  add,
  bsFlagConst,
  type CachedQuote,
  CashType,
  calcBuyAvl,
  calcMinUtil,
  contractStatus,
  contractType,
  Deci,
  dirtyPrice,
  div,
  PBDicts as F,
  feq,
  getStkcodeMarketKeyID,
  isInstrFinalState,
  isRecord,
  lastPrice,
  mul,
  type Numeric,
  numberOf,
  OriParamValue,
  safeJSONParse,
  splitList,
  sub,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { ownProductFirst } from './holdings';
import type { RulesCache } from './order-form';

// What a credit account may borrow, and what it owes.

/** Instructions, and what they are worth. */
export type InstrCache = Pick<RulesCache, 'placedInstrs' | 'quote' | 'bond'>;
export type CreditCache = InstrCache &
  Pick<RulesCache, 'getCreditContract' | 'getCreditPrivate' | 'getCreditCashPublicByMarketCode'>;

const { NORMAL_CASH, PRIVATE_CASH } = CashType;
const isOf = (cashType: string) => (row: TradeRow) => (textOf(row[F.FN_CASH_TYPE]) || NORMAL_CASH) === cashType;

/** The share of an amount that has to be there as margin. 0: none is known, so nothing can be borrowed. */
export function getCreditMarginRate(
  cache: CreditCache,
  asset: Account | undefined,
  stkcode: string,
  market: string,
  isFinancing: boolean,
  cashType: string = NORMAL_CASH,
): number {
  if (!asset || !stkcode || !market) return 0;
  if (cashType === PRIVATE_CASH) {
    return numberOf(cache.getCreditPrivate(asset.projectid, market, stkcode)?.[F.FN_MARGINRATE]) || 0;
  }
  const target = asset.isCreditAsset() ? asset.getTargetStock?.(market, stkcode) : undefined;
  return numberOf(target?.[isFinancing ? 'rzmarginrate' : 'rqmarginrate']) || 0;
}

/** How much of a security can be lent to the account. */
export function getRqEnableQty(
  cache: CreditCache,
  asset: Account,
  stkcode: string,
  market: string,
  cashType: string = NORMAL_CASH,
): number {
  if (cashType !== PRIVATE_CASH) return getCreditCashPublicEnableQty(cache, asset.pathtype, stkcode, market);
  return numberOf(cache.getCreditPrivate(asset.projectid, market, stkcode)?.[F.FN_ENABLE_QTY]) || 0;
}

/** What a counter lends of a security to everybody. */
export function getCreditCashPublicEnableQty(
  cache: Pick<CreditCache, 'getCreditCashPublicByMarketCode'>,
  pathtype: string | undefined,
  stkcode: string,
  market: string,
): number {
  return numberOf(cache.getCreditCashPublicByMarketCode(pathtype ?? '', market, stkcode)?.[F.FN_ENABLE_QTY]) || 0;
}

/** What an account pays a year for borrowed money and securities, as fractions. */
export function getRzRqIntrRateByMarketStkcode(
  cache: Pick<RulesCache, 'asset'>,
  projectid: unknown,
  market: string,
  stkcode: string,
): { rzintrrate: number; rqintrrate: number } | undefined {
  const asset = cache.asset(projectid) as (Account & { readonly creditRates?: TradeRow }) | undefined;
  const { rzintrrate, rqintrrate } = asset?.creditRates ?? {};
  if (!asset?.getTargetStock?.(market, stkcode) || rzintrrate === undefined) return undefined;
  return { rzintrrate: numberOf(rzintrrate), rqintrrate: numberOf(rqintrrate) };
}

const { stock, credit } = accountBusiFlag;
const others: Readonly<Record<string, string>> = { [stock]: credit, [credit]: stock };

/** A customer's accounts on credit for one without, and the other way round. */
export function getRelateProjectByProjectID(
  cache: Pick<RulesCache, 'asset' | 'getAsset'>,
  projectid: unknown,
): Account[] {
  const account = cache.asset(projectid) as (Account & TradeRow) | undefined;
  const other = others[account?.busiflag ?? ''];
  if (!account || !other) return [];
  const custid = textOf(account[F.FN_CUSTID]);
  const accounts = cache.getAsset() as readonly (Account & TradeRow)[];
  const related = accounts.filter((one) => one.busiflag === other && textOf(one[F.FN_CUSTID]) === custid);
  return ownProductFirst(related, account);
}

export interface CreditLimits {
  margin: number;
  /** The share of the amount that the margin has to cover. */
  rate: number;
  /** The most that may be borrowed. */
  quota: number;
  price: number;
  unit?: number | undefined;
  minimum?: number | undefined;
}

/** What the margin covers and the quota allows. */
export function borrowable({ margin, rate, quota }: CreditLimits): number {
  return rate > 0 ? Math.max(0, Math.min(div(margin, rate), quota)) : 0;
}

export function calcCreditBuyQty(limits: CreditLimits): number {
  const { price, unit, minimum } = limits;
  return calcBuyAvl(borrowable(limits), price, { unit, minimum });
}

/** Whole units of what can be borrowed on, at most what can be lent. */
export function calcCreditSaleLimitQty(limits: CreditLimits & { lendable: number }): number {
  const { margin, lendable, price, rate, quota, unit, minimum } = limits;
  if ([margin, lendable, price, rate, quota].some((value) => !value || feq(value, 0))) return 0;
  return calcMinUtil(Math.min(calcCreditBuyQty(limits), lendable), unit, minimum);
}

/** Up to the next whole unit. */
export function calcCeilUtil(qty: Numeric, unit = 1): number {
  const units = new Deci(qty).div(unit || 1);
  return units.isFinite() ? units.round(12).ceil().mul(unit).toNumber() : 0;
}

// Contracts

const unpaid = new Set<string>([contractStatus.no, contractStatus.parts, contractStatus.overdue]);
export const isUnpaid = (contract: TradeRow) => unpaid.has(textOf(contract[F.FN_CONTRACT_STATUS]));

/** What accounts still owe, by project: securities that they have borrowed, or money. One pass for all accounts. */
function openContracts(cache: CreditCache, cashType: string, isSecurities: boolean): Map<string, TradeRow[]> {
  const isCash = isOf(cashType);
  const found = new Map<string, TradeRow[]>();
  for (const row of cache.getCreditContract().values()) {
    const isKind = (textOf(row[F.FN_CONTRACT_TYPE]) === contractType.securities) === isSecurities;
    if (!isKind || !isUnpaid(row) || !isCash(row)) continue;
    const projectid = textOf(row[F.FN_PROJECTID]);
    const rows = found.get(projectid);
    if (rows) rows.push(row);
    else found.set(projectid, [row]);
  }
  return found;
}

export interface RepayContract {
  stkcode: string;
  market: string;
  qty: number;
  creditRepayContractArr: TradeRow[];
}

/** What is left to return of each security, by project and security, less what instructions are buying for it. */
export function repayContracts(
  cache: CreditCache,
  cashType: string = NORMAL_CASH,
): Map<string, Map<string, RepayContract>> {
  const owed = new Map<string, Map<string, RepayContract>>();
  for (const [projectid, rows] of openContracts(cache, cashType, true)) {
    const securities = new Map<string, RepayContract>();
    owed.set(projectid, securities);
    for (const row of rows) {
      const [stkcode, market] = [textOf(row[F.FN_STKCODE]), textOf(row[F.FN_MARKET])];
      const key = getStkcodeMarketKeyID(stkcode, market);
      const one = securities.get(key) ?? { stkcode, market, qty: 0, creditRepayContractArr: [] };
      one.qty = add(one.qty, numberOf(row[F.FN_UNREPAID_CONTRACT_QTY]) || 0);
      one.creditRepayContractArr.push(row);
      securities.set(key, one);
    }
  }
  if (!owed.size) return owed;
  const underWay = returnsUnderWay(cache, cashType);
  for (const [projectid, securities] of owed) {
    for (const one of securities.values()) {
      one.qty = Math.max(0, sub(one.qty, underWay.get(returnKey(projectid, one.market, one.stkcode)) ?? 0));
    }
  }
  return owed;
}

export const returnKey = (projectid: unknown, market: unknown, stkcode: unknown) =>
  `${textOf(projectid)}:${getStkcodeMarketKeyID(textOf(stkcode), textOf(market))}`;

interface OpenReturn {
  /** The account, and the security that is bought for it. Any sale repays a loan: then it is the account alone. */
  readonly key: string;
  readonly cashType: string;
  /** Numbers of the contracts that it gives back. None: the counter chooses. */
  readonly contracts: readonly string[];
  /** Shares that are still to be bought, or the money that is still to come in. */
  readonly left: number;
}

const { MQHQ, ZXMQHQ, MQHK } = bsFlagConst;

/** What instructions are still buying to give it back, or selling to repay a loan. Nobody means to do it twice. */
export function openReturns(cache: InstrCache, isBuy = true): OpenReturn[] {
  const flags: readonly unknown[] = isBuy ? [MQHQ, ZXMQHQ] : [MQHK];
  const open: OpenReturn[] = [];
  for (const instr of cache.placedInstrs()) {
    if (!flags.includes(instr[F.FN_BSFLAG]) || isInstrFinalState(instr)) continue;
    const typed = OriParamValue.getVal(instr[F.FN_ORI_PARAM_VALUE_INSTR_STK], OriParamValue.Module.TradePanel);
    const qty = sub(numberOf(instr[F.FN_INSTRQTY]) || 0, numberOf(instr[F.FN_MATCHQTY]) || 0);
    const projectid = textOf(instr[F.FN_PROJECTID]);
    open.push({
      key: isBuy ? returnKey(projectid, instr[F.FN_MARKET], instr[F.FN_STKCODE]) : projectid,
      cashType: instr[F.FN_BSFLAG] === ZXMQHQ ? PRIVATE_CASH : textOf(typed['cash_type']) || NORMAL_CASH,
      contracts: designatedNumbers(instr),
      left: isBuy ? qty : mul(qty, broughtBy(cache, instr)),
    });
  }
  return open;
}

/** What one of those that are sold brings at least. One without a price brings what the market pays. */
function broughtBy(cache: InstrCache, instr: TradeRow): number {
  const [market, stkcode] = [textOf(instr[F.FN_MARKET]), textOf(instr[F.FN_STKCODE])];
  const quote = cache.quote(market, stkcode) as CachedQuote | undefined;
  const price = numberOf(instr[F.FN_INSTRPRICE]) || (quote ? lastPrice(quote) : 0);
  return dirtyPrice(cache, market, stkcode, price);
}

/** The same by their keys, of one kind of position or of both. */
export function returnsUnderWay(cache: InstrCache, cashType?: string, isBuy = true): Map<string, number> {
  const underWay = new Map<string, number>();
  for (const one of openReturns(cache, isBuy)) {
    if (!cashType || one.cashType === cashType) underWay.set(one.key, add(underWay.get(one.key) ?? 0, one.left));
  }
  return underWay;
}

/**
 * What such instructions have brought so far, by key: shares, or money. A counter that was asked before knows nothing of what came
 * since.
 */
export function returnsDone(cache: InstrCache, isBuy = true): Map<string, number> {
  const flags: readonly unknown[] = isBuy ? [MQHQ, ZXMQHQ] : [MQHK];
  const done = new Map<string, number>();
  for (const instr of cache.placedInstrs()) {
    const matched = flags.includes(instr[F.FN_BSFLAG]) ? numberOf(instr[F.FN_MATCHQTY]) || 0 : 0;
    if (!matched) continue;
    const { [F.FN_PROJECTID]: projectid, [F.FN_MARKET]: market, [F.FN_STKCODE]: stkcode } = instr;
    const key = isBuy ? returnKey(projectid, market, stkcode) : textOf(projectid);
    const brought = isBuy ? matched : numberOf(instr[F.FN_MATCHAMT]) || mul(matched, broughtBy(cache, instr));
    done.set(key, add(done.get(key) ?? 0, brought));
  }
  return done;
}

/**
 * How much instructions have bought, or are going to buy, to give it back, by key. Where that has grown while somebody was
 * reading, what he has read isn't due any more.
 */
export function returnsOrdered(cache: InstrCache): Map<string, number> {
  const ordered = new Map<string, number>();
  for (const instr of cache.placedInstrs()) {
    if (instr[F.FN_BSFLAG] !== MQHQ && instr[F.FN_BSFLAG] !== ZXMQHQ) continue;
    const key = returnKey(instr[F.FN_PROJECTID], instr[F.FN_MARKET], instr[F.FN_STKCODE]);
    const qty = numberOf(instr[isInstrFinalState(instr) ? F.FN_MATCHQTY : F.FN_INSTRQTY]) || 0;
    ordered.set(key, add(ordered.get(key) ?? 0, qty));
  }
  return ordered;
}

/** The numbers of the contracts that an instruction gives back: of some counters as a list, of others inside a record. */
export function designatedNumbers(instr: TradeRow): readonly string[] {
  const text = textOf(instr['compact_id_str']);
  if (!text.startsWith('{')) return splitList(text);
  const told = safeJSONParse(text);
  const named = isRecord(told) && Array.isArray(told['Designated']) ? told['Designated'] : [];
  return named.filter(isRecord).map((one) => textOf(one['OpeningSerialNum']));
}

interface ContractsOf {
  fundid?: unknown;
  projectid: unknown;
  cashType?: string;
}

/** The securities that an account still has to return. */
export function getAllRepayContract(cache: CreditCache, row: ContractsOf | undefined) {
  if (!row) return undefined;
  const { fundid, projectid, cashType = NORMAL_CASH } = row;
  const owed = repayContracts(cache, cashType).get(textOf(projectid));
  return { fundid, projectid, datas: [...(owed?.values() ?? [])] };
}

export interface RepayAmount {
  amt: number;
  creditRepayContractArr: TradeRow[];
}

/** The money that is left to repay, by project, less what instructions are selling for it. */
export function repayAmounts(cache: CreditCache, cashType: string = NORMAL_CASH): Map<string, RepayAmount> {
  const open = openContracts(cache, cashType, false);
  const underWay = open.size ? returnsUnderWay(cache, cashType, false) : undefined;
  const amounts = [...open].map(([projectid, rows]): [string, RepayAmount] => {
    const owed = add(0, ...rows.map((row) => numberOf(row[F.FN_TOTAL_UNREPAID_CONTRACT_AMT]) || 0));
    const amt = Math.max(0, sub(owed, underWay?.get(projectid) ?? 0));
    return [projectid, { amt, creditRepayContractArr: rows }];
  });
  return new Map(amounts);
}

export function getCreditBuyNoReturnAmt(cache: CreditCache, { fundid, projectid, cashType }: ContractsOf) {
  const owed = repayAmounts(cache, cashType).get(textOf(projectid));
  return { fundid, projectid, ...(owed ?? { amt: 0, creditRepayContractArr: [] }) };
}
