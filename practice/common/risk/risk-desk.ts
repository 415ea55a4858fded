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
  private readonly instrs = new Map<number, InstrRow[]>();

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
    const count = { value: 0, effect: 0 };
    for (const factor of risk_param) {
      const part = this.count(risk_info.risk_type as RuleType, factor, asked, projects, look);
      const sign = paramIn(factor, factorKey.direction) === '-1' ? -1 : 1;
      count.value = add(count.value, mul(sign, part.value));
      count.effect += sign * part.effect;
    }
    if (!count.effect) return undefined;
    const code = denominatorCodeOf(rule);
    const isOfAccount = code === denominator.B.account;
    const nets = code ? (isOfAccount ? [asked.projectid] : projects).map((id) => look.netOf(id)) : [];
    const base = code ? add(0, ...nets) : 1;
    // who has nothing can't have a part of it
    const value = base > 0 ? div(count.value, base) : count.value > 0 ? Infinity : 0;
    // an order that brings a value back to where it belongs isn't held up
    const isMeant = ({ compare_direction }: RiskStep) => comparisonOf(compare_direction)!.isUp === count.effect > 0;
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
      ...{ molecular: count.value, denominator: base },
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

  /**
   * What a factor comes to with the order, and whether that raises it (1), lowers it (-1) or leaves it as it is (0): a rule adds
   * up all of its factors, also those that the order isn't about.
   */
  private count(
    type: RuleType,
    factor: RiskParam,
    asked: Asked,
    projects: readonly number[],
    look: RiskLook,
  ): { value: number; effect: number } {
    const classSno = classOf(factor);
    const isIn = this.classes.has(classSno, asked.security);
    const isAlone = paramIn(factor, factorKey.summary) === '1';
    if (isAlone && !isIn) return { value: 0, effect: 0 };
    const isMeant = (security: Security) =>
      isAlone ? security === asked.security : this.classes.has(classSno, security);
    const name = isAlone ? `${asked.security.market}${asked.security.code}` : `#${classSno}`;
    if (type === 'A') return this.heldWith(asked, projects, look, name, isMeant);
    const isAbout = isIn && isOfSide(factor, asked.bsflag) && isBy(factor, asked.uid, asked.uid);
    const code = paramIn(factor, factorKey.indicator[type]);
    const isQuantity = code === indicator.singleQuantity || code === indicator.orderQuantity;
    const own = !isAbout ? 0 : isQuantity ? asked.qty : asked.amount;
    const earlier = type === 'F' ? this.ordered(factor, asked, projects, look, isMeant, isQuantity) : 0;
    return { value: add(own, earlier), effect: isAbout ? 1 : 0 };
  }

  /** Of all accounts, with what is still to be bought; an order that gives something back is held against what is left. */
  private heldWith(
    { bsflag, amount, security, instr: own, standing = 0 }: Asked,
    projects: readonly number[],
    look: RiskLook,
    name: string,
    isMeant: (security: Security) => boolean,
  ): { value: number; effect: number } {
    const deal = dealOf(bsflag)!;
    if (!['trade', 'agreed', 'fund', 'lent'].includes(deal.kind)) return { value: 0, effect: 0 };
    const sign = deal.opens ? 1 : -1;
    const effect = isMeant(security) ? sign : 0;
    let value = mul(effect, amount);
    for (const projectid of projects) {
      value = add(value, look.worthOf(projectid, name, isMeant));
      for (const instr of this.instrs.get(projectid) ?? []) {
        const left = sub(instr === own ? standing : instr.instrqty, instr.matchqty);
        if (!(left > 0) || !isWanted(instr)) continue;
        const other = this.host.securities.get(instr.market, instr.stkcode);
        if (!other || !isMeant(other) || dealOf(instr.bsflag)?.opens !== deal.opens) continue;
        const rest = mul(Number(instr['instramt']), div(left, instr.instrqty));
        value = add(value, mul(sign, inYuan(rest, other)));
      }
    }
    for (const other of look.before) {
      const isSame = projects.includes(other.projectid) && isMeant(other.security);
      if (isSame && dealOf(other.bsflag)?.opens === deal.opens) value = add(value, mul(sign, other.amount));
    }
    return { value, effect };
  }

  /** What was ordered before, in the time that counts. */
  private ordered(
    factor: RiskParam,
    { uid, instr: own, standing = 0 }: Asked,
    projects: readonly number[],
    look: RiskLook,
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
