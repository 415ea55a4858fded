import { add, div, sub } from '../../../base/core/common/decimal';
import type { Disposable } from '../../../base/core/common/lifecycle';
import { buildStkid, isFtMarket } from '../../../base/core/common/trade/markets';
import { getInstrStkKeyID } from '../../../base/core/common/trade/record-keys';
import { type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { isLastFlow } from '../../../base/core/common/trade/workflow-users';
import {
  instr_algo_status as algoStatus,
  confirm_status_const as confirmed,
  ftHedgeFlag,
  instr_status_const as instrStatus,
  last_order_flag_const,
  MatchExcuteStatus,
  order_exec_status_const,
  PB_GSDT_BUSIN_CLASS,
  PriceMode,
  instr_QXAlgo_status_enum as workStatus,
} from '../../../base/core/common/vocabulary/codes';
import { Agreements } from '../agreements/agreements';
import { isOfContracts } from '../agreements/declared';
import { clientOf } from '../base-info/accounts';
import { describedFlags } from '../described-businesses';
import { isFundPurchase } from '../fund-agreements';
import { Lender } from '../lending/lender';
import { bannedBy, RiskDesk } from '../risk/risk-desk';
import type { Step } from '../workflows';
import { Admission } from './admission';
import type { Advices, Wish } from './advices';
import { AgreedTrades } from './agreed-trades';
import { AlgorithmDesk } from './algorithm-desk';
import { isAllotmentPaid } from './allotments';
import { Books, type ExchangeHost, isForAmount } from './books';
import { isLocking } from './covers';
import type { Gap } from './credit';
import { dealOf, isRepayment } from './deals';
import { Floor } from './floor';
import { hedgeChangeRefusal, hedgeRefusal } from './hedges';
import { agreedTermsOf, awaits, isWanted, money, wayOf } from './instr-notes';
import { noteMakeUp } from './make-ups';
import { OffMarket } from './off-market';
import { isPledge } from './pledges';
import { isPutBack } from './put-backs';
import { isAnswer } from './releases';
import type { InstrLine, InstrRow, Outcome, PriceChoice, Trader } from './rows';
import { isTransfer } from './transfers';

// Turns instructions into orders, orders into matches, and matches into holdings and money. Trading never closes.

const STEP_MS = 500;
/** What nobody does. */
const FIRM: Trader = { uid: 0, name: '系统' };

export class Exchange extends Books implements Disposable {
  private readonly admission: Admission;
  private readonly floor: Floor;
  readonly algorithms: AlgorithmDesk;
  private readonly offMarket: OffMarket;
  /** Blocks, and bonds on the platforms. */
  readonly agreedTrades: AgreedTrades;
  /** Repos and loans of bonds: what is declared of them, and answered. */
  readonly agreements: Agreements;
  /** Lends securities to credit accounts. */
  readonly lender: Lender;
  /** Rules, and what they have said. */
  readonly risk: RiskDesk;
  private readonly timer: Disposable;
  private isClosed = false;
  private lastInstr = 100_000;
  private lastScheme = 900_000;

  constructor(host: ExchangeHost) {
    super(host);
    this.admission = new Admission(host, this);
    this.risk = new RiskDesk(host, this, this.admission);
    this.floor = new Floor(host, this);
    this.algorithms = new AlgorithmDesk(host.clock, this, this.floor, this.admission);
    this.offMarket = new OffMarket(host.securities, this, this.admission);
    this.agreedTrades = new AgreedTrades(host, this, this.floor);
    this.agreements = new Agreements(host, this, this.floor);
    this.lender = new Lender(host, this);
    this.floor.receive = (order) =>
      isOfContracts(order.bsflag) ? this.agreements.receive(order) : this.agreedTrades.receive(order);
    this.beginDay();
    this.timer = host.clock.every(STEP_MS, () => {
      this.algorithms.workOff();
      this.floor.match();
      this.agreedTrades.work();
      this.agreements.work();
      this.lender.work();
      this.publish();
    });
  }

  dispose(): void {
    this.timer.dispose();
  }

  /**
   * What is open ends, and terminals hear of it. `next` brings the firm to the next day, whose lists are empty; accounts go
   * on with what they have.
   */
  endDay(next: () => void): void {
    const over = this.moment().date;
    this.close();
    next();
    this.carryOver({ over, today: this.moment().date });
    this.risk.beginDay();
    this.agreements.beginDay();
    this.beginDay();
    this.isClosed = false;
  }

  /** What is open ends, and nothing more is taken until the next day begins. */
  close(): void {
    if (this.isClosed) return;
    this.floor.endDay();
    this.cancelAll('日终未成交，自动撤单');
    this.agreements.work();
    this.publish();
    this.isClosed = true;
  }

  private cancelAll(remark: string): void {
    for (const { instrsno, stkid, confirmstatus } of this.instrs.values()) {
      // whoever has refused one said why
      if (confirmstatus !== confirmed.CommonApproveRefuse) this.cancelInstr(instrsno, stkid, { remark });
    }
  }

  /** Accounts, the day's records and what is owed, as they are now: the function that it gives brings them back. */
  keep(): () => void {
    const { isClosed } = this;
    const accounts = [...this.accounts.values()].map((account) => account.keep());
    const maps: Map<unknown, unknown>[] = [this.instrs, this.orders, this.matches];
    maps.push(this.credit.contracts, this.credit.reserved);
    // the same instructions once more: copied together, they stay the same
    maps.push(this.risk.instrs, this.advices.instrs);
    const kept = structuredClone(maps);
    return () => {
      // who works on an instruction of later lets go of it
      this.cancelAll('数据恢复，指令作废');
      this.publish();
      for (const bringBack of accounts) bringBack();
      for (const [index, rows] of structuredClone(kept).entries()) {
        maps[index]!.clear();
        for (const [key, row] of rows) maps[index]!.set(key, row);
      }
      this.floor.waitFor(this.orders.values());
      this.beginDay();
      this.isClosed = isClosed;
    };
  }

  /** An administrator enters what was matched, and nobody told. Gives why not, or ''. */
  matchByHand(ordersno: number, qty: number, price: number, notes: TradeRow): string {
    const order = this.orders.get(ordersno);
    if (!order) return '委托不存在';
    const left = sub(order.orderqty, order.matchqty, order.cancelqty);
    if (!this.floor.isWaiting(order) || !(left > 0)) return '委托已结束，不能人工成交';
    if (!(qty > 0) || qty > left) return `成交数量超出委托剩余数量${left}`;
    if (!(price > 0)) return '成交价格必须大于零';
    const { match } = this.floor.fulfil(order, price, qty);
    this.changed('match', order.projectid, Object.assign(match, notes));
    this.publish();
    return '';
  }

  /** Of the next orders nobody tells the numbers that the exchange gives them, until somebody enters them. */
  set isUnconfirmed(isSo: boolean) {
    this.floor.isUnconfirmed = isSo;
  }

  /** The same for the number that the exchange has given an order. */
  confirmByHand(ordersno: number, numbers: TradeRow): string {
    const order = this.orders.get(ordersno);
    if (!order) return '委托不存在';
    if (order['orderlocalid']) return `委托已确认：${order['orderlocalid']}`;
    if (!numbers['orderlocalid']) return '本地报单编号不能为空';
    Object.assign(order, numbers);
    this.changed('order', order.projectid, order);
    this.publish();
    return '';
  }

  /**
   * An instruction belongs to one project and holds a security once, so lines that don't fit together get numbers of their
   * own. Each line stands for itself: one that is refused does not hold up the others.
   */
  place(lines: readonly InstrLine[], user: Trader, common: TradeRow = {}): Outcome[] {
    if (this.isClosed) return lines.map(() => ({ errmsg: CLOSED }));
    const numbers = new Map<number, { instrsno: number; securities: Set<string> }>();
    const look = this.risk.look();
    const outcomes = lines.map((line) => {
      const banned = this.risk.holdLine(line, user, look);
      const { projectid, market, stkcode } = line;
      const stkid = buildStkid(market, stkcode);
      let instruction = numbers.get(projectid);
      if (!instruction || instruction.securities.has(stkid)) {
        instruction = { instrsno: ++this.lastInstr, securities: new Set() };
        numbers.set(projectid, instruction);
      }
      instruction.securities.add(stkid);
      return this.placeLine(instruction.instrsno, line, user, common, banned);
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
    const look = this.risk.look();
    for (const line of lines) {
      const { step } = this.begins(line, user, hedge);
      if (step && 'errmsg' in step) return lines.map(() => step);
      const banned = bannedBy(this.risk.tryLine(line, user, look));
      if (banned) return lines.map(() => ({ errmsg: `${line.stkcode}：${banned}` }));
    }
    const schemeid = newScheme && ++this.lastScheme;
    if (schemeid) for (const { projectid } of lines) this.accounts.get(projectid)!.schemes.set(schemeid, newScheme);
    const { MKT, FUTURE } = PB_GSDT_BUSIN_CLASS;
    const legs = lines.map((line) => {
      const isFutures = isFtMarket(line.market);
      // how far from the price that they follow is said of the shares
      const more = { ...line.more, businclass: isFutures ? FUTURE : MKT, ...(isFutures && { offset: 0 }) };
      return { ...line, more, ...(schemeid && { schemeid }) };
    });
    return this.place(legs, user, hedge);
  }

  /** A new part of an account, of this name. */
  openScheme(projectid: number, name: string): number | undefined {
    const account = this.accounts.get(projectid);
    account?.schemes.set(++this.lastScheme, name);
    return account && this.lastScheme;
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

  /** What an order that follows the market would be priced at now. */
  followed(market: string, stkcode: string, bsflag: string, pricetype: string): number {
    const [security, deal] = [this.host.securities.get(market, stkcode), dealOf(bsflag)];
    const choice = { pricemode: PriceMode.FOLLOW_PRICE, pricetype };
    return security && deal ? this.admission.priceOf(security, deal, choice) : 0;
  }

  /** Why a line can't be placed, or ''. */
  check(asked: InstrLine): string {
    const line = this.agreements.complete(asked);
    return this.agreedTrades.refusal(line, true) || this.agreements.refusal(line, true) || this.admission.refusal(line);
  }

  /** Orders what is left of an instruction, or a part of it. */
  order(
    instr: InstrRow | undefined,
    asked: number,
    price: number,
    user: Trader,
    { signature = '', terms = {} }: { signature?: string; terms?: TradeRow } = {},
  ): Outcome {
    if (!instr) return { errmsg: '指令不存在' };
    if (this.isClosed) return { errmsg: CLOSED };
    if (instr.instrstkstatus !== instrStatus.valid) return { errmsg: '指令已撤销' };
    if (instr.confirmstatus === confirmed.CommonApproveRefuse) return { errmsg: '指令已被拒绝' };
    if (instr.confirmstatus === confirmed.CommonNotApprove) {
      if (!awaits(instr, user)) return { errmsg: NOT_AWAITED };
      if (!isLastFlow(instr)) return { errmsg: '指令尚未到达末节点，不能委托' };
    }
    const isPassed = instr.confirmstatus === confirmed.CommonNotApprove;
    const left = sub(instr.instrqty, instr.orderqty);
    // it was told none, and means those of another instruction
    if (isForAmount(instr) && asked) return { errmsg: `按金额申购的指令没有委托数量：${asked}，应为0` };
    const qty = isForAmount(instr) ? left : asked;
    if (!(qty > 0) || qty > left) return { errmsg: `委托数量超出指令剩余数量${left}` };
    const agreed = { ...instr, ...agreedTermsOf(terms), instrqty: qty, instrprice: price || instr.instrprice };
    const unfit = this.agreedTrades.unfit(agreed, false) || this.agreements.unfit(agreed, false);
    if (unfit) return { errmsg: unfit };
    const banned = this.risk.holdInstr(instr, qty, price, user, instr.orderqty);
    if (banned) return { errmsg: banned };
    if (this.lacksSignature(instr, signature)) return { errmsg: NOT_SIGNED };
    Object.assign(instr, agreedTermsOf(terms));
    // who orders it has passed it with that
    if (isPassed) Object.assign(instr, { preoperid: user.uid, preopername: user.name });
    const ordersno = this.algorithms.begin(instr, qty, price || instr.instrprice, user);
    this.publish();
    return { instrsno: instr.instrsno, ordersno, errmsg: '' };
  }

  /** `notes` go into its record. */
  cancelInstr(instrsno: number, stkid: string, notes: TradeRow = {}, user: Trader = FIRM): Outcome {
    const instr = this.instrOf(instrsno, stkid);
    if (!instr) return { errmsg: '指令不存在' };
    if (instr.instrstkstatus !== instrStatus.valid) return { errmsg: '指令已撤销' };
    if (instr.matchqty === instr.instrqty) return { errmsg: '指令已全部成交' };
    this.algorithms.end(instr, workStatus.hadUndo);
    this.floor.withdrawOf(instr);
    this.floor.reserve(instr, 0);
    instr.instrstkstatus = instrStatus.canceled;
    instr.instrstatus = instrStatus.canceled;
    instr.confirmstatus = confirmed.CancelNotNeedApprove;
    instr.awaitlist = [];
    Object.assign(instr, notes);
    this.steps.push({ instr, user, kind: 'cancel', ...this.moment() });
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
    if (['fund', 'issue'].includes(dealOf(instr.bsflag)!.kind)) return { errmsg: '认购、申购和赎回不能追单' };
    if (['agreed', 'contract'].includes(dealOf(instr.bsflag)!.kind)) return { errmsg: '双方约定的交易不能追单' };
    if (describedFlags.has(instr.bsflag)) return { errmsg: '该业务不能追单' };
    const security = this.security(instr);
    const limit = Number(instr.limitqty);
    const left =
      Math.floor(div(sub(limit > 0 ? limit : instr.instrqty, instr.matchqty), security.unit)) * security.unit;
    if (!(left > 0) || left < security.minimum) return { errmsg: '剩余数量不足最小交易数量，不能追单' };
    const chased = this.admission.priceOf(security, dealOf(instr.bsflag)!, price);
    const banned = this.risk.holdInstr(instr, left, chased, user, instr.matchqty);
    if (banned) return { errmsg: banned };
    // from now on it is in the dealer's hands
    this.algorithms.end(instr, workStatus.hadstop);
    this.floor.withdrawOf(instr);
    const ordersno = this.floor.send(instr, left, chased, user);
    this.publish();
    return { instrsno: instr.instrsno, ordersno, errmsg: '' };
  }

  /** Takes back what automatic chases have ordered. */
  stopChase(instr: InstrRow | undefined, isWithdrawn: boolean): Outcome {
    if (!instr) return { errmsg: '指令不存在' };
    if (isWithdrawn) this.floor.withdrawOf(instr);
    instr.algostatus = algoStatus.stop;
    this.changed('instr', instr.projectid, instr);
    this.changedAccount(instr);
    this.publish();
    return { instrsno: instr.instrsno, errmsg: '' };
  }

  /** Lets pass what waits for the user, to the next node of its way. */
  handOn(instr: InstrRow | undefined, wanted: number, user: Trader, signature = ''): Outcome {
    if (!instr) return { errmsg: '指令不存在' };
    if (instr.confirmstatus !== confirmed.CommonNotApprove) return { errmsg: '指令不在待处理状态' };
    if (!awaits(instr, user)) return { errmsg: NOT_AWAITED };
    const step = this.host.workflows.next(wayOf(instr), Number(instr.transfer_location), wanted);
    if (!step) return { errmsg: '指令已到达末节点' };
    if ('errmsg' in step) return step;
    if (this.lacksSignature(instr, signature)) return { errmsg: NOT_SIGNED };
    this.await(instr, step);
    Object.assign(instr, { preoperid: user.uid, preopername: user.name });
    this.note(instr, user, 'pass', 'doneList', 'transferList');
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
    this.note(instr, user, 'pass', 'doneList');
    this.changed('instr', instr.projectid, instr);
    this.publish();
    return { instrsno: instr.instrsno, errmsg: '' };
  }

  /** A fund over the counter is signed for once, by whoever passes its purchase first. */
  private lacksSignature(instr: InstrRow, signature: string): boolean {
    if (!isFundPurchase(instr) || instr.investfund_sign_status === 1) return false;
    const custid = clientOf(this.account(instr).project);
    // a conversion is signed for the fund that it ends in
    const stkcode = textOf(instr['otherstkcode']) || instr.stkcode;
    if (!this.host.fundAgreements?.use(custid, stkcode, signature)) return true;
    instr.investfund_sign_status = 1;
    return false;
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
    // what the exchange has thrown out is in the dealer's hands as before
    const isThrownOut = instr.lastorderflag === last_order_flag_const.wasteOrder && !instr.orderqty;
    if (instr.confirmstatus !== confirmed.CommonNotApprove && !isThrownOut) {
      const isPart = instr.confirmstatus === confirmed.CommonApproveYes && awaits(instr, user);
      return { errmsg: isPart ? '指令已部分委托，不能拒绝，剩余部分可继续执行，或由下达人撤单' : '指令不在待处理状态' };
    }
    if (!awaits(instr, user)) return { errmsg: NOT_AWAITED };
    Object.assign(instr, { confirmstatus: confirmed.CommonApproveRefuse, awaitlist: [], remark });
    Object.assign(instr, { preoperid: user.uid, preopername: user.name });
    this.note(instr, user, 'refuse', 'refuseList');
    this.floor.reserve(instr, 0);
    this.changed('instr', instr.projectid, instr);
    this.changedAccount(instr);
    this.publish();
    return { instrsno: instr.instrsno, errmsg: '' };
  }

  cancelOrder(ordersno: number): Outcome {
    const order = this.orders.get(ordersno);
    if (!order) return { errmsg: '委托不存在' };
    if (!this.floor.isWaiting(order)) return { errmsg: '委托已结束，不能撤单' };
    this.floor.withdraw(order);
    this.changedAccount(order);
    this.publish();
    return { ordersno, errmsg: '' };
  }

  /** A contract on credit ends later. Gives why not, or ''. */
  extendContract(projectid: number, contract_sno: string, months: number): string {
    const contract = this.credit.extend(projectid, contract_sno, months, this.moment().date);
    if (typeof contract === 'string') return contract;
    this.changed('credit.contract', projectid, this.valued(contract));
    this.publish();
    return '';
  }

  /** What an account owes of securities that are kept for it alone. */
  gapsOf(projectid: number): Gap[] {
    return this.credit.gapsOf(projectid, this.moment().date);
  }

  private placeLine(instrsno: number, asked: InstrLine, user: Trader, common: TradeRow, banned: string): Outcome {
    const line = this.agreements.complete(asked);
    if (isRepayment(line.bsflag)) return this.offMarket.repay(instrsno, line, user, common);
    if (isTransfer(line.bsflag)) return this.offMarket.transfer(instrsno, line, user, common);
    if (isLocking(line.bsflag)) return this.offMarket.lock(instrsno, line, user, common);
    if (banned && (isAllotmentPaid(line.bsflag) || isPutBack(line.bsflag))) return { errmsg: banned };
    if (isAllotmentPaid(line.bsflag)) return this.offMarket.payAllotment(instrsno, line, user, common);
    if (isAnswer(line.bsflag)) return this.decline(instrsno, line, user, common);
    if (isPutBack(line.bsflag)) return this.offMarket.putBack(instrsno, line, user, common);
    if (isPledge(line.bsflag)) return this.offMarket.pledge(instrsno, line, user, common);
    const { way, step } = this.begins(line, user, common);
    const isOpen = step !== undefined;
    const unfit = this.agreedTrades.refusal(line, isOpen) || this.agreements.refusal(line, isOpen);
    if (unfit) return { errmsg: unfit };
    const found = this.admission.examine(line);
    if (found.error !== undefined) return { errmsg: found.error };
    if (banned) return { errmsg: banned };
    const { account, security, deal, qty, price, isCovered } = found;
    const now = this.moment();
    const { hedgeflag = ftHedgeFlag.spec } = line;
    const holding = account.keysOf(security, deal.direction, { hedgeflag, secuid: line.more['secuid'] });
    const { fundid, projectid, stkid, direction } = holding;
    const { schemeid = 0, target } = line;
    if (step && 'errmsg' in step) return step;
    const workflow = this.host.workflows.find(way);
    if (!workflow) return { errmsg: '该账户未设置工作流' };
    const { flowtype, sno: flowsno, nodes } = workflow;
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
        instramt:
          ((deal.kind === 'fund' || deal.kind === 'contract') && line.amount) ||
          money(price, qty, security, line.bsflag),
      },
      ...{ directdate: now.date, directtime: now.time, directoperid: user.uid, directopername: user.name },
      // until somebody orders it
      ...{ orderoperid: user.uid, orderopername: user.name },
      ...{ assetkid: `${fundid}_${projectid}_0`, stkholdkid: holding.kid, flowtype, flowsno },
      ...{ instrstatus: instrStatus.valid, instrstkstatus: instrStatus.valid, lastorderflag: '' },
      confirmstatus: step ? confirmed.CommonNotApprove : confirmed.CommonApproveNoneed,
      // who orders for himself has signed before
      investfund_sign_status: step ? 0 : 1,
      ...{ awaitlist: [], translocation_list: [], flow_transfer_count: Math.max(0, nodes.length - 2) },
      ...{ orderqty: 0, orderamt: 0, matchqty: 0, matchamt: 0, avg_matchprice: 0, hs_clearfee: 0, order_counts: 0 },
      ...{ instrfrozen_bal: 0, instrfrozen_qty: 0, predictfee: 0 },
      ...{ matchexcutestatus: MatchExcuteStatus.notComplete, orderexcutestatus: order_exec_status_const.notExec },
    };
    this.instrs.set(instr.kid, instr);
    this.risk.note(instr);
    this.advices.book(instr);
    if (line.madeUp) {
      const before = this.instrOf(line.madeUp.instrsno, line.madeUp.stkid)!;
      noteMakeUp(before);
      this.changed('instr', projectid, before);
    }
    if (schemeid) {
      const own = account.holding(security, direction, { schemeid, hedgeflag, secuid: line.more['secuid'] });
      own.targetqty = target ?? Math.max(0, deal.opens ? add(own.targetqty, qty) : sub(own.targetqty, qty));
    }
    if (isCovered) this.floor.reserve(instr, qty);
    else this.floor.uncovered.add(instr);
    this.note(instr, user, 'place', 'doneList');
    if (step) this.await(instr, step);
    else Object.assign(instr, { transfer_location: -1, preoperid: user.uid, preopername: user.name });
    this.changed('instr', projectid, instr);
    if (!step && common.ishedgestategy !== '1') this.algorithms.begin(instr, qty, price, user);
    else this.changedAccount(instr);
    return { instrsno, errmsg: '' };
  }

  /** Says no to what another account has declared. */
  private decline(instrsno: number, line: InstrLine, user: Trader, common: TradeRow): Outcome {
    const { projectid, market, stkcode, more } = line;
    const errmsg = this.agreedTrades.decline({ ...more, projectid, market, stkcode, bsflag: line.bsflag });
    if (errmsg) return { errmsg };
    this.offMarket.fulfil(instrsno, line, user, common);
    return { instrsno, errmsg: '' };
  }

  /** The way that a line takes through the firm, and its first step there: none, where nobody has to agree. */
  private begins({ projectid, bsflag, market, next = 0 }: InstrLine, user: Trader, common: TradeRow) {
    const way = wayOf({ ...common, projectid, bsflag, market, directoperid: user.uid });
    return { way, step: this.host.workflows.next(way, 0, next) };
  }

  private await(instr: InstrRow, { users, transfer_location: location }: Step): void {
    const before = instr.translocation_list as TradeRow[];
    const { stkid } = instr;
    instr.transfer_location = location;
    instr.awaitlist = users;
    instr.translocation_list = [...before, ...users.map((user) => ({ ...user, location, stkid }))];
  }

  /** A manager leaves something to the traders of a product, or thinks again. Gives the number of his intention. */
  advise(wish: Wish): number {
    const { advicesno } = this.advices.tell(wish);
    this.tellAdvice(advicesno);
    return advicesno;
  }

  changeAdvice(...change: Parameters<Advices['change']>): void {
    this.tellAdvice(this.advices.change(...change).advicesno);
  }

  /** Traders hear of intentions alone. */
  private tellAdvice(advicesno: number): void {
    if (this.advices.get(advicesno)?.isRequest) return;
    const row = this.advices.row(advicesno)!;
    this.changed('advice', row.projectid, row);
    this.publish();
  }

  /** Gives a scheme of an account another name, or ends it. */
  manageScheme(projectid: number, schemeid: number, name: string, isEnded: boolean): Outcome {
    const account = this.accounts.get(projectid);
    if (!account?.schemes.has(schemeid)) return { errmsg: '组合不存在' };
    const isUnderWay = (instr: InstrRow) =>
      instr.projectid === projectid &&
      instr.schemeid === schemeid &&
      isWanted(instr) &&
      instr.matchqty !== instr.instrqty;
    if (isEnded && [...this.instrs.values()].some(isUnderWay)) return { errmsg: '组合存在进行中的指令，不能删除' };
    for (const holding of account.manageScheme(schemeid, name, isEnded)) {
      this.changed('stkhold', projectid, account.holdingRow(holding));
    }
    this.publish();
    return { errmsg: '' };
  }
}

const CLOSED = '系统正在日终清算，暂停交易';
const NOT_SIGNED = '请先签署基金协议';
const NOT_AWAITED = '指令不在您的待处理列表中';
