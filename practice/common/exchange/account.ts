import { add, div, mul, round, sub } from '../../../base/core/common/decimal';
import { buildStkid } from '../../../base/core/common/trade/markets';
import { getCombKeyID, getCombStkKeyID } from '../../../base/core/common/trade/record-keys';
import type { TradeRow } from '../../../base/core/common/trade/row';
import { isETFStkType, isStockOptionStkType } from '../../../base/core/common/trade/security-kinds';
import {
  ftHedgeFlag,
  ftPositionType,
  marketType,
  SchemeStatus,
  StockOptionHoldDirection,
  stkType_const,
} from '../../../base/core/common/vocabulary/codes';
import { cardOf } from '../base-info/accounts';
import { interestBeside, isBond, valuationOf } from '../bonds/terms';
import type { Prices } from '../prices';
import { optionMargin, type Securities, type Security, standardOf } from '../securities';
import type { Project } from '../seed-projects';
import { isUnderlying, lockedOf } from './covers';
import { yuanRate } from './currency';
import { type Deal, isLong, isOfIssuer } from './deals';
import { closesEarlier, isOfFutures, lotsOf, type Part } from './futures';
import { REPO_FACE } from './instr-notes';
import type { HoldingRow } from './rows';
import { heldFor, recount } from './standard-bonds';

const { right, duty, cover } = StockOptionHoldDirection;
const FEE = 0.0003;
const STAMP_DUTY = 0.0005;

/** The money and the holdings of a project. What is frozen is still there, but can't be spent twice. */
export class Account {
  readonly holdings = new Map<string, HoldingRow>();
  /** Names by number. */
  readonly schemes = new Map<number, string>();
  private cash: number;
  /** What the day began with. */
  opening: number;
  private fee = 0;
  private profit = 0;
  /** Borrowed money that isn't paid back. */
  loan = 0;
  private reserved = 0;
  private ordered = 0;
  /** In repos; less than nothing was borrowed. */
  private lent = 0;

  constructor(
    readonly project: Project,
    readonly securities: Securities,
    private readonly prices: Prices,
  ) {
    this.cash = project.cash;
    this.opening = project.cash;
  }

  /** Of the day's start. What a scheme has is a part of the whole. */
  hold(security: Security, qty: number, { schemeid = 0, targetqty = 0, direction = 'B', pledged = 0 } = {}): void {
    const opening = { baseqty: qty, basecost: money(mul(qty, security.close)), targetqty };
    const holding = this.holding(security, direction, { schemeid });
    Object.assign(holding, { stkholdqty: qty, sellable: qty, earlier: qty, costprice: security.close, ...opening });
    if (!pledged) return;
    Object.assign(holding, { impawn_qty: pledged, impawn_out_avl: pledged, sellable: qty - pledged });
    recount(this, security.market);
  }

  /** How much of a security may be sold, or of a short holding bought back: of a scheme what it has itself. */
  sellable(security: Security, direction: string, part: Part = {}): number {
    const holding = this.holdings.get(this.keysOf(security, direction, part).kid);
    const available = holding ? lotsOf(holding, availableOf(holding), part) : 0;
    return part.schemeid
      ? Math.min(available, this.sellable(security, direction, { ...part, schemeid: 0 }))
      : available;
  }

  /** How much can go to an issuer, as a part of a basket or for one: what was bought today, too. */
  deliverable(security: Security, part: Part = {}): number {
    const holding = this.holdings.get(this.keysOf(security, ftPositionType.Long, part).kid);
    if (!holding) return 0;
    const { sellable, settling, received, instrfrozen_qty, orderfrozen_qty, locked } = holding;
    return Math.max(0, sub(add(sellable, settling), received, instrfrozen_qty, orderfrozen_qty, locked));
  }

  /** What changes with a deal: the account's whole holding, and the part of it that belongs to a scheme. */
  holdingsOf(security: Security, direction: string, part: Part): HoldingRow[] {
    const whole = this.holding(security, direction, { ...part, schemeid: 0 });
    return part.schemeid ? [whole, this.holding(security, direction, part)] : [whole];
  }

  holding(security: Security, direction: string, part: Part = {}): HoldingRow {
    const known = this.holdings.get(this.keysOf(security, direction, part).kid);
    if (known) return known;
    const none = this.noHolding(security, direction, part);
    this.holdings.set(none.kid, none);
    return none;
  }

  /** Of something that the account has none of. It isn't in the books. Written out, as it's made for thousands. */
  noHolding(security: Security, direction: string, part: Part = {}): HoldingRow {
    const keys = this.keysOf(security, direction, part);
    const { fundid, projectid, combid, schemeid, market, stkcode, stkid, hedgeflag, secuid, kid } = keys;
    const { stktype, name: stkname } = security;
    const schemename = this.schemes.get(schemeid) ?? '';
    return {
      ...{ fundid, projectid, combid, schemeid, market, stkcode, stkid, direction, hedgeflag, kid },
      ...{ schemename, schemestatus: SchemeStatus.Normal, targetqty: 0, investtype: '0' },
      ...{ stktype, stkname },
      ...{ convertunit: security.multiplier, marginrate: security.margin },
      ...{
        stkholdqty: 0,
        sellable: 0,
        settling: 0,
        redeeming: 0,
        received: 0,
        locked: 0,
        covering: 0,
        earlier: 0,
        earlierfrozen: 0,
        costprice: 0,
        baseqty: 0,
        basecost: 0,
        lastprofit: 0,
      },
      ...{ buyqty: 0, buybal: 0, saleqty: 0, salebal: 0, instrfrozen_qty: 0, orderfrozen_qty: 0 },
      putback: 0,
      ...(secuid && { secuid }),
    };
  }

  keysOf({ market, code: stkcode }: Security, direction: string, { schemeid = 0, hedgeflag, ...part }: Part) {
    const { projectid, fundid } = this.project;
    const stkid = buildStkid(market, stkcode);
    const keys = { fundid, projectid, combid: 0, schemeid, market, stkcode, stkid, direction };
    const own = { ...keys, hedgeflag: String(hedgeflag || ftHedgeFlag.spec) };
    const main = cardOf(projectid, market);
    const secuid = String(part.secuid || main);
    const kid = getCombStkKeyID(own);
    return { ...own, ...(secuid && { secuid }), kid: secuid === main ? kid : `${kid}_${secuid}` };
  }

  /** Gives a scheme another name, or ends it: what it held is the account's own from then on. */
  manageScheme(schemeid: number, name: string, isEnded: boolean): HoldingRow[] {
    const own = [...this.holdings.values()].filter((holding) => holding.schemeid === schemeid);
    if (isEnded) this.schemes.delete(schemeid);
    else this.schemes.set(schemeid, name);
    const change = isEnded ? { schemestatus: SchemeStatus.Delete } : { schemename: name };
    for (const holding of own) Object.assign(holding, change);
    return own;
  }

  get available(): number {
    return sub(this.cash, this.reserved, this.ordered);
  }

  /** Money for instructions that are not ordered yet, and for orders. A negative amount gives it back. */
  freeze(what: 'reserved' | 'ordered', amount: number): void {
    this[what] = money(add(this[what], amount));
  }

  /** What a deal of this size costs at most, fees included. */
  costOf(deal: Deal, security: Security, qty: number, price: number): number {
    // what is allotted is paid for later, but in Beijing
    if (!deal.opens || (deal.kind === 'issue' && security.market !== marketType.NT)) return 0;
    const value = worth(deal, security, qty, price);
    const paid = isWritten(deal, security) ? marginOf(deal, security, qty) : mul(value, security.margin);
    const beside = add(interestFor(deal, security, qty), mul(value, feeOf(security)));
    return money(mul(add(paid, beside), yuanRate(security, true)));
  }

  /** What is bought for an amount: a fund's fee is in it. */
  valueFor({ kind }: Deal, amount: number): number {
    return kind === 'fund' ? div(amount, 1 + FEE) : amount;
  }

  /** Takes or gives shares, without money. They may be sold the same day. */
  move(security: Security, qty: number): void {
    const holding = this.holding(security, ftPositionType.Long);
    if (!holding.stkholdqty) holding.costprice = security.close;
    holding.stkholdqty = add(holding.stkholdqty, qty);
    holding.sellable = add(holding.sellable, qty);
  }

  /** Takes or gives shares of a basket. They may be sold the same day. */
  exchange(security: Security, qty: number): void {
    const holding = this.holding(security, ftPositionType.Long);
    const all = add(holding.stkholdqty, qty);
    if (qty > 0) {
      const cost = add(mul(holding.costprice, holding.stkholdqty), mul(security.close, qty));
      holding.costprice = round(div(cost, all), 4);
    }
    holding.stkholdqty = all;
    if (qty > 0) takeIn(holding, qty);
    else giveOut(holding, -qty);
    this.cash = money(sub(this.cash, mul(security.close, qty)));
  }

  /** Settles a match. Gives what it was worth, and the fee. */
  settle(deal: Deal, security: Security, qty: number, price: number, part: Part = {}): { amount: number; fee: number } {
    const amount = worth(deal, security, qty, price);
    const fee = feeFor(security, amount, !deal.opens);
    const interest = interestFor(deal, security, qty);
    this.fee = money(add(this.fee, fee));
    if (deal.kind === 'repo' || deal.kind === 'lent') {
      this.cash = money(deal.opens ? sub(this.cash, amount, fee) : sub(add(this.cash, amount), fee));
      if (deal.kind === 'repo') this.countRepo(deal, security, qty, amount);
      return { amount, fee };
    }
    const [holding] = this.holdingsOf(security, deal.direction, part) as [HoldingRow];
    const rate = yuanRate(security, deal.side === 'buy');
    // who writes an option gets its price, and leaves a margin until it is bought back
    const margin = isWritten(deal, security) ? marginOf(deal, security, qty) : undefined;
    if (deal.opens) {
      const paid = margin === undefined ? mul(amount, security.margin) : sub(margin, amount);
      this.cash = money(sub(this.cash, mul(add(paid, fee, interest), rate)));
    } else {
      const gain = mul(isLong(deal.direction) ? sub(price, holding.costprice) : sub(holding.costprice, price), qty);
      const profit = money(mul(gain, security.multiplier));
      const paid = mul(holding.costprice, qty, security.multiplier, security.margin);
      const back = margin === undefined ? add(paid, profit) : sub(margin, amount);
      this.profit = money(add(this.profit, profit));
      this.cash = money(add(this.cash, mul(sub(add(back, interest), fee), rate)));
    }
    for (const changed of this.holdingsOf(security, deal.direction, part)) {
      bookInto(changed, deal, security, { qty, price, amount });
      if (!deal.opens && closesEarlier(security.market, part)) changed.earlier = sub(changed.earlier, qty);
      changed.earlier = Math.min(changed.earlier, changed.sellable);
    }
    return { amount, fee };
  }

  private countRepo(deal: Deal, security: Security, qty: number, amount: number): void {
    this.lent = money(deal.opens ? add(this.lent, amount) : sub(this.lent, amount));
    if (deal.opens) return;
    this.takeStandard(heldFor(deal, security), qty);
  }

  private takeStandard(security: Security, qty: number): void {
    const standard = this.holding(security, ftPositionType.Long);
    standard['bzq_rz_qty'] = add(Number(standard['bzq_rz_qty'] ?? 0), qty);
    recount(this, security.market);
  }

  /** The other side of a repo: who has lent gets his money back with interest, who has borrowed his standard bonds. */
  endRepo(
    deal: Deal,
    security: Security,
    { qty, amount, interest }: Record<'qty' | 'amount' | 'interest', number>,
  ): void {
    const way = deal.opens ? 1 : -1;
    this.cash = money(add(this.cash, way * add(amount, interest)));
    this.lent = money(sub(this.lent, way * amount));
    if (!deal.opens) this.takeStandard(heldFor(deal, security), -qty);
  }

  /** `owed` grows by its interest. */
  beginDay(owed: number): void {
    [this.opening, this.loan] = [this.cash, owed];
    [this.fee, this.profit] = [0, 0];
  }

  /** Bonds become shares, which can be sold tomorrow, and a rest of money. */
  convert(
    { bond, qty }: { bond: Security; qty: number },
    { share, shares, price }: { share: Security; shares: number; price: number },
    rest: number,
  ): void {
    this.giveBack(qty, bond);
    const held = this.holding(share, ftPositionType.Long);
    const cost = add(mul(held.costprice, held.stkholdqty), mul(price, shares));
    held.stkholdqty = add(held.stkholdqty, shares);
    held.settling = add(held.settling, shares);
    held.costprice = held.stkholdqty ? round(div(cost, held.stkholdqty), 4) : 0;
    this.cash = money(add(this.cash, rest));
  }

  /** Lends money, or gets it back: then less than nothing. `earned` comes with it. */
  lend(amount: number, earned = 0): void {
    this.cash = money(add(sub(this.cash, amount), earned));
    this.lent = money(add(this.lent, amount));
  }

  /** What it has and owes now: the function that it gives brings it back to that. */
  keep(): () => void {
    const { project: _, securities: __, prices: ___, ...own } = this;
    const kept = structuredClone(own);
    return () => void Object.assign(this, structuredClone(kept));
  }

  /** Corrects the books: securities come, or less than nothing goes. They may be sold the same day. */
  adjust(security: Security, secuid: string, qty: number): HoldingRow {
    const holding = this.holding(security, ftPositionType.Long, { secuid });
    if (!holding.stkholdqty) holding.costprice = security.close;
    holding.stkholdqty = add(holding.stkholdqty, qty);
    holding.sellable = add(holding.sellable, qty);
    return holding;
  }

  /** Nobody sells so many of a holding any more; less than nothing gives them free. */
  freezeHolding(holding: HoldingRow, qty: number): void {
    holding.sellable = sub(holding.sellable, qty);
    holding['frozen_qty'] = add(Number(holding['frozen_qty'] ?? 0), qty);
  }

  /** Money that comes from a bank or another counter. Less than nothing goes there. */
  bring(amount: number): void {
    this.cash = money(add(this.cash, amount));
  }

  /** Money from who lends it. Less than nothing pays it back. */
  borrow(amount: number): void {
    this.cash = money(add(this.cash, amount));
    this.loan = money(add(this.loan, amount));
  }

  /** Pays for what it may have of an issue. */
  payAllotment(security: Security, qty: number): void {
    this.giveBack(qty, security);
    this.cash = money(sub(this.cash, mul(security.close, qty)));
  }

  /** Money that pays off a loan, or securities that go back to who lent them. */
  giveBack(qty: number, security?: Security): void {
    if (!security) return this.borrow(-qty);
    const holding = this.holding(security, ftPositionType.Long);
    holding.stkholdqty = sub(holding.stkholdqty, qty);
    holding.sellable = sub(holding.sellable, qty);
  }

  /** A holding with its value at this moment, or at another price. */
  holdingRow(holding: HoldingRow, at?: number): TradeRow {
    const security = this.securities.get(holding.market, holding.stkcode)!;
    const last = at ?? this.prices.last(security);
    const price = at ?? valuationOf(security)?.net ?? last;
    const value = isStandard(security) ? 0 : money(mul(price, holding.stkholdqty, security.multiplier));
    const sign = isLong(holding.direction) ? 1 : -1;
    const floatprofit = money(mul(sub(price, holding.costprice), holding.stkholdqty, security.multiplier, sign));
    const t0stkavl = availableOf(holding);
    const etf_avl = isETFStkType(security.stktype) ? this.deliverable(security, holding) : undefined;
    return {
      ...toldOf(holding),
      ...(etf_avl !== undefined && { etf_avl, etf_avl_crossmarket: etf_avl }),
      ...(isStockOptionStkType(security.stktype) && this.optionFields(holding, security, t0stkavl)),
      ...(isUnderlying(holding) && shareFields(holding)),
      ...(isOfFutures(security) && lotFields(holding, security, t0stkavl)),
      // nobody quotes what is bought over the counter: the firm says what it is worth
      ...(security.market === marketType.CW && {
        dividend_way: holding['dividend_way'] ?? '0',
        mktvalue: value,
        cost: money(mul(holding.costprice, holding.stkholdqty)),
      }),
      t0stkavl,
      last_price: last,
      mktvalue_price: price,
      stkmktvalue: value,
      floatprofit,
    };
  }

  private optionFields(holding: HoldingRow, security: Security, available: number): TradeRow {
    const { direction, stkholdqty, costprice, lastprofit } = holding;
    const margin = direction === duty ? marginOf(holding, security, stkholdqty) : 0;
    const opt_hedge_amount = direction === right ? this.exercisable(security) : available;
    return { opt_hedge_amount, optcomb_used_amount: 0, margin, buyavgprice: costprice, income_balance: lastprofit };
  }

  /** What was bought of an option and isn't owed to others. */
  exercisable(security: Security): number {
    const owed = this.holdings.get(this.keysOf(security, duty, {}).kid)?.stkholdqty ?? 0;
    return Math.max(0, sub(this.sellable(security, right), owed));
  }

  /** Bonds count as an independent office values them, everything else as it is traded. */
  private worthOf(security: Security): number {
    return valuationOf(security)?.net ?? this.prices.last(security);
  }

  /** What each whole holding is worth, in yuan and cents. */
  *worths(): Iterable<readonly [Security, number]> {
    for (const { market, stkcode, stkholdqty, direction, schemeid } of this.holdings.values()) {
      const security = this.securities.get(market, stkcode)!;
      if (schemeid || isStandard(security)) continue;
      const worth = this.worthOf(security) * stkholdqty * security.multiplier * yuanRate(security, false);
      const isOwed = isWritten({ direction }, security);
      yield [security, money(isOwed ? marginOf({ direction }, security, stkholdqty) - worth : worth)];
    }
  }

  private marketValue(): number {
    let value = 0;
    for (const [, worth] of this.worths()) value = add(value, worth);
    return value;
  }

  /** What was left for open lots, and what they have gained since. */
  private lots(): { margin: number; gain: number } {
    const sum = { margin: 0, gain: 0 };
    if (this.project.busiflag !== '1') return sum;
    for (const { market, stkcode, stkholdqty, costprice, direction, schemeid } of this.holdings.values()) {
      const security = this.securities.get(market, stkcode)!;
      if (schemeid || !isOfFutures(security)) continue;
      const units = mul(stkholdqty, security.multiplier);
      const risen = mul(sub(this.prices.last(security), costprice), units);
      sum.margin = money(add(sum.margin, mul(costprice, units, security.margin)));
      sum.gain = money(add(sum.gain, isLong(direction) ? risen : -risen));
    }
    return sum;
  }

  assetRow(): TradeRow {
    const { fundid, projectid, busiflag, flowtype } = this.project;
    const stkasset = this.marketValue();
    const { margin: ftmargin, gain } = this.lots();
    const netasset = money(add(this.cash, this.lent, busiflag === '1' ? add(ftmargin, gain) : stkasset));
    const forInstructions = this.available;
    const forOrders = money(sub(this.cash, this.ordered));
    return {
      kid: getCombKeyID({ fundid, projectid, combid: 0 }),
      ...{ fundid, projectid, combid: 0, busiflag, flowtype, defaultflag: '1', basebal: this.opening },
      ...{ t0insassetavl: forInstructions, t1insassetavl: forInstructions, t2insassetavl: forInstructions },
      ...{ t0trdassetavl: forOrders, t1trdassetavl: forOrders, t2trdassetavl: forOrders },
      ...{ fee: this.fee, matchprofit: this.profit, td_profit: this.profit, ftmargin },
      ...{ netasset, fullasset: netasset, stkasset, dyna_market_value: stkasset, long_mktvalue: stkasset },
      ...{ ext_fund_balance: this.cash, ext_currentbal: this.cash, ext_fetch_balance: forInstructions },
      ...{ ext_frozen_balance: money(add(this.reserved, this.ordered)) },
      ...(busiflag === '3' && creditFields(forInstructions, this.loan)),
      ...(busiflag === '5' && { credit_enable_margin: forInstructions }),
    };
  }
}

function bookInto(
  holding: HoldingRow,
  deal: Deal,
  security: Security,
  { qty, price, amount }: { qty: number; price: number; amount: number },
): void {
  if (deal.opens) {
    const all = add(holding.stkholdqty, qty);
    const cost = add(mul(holding.costprice, holding.stkholdqty), mul(price, qty));
    holding.costprice = round(div(cost, all), 4);
    holding.stkholdqty = all;
    const from = security.sameDay ? 'sellable' : 'settling';
    if (isOfIssuer(deal, security)) takeIn(holding, qty);
    else holding[from] = add(holding[from], qty);
  } else {
    const gain = mul(isLong(deal.direction) ? sub(price, holding.costprice) : sub(holding.costprice, price), qty);
    holding.stkholdqty = sub(holding.stkholdqty, qty);
    if (isOfIssuer(deal, security)) giveOut(holding, qty);
    else {
      holding.sellable = sub(holding.sellable, qty);
      holding.received = Math.max(0, sub(holding.received, qty));
    }
    holding.lastprofit = money(add(holding.lastprofit, money(mul(gain, security.multiplier))));
  }
  const [count, total] = deal.side === 'buy' ? (['buyqty', 'buybal'] as const) : (['saleqty', 'salebal'] as const);
  holding[count] = add(holding[count], qty);
  holding[total] = money(add(holding[total], amount));
}

function takeIn(holding: HoldingRow, qty: number): void {
  holding.sellable = add(holding.sellable, qty);
  holding.received = add(holding.received, qty);
}

/** What was bought today goes first: nothing else can be done with it before tomorrow. */
function giveOut(holding: HoldingRow, qty: number): void {
  const ofToday = Math.min(holding.settling, qty);
  holding.settling = sub(holding.settling, ofToday);
  holding.sellable = sub(holding.sellable, sub(qty, ofToday));
}

function availableOf({ sellable, settling, redeeming, instrfrozen_qty, orderfrozen_qty, locked }: HoldingRow): number {
  const frozen = sub(add(instrfrozen_qty, orderfrozen_qty), Math.min(redeeming, settling));
  return sub(sellable, frozen, locked);
}

/** Of futures: the lots of earlier days, and what the exchange keeps for all. */
function lotFields(holding: HoldingRow, { multiplier, margin }: Security, available: number): TradeRow {
  const { earlier, earlierfrozen, costprice, stkholdqty } = holding;
  return {
    t0stkavl_ft_yd_qty: Math.min(sub(earlier, earlierfrozen), available),
    ftmargin: money(mul(costprice, stkholdqty, multiplier, margin)),
  };
}

function shareFields(holding: HoldingRow): TradeRow {
  const { lockable, unlockable } = lockedOf(holding);
  return { enable_lock_amount: lockable, enable_unlock_amount: unlockable };
}

/** A margin account may owe as much as it has. */
function creditFields(available: number, loan: number): TradeRow {
  const margin = money(Math.max(0, sub(available, loan)));
  const quota = { fin_enable_quota: margin, slo_enable_quota: margin, ext_total_max_quota: available };
  const balances = {
    ...{ assure_enbuy_balance: available, fin_enbuy_balance: available },
    ...{ fin_enrepaid_balance: available, slo_enrepaid_balance: available },
  };
  return { credit_enable_margin: margin, ...balances, ...quota };
}

/** The margin of an option, and what is added to it. */
const WRITTEN_RATE = 1.25;

function isWritten({ direction }: Pick<Deal, 'direction'>, { stktype }: Security): boolean {
  return isStockOptionStkType(stktype) && !isLong(direction);
}

/** Calls that are covered need none. */
function marginOf({ direction }: Pick<Deal, 'direction'>, security: Security, qty: number): number {
  return direction === cover ? 0 : mul(optionMargin(security), WRITTEN_RATE, qty);
}

/** A repo's price is its interest. What is lent is the face value. */
function worth({ kind }: Deal, { multiplier }: Security, qty: number, price: number): number {
  return money(kind === 'repo' ? mul(qty, REPO_FACE) : mul(price, qty, multiplier));
}

/** Says what bonds in pledge are good for, and is worth nothing besides. */
const isStandard = (security: Security) => security === standardOf(security.market);

/** Bonds cost none. */
const feeOf = (security: Security) => (isBond(security) ? 0 : FEE);

/** Who gives shares pays a duty too. */
export function feeFor(security: Security, amount: number, isGiven: boolean): number {
  const duty = isGiven && security.stktype === stkType_const.gp ? STAMP_DUTY : 0;
  return money(mul(amount, add(feeOf(security), duty)));
}

/** Goes with a bond to whoever buys it. */
const interestFor = ({ kind }: Deal, security: Security, qty: number) =>
  kind === 'trade' || kind === 'agreed' ? money(mul(interestBeside(security), qty)) : 0;

export function money(amount: number): number {
  return round(amount, 2);
}

/** What only the firm's own books say. */
const untold = new Set<string>([
  ...['sellable', 'settling', 'redeeming', 'received', 'earlier', 'earlierfrozen', 'locked', 'covering', 'putback'],
]);

/** Name by name: V8 makes a slow table of what is left of a record, and a login brings thousands of holdings. */
function toldOf(holding: HoldingRow): TradeRow {
  const row: TradeRow = {};
  for (const name in holding) if (!untold.has(name)) row[name] = holding[name];
  return row;
}
