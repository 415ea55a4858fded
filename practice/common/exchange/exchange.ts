import type { Clock } from '../../../base/core/common/clock';
import { formatDate } from '../../../base/core/common/date';
import { add, div, round, sub } from '../../../base/core/common/decimal';
import type { Disposable } from '../../../base/core/common/lifecycle';
import { buildStkid, isFtMarket } from '../../../base/core/common/trade/markets';
import { getInstrStkKeyID, getMatchKeyID, getOrderKeyID } from '../../../base/core/common/trade/record-keys';
import type { TradeRow } from '../../../base/core/common/trade/row';
import { isETFStkType } from '../../../base/core/common/trade/security-kinds';
import { isLastFlow } from '../../../base/core/common/trade/workflow-users';
import {
  instr_algo_status as algoStatus,
  confirm_status_const as confirmed,
  contractType,
  ftHedgeFlag,
  instr_sub_type_const,
  instr_status_const as instrStatus,
  last_order_flag_const,
  MatchExcuteStatus,
  match_type_const,
  order_exec_status_const,
  order_status_const as orderStatus,
  PB_GSDT_BUSIN_CLASS,
  PriceMode,
  PriceType,
  instr_QXAlgo_status_enum as workStatus,
} from '../../../base/core/common/vocabulary/codes';
import { bsFlagConst } from '../../../base/core/common/vocabulary/trade-types';
import { algorithmRefusal, isAlgorithmic, slicesOf, type Work } from '../algorithms';
import { isListedFund, offerOf } from '../funds';
import type { Prices } from '../prices';
import type { Random } from '../random';
import type { Securities, Security } from '../securities';
import { type Project, seedHoldings, seedSchemes } from '../seed-projects';
import type { FirmWorkflows, Step } from '../workflows';
import { Account } from './account';
import { Admission } from './admission';
import { Covers, isCovered, isLocking } from './covers';
import { type Contract, CreditBook, type Gap, worthOf } from './credit';
import { type Deal, dealOf, isOfHolding, isRepayment } from './deals';
import { exchangeBasket, lackingShares } from './fund-shares';
import { closesEarlier } from './futures';
import { hedgeChangeRefusal, hedgeRefusal } from './hedges';
import { awaits, money, noteActor, pick, wayOf } from './instr-notes';
import { noteMakeUp } from './make-ups';
import type { Change, HoldingRow, InstrLine, InstrRow, OrderRow, Outcome, PriceChoice, Topic, Trader } from './rows';
import { isTransfer, transferRefusal } from './transfers';

// Turns instructions into orders, orders into matches, and matches into holdings and money. Trading never closes.

export interface ExchangeHost {
  clock: Clock;
  random: Random;
  prices: Prices;
  securities: Securities;
  projects: readonly Project[];
  /** Everything that one event changed. */
  publish(changes: Change[]): void;
  workflows: Pick<FirmWorkflows, 'find' | 'next'>;
}

const STEP_MS = 500;
/** An instruction is told before its orders, and these before their matches. */
const topics: readonly Topic[] = [
  'instr',
  'order',
  'match',
  'credit.contract',
  'credit.cash.private',
  'stkhold',
  'asset',
];

export class Exchange implements Disposable {
  readonly accounts: ReadonlyMap<number, Account>;
  readonly instrs = new Map<string, InstrRow>();
  readonly orders = new Map<number, OrderRow>();
  readonly matches = new Map<string, TradeRow & { projectid: number }>();
  readonly credit: CreditBook;
  private readonly covers: Covers;
  private readonly admission: Admission;
  private readonly waiting = new Set<OrderRow>();
  /** Instructions that algorithms carry out, by their keys. */
  private readonly works = new Map<string, Work>();
  private readonly timer: Disposable;
  private lastInstr = 100_000;
  private lastScheme = 900_000;
  private lastOrder = 0;
  private lastMatch = 0;
  /** Of the event under way: each record once, as it is at the end. */
  private readonly changes = new Map<string, Change>();
  private readonly touched = new Map<Account, Set<string>>();

  constructor(private readonly host: ExchangeHost) {
    const { projects, securities, prices, clock } = host;
    this.credit = new CreditBook(projects, securities);
    this.accounts = new Map(projects.map((project) => [project.projectid, new Account(project, securities, prices)]));
    for (const account of this.accounts.values()) {
      for (const [schemeid, name] of seedSchemes(account.project)) account.schemes.set(schemeid, name);
      for (const { market, code, qty, ...scheme } of seedHoldings(account.project, securities)) {
        account.hold(securities.get(market, code)!, qty, scheme);
      }
      this.credit.seed(account.project, securities, this.moment().date);
      // some of what was borrowed can go back
      for (const { market, stkcode, unrepaid_contract_qty } of this.credit.open(
        account.project.projectid,
        contractType.securities,
      )) {
        account.hold(securities.get(market, stkcode)!, unrepaid_contract_qty / 2);
      }
    }
    this.covers = new Covers({ accounts: this.accounts, securities, instrs: () => this.instrs.values() });
    this.admission = new Admission({
      ...{ clock, prices, securities, accounts: this.accounts, credit: this.credit, covers: this.covers },
      instrOf: (instrsno, stkid) => this.instrOf(instrsno, stkid),
    });
    this.timer = clock.every(STEP_MS, () => this.match());
  }

  dispose(): void {
    this.timer.dispose();
  }

  /**
   * An instruction belongs to one project and holds a security once, so lines that don't fit together get numbers of their
   * own. Each line stands for itself: one that is refused does not hold up the others.
   */
  place(lines: readonly InstrLine[], user: Trader, common: TradeRow = {}): Outcome[] {
    const numbers = new Map<number, { instrsno: number; securities: Set<string> }>();
    const outcomes = lines.map((line) => {
      const { projectid, market, stkcode } = line;
      const stkid = buildStkid(market, stkcode);
      let instruction = numbers.get(projectid);
      if (!instruction || instruction.securities.has(stkid)) {
        instruction = { instrsno: ++this.lastInstr, securities: new Set() };
        numbers.set(projectid, instruction);
      }
      instruction.securities.add(stkid);
      return this.placeLine(instruction.instrsno, line, user, common);
    });
    this.publish();
    return outcomes;
  }

  /**
   * Shares and futures that belong together, all of them or none. They are kept until the terminal orders them. With a new
   * name both accounts get a scheme of it.
   */
  placeHedge(lines: readonly InstrLine[], user: Trader, hedge: TradeRow, newScheme = ''): Outcome[] {
    const isKnown = [...this.instrs.values()].some(({ hedgeuuid }) => hedgeuuid === hedge.hedgeuuid);
    const errmsg = isKnown ? '期现单已存在' : hedgeRefusal(hedge, lines, this.admission);
    if (errmsg) return lines.map(() => ({ errmsg }));
    const schemeid = newScheme && ++this.lastScheme;
    if (schemeid) for (const { projectid } of lines) this.accounts.get(projectid)!.schemes.set(schemeid, newScheme);
    const { MKT, FUTURE } = PB_GSDT_BUSIN_CLASS;
    const legs = lines.map((line) => {
      const isFutures = isFtMarket(line.market);
      // how far from the price that they follow is said of the shares
      const more = { ...line.more, businclass: isFutures ? FUTURE : MKT, ...(isFutures && { instroffset: 0 }) };
      return { ...line, more, ...(schemeid && { schemeid }) };
    });
    return this.place(legs, user, hedge);
  }

  /** How far a hedge has come. Its legs carry the same terms; they can be taken back with its end. */
  changeHedge(numbers: readonly number[], terms: string, isCancelled: boolean): Outcome {
    const legs = [...this.instrs.values()].filter(({ instrsno }) => numbers.includes(instrsno));
    if (!legs.length) return { errmsg: '指令不存在' };
    if (legs.some(({ hedgeuuid }) => hedgeuuid !== legs[0]!.hedgeuuid)) return { errmsg: '指令不属于同一期现单' };
    const errmsg = hedgeChangeRefusal(legs[0]!.hedgeparams, terms);
    if (errmsg) return { errmsg };
    for (const leg of legs) {
      leg.hedgeparams = terms;
      this.changed('instr', leg.projectid, leg);
    }
    this.publish();
    if (isCancelled) for (const { instrsno, stkid } of legs) this.cancelInstr(instrsno, stkid);
    return { errmsg: '' };
  }

  /** Why a line can't be placed, or ''. */
  check(line: InstrLine): string {
    return this.admission.refusal(line);
  }

  /** Orders what is left of an instruction, or a part of it. */
  order(instr: InstrRow | undefined, qty: number, price: number, user: Trader): Outcome {
    if (!instr) return { errmsg: '指令不存在' };
    if (instr.instrstkstatus !== instrStatus.valid) return { errmsg: '指令已撤销' };
    if (instr.confirmstatus === confirmed.CommonApproveRefuse) return { errmsg: '指令已被拒绝' };
    if (instr.confirmstatus === confirmed.CommonNotApprove) {
      if (!awaits(instr, user)) return { errmsg: NOT_AWAITED };
      if (!isLastFlow(instr)) return { errmsg: '指令尚未到达末节点，不能委托' };
    }
    const left = sub(instr.instrqty, instr.orderqty);
    if (!(qty > 0) || qty > left) return { errmsg: `委托数量超出指令剩余数量${left}` };
    const ordersno = this.begin(instr, qty, price || instr.instrprice, user);
    this.publish();
    return { instrsno: instr.instrsno, ordersno, errmsg: '' };
  }

  cancelInstr(instrsno: number, stkid: string): Outcome {
    const instr = this.instrOf(instrsno, stkid);
    if (!instr) return { errmsg: '指令不存在' };
    if (instr.instrstkstatus !== instrStatus.valid) return { errmsg: '指令已撤销' };
    if (instr.matchqty === instr.instrqty) return { errmsg: '指令已全部成交' };
    this.endWork(instr, workStatus.hadUndo);
    this.withdrawOf(instr);
    this.reserve(instr, 0);
    instr.instrstkstatus = instrStatus.canceled;
    instr.instrstatus = instrStatus.canceled;
    instr.confirmstatus = confirmed.CancelNotNeedApprove;
    instr.awaitlist = [];
    this.changed('instr', instr.projectid, instr);
    this.changedAccount(instr);
    this.publish();
    return { instrsno, errmsg: '' };
  }

  /** Takes back what is not matched and orders it anew: the price follows the market, unless it is given. */
  chase(instr: InstrRow | undefined, price: PriceChoice, user: Trader): Outcome {
    if (!instr) return { errmsg: '指令不存在' };
    if (instr.instrstkstatus !== instrStatus.valid) return { errmsg: '指令已撤销' };
    if (!instr.order_counts) return { errmsg: '指令尚未委托，不能追单' };
    if (instr.matchqty === instr.instrqty) return { errmsg: '指令已全部成交' };
    if (dealOf(instr.bsflag)!.kind === 'fund') return { errmsg: '认购、申购和赎回不能追单' };
    const security = this.security(instr);
    const limit = Number(instr.limitqty);
    const left =
      Math.floor(div(sub(limit > 0 ? limit : instr.instrqty, instr.matchqty), security.unit)) * security.unit;
    if (!(left > 0) || left < security.minimum) return { errmsg: '剩余数量不足最小交易数量，不能追单' };
    // from now on it is in the dealer's hands
    this.endWork(instr, workStatus.hadstop);
    this.withdrawOf(instr);
    const ordersno = this.send(instr, left, this.admission.priceOf(security, dealOf(instr.bsflag)!, price), user);
    this.publish();
    return { instrsno: instr.instrsno, ordersno, errmsg: '' };
  }

  /** Takes back what automatic chases have ordered. */
  stopChase(instr: InstrRow | undefined, isWithdrawn: boolean): Outcome {
    if (!instr) return { errmsg: '指令不存在' };
    if (isWithdrawn) this.withdrawOf(instr);
    instr.algostatus = algoStatus.stop;
    this.changed('instr', instr.projectid, instr);
    this.changedAccount(instr);
    this.publish();
    return { instrsno: instr.instrsno, errmsg: '' };
  }

  /** An algorithm rests, with nothing left in the market, or goes on with what has become due. */
  operateAlgorithm(instr: InstrRow | undefined, isResting: boolean): Outcome {
    const work = instr && this.works.get(instr.kid);
    if (!work) return { errmsg: '算法不在执行中' };
    work.isResting = isResting;
    if (isResting) this.withdrawOf(instr);
    instr.fn_algo_status = isResting ? workStatus.hadstop : workStatus.executing;
    this.changed('instr', instr.projectid, instr);
    this.changedAccount(instr);
    this.publish();
    return { instrsno: instr.instrsno, errmsg: '' };
  }

  /** An algorithm is told something else: it plans anew what is not matched yet. */
  changeAlgorithm(instr: InstrRow | undefined, params: TradeRow, price = 0): Outcome {
    const work = instr && this.works.get(instr.kid);
    if (!work) return { errmsg: '算法不在执行中' };
    const now = this.host.clock.now();
    const paramvaluestk = JSON.stringify({ StkAlgoParam: params });
    const unfit = algorithmRefusal({ ...instr, paramvaluestk }, now);
    if (unfit) return { errmsg: unfit };
    this.withdrawOf(instr);
    const [deal, security, account] = [dealOf(instr.bsflag)!, this.security(instr), this.account(instr)];
    const left = sub(instr.instrqty, instr.orderqty);
    const more = sub(account.costOf(deal, security, left, price || instr.instrprice), instr.instrfrozen_bal);
    if (deal.opens && more > account.available) return { errmsg: '可用资金不足' };
    instr.paramvaluestk = paramvaluestk;
    if (price) instr.instrprice = price;
    this.reserve(instr, left);
    const { last: _, ...plan } = work;
    this.works.set(instr.kid, { ...plan, price: price || work.price, ...slicesOf(instr, left, security.unit, now) });
    this.changed('instr', instr.projectid, instr);
    this.changedAccount(instr);
    this.publish();
    return { instrsno: instr.instrsno, errmsg: '' };
  }

  /** Lets pass what waits for the user, to the next node of its way. */
  handOn(instr: InstrRow | undefined, wanted: number, user: Trader): Outcome {
    if (!instr) return { errmsg: '指令不存在' };
    if (instr.confirmstatus !== confirmed.CommonNotApprove) return { errmsg: '指令不在待处理状态' };
    if (!awaits(instr, user)) return { errmsg: NOT_AWAITED };
    const step = this.host.workflows.next(wayOf(instr), Number(instr.transfer_location), wanted);
    if (!step) return { errmsg: '指令已到达末节点' };
    if ('errmsg' in step) return step;
    this.await(instr, step);
    Object.assign(instr, { preoperid: user.uid, preopername: user.name });
    noteActor(instr, user, 'doneList', 'transferList');
    this.changed('instr', instr.projectid, instr);
    this.publish();
    return { instrsno: instr.instrsno, errmsg: '' };
  }

  /** The last one whom it waits for lets it pass, and leaves its orders for later. */
  pass(instr: InstrRow | undefined, user: Trader): Outcome {
    if (!instr) return { errmsg: '指令不存在' };
    if (instr.confirmstatus !== confirmed.CommonNotApprove) return { errmsg: '指令不在待处理状态' };
    if (!awaits(instr, user)) return { errmsg: NOT_AWAITED };
    if (!isLastFlow(instr)) return { errmsg: '指令尚未到达末节点，不能委托' };
    Object.assign(instr, { confirmstatus: confirmed.CommonApproveYes, awaitlist: [] });
    Object.assign(instr, { preoperid: user.uid, preopername: user.name });
    noteActor(instr, user, 'doneList');
    this.changed('instr', instr.projectid, instr);
    this.publish();
    return { instrsno: instr.instrsno, errmsg: '' };
  }

  /** Who placed it wants it back, and somebody has to agree to that. */
  askToCancel(instr: InstrRow, { uid: userid, name: username }: Trader): void {
    Object.assign(instr, { confirmstatus: confirmed.ApproveWait, awaitlist: [{ userid, username }] });
    this.changed('instr', instr.projectid, instr);
    this.publish();
  }

  /** Of an instruction that waits for the user, or of its cancel: then it goes on. */
  refuse(instr: InstrRow | undefined, remark: string, user: Trader): Outcome {
    if (!instr) return { errmsg: '指令不存在' };
    if (instr.confirmstatus === confirmed.ApproveWait && awaits(instr, user)) {
      Object.assign(instr, { confirmstatus: confirmed.CancelApproveReject, awaitlist: [], remark });
      this.changed('instr', instr.projectid, instr);
      this.publish();
      return { instrsno: instr.instrsno, errmsg: '' };
    }
    if (instr.confirmstatus !== confirmed.CommonNotApprove) return { errmsg: '指令不在待处理状态' };
    if (!awaits(instr, user)) return { errmsg: NOT_AWAITED };
    Object.assign(instr, { confirmstatus: confirmed.CommonApproveRefuse, awaitlist: [], remark });
    noteActor(instr, user, 'refuseList');
    this.reserve(instr, 0);
    this.changed('instr', instr.projectid, instr);
    this.changedAccount(instr);
    this.publish();
    return { instrsno: instr.instrsno, errmsg: '' };
  }

  cancelOrder(ordersno: number): Outcome {
    const order = this.orders.get(ordersno);
    if (!order) return { errmsg: '委托不存在' };
    if (!this.waiting.has(order)) return { errmsg: '委托已结束，不能撤单' };
    this.withdraw(order);
    this.changedAccount(order);
    this.publish();
    return { ordersno, errmsg: '' };
  }

  /** A contract on credit ends later. Gives why not, or ''. */
  extendContract(projectid: number, contract_sno: string, months: number): string {
    const contract = this.credit.extend(projectid, contract_sno, months);
    if (typeof contract === 'string') return contract;
    this.changed('credit.contract', projectid, this.valued(contract));
    this.publish();
    return '';
  }

  /** What an account owes of securities that are kept for it alone. */
  gapsOf(projectid: number): Gap[] {
    return this.credit.gapsOf(projectid, this.moment().date);
  }

  /** Every record of some projects as it is now. */
  records(projectids: ReadonlySet<number>): Change[] {
    const all: Change[] = [];
    for (const [projectid, account] of this.accounts) {
      if (!projectids.has(projectid)) continue;
      all.push({ topic: 'asset', projectid, row: account.assetRow() });
      for (const holding of account.holdings.values()) {
        all.push({ topic: 'stkhold', projectid, row: account.holdingRow(holding) });
      }
    }
    const collect = (topic: Topic, rows: Iterable<TradeRow & { projectid: number }>) => {
      for (const row of rows) {
        if (projectids.has(row.projectid)) all.push({ topic, projectid: row.projectid, row: { ...row } });
      }
    };
    collect('instr', this.instrs.values());
    collect('order', this.orders.values());
    collect('match', this.matches.values());
    collect(
      'credit.contract',
      [...this.credit.contracts.values()].map((one) => this.valued(one)),
    );
    collect('credit.cash.private', this.credit.reserved.values());
    return all;
  }

  /** Orders meet the market wherever it has come to their price. */
  private match(): void {
    for (const work of this.works.values()) this.workOff(work);
    for (const order of this.waiting) {
      const security = this.security(order);
      const deal = dealOf(order.bsflag)!;
      if (deal.kind === 'fund') {
        if (isListedFund(security) && offerOf(security).isIssued) this.confirm(order, security, deal);
        continue;
      }
      const { bid, ask } = this.host.prices.quote(security);
      const price = deal.side === 'buy' ? ask : bid;
      const meets = deal.side === 'buy' ? order.orderprice >= price : order.orderprice <= price;
      if (deal.kind !== 'request' && deal.kind !== 'exercise' && meets) this.fill(order, security, deal, price);
    }
    this.publish();
  }

  /** Orders it, or leaves it to its algorithm. */
  private begin(instr: InstrRow, qty: number, price: number, user: Trader): number {
    // the terminal that ordered it orders again what is left, until it says stop
    if (instr.instrsubtype === instr_sub_type_const.autoAddOrder) instr.algostatus = algoStatus.executing;
    if (!isAlgorithmic(instr)) return this.send(instr, qty, price, user);
    const { unit } = this.security(instr);
    this.works.set(instr.kid, { instr, user, price, ...slicesOf(instr, qty, unit, this.host.clock.now()) });
    instr.confirmstatus = confirmed.CommonApproveYes;
    instr.awaitlist = [];
    instr.fn_algo_status = workStatus.executing;
    this.changed('instr', instr.projectid, instr);
    this.changedAccount(instr);
    return 0;
  }

  /** Orders the slices that are due, with what is left of those before. */
  private workOff(work: Work): void {
    const { instr, slices, ends, user } = work;
    const now = this.host.clock.now();
    if (instr.matchqty === instr.instrqty) return this.endWork(instr, workStatus.deal);
    const due = slices.findLast(({ at }) => at <= now);
    if (due && due !== work.last && !work.isResting) {
      work.last = due;
      this.withdrawOf(instr);
      const qty = Math.min(sub(due.sum, instr.orderqty), sub(instr.instrqty, instr.orderqty));
      const { pricemode } = instr;
      const other = { pricemode: PriceMode.FOLLOW_PRICE, pricetype: PriceType.MATCH_PRICE_ONE };
      const price =
        pricemode === PriceMode.ANY_PRICE
          ? this.admission.priceOf(this.security(instr), dealOf(instr.bsflag)!, other)
          : work.price;
      if (qty > 0) this.send(instr, qty, price, user);
      if (instr.lastorderflag === last_order_flag_const.wasteOrder) this.endWork(instr, workStatus.refuse);
    } else if (now >= ends) {
      this.withdrawOf(instr);
      this.endWork(instr, workStatus.overdue);
    }
  }

  private endWork(instr: InstrRow, status: string): void {
    if (!this.works.delete(instr.kid)) return;
    instr.fn_algo_status = status;
    this.changed('instr', instr.projectid, instr);
    this.changedAccount(instr);
  }

  private withdrawOf({ kid }: InstrRow): void {
    for (const order of this.waiting) if (order.instrkid === kid) this.withdraw(order);
  }

  private fill(order: OrderRow, security: Security, deal: Deal, price: number): void {
    const left = sub(order.orderqty, order.matchqty);
    const units = Math.floor((left / security.unit) * (0.4 + this.host.random()));
    this.settle(order, security, deal, price, Math.min(left, Math.max(1, units) * security.unit));
  }

  /** An issuer does all that was asked, or nothing: shares may have been sold since the request was taken. */
  private confirm(order: OrderRow, security: Security, deal: Deal): void {
    const { securities } = this.host;
    const account = this.account(order);
    const { bsflag, orderqty: qty } = order;
    const instr = this.instrs.get(order.instrkid as string)!;
    const way = instr['chaneltype'];
    const lacking = lackingShares(securities, account, security, { bsflag, qty, way });
    if (lacking) {
      this.withdraw(order);
      Object.assign(order, { orderstatus: orderStatus.wasteOrder, remark: lacking });
      instr.lastorderflag = last_order_flag_const.wasteOrder;
      return this.changedAccount(order);
    }
    this.settle(order, security, deal, order.orderprice, qty);
    if (!isETFStkType(security.stktype)) return;
    for (const share of exchangeBasket(securities, account, security, { isCreation: deal.opens, qty, way })) {
      this.touched.get(account)!.add(account.holding(share, deal.direction).kid);
    }
  }

  private settle(order: OrderRow, security: Security, deal: Deal, price: number, qty: number): void {
    const account = this.account(order);
    const instr = this.instrs.get(order.instrkid as string)!;
    const { amount, fee } = account.settle(deal, security, qty, price, order);
    this.addMatch(order, { matchqty: qty, matchprice: price, matchamt: amount, fee, clearamt: add(amount, fee) });
    for (const { topic, row } of this.credit.matched(order, { qty, price, amount, fee }, this.moment().date)) {
      this.changed(topic, order.projectid, topic === 'credit.contract' ? this.valued(row as Contract) : row);
    }

    order.matchqty = add(order.matchqty, qty);
    order.matchamt = add(order.matchamt, amount);
    order.avg_matchprice = price;
    order.hs_clearfee = add(order.hs_clearfee as number, fee);
    const isDone = order.matchqty === order.orderqty;
    order.orderstatus = isDone ? orderStatus.complete : orderStatus.partsComplete;
    this.freeze(order, security, sub(order.orderqty, order.matchqty), -qty);
    if (isDone) this.waiting.delete(order);

    instr.matchqty = add(instr.matchqty, qty);
    instr.matchamt = add(instr.matchamt, amount);
    instr.avg_matchprice = round(div(instr.matchamt, instr.matchqty, security.multiplier), 4);
    instr.hs_clearfee = add(instr.hs_clearfee as number, fee);
    const { complete, partsComplete } = MatchExcuteStatus;
    instr.matchexcutestatus = instr.matchqty === instr.instrqty ? complete : partsComplete;
    this.changed('order', order.projectid, order);
    this.changed('instr', instr.projectid, instr);
    this.changedAccount(order);
  }

  private addMatch(order: OrderRow, numbers: TradeRow): void {
    const { projectid, fundid, market, stkcode, stkid, stkname, bsflag, direction, hedgeflag, ordersno } = order;
    const matchsno = ++this.lastMatch;
    const now = this.moment();
    const match = {
      kid: getMatchKeyID({ trddate: now.date, matchsno }),
      ...{ matchsno, business_id: String(matchsno), trddate: now.date, matchtime: now.time },
      ...{ projectid, fundid, combid: 0, market, stkcode, stkid, stkname, bsflag, direction, hedgeflag, ordersno },
      ...{ matchtype: match_type_const.match, orderkid: order.kid, orderprice: order.orderprice, ...numbers },
      ...pick(order, 'instrsno', 'instrsnomodi', 'instrkid', 'assetkid', 'stkholdkid', 'ordertime', 'instr_bsflag'),
      ...pick(order, 'directoperid', 'directopername', 'orderoperid', 'orderopername', 'instrtype', 'instrsource'),
      ...pick(order, 'schemeid', 'ori_paramvalue', 'orderlocalid', 'local_report_no', 'local_group_no'),
    };
    this.matches.set(match.kid, match);
    this.changed('match', projectid, match);
  }

  private placeLine(instrsno: number, line: InstrLine, user: Trader, common: TradeRow): Outcome {
    if (isRepayment(line.bsflag)) return this.repay(instrsno, line, user, common);
    if (isTransfer(line.bsflag)) return this.transfer(instrsno, line, user, common);
    if (isLocking(line.bsflag)) return this.lock(instrsno, line, user, common);
    const found = this.admission.examine(line);
    if (found.error !== undefined) return { errmsg: found.error };
    const { account, security, deal, qty, price } = found;
    const now = this.moment();
    const { hedgeflag = ftHedgeFlag.spec } = line;
    const holding = account.holding(security, deal.direction, { hedgeflag, secuid: line.more['secuid'] });
    const { fundid, projectid, stkid, direction } = holding;
    const { bsflag, market, next = 0, schemeid = 0, isToTarget } = line;
    const way = wayOf({ ...common, projectid, bsflag, market, directoperid: user.uid });
    const { flowtype, sno: flowsno, nodes } = this.host.workflows.find(way);
    const step = this.host.workflows.next(way, 0, next);
    if (step && 'errmsg' in step) return step;
    const instr: InstrRow = {
      ...common,
      ...line.more,
      kid: getInstrStkKeyID({ instrsno, instrsnomodi: 0, stkid }),
      ...{ instrsno, instrsnomodi: 0, fundid, projectid, combid: 0, schemeid, direction, hedgeflag },
      ...{ bsflag: line.bsflag, market: security.market, stkcode: security.code, stkid, stkname: security.name },
      ...{
        pricemode: line.pricemode,
        instrprice: price,
        instrqty: qty,
        instramt: (deal.kind === 'fund' && line.amount) || money(price, qty, security),
      },
      ...{ directdate: now.date, directtime: now.time, directoperid: user.uid, directopername: user.name },
      ...{ assetkid: `${fundid}_${projectid}_0`, stkholdkid: holding.kid, flowtype, flowsno },
      ...{ instrstatus: instrStatus.valid, instrstkstatus: instrStatus.valid, lastorderflag: '' },
      confirmstatus: step ? confirmed.CommonNotApprove : confirmed.CommonApproveNoneed,
      ...{ awaitlist: [], translocation_list: [], flow_transfer_count: Math.max(0, nodes.length - 2) },
      ...{ orderqty: 0, orderamt: 0, matchqty: 0, matchamt: 0, avg_matchprice: 0, hs_clearfee: 0, order_counts: 0 },
      ...{ instrfrozen_bal: 0, instrfrozen_qty: 0, predictfee: 0 },
      ...{ matchexcutestatus: MatchExcuteStatus.notComplete, orderexcutestatus: order_exec_status_const.notExec },
    };
    this.instrs.set(instr.kid, instr);
    if (line.madeUp) {
      const before = this.instrOf(line.madeUp.instrsno, line.madeUp.stkid)!;
      noteMakeUp(before);
      this.changed('instr', projectid, before);
    }
    if (schemeid && !isToTarget) {
      const own = account.holding(security, direction, { schemeid, hedgeflag, secuid: line.more['secuid'] });
      own.targetqty = Math.max(0, deal.opens ? add(own.targetqty, qty) : sub(own.targetqty, qty));
    }
    this.reserve(instr, qty);
    noteActor(instr, user, 'doneList');
    if (step) this.await(instr, step);
    else Object.assign(instr, { transfer_location: -1, preoperid: user.uid, preopername: user.name });
    this.changed('instr', projectid, instr);
    if (!step && common.ishedgestategy !== '1') this.begin(instr, qty, price, user);
    else this.changedAccount(instr);
    return { instrsno, errmsg: '' };
  }

  /** Shares that cover calls, or shall not do so any longer. */
  private lock(instrsno: number, line: InstrLine, user: Trader, common: TradeRow): Outcome {
    const errmsg = this.covers.lockRefusal(line);
    if (errmsg) return { errmsg };
    this.changedHolding(this.covers.lock(line));
    this.fulfil(instrsno, line, user, common);
    return { instrsno, errmsg: '' };
  }

  private transfer(instrsno: number, line: InstrLine, user: Trader, common: TradeRow): Outcome {
    const [from, to] = [line.projectid, Number(line.more['targetprojectid'])].map((id) => this.accounts.get(id));
    const security = this.host.securities.get(line.market, line.stkcode);
    const errmsg = transferRefusal(line, from, to, security);
    if (errmsg) return { errmsg };
    for (const [account, qty] of [
      [from!, -line.qty],
      [to!, line.qty],
    ] as const) {
      account.move(security!, qty);
      const touched = this.touched.get(account) ?? new Set();
      this.touched.set(account, touched.add(account.holding(security!, 'B').kid));
    }
    this.fulfil(instrsno, line, user, common);
    return { instrsno, errmsg: '' };
  }

  /** Needs no market: it is done at once, or not at all. */
  private repay(instrsno: number, line: InstrLine, user: Trader, common: TradeRow): Outcome {
    const errmsg = this.admission.repaymentRefusal(line);
    if (errmsg) return { errmsg };
    const { projectid, market, stkcode, bsflag, qty } = line;
    const account = this.accounts.get(projectid)!;
    const isCash = bsflag === bsFlagConst.XJHK;
    const security = isCash ? undefined : this.host.securities.get(market, stkcode)!;
    account.giveBack(qty, security);
    const instr = this.fulfil(instrsno, line, user, common);
    for (const contract of this.credit.repay(projectid, qty, security, String(line.more['cashgroup_prop'] ?? ''))) {
      this.changed('credit.contract', projectid, this.valued(contract));
    }
    if (security) this.changedAccount(instr);
    else this.touched.set(account, this.touched.get(account) ?? new Set());
    return { instrsno, errmsg: '' };
  }

  /** An instruction that is carried out as it comes. */
  private fulfil(instrsno: number, line: InstrLine, user: Trader, common: TradeRow): InstrRow {
    const { projectid, market, stkcode, bsflag, qty } = line;
    const { project } = this.accounts.get(projectid)!;
    const isCash = bsflag === bsFlagConst.XJHK;
    const security = isCash ? undefined : this.host.securities.get(market, stkcode)!;
    const now = this.moment();
    const stkid = buildStkid(market, stkcode);
    const { fundid } = project;
    const instr = {
      ...{
        ...common,
        ...line.more,
        kid: getInstrStkKeyID({ instrsno, instrsnomodi: 0, stkid }),
        instrsno,
        instrsnomodi: 0,
      },
      ...{ fundid, projectid, combid: 0, schemeid: 0, direction: 'B', hedgeflag: '0', bsflag, market, stkcode, stkid },
      ...{ stkname: security?.name ?? '', pricemode: '', instrprice: 0, instrqty: qty, instramt: 0 },
      ...{ directdate: now.date, directtime: now.time, directoperid: user.uid, directopername: user.name },
      ...{ assetkid: `${fundid}_${projectid}_0`, flowtype: project.flowtype, transfer_location: -1 },
      ...{ instrstatus: instrStatus.valid, instrstkstatus: instrStatus.valid, lastorderflag: '0', order_counts: 1 },
      ...{ confirmstatus: confirmed.CommonApproveNoneed, awaitlist: [], translocation_list: [] },
      ...{ orderqty: qty, orderamt: 0, matchqty: qty, matchamt: isCash ? qty : 0, avg_matchprice: 0, hs_clearfee: 0 },
      ...{ instrfrozen_bal: 0, instrfrozen_qty: 0, predictfee: 0 },
      matchexcutestatus: MatchExcuteStatus.complete,
      orderexcutestatus: order_exec_status_const.complete,
    } as unknown as InstrRow;
    this.instrs.set(instr.kid, instr);
    noteActor(instr, user, 'doneList', 'endList');
    this.changed('instr', projectid, instr);
    return instr;
  }

  private await(instr: InstrRow, { users, transfer_location: location }: Step): void {
    const before = instr.translocation_list as TradeRow[];
    const { stkid } = instr;
    instr.transfer_location = location;
    instr.awaitlist = users;
    instr.translocation_list = [...before, ...users.map((user) => ({ ...user, location, stkid }))];
  }

  /** Sends an order to the market. It may come back at once as a waste order. */
  private send(instr: InstrRow, qty: number, price: number, user: Trader): number {
    const security = this.security(instr);
    const { highest, lowest } = this.host.prices.quote(security);
    const isWaste = dealOf(instr.bsflag)!.kind !== 'fund' && highest > 0 && (price > highest || price < lowest);
    const ordersno = ++this.lastOrder;
    const now = this.moment();
    noteActor(instr, user, 'doneList', 'endList');
    const order: OrderRow = {
      ...pick(instr, 'fundid', 'combid', 'schemeid', 'direction', 'hedgeflag', 'stkid', 'stkname', 'instrsnomodi'),
      ...pick(instr, 'assetkid', 'stkholdkid', 'instrtype', 'instrsource', 'directoperid', 'directopername'),
      ...pick(instr, 'local_report_no', 'local_group_no', 'investstrategy', 'instr_operate_list', 'compact_id_str'),
      ...pick(instr, 'projectid', 'instrsno', 'market', 'stkcode', 'bsflag', 'td_close', 'secuid'),
      kid: getOrderKeyID({ orderdate: now.date, ordersno }),
      ...{ ordersno, orderdate: now.date, ordertime: now.time, ext_ordertime: now.time, instrkid: instr.kid },
      ...{ orderlocalid: String(ordersno).padStart(8, '0'), instr_bsflag: instr.bsflag, pricetype: instr.pricetype },
      ...{ ori_paramvalue: instr.ori_param_value_instr_stk, orderoperid: user.uid, orderopername: user.name },
      ...{ orderprice: price, orderqty: qty, orderamt: money(price, qty, security), orderfrozen_bal: 0 },
      ...{ matchqty: 0, matchamt: 0, avg_matchprice: 0, hs_clearfee: 0, cancelqty: isWaste ? qty : 0 },
      orderstatus: isWaste ? orderStatus.wasteOrder : orderStatus.completeReported,
      remark: isWaste ? '委托价格超出涨跌幅限制' : '',
    };
    this.orders.set(ordersno, order);
    instr.order_counts++;
    instr.lastorderflag = isWaste ? last_order_flag_const.wasteOrder : '0';
    instr.confirmstatus = confirmed.CommonApproveYes;
    Object.assign(instr, { orderoperid: user.uid, orderopername: user.name });
    if (isWaste) instr.remark = order.remark;
    else {
      instr.orderqty = add(instr.orderqty, qty);
      // a part leaves the rest in the dealer's hands
      if (instr.orderqty === instr.instrqty) instr.awaitlist = [];
      this.reserve(instr, sub(instr.instrqty, instr.orderqty));
      this.freeze(order, security, qty, qty);
      this.waiting.add(order);
    }
    this.tellOrdered(instr, security);
    this.changed('order', order.projectid, order);
    this.changed('instr', instr.projectid, instr);
    this.changedAccount(order);
    return ordersno;
  }

  private withdraw(order: OrderRow): void {
    const instr = this.instrs.get(order.instrkid as string)!;
    const security = this.security(order);
    const left = sub(order.orderqty, order.matchqty);
    this.waiting.delete(order);
    this.freeze(order, security, 0, -left);
    order.cancelqty = left;
    order.orderstatus = order.matchqty ? orderStatus.parisRevoke : orderStatus.completeRevoke;
    instr.orderqty = sub(instr.orderqty, left);
    this.reserve(instr, sub(instr.instrqty, instr.orderqty));
    this.tellOrdered(instr, security);
    this.changed('order', order.projectid, order);
    this.changed('instr', instr.projectid, instr);
  }

  private tellOrdered(instr: InstrRow, security: Security): void {
    const { notExec, partExec, complete } = order_exec_status_const;
    instr.orderamt = money(instr.instrprice, instr.orderqty, security);
    instr.orderexcutestatus = instr.orderqty === instr.instrqty ? complete : instr.orderqty ? partExec : notExec;
  }

  /** Keeps money, or the holding, for what of an instruction is not ordered yet. */
  private reserve(instr: InstrRow, qty: number): void {
    const deal = dealOf(instr.bsflag)!;
    const security = this.security(instr);
    const account = this.account(instr);
    const cost = account.costOf(deal, security, qty, instr.instrprice);
    account.freeze('reserved', sub(cost, instr.instrfrozen_bal));
    instr.instrfrozen_bal = cost;
    if (!isOfHolding(deal)) return;
    const more = sub(qty, instr.instrfrozen_qty);
    for (const holding of account.holdingsOf(security, deal.direction, instr)) {
      holding.instrfrozen_qty = add(holding.instrfrozen_qty, more);
      if (closesEarlier(security.market, instr)) holding.earlierfrozen = add(holding.earlierfrozen, more);
    }
    instr.instrfrozen_qty = qty;
  }

  /** The same for what of an order is not matched yet; `more` is how much that has grown. */
  private freeze(order: OrderRow, security: Security, qty: number, more: number): void {
    const deal = dealOf(order.bsflag)!;
    const account = this.account(order);
    const cost = account.costOf(deal, security, qty, order.orderprice);
    account.freeze('ordered', sub(cost, order.orderfrozen_bal));
    order.orderfrozen_bal = cost;
    if (!isOfHolding(deal)) return;
    for (const holding of account.holdingsOf(security, deal.direction, order)) {
      holding.orderfrozen_qty = add(holding.orderfrozen_qty, more);
      if (closesEarlier(security.market, order)) holding.earlierfrozen = add(holding.earlierfrozen, more);
    }
  }

  /** Gives a scheme of an account another name, or ends it. */
  manageScheme(projectid: number, schemeid: number, name: string, isEnded: boolean): Outcome {
    const account = this.accounts.get(projectid);
    if (!account?.schemes.has(schemeid)) return { errmsg: '组合不存在' };
    const isUnderWay = (instr: InstrRow) =>
      instr.projectid === projectid &&
      instr.schemeid === schemeid &&
      instr.instrstkstatus === instrStatus.valid &&
      instr.confirmstatus !== confirmed.CommonApproveRefuse &&
      instr.matchqty !== instr.instrqty;
    if (isEnded && [...this.instrs.values()].some(isUnderWay)) return { errmsg: '组合存在进行中的指令，不能删除' };
    for (const holding of account.manageScheme(schemeid, name, isEnded)) {
      this.changed('stkhold', projectid, account.holdingRow(holding));
    }
    this.publish();
    return { errmsg: '' };
  }

  findInstr(instrsno: number, market: string, stkcode: string): InstrRow | undefined {
    return this.instrOf(instrsno, buildStkid(market, stkcode));
  }

  instrOf(instrsno: number, stkid: string): InstrRow | undefined {
    return this.instrs.get(getInstrStkKeyID({ instrsno, instrsnomodi: 0, stkid }));
  }

  /** A contract with what it has brought until now. */
  private valued(contract: Contract): Contract {
    return { ...contract, ...worthOf(contract, this.host.prices.quote(this.security(contract)).last) };
  }

  private account({ projectid }: { projectid: number }): Account {
    return this.accounts.get(projectid)!;
  }

  private security({ market, stkcode }: { market: string; stkcode: string }): Security {
    return this.host.securities.get(market, stkcode)!;
  }

  /** Of the money and the holding only the end of the event is told. */
  private changedAccount(of: InstrRow | OrderRow): void {
    const account = this.account(of);
    const touched = this.touched.get(account) ?? new Set();
    for (const { kid } of account.holdingsOf(this.security(of), String(of.direction), of)) touched.add(kid);
    this.touched.set(account, touched);
    const covering = isCovered(of.bsflag) && this.covers.recount(account, of.market);
    if (covering) this.changedHolding(covering);
  }

  private changedHolding({ account, holding }: { account: Account; holding: HoldingRow }): void {
    this.touched.set(account, (this.touched.get(account) ?? new Set()).add(holding.kid));
  }

  private changed(topic: Topic, projectid: number, row: TradeRow): void {
    this.changes.set(`${topic}:${row.kid}`, { topic, projectid, row: { ...row } });
  }

  private publish(): void {
    for (const [account, holdings] of this.touched) {
      const { projectid } = account.project;
      for (const kid of holdings) this.changed('stkhold', projectid, account.holdingRow(account.holdings.get(kid)!));
      this.changed('asset', projectid, account.assetRow());
    }
    this.touched.clear();
    if (!this.changes.size) return;
    const changes = [...this.changes.values()].sort((a, b) => topics.indexOf(a.topic) - topics.indexOf(b.topic));
    this.changes.clear();
    this.host.publish(changes);
  }

  private moment(): { date: number; time: number } {
    const now = new Date(this.host.clock.now());
    return { date: Number(formatDate('yyyyMMdd', now)), time: Number(formatDate('hhmmss', now)) };
  }
}

const NOT_AWAITED = '指令不在您的待处理列表中';
