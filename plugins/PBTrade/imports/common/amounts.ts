/*
 * Works out what imported rows cost and whether their accounts can pay for them. summaryOf adds
 * the signed amounts of the rows by account, ordinary money apart from margin, and sets the sums
 * against what the cached asset has available. Its remark is the first reason why an amount can't
 * be known, else the shortage. accountsByNumber and accountFault serve the step before, when a
 * sheet's account number is turned into a projectid.
 */
import {
  add,
  bsFlagConst,
  businessProps,
  PBDicts as F,
  isHKMarket,
  mul,
  numberOf,
  opTypeConst,
  processLog,
  sub,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { ImportRow, ImportRules } from '../../rules/common/instr-import';
import type { AlgoSelection, RulesCache } from '../../rules/common/order-form';
import { REPO_FACE } from '../../rules/common/order-money';
import { rateRemark } from '../../rules/common/order-remarks';
import { repoFlags } from '../../rules/common/repos';

// What imported instructions come to, in all and for each account.

const { XJHK, NHG, ZHG, RZMR, RQMC, ZXRQMC, MQHQ, MQHK, ZXMQHQ } = bsFlagConst;
const onMargin = new Set<unknown>([RZMR, RQMC, ZXRQMC, MQHQ, MQHK, ZXMQHQ, XJHK]);

export interface AmountsHost {
  readonly cache: Pick<RulesCache, 'asset' | 'quote' | 'getHKExchangeRate' | 'lacksRecords'>;
  readonly rules: Pick<ImportRules, 'getPrice'>;
  /**
   * Called detached from the host by amountOf and priceRemark, so it can't rely on `this`.
   */
  algorithm(): AlgoSelection | undefined;
}

/** Money that is lent counts as spent. */
export function sideOf(bsflag: unknown): string {
  if (bsflag === XJHK || bsflag === NHG) return opTypeConst.Buy;
  return bsflag === ZHG ? opTypeConst.Sale : (businessProps[textOf(bsflag)]?.opType ?? '');
}

/** Without fees, in yuan. */
export function amountOf({ cache, rules, algorithm }: AmountsHost, row: ImportRow): number {
  const qty = numberOf(row.qty) || 0;
  // A repo is counted by face value, so it needs no quote; priceRemark makes the same exception.
  if (repoFlags.has(row.bsflag)) return mul(qty, REPO_FACE);
  // No price gives 0 here, which would pass as free; priceRemark is what tells the two apart.
  const amount = mul(rules.getPrice({ inputData: row, paramStore: algorithm() }) || 0, qty);
  if (!isHKMarket(row.market ?? '')) return amount;
  return mul(amount, cache.getHKExchangeRate(row.market).mid);
}

/** Above 0 it costs money. */
export const netOf = (host: AmountsHost, row: ImportRow): number =>
  sideOf(row.bsflag) === opTypeConst.Buy ? amountOf(host, row) : -amountOf(host, row);

export const isOnMargin = ({ bsflag }: ImportRow): boolean => onMargin.has(bsflag);

export interface AccountSummary {
  readonly projectid: unknown;
  readonly account: string;
  readonly normal: number;
  readonly money: number;
  /**
   * Need less what is available: above 0 the account is short, below 0 it has that much to spare.
   */
  readonly normalGap: number;
  readonly margin: number;
  readonly quota: number;
  readonly marginGap: number;
  /** What the account is short of, or why that isn't known; or ''. */
  readonly remark: string;
}

/** What each account needs and has. */
export function summaryOf(host: AmountsHost, rows: readonly ImportRow[]): AccountSummary[] {
  // Keeps the accounts in the order in which their first rows come.
  const nets = new Map<unknown, { normal: number; margin: number; remark: string }>();
  for (const row of rows) {
    const net = nets.get(row.projectid) ?? { normal: 0, margin: 0, remark: '' };
    // The first remark stays, and later rows of the account aren't asked once there is one.
    net.remark ||= rateRemark(host.cache, row.market ?? '') || priceRemark(host, row);
    const kind = isOnMargin(row) ? 'margin' : 'normal';
    net[kind] = add(net[kind], netOf(host, row));
    nets.set(row.projectid, net);
  }
  return [...nets].map(([projectid, { normal, margin, remark }]) => {
    const asset = host.cache.asset(projectid);
    // A missing asset or field counts as 0, so a net cost then shows as a gap in full.
    const detail = (field: string) => numberOf(asset?.detail?.[field]) || 0;
    const [money, quota] = [detail(F.FN_T1INSASSETAVL), detail(F.FN_FIN_ENABLE_QUOTA)];
    const [normalGap, marginGap] = [sub(normal, money), sub(margin, quota)];
    // Missing records matter only where there is a gap; without one, what is known already
    // suffices.
    const isUnknown = (normalGap > 0 || marginGap > 0) && host.cache.lacksRecords?.(projectid);
    const short = () => shortage(normalGap > 0, marginGap > 0, asset?.isCreditAsset() ?? false);
    return {
      ...{ projectid, account: accountText(asset as TradeRow | undefined) },
      ...{ normal, money, normalGap, margin, quota, marginGap },
      remark: remark || (isUnknown ? '今日记录不全，可用资金未知' : short()),
    };
  });
}

export const accountText = (asset: TradeRow | undefined): string =>
  asset ? `${textOf(asset['fundname'])}/${textOf(asset['projectname'])}` : '';

/** Of a row whose account was looked up by its number. */
export const accountFault = ({ projectid, exfundacct }: TradeRow): string =>
  projectid === undefined ? `资金账号 ${exfundacct} 不存在，或您不能用它导入指令` : '';

/** As sheets name them. A number that two accounts have names neither: an order must not go to the other one. */
export function accountsByNumber(accounts: readonly TradeRow[]): ReadonlyMap<string, TradeRow> {
  const found = new Map<string, TradeRow>();
  const shared = new Set<string>();
  for (const account of accounts) {
    const number = textOf(account['exfundacct']);
    if (found.has(number)) shared.add(number);
    found.set(number, account);
  }
  // Deleted only after the loop: taken out at once, a number held by three accounts would come
  // back with the third.
  for (const number of shared) found.delete(number);
  if (shared.size) processLog.warn('[accountsByNumber] these belong to several accounts', [...shared]);
  return found;
}

/** What follows the market costs nothing by its sheet. */
function priceRemark({ rules, algorithm }: AmountsHost, row: ImportRow): string {
  const isKnown = repoFlags.has(row.bsflag) || rules.getPrice({ inputData: row, paramStore: algorithm() }) > 0;
  return isKnown ? '' : `${textOf(row.stkcode)}等没有行情，金额未知`;
}

function shortage(lacksMoney: boolean, lacksQuota: boolean, isCredit: boolean): string {
  // Without a credit account a margin gap alone gives no remark.
  if (!isCredit) return lacksMoney ? '您的账户可用资金不足，请补足账户资金' : '';
  const lacking = [lacksQuota && '两融额度', lacksMoney && '可用资金'].filter(Boolean).join('、');
  return lacking && `您的账户${lacking}不足，请补足账户资金或申请提升额度`;
}
