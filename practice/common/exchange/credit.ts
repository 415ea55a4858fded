import { formatDate } from '../../../base/core/common/date';
import { add, div, mul, round, sub } from '../../../base/core/common/decimal';
import { isRecord, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import {
  accountBusiFlag,
  asset_path_type,
  CashType,
  contractStatus,
  contractType,
  marketType,
} from '../../../base/core/common/vocabulary/codes';
import { bsFlagConst as f } from '../../../base/core/common/vocabulary/trade-types';
import { daysBetween, openDay } from '../agreements/interest';
import { isCollateral, isFinanced, isLent, lendableOf, reservedRows } from '../base-info/account-data';
import { type Loan, Loans, type NewLoan } from '../lending/loans';
import type { Securities, Security } from '../securities';
import type { Project } from '../seed-projects';
import type { Change, OrderRow } from './rows';

export interface Contract extends TradeRow {
  kid: string;
  projectid: number;
  market: string;
  stkcode: string;
  contract_type: string;
  contract_status: string;
  unrepaid_contract_qty: number;
  total_unrepaid_contract_amt: number;
  /** What was sold short was borrowed with this loan. */
  loan?: string;
}

/** A security that the firm keeps for one account alone, which has borrowed it: so much has to be back today. */
export interface Gap {
  market: string;
  stkcode: string;
  due: number;
  /** All that isn't back yet. */
  left: number;
}

interface Match {
  qty: number;
  price: number;
  amount: number;
  fee: number;
}

const borrowing: readonly string[] = [f.RQMC, f.ZXRQMC];
const returning: readonly string[] = [f.MQHQ, f.ZXMQHQ];
const onCredit: readonly string[] = [f.RZMR, f.MQHK, ...borrowing, ...returning];

/** What an order wants of an account. */
interface Wish {
  bsflag: string;
  qty: number;
  price: number;
  /** Money that isn't spent, and can be a margin. What is owed already takes some of it. */
  available: number;
  loan: number;
  /** The contracts that it gives back, as the terminal names them. */
  compact_id_str?: unknown;
}

const partOf = ({ qty: whole, price, fee }: Match, qty: number): Match => ({
  ...{ qty, price, amount: round(mul(price, qty), 2), fee: round(div(mul(fee, qty), whole), 2) },
});

/** What has to be there of the worth of borrowed securities. */
const MARGIN = 0.5;

/** What a year costs of money that was borrowed. */
const LOAN_RATE = 0.065;
const YEAR = 360;

/** What credit accounts owe: securities that they have sold short, and money for what they have bought. */
export class CreditBook {
  readonly contracts = new Map<string, Contract>();
  /** What the firm keeps to lend it to one account alone. */
  readonly reserved: Map<string, TradeRow & { enable_qty: number; projectid: number }>;
  /** What it has borrowed for one from others. */
  readonly loans = new Loans();
  private readonly projects: ReadonlyMap<number, Project>;
  /** Which of them end later since, by key: when that was asked for, and when they would have ended. */
  readonly extended = new Map<string, { asked: number; before: unknown }>();
  private last = 0;

  constructor(projects: readonly Project[], securities: Securities) {
    const own = projects.filter(({ busiflag }) => busiflag === accountBusiFlag.credit);
    this.projects = new Map(own.map((project) => [project.projectid, project]));
    this.reserved = new Map(own.flatMap((project) => reservedRows(securities, project)).map((row) => [row.kid, row]));
  }

  /** What a credit account did on another day: it bought shares with a loan, and sold some short: some of everybody's, and some kept for it alone. */
  seed({ projectid, fundid, busiflag }: Project, securities: Securities, today: number): void {
    if (busiflag !== accountBusiFlag.credit) return;
    const first = 603_010 + 10 * (projectid % 3);
    const end = moved(today, { months: 6 });
    const contracts = [
      { bsflag: f.RZMR, stkcode: String(first), qty: 500, end_date: end },
      { bsflag: f.RQMC, stkcode: String(first), qty: 1000, end_date: end },
      { bsflag: f.ZXRQMC, stkcode: String(first + 10), qty: 600, end_date: today },
      { bsflag: f.ZXRQMC, stkcode: String(first + 10), qty: 400, end_date: end },
    ];
    const market = marketType.sh;
    const begin = openDay(moved(today, { days: -1 }), -1);
    for (const { bsflag, stkcode, qty, end_date } of contracts) {
      const { close: price, name: stkname } = securities.get(market, stkcode)!;
      const order = { projectid, fundid, market, stkcode, stkname, bsflag } as unknown as OrderRow;
      const amount = round(mul(price, qty), 2);
      const terms = { projectid, market, code: stkcode, name: stkname, qty, unsold: 0, price, begin };
      const loan = bsflag === f.ZXRQMC && this.loans.add({ ...terms, rate: 0.085, days: 182, end: end_date });
      const contract = this.begin(order, { qty, price, amount, fee: 0 }, begin, loan || undefined);
      Object.assign(contract, { end_date });
    }
  }

  /** Securities that were borrowed for one account. It may sell them short from the day on that the loan begins. */
  lend(project: Project, terms: Omit<NewLoan, 'projectid'>, today: number): TradeRow | undefined {
    const { market, code, name, qty } = this.loans.add({ ...terms, projectid: project.projectid });
    return terms.begin > today ? undefined : this.keep(project, { market, code, name, qty });
  }

  private keep(
    { projectid, fundid }: Project,
    { market, code, name: stkname, qty }: Pick<Loan, 'market' | 'code' | 'name' | 'qty'>,
  ) {
    const kid = keptKey(projectid, { market, code });
    const row = this.reserved.get(kid) ?? {
      ...{ kid, fundid, projectid, market, stkcode: code, stkname, marginrate: MARGIN, enable_qty: 0 },
      ...{ slo_status: '0', today_repaid_amount: 0 },
    };
    row.enable_qty = add(row.enable_qty, qty);
    this.reserved.set(kid, row);
    return row;
  }

  /** What is borrowed costs interest, what was settled is gone, and loans that begin today can be used. */
  beginDay({ over, today }: { over: number; today: number }): void {
    const days = daysBetween(over, today);
    for (const contract of this.contracts.values()) {
      if (contract.contract_status === contractStatus.end) this.contracts.delete(contract.kid);
      else if (contract.contract_type === contractType.financing) {
        const interest = round(div(mul(contract.total_unrepaid_contract_amt, LOAN_RATE, days), YEAR), 2);
        contract.total_unrepaid_contract_amt = add(contract.total_unrepaid_contract_amt, interest);
        for (const field of ['contract_interest', 'unrepaid_contract_interest']) {
          contract[field] = add(Number(contract[field]), interest);
        }
      }
    }
    for (const row of this.reserved.values()) row['today_repaid_amount'] = 0;
    for (const project of this.projects.values()) {
      const begun = this.loans.of(project.projectid, today).filter(({ begin }) => begin > over);
      for (const loan of begun) this.keep(project, loan);
    }
  }

  /** How much of a loan is back. */
  returnedOf({ compactId }: Loan): number {
    const sold = [...this.contracts.values()].filter(({ loan }) => loan === compactId);
    return add(0, ...sold.map(({ matchqty, unrepaid_contract_qty: left }) => sub(Number(matchqty), left)));
  }

  /** It ends later, and with it what was sold of it. Gives the contracts that have changed. */
  extendLoan(loan: Loan, terms: Pick<Loan, 'end' | 'rate' | 'days'>): Contract[] {
    Object.assign(loan, terms);
    const sold = [...this.contracts.values()].filter((one) => one.loan === loan.compactId);
    for (const contract of sold) contract.end_date = terms.end;
    return sold;
  }

  gapsOf(projectid: number, today: number): Gap[] {
    const gaps = new Map<string, Gap>();
    for (const contract of this.contracts.values()) {
      const { market, stkcode, unrepaid_contract_qty: left } = contract;
      if (contract.projectid !== projectid || contract.cash_type !== CashType.PRIVATE_CASH || !left) continue;
      const gap = gaps.get(stkcode) ?? { market, stkcode, due: 0, left: 0 };
      gap.left = add(gap.left, left);
      if (Number(contract.end_date) <= today) gap.due = add(gap.due, left);
      gaps.set(stkcode, gap);
    }
    return [...gaps.values()];
  }

  /** Why an account may not order a security in this way, or ''. */
  refusal({ busiflag, projectid }: Project, security: Security, wish: Wish): string {
    const { bsflag, qty, price } = wish;
    const margin = sub(wish.available, wish.loan);
    const isCredit = busiflag === accountBusiFlag.credit;
    if (!isCredit) return onCredit.includes(bsflag) ? '请选择信用交易账户' : '';
    if (bsflag === f.ZQMR && !isCollateral(security)) return '该证券不属于担保证券范围';
    if (bsflag === f.RZMR) {
      if (!isFinanced(security)) return '该证券不属于融资标的证券范围';
      return mul(qty, price) > margin ? '可用保证金不足' : '';
    }
    if (borrowing.includes(bsflag)) {
      const kept = bsflag === f.ZXRQMC ? this.reserved.get(keptKey(projectid, security)) : undefined;
      if (bsflag === f.ZXRQMC && !kept) return '请输入有效专项证券代码';
      if (!kept && !isLent(security)) return '该证券不属于融券标的证券范围';
      if (qty > (kept?.enable_qty ?? lendableOf(security))) return '可融券数量不足';
      return mul(qty, price, MARGIN) > margin ? '可用保证金不足' : '';
    }
    const isReturn = returning.includes(bsflag);
    if (!isReturn && bsflag !== f.MQHK) return '';
    const { market, code } = security;
    const named = namedIn(wish.compact_id_str);
    const due = this.due({ projectid, bsflag, market, stkcode: code, compact_id_str: wish.compact_id_str });
    if (named && due.length < named.length) return '指定合约不存在或已了结';
    if (!isReturn) return '';
    const left = add(0, ...due.map(({ unrepaid_contract_qty }) => unrepaid_contract_qty));
    // the exchange takes no fewer
    const most = left && Math.max(Math.ceil(left / security.unit) * security.unit, security.minimum);
    return qty > most ? '买券还券数量超过应还数量' : '';
  }

  /** What an order on credit has matched opens a contract, or pays for those that are there, the oldest first. */
  matched(order: OrderRow, match: Match, orderdate: number): Omit<Change, 'projectid'>[] {
    const { bsflag, projectid } = order;
    const told = (contracts: Contract[]) => contracts.map((row) => ({ topic: 'credit.contract', row }) as const);
    if (bsflag === f.RZMR || bsflag === f.RQMC) return told([this.begin(order, match, orderdate)]);
    if (bsflag === f.ZXRQMC) {
      const kept = this.reserved.get(keptKey(projectid, { market: order.market, code: order.stkcode }))!;
      kept.enable_qty = sub(kept.enable_qty, match.qty);
      const parts = this.loans.sell(order, match.qty, orderdate);
      const opened = parts.map(({ loan, qty }) => this.begin(order, partOf(match, qty), orderdate, loan));
      return [...told(opened), { topic: 'credit.cash.private', row: kept }];
    }
    if (returning.includes(bsflag)) return told(this.settle(this.due(order), 'unrepaid_contract_qty', match.qty));
    if (bsflag !== f.MQHK) return [];
    return told(this.settle(this.due(order), 'total_unrepaid_contract_amt', match.amount));
  }

  /** The open contracts that an order gives back: those that it names, or else all of its kind. */
  private due({ projectid, bsflag, market, stkcode, compact_id_str }: Returning): Contract[] {
    const named = namedIn(compact_id_str);
    const isOf = (one: Contract) => !named || named.includes(textOf(one.contract_sno));
    if (bsflag === f.MQHK) return this.open(projectid, contractType.financing).filter(isOf);
    const owed = this.open(projectid, contractType.securities, { market, code: stkcode });
    // one counter knows no difference
    const isMixed = this.projects.get(projectid)?.pathtype === asset_path_type.ATP;
    const cash = bsflag === f.ZXMQHQ ? CashType.PRIVATE_CASH : CashType.NORMAL_CASH;
    return owed.filter((one) => isOf(one) && (isMixed || one.cash_type === cash));
  }

  /** What an account owes of a security in one way, or of money without one. */
  owed(projectid: number, security?: { market: string; code: string }, cashType?: string): number {
    const field = security ? 'unrepaid_contract_qty' : 'total_unrepaid_contract_amt';
    return add(0, ...this.openOf(projectid, security, cashType).map((one) => one[field]));
  }

  private openOf(projectid: number, security?: { market: string; code: string }, cashType?: string): Contract[] {
    const due = this.open(projectid, security ? contractType.securities : contractType.financing, security);
    // the other counters know no difference
    const isMixed = this.projects.get(projectid)?.pathtype !== asset_path_type.uf20;
    return due.filter((one) => !cashType || isMixed || one.cash_type === cashType);
  }

  /** Pays back money, or gives back securities, the oldest contract first. */
  repay(projectid: number, qty: number, security?: { market: string; code: string }, cashType?: string): Contract[] {
    return this.settle(
      this.openOf(projectid, security, cashType),
      security ? 'unrepaid_contract_qty' : 'total_unrepaid_contract_amt',
      qty,
    );
  }

  /** Moves the end of a contract, once. Gives it, or why not. */
  extend(projectid: number, contract_sno: string, months: number, asked: number): Contract | string {
    const contract = [...this.contracts.values()].find(
      (one) => one.projectid === projectid && one['contract_sno'] === contract_sno,
    );
    if (!contract) return '合约不存在';
    if (contract.contract_status === contractStatus.end) return '合约已了结';
    if (this.extended.has(contract.kid)) return '合约已展期，不能再次申请';
    if (!(months >= 1 && months <= extensionOf(this.projects.get(projectid)!))) return '展期期限超出允许范围';
    this.extended.set(contract.kid, { asked, before: contract['end_date'] });
    contract['end_date'] = moved(Number(contract['end_date']), { months });
    return contract;
  }

  private begin(order: OrderRow, { qty, price, amount, fee }: Match, orderdate: number, loan?: Loan): Contract {
    const isLoan = order.bsflag === f.RZMR;
    const contract_sno = String(++this.last);
    const { projectid, fundid, market, stkcode, stkname, bsflag } = order;
    const contract: Contract = {
      ...{ kid: `${orderdate}_${contract_sno}`, orderdate, contract_sno, fundid, projectid, market, stkcode, stkname },
      contract_type: isLoan ? contractType.financing : contractType.securities,
      cash_type: bsflag === f.ZXRQMC ? CashType.PRIVATE_CASH : CashType.NORMAL_CASH,
      ...{ contract_status: contractStatus.no, matchprice: price, matchqty: qty, matchamt: amount, fee },
      ...{
        end_date: loan?.end ?? moved(orderdate, { months: 6 }),
        marginrate: isLoan ? 1 : MARGIN,
        premargin: round(mul(amount, isLoan ? 1 : MARGIN), 2),
      },
      ...{ contract_interest: 0, unrepaid_contract_interest: 0, lastprice: price, stkasset: amount, floatprofit: 0 },
      unrepaid_contract_qty: isLoan ? 0 : qty,
      unrepaid_contract_amt: isLoan ? amount : 0,
      total_unrepaid_contract_amt: isLoan ? add(amount, fee) : 0,
      ...(loan && { loan: loan.compactId }),
    };
    this.contracts.set(contract.kid, contract);
    return contract;
  }

  /** What an account owes of a kind. */
  open(projectid: number, type: string, security?: { market: string; code: string }): Contract[] {
    return [...this.contracts.values()].filter(
      (one) =>
        one.projectid === projectid &&
        one.contract_type === type &&
        one.contract_status !== contractStatus.end &&
        (!security || (one.market === security.market && one.stkcode === security.code)),
    );
  }

  private settle(
    contracts: Contract[],
    field: 'unrepaid_contract_qty' | 'total_unrepaid_contract_amt',
    paid: number,
  ): Contract[] {
    let left = paid;
    const changed: Contract[] = [];
    for (const contract of contracts) {
      if (left <= 0) break;
      const part = Math.min(left, contract[field]);
      left = sub(left, part);
      contract[field] = sub(contract[field], part);
      contract.contract_status = contract[field] ? contractStatus.parts : contractStatus.end;
      changed.push(contract);
    }
    return changed;
  }
}

/** For how many months an account may extend its contracts. Those on ATP have to ask at the counter. */
export const extensionOf = ({ pathtype }: Project) => (pathtype === asset_path_type.ATP ? 0 : 6);

/** Days are numbers like 20261231. */
function moved(day: number, { months = 0, days = 0 }): number {
  const [year, month, date] = [Math.floor(day / 10_000), Math.floor(day / 100) % 100, day % 100];
  return Number(formatDate('yyyyMMdd', new Date(year, month - 1 + months, date + days)));
}

/** Who has bought gains when the price rises, who has sold short when it falls. */
export function worthOf(contract: Contract, lastprice: number): TradeRow {
  const isLoan = contract.contract_type === contractType.financing;
  const qty = isLoan ? Number(contract['matchqty']) : contract.unrepaid_contract_qty;
  const gain = mul(sub(lastprice, Number(contract['matchprice'])), qty, isLoan ? 1 : -1);
  return { lastprice, stkasset: round(mul(lastprice, qty), 2), floatprofit: round(gain, 2) };
}

type Returning = Pick<OrderRow, 'projectid' | 'bsflag' | 'market' | 'stkcode'> & { compact_id_str?: unknown };

export const keptKey = (projectid: number, { market, code }: { market: string; code: string }) =>
  `${projectid}_${market}_${code}`;

/** Their numbers, which one counter gets in a record. Nothing when none are named. */
function namedIn(text: unknown): string[] | undefined {
  if (!text) return undefined;
  const all = textOf(text);
  if (!all.startsWith('{')) return all.split(',');
  const { Designated } = JSON.parse(all) as { Designated?: unknown[] };
  return (Designated ?? []).filter(isRecord).map(({ OpeningSerialNum }) => textOf(OpeningSerialNum));
}
