/*
 * Takes orders from the moment an instruction sends them until they are matched, withdrawn or
 * thrown out. Sending records the order and either marks it as waste at once or adds it to the
 * waiting set, which the regular matching, the day's end and callers with an agreed deal work
 * through. Price matches, fund confirmations, exercises and fulfilled agreements meet in one
 * settling step that moves account, credit book, order and instruction together. Withdrawing hands
 * the unmatched rest back to the instruction, and rejecting builds on that. Order and instruction
 * are shared mutable rows joined by instrkid, so their quantities must change in step.
 */
import { add, div, mul, round, sub } from '../../../base/core/common/decimal';
import { isRepoTrade } from '../../../base/core/common/trade/flags';
import { getMatchKeyID, getOrderKeyID } from '../../../base/core/common/trade/record-keys';
import type { TradeRow } from '../../../base/core/common/trade/row';
import { isETFStkType } from '../../../base/core/common/trade/security-kinds';
import {
  confirm_status_const as confirmed,
  last_order_flag_const,
  MatchExcuteStatus,
  match_type_const,
  order_exec_status_const,
  order_status_const as orderStatus,
} from '../../../base/core/common/vocabulary/codes';
import { bsFlagConst } from '../../../base/core/common/vocabulary/trade-types';
import { cardOf, counterNumberOf } from '../base-info/accounts';
import { describedFlags } from '../described-businesses';
import { isListedFund, offerOf } from '../funds';
import type { Security } from '../securities';
import type { Books, ExchangeHost } from './books';
import type { Contract } from './credit';
import { type Deal, dealOf, isOfHolding, isOfIssuer } from './deals';
import { exchangeBasket, lackingShares } from './fund-shares';
import { closesEarlier } from './futures';
import { agreedTermsOf, money, pick } from './instr-notes';
import { exercisedFor } from './next-day';
import { repoContractOf } from './repo-contracts';
import type { InstrRow, OrderRow, Trader } from './rows';
import { heldFor } from './standard-bonds';

// The orders in the market: they wait until the price comes to them, and are matched there.

/** Who buys a fund for an amount has ordered that, whatever whole units it comes to. */
const orderedFor = (instr: InstrRow, qty: number, price: number, security: Security): unknown =>
  dealOf(instr.bsflag)?.kind === 'fund' && qty === instr.instrqty
    ? instr['instramt']
    : money(price, qty, security, instr.bsflag);

/** These wait for somebody who agrees, or for the day's end. */
const kept = new Set<Deal['kind']>(['agreed', 'request', 'exercise', 'contract', 'issue']);

/**
 * What an instruction asks for is split in three. With 1000 instructed, 400 ordered and 100 of
 * those matched, 600 are reserved for the instruction, 300 are frozen for the order and 100 are
 * settled. Each change of orderqty or matchqty therefore comes with a call of reserve or freeze,
 * or the account keeps too much or too little.
 */
export class Floor {
  /**
   * Holds the same row objects as the order book, not copies. Loops here settle and withdraw while
   * they walk it, which a Set allows: a deleted entry is not visited again, and the rest still get
   * their turn.
   */
  private readonly waiting = new Set<OrderRow>();
  /** Instructions for more than the account has, taken all the same. Nothing is kept for them but for their orders. */
  readonly uncovered = new WeakSet<InstrRow>();
  /** Of what two sides agree on. Gives why the exchange sends it back, or ''. */
  receive: (order: OrderRow) => string = () => '';
  /** Orders go out, and their numbers don't come back. */
  isUnconfirmed = false;
  /**
   * Raised before use, so the first number is 1. Waste orders use up a number too, and waitFor
   * leaves both counters alone, so numbers go on rising after records are brought back.
   */
  private lastOrder = 0;
  private lastMatch = 0;

  constructor(
    private readonly host: Pick<ExchangeHost, 'prices' | 'random' | 'securities'>,
    private readonly books: Books,
  ) {}

  isWaiting(order: OrderRow): boolean {
    return this.waiting.has(order);
  }

  /** These records are the day's from now on: those that are open go on. */
  waitFor(orders: Iterable<OrderRow>): void {
    // The two states an order can have while it waits: send gives the first and a partial match
    // the second. After records are restored the rows are new objects, so the set has to be
    // rebuilt from them; the old ones would take matches that the books no longer see.
    const open: readonly string[] = [orderStatus.completeReported, orderStatus.partsComplete];
    this.waiting.clear();
    for (const order of orders) if (open.includes(order.orderstatus)) this.waiting.add(order);
  }

  /** Orders meet the market wherever it has come to their price. */
  match(): void {
    for (const order of this.waiting) {
      const security = this.books.security(order);
      const deal = dealOf(order.bsflag)!;
      if (deal.kind === 'fund') {
        // A listed fund that is already issued is confirmed in the next round. Other fund orders
        // stay until endDay.
        if (isListedFund(security) && offerOf(security).isIssued) this.confirm(order, security, deal);
        continue;
      }
      if (kept.has(deal.kind)) continue;
      const price = this.priceMet(order, security, deal);
      if (price !== undefined) this.fill(order, security, deal, price);
    }
  }

  /** What waits for the day's end: options are exercised, funds confirmed, and lots drawn later without the order. */
  endDay(): void {
    // Kinds without a branch here, such as agreed trades or ordinary orders whose price never
    // came, stay waiting. Closing the exchange cancels their instructions right after this.
    for (const order of this.waiting) {
      const [security, deal] = [this.books.security(order), dealOf(order.bsflag)!];
      const left = sub(order.orderqty, order.matchqty);
      const isThere = !isListedFund(security) || offerOf(security).isIssued;
      if (deal.kind === 'exercise') {
        this.settle(order, security, deal, exercisedFor(security, this.host), left);
      } else if (deal.kind === 'fund' && isThere && left > 0) this.confirm(order, security, deal);
      else if (deal.kind === 'issue' || (deal.kind === 'fund' && !isThere)) {
        // Releases all that the order still keeps before it is finished. Finishing only changes
        // the rows and takes the order out of the waiting set, so money or holdings left frozen
        // here would have nobody to free them.
        this.freeze(order, security, 0, -left);
        this.finish(order);
      }
    }
  }

  /**
   * A buyer meets the ask and a seller the bid, and the price given is that of the market, not of
   * the order. A buy at 10.05 against an ask of 10.02 gives 10.02; against 10.08 it gives
   * undefined and goes on waiting.
   */
  private priceMet({ orderprice }: OrderRow, security: Security, { side }: Deal): number | undefined {
    const { bid, ask } = this.host.prices.quote(security);
    const offer = side === 'buy' ? ask : bid;
    // nobody is there
    if (!offer) return undefined;
    return (side === 'buy' ? orderprice >= offer : orderprice <= offer) ? offer : undefined;
  }

  /** What waits until somebody agrees to it. */
  agreed(): OrderRow[] {
    return this.requested((bsflag) => dealOf(bsflag)!.kind === 'agreed');
  }

  /**
   * Gives a new array, so callers may fulfil or reject orders while they walk through it.
   */
  requested(isWanted: (bsflag: string) => boolean): OrderRow[] {
    return [...this.waiting].filter(({ bsflag }) => isWanted(bsflag));
  }

  /** The other side has agreed. */
  fulfil(order: OrderRow, price: number, qty: number): { order: OrderRow; match: TradeRow } {
    // The caller answers for the quantity: it must be above zero and at most what is unmatched.
    // Settling finds an order done by equality, so one that is overshot would never leave the
    // waiting set.
    return { order, match: this.settle(order, this.books.security(order), dealOf(order.bsflag)!, price, qty) };
  }

  /** What was bought is still there to be given back. */
  canUndo(order: OrderRow, match: TradeRow): boolean {
    // Only a trade that opened a holding can fail here, because its undoing takes securities away
    // again. Undoing a closing trade adds to the holding and needs no check.
    const deal = dealOf(order.bsflag)!;
    const held = this.books.account(order).sellable(this.books.security(order), deal.direction, order);
    return !deal.opens || held >= Number(match['matchqty']);
  }

  /** A trade is taken back: money and holdings go where they came from. */
  undo(order: OrderRow, match: TradeRow): void {
    const deal = dealOf(order.bsflag)!;
    // Undoing settles the mirrored deal with the account directly, at the old quantity and price.
    // Going through the settle of this class would write a second match and raise the matched
    // quantities of order and instruction.
    const back: Deal = { ...deal, side: deal.side === 'buy' ? 'sell' : 'buy', opens: !deal.opens };
    const [qty, price] = [Number(match['matchqty']), Number(match['matchprice'])];
    this.books.account(order).settle(back, this.books.security(order), qty, price, order);
    this.markMatch(match, match_type_const.tradeCancelDone);
    this.books.changedAccount(order);
  }

  markMatch(match: TradeRow, matchtype: string): void {
    // A match that has this type already is not reported a second time.
    if (match['matchtype'] === matchtype) return;
    match['matchtype'] = matchtype;
    this.books.changed('match', Number(match['projectid']), match);
  }

  /** What it asked for is done, and moved nothing. */
  finish(order: OrderRow): void {
    const instr = this.books.instrs.get(order.instrkid as string)!;
    this.waiting.delete(order);
    // Nothing is unfrozen here and no match is written; a caller that needs either does it first.
    Object.assign(order, { matchqty: order.orderqty, orderstatus: orderStatus.complete });
    Object.assign(instr, { matchqty: instr.instrqty, matchexcutestatus: MatchExcuteStatus.complete });
    this.books.changed('order', order.projectid, order);
    this.books.changed('instr', instr.projectid, instr);
  }

  /** Both sides of a contract want it. What that moves stands in its book. */
  agree(order: OrderRow, rate: number, amount: number): void {
    const instr = this.books.instrs.get(order.instrkid as string)!;
    const { orderqty } = order;
    // The match carries the rate in place of a price, and without a fee the cleared amount equals
    // the amount. Amount and rate must be on both rows before finish, which reports them as
    // changed.
    this.addMatch(order, { matchqty: orderqty, matchprice: rate, matchamt: amount, fee: 0, clearamt: amount });
    for (const row of [order, instr]) Object.assign(row, { matchamt: amount, avg_matchprice: rate });
    this.finish(order);
  }

  /** A firm price that is as good as the market's is taken by others. */
  meetMarket(order: OrderRow): void {
    const security = this.books.security(order);
    const isGood = this.priceMet(order, security, dealOf(order.bsflag)!) !== undefined;
    // Fills the whole rest at the order's own price, unlike the regular matching, which uses the
    // price of the market.
    if (isGood) this.fulfil(order, order.orderprice, sub(order.orderqty, order.matchqty));
  }

  /** It comes back to who sent it, who is told why and may send it again. */
  reject(order: OrderRow, remark: string): void {
    const instr = this.books.instrs.get(order.instrkid as string)!;
    // Withdrawing comes first because it frees what was frozen and sets a revoked state, which the
    // waste state below then replaces. The other way round the order would end up as merely
    // withdrawn.
    this.withdraw(order);
    // A full order has emptied the awaitlist, so it is rebuilt from those who were given the
    // instruction at its present node, without the location and stkid that were added for the
    // record. An instruction that went through no node has an empty list here and stays with
    // nobody.
    instr.awaitlist = (instr.translocation_list as TradeRow[])
      .filter(({ location }) => location === instr.transfer_location)
      .map(({ location: _, stkid: __, ...user }) => user);
    Object.assign(order, { orderstatus: orderStatus.wasteOrder, remark });
    Object.assign(instr, { lastorderflag: last_order_flag_const.wasteOrder, remark });
    this.books.changed('order', order.projectid, order);
    this.books.changed('instr', instr.projectid, instr);
    this.books.changedAccount(order);
  }

  withdrawOf({ kid }: InstrRow): void {
    // Each withdrawal reserves the freed quantity for the instruction again, so whoever cancels
    // the instruction itself must reserve 0 afterwards.
    for (const order of this.waiting) if (order.instrkid === kid) this.withdraw(order);
  }

  /** The money that its orders keep. */
  frozenFor({ kid }: InstrRow): number {
    const own = [...this.waiting].filter(({ instrkid }) => instrkid === kid);
    return add(0, ...own.map(({ orderfrozen_bal }) => orderfrozen_bal));
  }

  private fill(order: OrderRow, security: Security, deal: Deal, price: number): void {
    const left = sub(order.orderqty, order.matchqty);
    // Takes a random share of the rest in whole units, at least one and never more than is left.
    // With 1000 left, a unit of 100 and a random 0.5, that is 10 × 0.9, so 900; a random 0.7 gives
    // 11 units, cut to 1000. A rest of 50 is smaller than one unit and is filled whole.
    const units = Math.floor((left / security.unit) * (0.4 + this.host.random()));
    this.settle(order, security, deal, price, Math.min(left, Math.max(1, units) * security.unit));
  }

  /** An issuer does all that was asked, or nothing: shares may have been sold since the request was taken. */
  private confirm(order: OrderRow, security: Security, deal: Deal): void {
    const { securities } = this.host;
    const account = this.books.account(order);
    const { bsflag, orderqty: qty } = order;
    const instr = this.books.instrs.get(order.instrkid as string)!;
    const way = instr['chaneltype'];
    const lacking = lackingShares(securities, account, security, { bsflag, qty, way });
    // Checked before anything moves, so a refused request leaves account and basket as they were.
    // The rejection also takes the order out of the waiting set, so the next round doesn't try it
    // again.
    if (lacking) return this.reject(order, lacking);
    this.settle(order, security, deal, order.orderprice, qty);
    if (!isETFStkType(security.stktype)) return;
    // For an ETF the shares of its basket change hands as well, in the direction set by whether
    // the deal opens. Each of these holdings is reported by itself, because the order's row names
    // only the fund.
    for (const share of exchangeBasket(securities, account, security, { isCreation: deal.opens, qty, way })) {
      this.books.changedHolding({ account, holding: account.holding(share, deal.direction) });
    }
  }

  private settle(order: OrderRow, security: Security, deal: Deal, price: number, qty: number): TradeRow {
    const account = this.books.account(order);
    const instr = this.books.instrs.get(order.instrkid as string)!;
    const { amount, fee } = account.settle(deal, security, qty, price, order);
    const isOnLoan = order.bsflag === bsFlagConst.RZMR || order.bsflag === bsFlagConst.MQHK;
    const match = this.addMatch(order, {
      matchqty: qty,
      matchprice: price,
      matchamt: amount,
      fee,
      clearamt: add(amount, fee),
    });
    // The credit book hears of the match before its total owed is read for the loan below. The
    // loan moves by the difference alone: with 5000 owed and 3000 borrowed so far, 2000 more are
    // borrowed.
    for (const { topic, row } of this.books.credit.matched(
      order,
      { qty, price, amount, fee },
      this.books.moment().date,
    )) {
      this.books.changed(
        topic,
        order.projectid,
        topic === 'credit.contract' ? this.books.valued(row as Contract) : row,
      );
    }

    // who lends the money pays for what is bought with it, and gets what is sold for it
    if (isOnLoan) account.borrow(sub(this.books.credit.owed(order.projectid), account.loan));

    // what a repo moves says nothing of its rate
    const paid = ({ matchqty, matchamt, avg_matchprice: before }: OrderRow | InstrRow) =>
      isRepoTrade(order.bsflag)
        ? round(div(add(mul(Number(before), sub(matchqty, qty)), mul(price, qty)), matchqty), 4)
        : round(div(matchamt, matchqty, security.multiplier), 4);
    // Quantity and amount are raised before the average, which counts on that. For a repo the
    // rates are weighted: 100 at 1.8, then 300 at 2.0, give (180 + 600) / 400 = 1.95. Otherwise
    // the amount is divided by quantity and multiplier: 2,400,000 for 2 at a multiplier of 300
    // gives 4000.
    order.matchqty = add(order.matchqty, qty);
    order.matchamt = add(order.matchamt, amount);
    order.avg_matchprice = paid(order);
    order.hs_clearfee = add(order.hs_clearfee as number, fee);
    const isDone = order.matchqty === order.orderqty;
    order.orderstatus = isDone ? orderStatus.complete : orderStatus.partsComplete;
    // Money is worked out anew for what is still unmatched, while the holding is lowered by this
    // match. Since the order's own price is used, a buy that was matched more cheaply doesn't
    // leave the difference frozen.
    this.freeze(order, security, sub(order.orderqty, order.matchqty), -qty);
    if (isDone) this.waiting.delete(order);

    instr.matchqty = add(instr.matchqty, qty);
    instr.matchamt = add(instr.matchamt, amount);
    instr.avg_matchprice = paid(instr);
    instr.hs_clearfee = add(instr.hs_clearfee as number, fee);
    const { complete, partsComplete } = MatchExcuteStatus;
    // An instruction can have several orders, so it may be only partly matched when this order is
    // complete.
    instr.matchexcutestatus = instr.matchqty === instr.instrqty ? complete : partsComplete;
    this.books.changed('order', order.projectid, order);
    this.books.changed('instr', instr.projectid, instr);
    this.books.changedAccount(order);
    return match;
  }

  private addMatch(order: OrderRow, numbers: TradeRow): TradeRow {
    const { projectid, fundid, market, stkcode, stkid, stkname, bsflag, direction, hedgeflag, ordersno } = order;
    const matchsno = ++this.lastMatch;
    const now = this.books.moment();
    const match = {
      kid: getMatchKeyID({ trddate: now.date, matchsno }),
      ...{ matchsno, business_id: String(matchsno), trddate: now.date, matchtime: now.time },
      ...{ projectid, fundid, combid: 0, market, stkcode, stkid, stkname, bsflag, direction, hedgeflag, ordersno },
      ...{ matchtype: match_type_const.match, orderkid: order.kid, orderprice: order.orderprice, ...numbers },
      ...pick(order, 'instrsno', 'instrsnomodi', 'instrkid', 'assetkid', 'stkholdkid', 'ordertime', 'instr_bsflag'),
      ...pick(order, 'directoperid', 'directopername', 'orderoperid', 'orderopername', 'instrtype', 'instrsource'),
      ...agreedTermsOf(order),
      ...pick(order, 'schemeid', 'advicesno', 'ori_paramvalue', 'orderlocalid', 'local_report_no', 'local_group_no'),
    };
    this.books.matches.set(match.kid, match);
    this.books.changed('match', projectid, match);
    // Only some matches make a repo contract; for those, terminals get the contract as a record of
    // its own besides the match.
    const contract = repoContractOf(match);
    if (contract) this.books.changed('bbcontract', projectid, contract);
    return match;
  }

  /** Sends an order to the market. It may come back at once as a waste order. */
  send(instr: InstrRow, qty: number, price: number, user: Trader): number {
    const security = this.books.security(instr);
    const { highest, lowest } = this.host.prices.quote(security);
    const { kind } = dealOf(instr.bsflag)!;
    const isRate = kind === 'contract';
    // Funds, contracts and the described businesses carry no price that is held against the day's
    // limits. For the others a highest price of 0 means that there is no limit; with limits of 9
    // and 11, a price of 11 passes and 11.01 is waste.
    const isBid = kind !== 'fund' && !isRate && !describedFlags.has(instr.bsflag);
    const isOut = isBid && highest > 0 && (price > highest || price < lowest);
    const refusal = isOut ? '委托价格超出涨跌幅限制' : this.lackOf(instr, security, qty, price);
    const isWaste = refusal !== '';
    const ordersno = ++this.lastOrder;
    const now = this.books.moment();
    this.books.note(instr, user, 'order', 'doneList', 'endList');
    // A waste order is recorded like any other, with its whole quantity as cancelled and the
    // refusal as its remark. An empty orderlocalid marks an order whose number has not come back,
    // and it can be entered by hand later.
    const order: OrderRow = {
      ...pick(instr, 'fundid', 'combid', 'schemeid', 'direction', 'hedgeflag', 'stkid', 'stkname', 'instrsnomodi'),
      ...pick(instr, 'assetkid', 'stkholdkid', 'instrtype', 'instrsource', 'directoperid', 'directopername'),
      ...pick(instr, 'local_report_no', 'local_group_no', 'investstrategy', 'instr_operate_list', 'compact_id_str'),
      ...pick(instr, 'advicesno'),
      ...agreedTermsOf(instr),
      ...pick(instr, 'projectid', 'instrsno', 'market', 'stkcode', 'bsflag', 'td_close'),
      secuid: instr['secuid'] || cardOf(instr.projectid, instr.market),
      kid: getOrderKeyID({ orderdate: now.date, ordersno }),
      ...{ ordersno, orderdate: now.date, ordertime: now.time, ext_ordertime: now.time, instrkid: instr.kid },
      orderlocalid: this.isUnconfirmed
        ? ''
        : counterNumberOf(this.books.accounts.get(instr.projectid)!.project, now.date, ordersno),
      ...{ instr_bsflag: instr.bsflag, pricetype: instr.pricetype },
      ...{ ori_paramvalue: instr.ori_param_value_instr_stk, orderoperid: user.uid, orderopername: user.name },
      ...{ orderprice: price, orderqty: qty, orderamt: orderedFor(instr, qty, price, security), orderfrozen_bal: 0 },
      ...{ matchqty: 0, matchamt: 0, avg_matchprice: 0, hs_clearfee: 0, cancelqty: isWaste ? qty : 0 },
      orderstatus: isWaste ? orderStatus.wasteOrder : orderStatus.completeReported,
      remark: refusal,
    };
    this.books.orders.set(ordersno, order);
    // Waste orders count too, so an instruction whose only order was thrown out can still be
    // chased.
    instr.order_counts++;
    instr.lastorderflag = isWaste ? last_order_flag_const.wasteOrder : '0';
    instr.confirmstatus = confirmed.CommonApproveYes;
    Object.assign(instr, { orderoperid: user.uid, orderopername: user.name });
    // A waste order leaves orderqty, reserve and awaitlist alone, so the same quantity can be
    // ordered again.
    if (isWaste) instr.remark = order.remark;
    else {
      instr.orderqty = add(instr.orderqty, qty);
      // a part leaves the rest in the dealer's hands
      if (instr.orderqty === instr.instrqty) instr.awaitlist = [];
      // Hands over from instruction to order: of 1000 instructed, an order for 400 leaves 600
      // reserved and freezes 400. The reserve shrinks before the order freezes, so the same money
      // is not kept twice in between.
      this.reserve(instr, sub(instr.instrqty, instr.orderqty));
      this.freeze(order, security, qty, qty);
      this.waiting.add(order);
    }
    this.tellOrdered(instr, security);
    this.books.changed('order', order.projectid, order);
    this.books.changed('instr', instr.projectid, instr);
    this.books.changedAccount(order);
    // The receiver may settle the order or have it sent back, so it is asked only once the order
    // is recorded, frozen and waiting. An empty answer means accepted. The number is returned even
    // after a rejection.
    const refused = !isWaste && (kind === 'agreed' || isRate) && this.receive(order);
    if (refused) this.reject(order, refused);
    return ordersno;
  }

  /** What an account lacks for an instruction that was taken without asking, or ''. */
  private lackOf(instr: InstrRow, security: Security, qty: number, price: number): string {
    const deal = dealOf(instr.bsflag)!;
    // A covered instruction has had its money or holding set aside since it was placed, so only
    // uncovered ones are checked, at the moment they are ordered. A cost equal to the available
    // money still passes.
    if (!this.uncovered.has(instr)) return '';
    const account = this.books.account(instr);
    if (deal.opens && account.costOf(deal, security, qty, price) > account.available) return '可用资金不足';
    const isShort = isOfHolding(deal) && account.sellable(heldFor(deal, security), deal.direction, instr) < qty;
    return isShort ? '可用数量不足' : '';
  }

  /**
   * The order must still be waiting, since a second call would release the same quantity twice.
   * With 1000 instructed, 600 ordered and 200 matched, 400 are cancelled, the instruction's
   * orderqty falls to 200 and 800 are reserved again. The account is not reported here; callers do
   * that when they are through.
   */
  withdraw(order: OrderRow): void {
    const instr = this.books.instrs.get(order.instrkid as string)!;
    const security = this.books.security(order);
    const left = sub(order.orderqty, order.matchqty);
    this.waiting.delete(order);
    this.freeze(order, security, 0, -left);
    order.cancelqty = left;
    order.orderstatus = order.matchqty ? orderStatus.parisRevoke : orderStatus.completeRevoke;
    instr.orderqty = sub(instr.orderqty, left);
    this.reserve(instr, sub(instr.instrqty, instr.orderqty));
    this.tellOrdered(instr, security);
    this.books.changed('order', order.projectid, order);
    this.books.changed('instr', instr.projectid, instr);
  }

  private tellOrdered(instr: InstrRow, security: Security): void {
    const { notExec, partExec, complete } = order_exec_status_const;
    // Depends on the new orderqty, so it runs after each change of it.
    instr.orderamt = orderedFor(instr, instr.orderqty, instr.instrprice, security);
    instr.orderexcutestatus = instr.orderqty === instr.instrqty ? complete : instr.orderqty ? partExec : notExec;
  }

  /** Keeps money, or the holding, for what of an instruction is not ordered yet. */
  reserve(instr: InstrRow, qty: number): void {
    // The quantity is the total to be kept from now on, not a change, so the same call twice moves
    // nothing and 0 frees everything. Going from 1000 to 600 at a price of 10, fees aside, frees
    // 4000 of money and 400 of the holding.
    if (this.uncovered.has(instr)) return;
    const deal = dealOf(instr.bsflag)!;
    const security = this.books.security(instr);
    const account = this.books.account(instr);
    const cost = account.costOf(deal, security, qty, instr.instrprice);
    account.freeze('reserved', sub(cost, instr.instrfrozen_bal));
    instr.instrfrozen_bal = cost;
    if (!isOfHolding(deal)) return;
    const more = sub(qty, instr.instrfrozen_qty);
    for (const holding of account.holdingsOf(heldFor(deal, security), deal.direction, instr)) {
      holding.instrfrozen_qty = add(holding.instrfrozen_qty, more);
      // Redeeming and earlierfrozen are shared by instruction and order. When 400 are ordered,
      // this takes 400 off and freezing the order puts them back, so both stay level as long as
      // the two methods change them alike.
      if (isOfIssuer(deal, security)) holding.redeeming = add(holding.redeeming, more);
      if (closesEarlier(security.market, instr)) holding.earlierfrozen = add(holding.earlierfrozen, more);
    }
    instr.instrfrozen_qty = qty;
  }

  /** The same for what of an order is not matched yet; `more` is how much that has grown. */
  private freeze(order: OrderRow, security: Security, qty: number, more: number): void {
    // The order's row remembers how much money it keeps but not how much of the holding. That is
    // why money follows from the remaining quantity, while the change of the holding has to be
    // passed in, negative when it is released.
    const deal = dealOf(order.bsflag)!;
    const account = this.books.account(order);
    const cost = account.costOf(deal, security, qty, order.orderprice);
    account.freeze('ordered', sub(cost, order.orderfrozen_bal));
    order.orderfrozen_bal = cost;
    if (!isOfHolding(deal)) return;
    for (const holding of account.holdingsOf(heldFor(deal, security), deal.direction, order)) {
      holding.orderfrozen_qty = add(holding.orderfrozen_qty, more);
      if (isOfIssuer(deal, security)) holding.redeeming = add(holding.redeeming, more);
      if (closesEarlier(security.market, order)) holding.earlierfrozen = add(holding.earlierfrozen, more);
    }
  }
}
