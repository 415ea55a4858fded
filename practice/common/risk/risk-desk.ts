import { add, div, mul, sub } from '../../../base/core/common/decimal';
import type { TradeRow } from '../../../base/core/common/trade/row';
import { riskDetailAction, riskLevel } from '../../../base/core/common/vocabulary/codes';
import {
  comparisonOf,
  FOR_ALL,
  paramIn,
  type RiskParam,
  type RiskRule,
  type RiskStep,
  type RuleType,
  riskScope,
} from '../../../base/risk/common/rule';
import { daysLater } from '../agreements/interest';
import type { Account } from '../exchange/account';
import type { Admission } from '../exchange/admission';
import type { Books, ExchangeHost } from '../exchange/books';
import { isLocking } from '../exchange/covers';
import { yuanRate } from '../exchange/currency';
import { dealOf, isRepayment } from '../exchange/deals';
import { isWanted, money } from '../exchange/instr-notes';
import { isPledge } from '../exchange/pledges';
import { isAnswer } from '../exchange/releases';
import type { InstrLine, InstrRow, Trader } from '../exchange/rows';
import { isTransfer } from '../exchange/transfers';
import { Issuers } from '../issuers';
import type { Security } from '../securities';
import { StockClasses } from './classes';
import { denominator, factorKey, indicator } from './factors';
import { denominatorCodeOf, RiskRules } from './rules';

// Holds orders against the firm's rules: in the trial before an order, when one comes, and when an instruction is ordered later.
// Every time it is the same rule, and the same books.

const { logRecord, warn, ban } = riskDetailAction;

/** What one rule says of an order. */
export interface RuleResult {
  readonly risk_id: number;
  readonly name: string;
  /** As logs have it: a list, a part or a value. */
  readonly calc_type: string;
  readonly calc_value: string;
  readonly ctrl_value: string;
  readonly molecular: number;
  readonly denominator: number;
  /** As `riskDetailAction` has it. */
  readonly action: string;
  readonly summary: string;
}

/** What all rules said of a line when it was placed. */
export interface RiskCheck {
  readonly line: InstrLine;
  readonly security: Security;
  readonly user: Trader;
  readonly results: readonly RuleResult[];
  /** As 20261231 and 93000. */
  readonly date: number;
  readonly time: number;
}

/** An order as rules see it. */
interface Asked {
  readonly projectid: number;
  readonly security: Security;
  readonly bsflag: string;
  readonly qty: number;
  /** In yuan. */
  readonly amount: number;
  readonly uid: number;
  /** It stands in the books already, and so much of it stays ordered besides. */
  readonly instr?: InstrRow | undefined;
  readonly standing?: number;
}

/** Whose orders are counted for a factor, and what the new one does to it (`own`). */
interface Counting {
  readonly projects: readonly number[];
  readonly look: RiskLook;
  readonly own: number;
  /** Whether open orders count that raise it (1), or those that lower it (-1). */
  readonly way: number;
}

type PastInstrs = (asked: { ids: readonly number[]; begin: number; end: number }) => readonly TradeRow[];

/**
 * What one event has to do with: accounts are valued once for all orders of a basket, and what passed a trial counts for those
 * behind it.
 */
export class RiskLook {
  readonly before: Asked[] = [];
  private readonly worths = new Map<number, readonly (readonly [Security, number])[]>();
  private readonly parts = new Map<string, number>();
  private readonly nets = new Map<number, number>();

  constructor(private readonly accounts: ReadonlyMap<number, Account>) {}

  /** What an account holds of some securities is worth. `name` says which these are. */
  worthOf(projectid: number, name: string, isMeant: (security: Security) => boolean): number {
    return kept(this.parts, `${projectid}:${name}`, () => {
      const all = kept(this.worths, projectid, () => [...this.accounts.get(projectid)!.worths()]);
      return all.reduce((sum, [held, worth]) => (isMeant(held) ? add(sum, worth) : sum), 0);
    });
  }

  netOf(projectid: number): number {
    return kept(this.nets, projectid, () => Number(this.accounts.get(projectid)!.assetRow()['netasset']));
  }
}

export class RiskDesk {
  readonly issuers: Issuers;
  readonly classes: StockClasses;
  readonly rules: RiskRules;
  /** The oldest first. They stay when a day ends. */
  readonly checks: RiskCheck[] = [];
  /** Instructions of days that have ended. */
  past: PastInstrs = () => [];
  private readonly products = new Map<number, number[]>();
  /** Today's, by their accounts. */
  readonly instrs = new Map<number, InstrRow[]>();

  constructor(
    private readonly host: Pick<ExchangeHost, 'securities' | 'prices' | 'projects'>,
    private readonly books: Pick<Books, 'accounts' | 'moment'>,
    private readonly admission: Pick<Admission, 'qtyOf'>,
  ) {
    this.issuers = new Issuers(host.securities);
    this.classes = new StockClasses(host.securities, this.issuers);
    this.rules = new RiskRules(this.classes);
    for (const { fundid, projectid } of host.projects) kept(this.products, fundid, () => []).push(projectid);
  }

  look(): RiskLook {
    return new RiskLook(this.books.accounts);
  }

  /** An instruction counts from now on. */
  note(instr: InstrRow): void {
    kept(this.instrs, instr.projectid, () => []).push(instr);
  }

  beginDay(): void {
    this.instrs.clear();
  }

  /** What the rules say of a line before it is placed. One that can't be placed for other reasons doesn't count for the next. */
  tryLine(line: InstrLine, { uid }: Pick<Trader, 'uid'>, look = this.look(), isFit = true): RuleResult[] {
    const asked = this.askedOf(line, uid);
    if (!asked) return [];
    const results = this.resultsOf(asked, look);
    if (isFit && !bannedBy(results)) look.before.push(asked);
    return results;
  }

  /** The same of one that is placed now, and writes it down. Gives why it can't be, or ''. */
  holdLine(line: InstrLine, user: Trader, look: RiskLook): string {
    const asked = this.askedOf(line, user.uid);
    if (!asked) return '';
    const results = this.resultsOf(asked, look);
    const { security } = asked;
    const amount = this.amountOf(line, security);
    this.checks.push({ line: { ...line, amount }, security, user, results, ...this.books.moment() });
    return bannedBy(results);
  }

  /** Why a part of an instruction can't be ordered now, or ''. So much of it stays ordered besides, or is done. */
  holdInstr(instr: InstrRow, qty: number, price: number, { uid }: Trader, standing: number): string {
    const { projectid, bsflag, market, stkcode } = instr;
    const security = this.host.securities.get(market, stkcode);
    if (!security) return '';
    const amount = inYuan(money(price || instr.instrprice, qty, security, bsflag), security);
    return bannedBy(this.resultsOf({ projectid, security, bsflag, qty, amount, uid, instr, standing }, this.look()));
  }

  private askedOf(line: InstrLine, uid: number): Asked | undefined {
    const { projectid, market, stkcode, bsflag } = line;
    const security = this.host.securities.get(market, stkcode);
    const account = this.books.accounts.get(projectid);
    // what moves between accounts, is pledged, locked or given back is no trade, nor is a no to somebody else's
    const isTrade =
      dealOf(bsflag) && ![isTransfer, isPledge, isLocking, isRepayment, isAnswer].some((is) => is(bsflag));
    if (!security || !isTrade || !account) return undefined;
    const qty = this.admission.qtyOf(line, account, security, dealOf(bsflag)!);
    const amount = inYuan(this.amountOf(line, security), security);
    return { projectid, security, bsflag, qty, amount, uid };
  }

  /**
   * An order without a price counts at the last one. Who orders a quantity pays for it, whatever he says besides; only contracts
   * have an amount of their own.
   */
  private amountOf({ amount, price, qty, bsflag }: InstrLine, security: Security): number {
    const isOwn = !qty || dealOf(bsflag)?.kind === 'contract';
    return (isOwn && amount) || money(price || this.host.prices.quote(security).last, qty, security, bsflag);
  }

  private resultsOf(asked: Asked, look: RiskLook): RuleResult[] {
    return this.rules.active().flatMap((rule) => this.resultOf(rule, asked, look) ?? []);
  }

  /** Nothing for an order that a rule isn't about. */
  private resultOf(rule: RiskRule, asked: Asked, look: RiskLook): RuleResult | undefined {
    const { fundid } = this.books.accounts.get(asked.projectid)!.project;
    const { ctrl_fund_pro, ctrl_onoff } = rule.risk_account_ctrl_param;
    const funds = ctrl_fund_pro === FOR_ALL ? undefined : ctrl_fund_pro.split(',').map(Number);
    if (funds && !funds.includes(fundid)) return undefined;
    const isJoint = ctrl_onoff === riskScope.joint;
    const counted = isJoint ? (funds ?? [...this.products.keys()]) : [fundid];
    const projects = counted.flatMap((fund) => this.products.get(fund) ?? []);
    if (!this.isInForce(rule, projects, look)) return undefined;
    const { risk_id, risk_info, risk_ctrl, risk_param } = rule;
    const name = risk_info.summary;
    if (risk_info.risk_type === 'I') {
      const lists = risk_param.filter((factor) => isOfSide(factor, asked.bsflag));
      const isWhite = paramIn(risk_param[0]!, factorKey.indicator.I) === indicator.whitelist;
      const found = lists.find((factor) => this.classes.has(classOf(factor), asked.security));
      // several white lists are one: who is on any of them may pass
      const isHit = isWhite ? lists.length > 0 && !found : found !== undefined;
      const [step] = risk_ctrl;
      const named = found ? [found] : lists;
      const className = named.map((factor) => this.classes.get(classOf(factor))?.class_name ?? '').join('、');
      const where = `${asked.security.code}${isWhite ? '不在' : '在'}${className}中`;
      return {
        ...{ risk_id, name, calc_type: '1', calc_value: isHit ? '1' : '0', ctrl_value: '0' },
        ...{ molecular: isHit ? 1 : 0, denominator: 1, action: isHit && step ? String(step.action) : logRecord },
        summary: isHit && step ? `${where}，${step.action === Number(ban) ? '禁止交易' : '预警'}` : '',
      };
    }
    const type = risk_info.risk_type as RuleType;
    const parts = risk_param.map((factor) => ({
      ...{ factor, sign: paramIn(factor, factorKey.direction) === '-1' ? -1 : 1 },
      effect: this.effectOf(type, factor, asked),
    }));
    const effect = parts.reduce((sum, part) => sum + part.sign * part.effect, 0);
    if (!effect) return undefined;
    // nobody knows whether open orders will be filled: those count that push the value the same way
    const wayOf = (sign: number) => (effect > 0 ? sign : -sign);
    const total = parts.reduce(
      (sum, { factor, sign, effect: own }) =>
        add(sum, mul(sign, this.count(type, factor, asked, { projects, look, own, way: wayOf(sign) }))),
      0,
    );
    const code = denominatorCodeOf(rule);
    const isOfAccount = code === denominator.B.account;
    const nets = code ? (isOfAccount ? [asked.projectid] : projects).map((id) => look.netOf(id)) : [];
    const base = code ? add(0, ...nets) : 1;
    // who has nothing can't have a part of it
    const value = base > 0 ? div(total, base) : total > 0 ? Infinity : 0;
    // an order that brings a value back to where it belongs isn't held up; one that is measured alone may be too small as well
    const isAlone = type === 'B' || risk_param.every((factor) => paramIn(factor, factorKey.period) === '0');
    const isMeant = ({ compare_direction }: RiskStep) =>
      isAlone || comparisonOf(compare_direction)!.isUp === effect > 0;
    const reached = risk_ctrl.filter(
      (step) => isMeant(step) && comparisonOf(step.compare_direction)!.isReached(value, step.ctrl_value),
    );
    const step = reached.find(({ action }) => String(action) === ban) ?? reached[0];
    const text = (one: number) => (code ? (one === Infinity ? '-' : `${(one * 100).toFixed(2)}%`) : String(one));
    const limit = step ?? risk_ctrl.find(isMeant) ?? risk_ctrl[0]!;
    const way = comparisonOf(limit.compare_direction)!.isUp ? '超过' : '低于';
    const action = step ? String(step.action) : logRecord;
    const [calc_value, ctrl_value] = [text(value), text(limit.ctrl_value)];
    return {
      ...{ risk_id, name, calc_type: code ? '2' : '3', calc_value, ctrl_value, action },
      ...{ molecular: total, denominator: base },
      summary: step ? `${name}${calc_value}，${way}${action === ban ? '禁止' : '预警'}值${ctrl_value}` : '',
    };
  }

  private isInForce({ risk_condition: c }: RiskRule, projects: readonly number[], look: RiskLook): boolean {
    const { date, time } = this.books.moment();
    if ((c.effect_begindate && date < c.effect_begindate) || (c.effect_enddate && date > c.effect_enddate))
      return false;
    if (time < c.effect_begintime || (c.effect_endtime && time > c.effect_endtime)) return false;
    if (!c.action_condition) return true;
    const paidIn = projects.map((id) => this.books.accounts.get(id)!.project.cash);
    const unit = div(add(0, ...projects.map((id) => look.netOf(id))), add(0, ...paidIn));
    const { action_minvalue: least, action_sign1, action_maxvalue: most, action_sign2 } = c;
    const isBelow = (one: number, other: number, sign: string) => (sign === '<' ? one < other : one <= other);
    return (
      (!least || isBelow(Number(least), unit, action_sign1)) && (!most || isBelow(unit, Number(most), action_sign2))
    );
  }

  /** Whether an order raises a factor (1), lowers it (-1) or leaves it as it is. */
  private effectOf(type: RuleType, factor: RiskParam, { security, bsflag, uid }: Asked): number {
    if (!this.classes.has(classOf(factor), security)) return 0;
    if (type !== 'A') return isOfSide(factor, bsflag) && isBy(factor, uid, uid) ? 1 : 0;
    const { kind, opens } = dealOf(bsflag)!;
    return ['trade', 'agreed', 'fund', 'lent'].includes(kind) ? (opens ? 1 : -1) : 0;
  }

  /** What a factor comes to with the order: a rule adds up all of its factors, also those that the order isn't about. */
  private count(type: RuleType, factor: RiskParam, asked: Asked, counting: Counting): number {
    const { security, qty, amount, instr } = asked;
    const classSno = classOf(factor);
    const isAlone = paramIn(factor, factorKey.summary) === '1';
    if (isAlone && !this.classes.has(classSno, security)) return 0;
    const isMeant = (other: Security) => (isAlone ? other === security : this.classes.has(classSno, other));
    if (type === 'A') {
      const name = isAlone ? `${security.market}${security.code}` : `#${classSno}`;
      return add(mul(counting.own, amount), this.held(asked, counting, name, isMeant));
    }
    const code = paramIn(factor, factorKey.indicator[type]);
    const isQuantity = code === indicator.singleQuantity || code === indicator.orderQuantity;
    const earlier = type === 'F' ? this.ordered(factor, asked, counting, isMeant, isQuantity) : 0;
    // a part of an instruction isn't measured alone: the rest of one that was large enough may go out, too
    const whole = instr && (type === 'B' || this.periodOf(factor) === undefined) ? div(instr.instrqty, qty) : 1;
    return add(mul(counting.own, whole, isQuantity ? qty : amount), earlier);
  }

  /** Of all accounts, with what is still to be bought (`way` 1) or to be given back (-1). */
  private held(
    { instr: own, standing = 0 }: Asked,
    { projects, look, way }: Counting,
    name: string,
    isMeant: (security: Security) => boolean,
  ): number {
    const isSameWay = (bsflag: string) => dealOf(bsflag)?.opens === way > 0;
    let value = 0;
    for (const projectid of projects) {
      value = add(value, look.worthOf(projectid, name, isMeant));
      for (const instr of this.instrs.get(projectid) ?? []) {
        const left = sub(instr === own ? standing : instr.instrqty, instr.matchqty);
        if (!(left > 0) || !isWanted(instr) || !isSameWay(instr.bsflag)) continue;
        const security = this.host.securities.get(instr.market, instr.stkcode);
        if (!security || !isMeant(security)) continue;
        const rest = mul(Number(instr['instramt']), div(left, instr.instrqty));
        value = add(value, mul(way, inYuan(rest, security)));
      }
    }
    for (const { projectid, security, bsflag, amount } of look.before) {
      const isSame = projects.includes(projectid) && isMeant(security) && isSameWay(bsflag);
      if (isSame) value = add(value, mul(way, amount));
    }
    return value;
  }

  /** What was ordered before, in the time that counts. */
  private ordered(
    factor: RiskParam,
    { uid, instr: own, standing = 0 }: Asked,
    { projects, look }: Counting,
    isMeant: (security: Security) => boolean,
    isQuantity: boolean,
  ): number {
    const begin = this.periodOf(factor);
    if (!begin) return 0;
    const { date } = this.books.moment();
    const today = projects.flatMap((projectid) => this.instrs.get(projectid) ?? []);
    const before = begin < date ? this.past({ ids: projects, begin, end: daysLater(date, -1) }) : [];
    let sum = 0;
    for (const instr of [...today, ...before]) {
      const security = this.host.securities.get(String(instr['market']), String(instr['stkcode']));
      if (!security || !isMeant(security) || !isOfSide(factor, String(instr['bsflag']))) continue;
      if (!isBy(factor, instr['directoperid'], uid)) continue;
      // of what was taken back only what was done by then
      const [all, done] = isQuantity ? ['instrqty', 'matchqty'] : ['instramt', 'matchamt'];
      const whole = Number(instr[isWanted(instr as InstrRow) ? all! : done!]);
      const counted = instr === own ? mul(whole, div(standing, own.instrqty)) : whole;
      sum = add(sum, isQuantity ? counted : inYuan(counted, security));
    }
    for (const other of look.before) {
      const isSame = projects.includes(other.projectid) && isMeant(other.security) && isOfSide(factor, other.bsflag);
      if (isSame && isBy(factor, other.uid, uid)) sum = add(sum, isQuantity ? other.qty : other.amount);
    }
    return sum;
  }

  /** The first day that counts besides the order itself, or nothing. */
  private periodOf(factor: RiskParam): number | undefined {
    const { date } = this.books.moment();
    const [period, days, from, to] = [factorKey.period, factorKey.lastDays, factorKey.fromDay, factorKey.toDay].map(
      (key) => Number(paramIn(factor, key)),
    ) as [number, number, number, number];
    if (period === 1) return date;
    if (period === 2) return daysLater(date, 1 - days);
    const day = date % 100;
    return period === 3 && day >= from && day <= to ? date - day + from : undefined;
  }
}

/** Why the rules don't let an order pass, or ''. */
export function bannedBy(results: readonly RuleResult[]): string {
  const banned = results.find(({ action }) => action === ban);
  return banned ? `风控禁止：${banned.summary}` : '';
}

/** As a trial tells it. */
export function trialOf(results: readonly RuleResult[]): { summary: TradeRow; details: TradeRow[] } {
  const told = results.filter(({ action }) => action === ban || action === warn);
  const details = told.map(({ name, calc_type: _, ...result }) => ({ ...result, detail_name: name, expr_json: '' }));
  const result = bannedBy(told) ? riskLevel.ban : told.length ? riskLevel.warn : riskLevel.pass;
  return { summary: { result, warncount: told.length, summary: told[0]?.summary ?? '' }, details };
}

const classOf = (factor: RiskParam) => Number(paramIn(factor, factorKey.stockClass));

const inYuan = (amount: number, security: Security) => mul(amount, yuanRate(security, true));

function isOfSide(factor: RiskParam, bsflag: string): boolean {
  const side = paramIn(factor, factorKey.side);
  return !side || side === FOR_ALL || side === (dealOf(bsflag)?.side === 'buy' ? 'B' : 'S');
}

/** Whether what `by` has ordered counts when `uid` orders something. Nobody knows who did what before the firm began. */
function isBy(factor: RiskParam, by: unknown, uid: number): boolean {
  const persons = paramIn(factor, factorKey.persons) || FOR_ALL;
  const isMeant = persons === FOR_ALL || persons.split(',').includes(String(by));
  return isMeant && (paramIn(factor, factorKey.personsWay) !== '2' || Number(by) === uid);
}

function kept<K, V>(map: Map<K, V>, key: K, make: () => V): V {
  const known = map.get(key);
  if (known !== undefined) return known;
  const made = make();
  map.set(key, made);
  return made;
}
