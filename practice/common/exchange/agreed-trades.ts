import { add, sub } from '../../../base/core/common/decimal';
import type { TradeRow } from '../../../base/core/common/trade/row';
import { textOf } from '../../../base/core/common/trade/row';
import { marketType } from '../../../base/core/common/vocabulary/codes';
import { type Offer, Offers } from '../bonds/offers';
import { mannerOf, outsiders, type Participant, participantOf, participantsOf } from '../bonds/participants';
import type { Security } from '../securities';
import type { Project } from '../seed-projects';
import { answeredBy, boardOf, codesOf, howOf, names, numberOfAgreement, termsRefusal } from './agreed-terms';
import type { Books, ExchangeHost } from './books';
import { dealOf } from './deals';
import type { Floor } from './floor';
import { confirmationRefusal } from './preferred';
import { isReleaseAnswer, Releases } from './releases';
import type { InstrLine, OrderRow } from './rows';

// Trades that two sides agree on: blocks, and bonds on the fixed-income platforms. Where both sides are accounts of this
// firm, both change. For all others the practice firm answers, a second later, as `participants` tells.

const ANSWER_STEPS = 2;

/** An offer of one of the firm's accounts stands in its order. */
type Answerable = Offer & { order?: OrderRow };

export class AgreedTrades {
  /** Of others. */
  readonly offers: Offers;
  readonly releases: Releases;
  private readonly answered = new Map<OrderRow, Answerable>();
  private readonly steps = new Map<OrderRow, number>();
  private readonly confirmed = new Set<string>();

  constructor(
    private readonly host: Pick<ExchangeHost, 'clock' | 'securities' | 'projects' | 'prices'>,
    private readonly books: Books,
    private readonly floor: Floor,
  ) {
    this.offers = new Offers(host.clock, host.securities);
    this.releases = new Releases(floor);
  }

  /** Why a line is refused for what it says of the other side, or ''. `isOpen`: that may still be filled in. */
  refusal({ projectid, market, stkcode, bsflag, qty, price, more }: InstrLine, isOpen: boolean): string {
    const terms = { ...more, projectid, market, stkcode, bsflag, instrqty: qty, instrprice: price };
    return this.unfit(terms, isOpen);
  }

  /** The same of an instruction that is about to be ordered. */
  unfit(terms: TradeRow, isOpen: boolean): string {
    const [project, security] = [this.projectOf(terms), this.securityOf(terms)];
    const kept = this.releases.refusal(terms);
    if (kept) return kept;
    const isAgreed = howOf(terms) || dealOf(textOf(terms.bsflag))?.kind === 'agreed';
    if (!isAgreed || !project || !security) return '';
    const participants = participantsOf(this.host.projects, [security.market]);
    const refused = termsRefusal({ terms, project, security, participants, isOpen });
    if (refused) return refused;
    if (!isAnswer(terms)) return confirmationRefusal(terms, [this.books, this.host.securities, project]);
    const [qty, price] = [Number(terms.instrqty), Number(terms.instrprice)];
    return this.answerRefusal(terms, qty, price);
  }

  private answerRefusal(terms: TradeRow, qty: number, price: number): string {
    const id = answeredBy(terms);
    const offer = this.find(terms, id);
    if (!offer) return `报价已成交、变更或撤销：${id}`;
    if (offer.by.projectid === Number(terms.projectid)) return '不能应答本账户的报价';
    if (offer.security !== this.securityOf(terms)) return '证券代码与报价不符';
    const { side } = dealOf(textOf(terms.bsflag))!;
    if (side === offer.side) return side === 'buy' ? '对方报价为买入，应以卖出应答' : '对方报价为卖出，应以买入应答';
    if (price !== offer.price) return `价格与报价不符：报价为${offer.price}`;
    if (terms.settle_type && terms.settle_type !== offer.settle) return `结算方式与报价不符：报价为${offer.settle}`;
    if (howOf(terms) === 'confirm' && qty !== offer.qty) return `数量与对方申报不符：申报为${offer.qty}张`;
    return qty > offer.qty ? `数量超出报价剩余数量${offer.qty}张` : '';
  }

  /** What is answered with this number: somebody's firm price, or what he has declared to this account. */
  private find(terms: TradeRow, id: string): Answerable | undefined {
    if (howOf(terms) === 'confirm') {
      const project = this.projectOf(terms)!;
      return this.declaredTo(project, { stkcode: textOf(terms.stkcode) }).find((offer) => offer.id === id);
    }
    const own = this.ownOffers(textOf(terms.market)).find((offer) => offer.id === id);
    return own ?? this.offers.find(boardOf(terms), id);
  }

  /** Firm prices that accounts of this firm have declared. */
  ownOffers(market: string): Answerable[] {
    return this.declarations('offered').flatMap((order) => (order.market === market ? this.offerOf(order) : []));
  }

  /** What others wait to have confirmed by an account. Shenzhen finds it by its number. */
  declaredTo(project: Project, { stkcode, number }: { stkcode: string; number?: string }): Answerable[] {
    const self = participantOf(project, marketType.sz);
    const own = this.declarations('named').filter(
      (order) =>
        order.market === marketType.sz &&
        order.stkcode === stkcode &&
        names(order, self) &&
        (number === undefined || numberOfAgreement(order) === number),
    );
    const security = this.host.securities.get(marketType.sz, stkcode);
    const others = security ? standing.map((one) => this.standingOffer(one, project, security)) : [];
    return [
      ...own.flatMap((order) => this.offerOf(order)),
      ...others.filter(
        (offer) => !this.confirmed.has(offer.id) && (number === undefined || offer.id.endsWith(`-${number}`)),
      ),
    ];
  }

  private standingOffer({ number, side }: (typeof standing)[number], project: Project, security: Security): Offer {
    const by = outsiders.find((one) => one.market === marketType.sz)!;
    const id = `${project.projectid}-${security.code}-${number}`;
    const offer = { id, security, side, price: security.close, qty: 1000, by, time: 93_000 };
    return { ...offer, settle: '' };
  }

  offerOf(order: OrderRow): Answerable[] {
    const { projectid, market, orderprice: price, orderqty, matchqty, ordertime } = order;
    const taken = [...this.answered].filter(([, offer]) => offer.order === order);
    const qty = sub(orderqty, add(matchqty, 0, ...taken.map(([answer]) => answer.orderqty)));
    if (!(qty > 0)) return [];
    const side = dealOf(order.bsflag)!.side;
    const settle = textOf(order['settle_type']);
    const by = participantOf(this.books.accounts.get(projectid)!.project, market);
    const security = this.books.security(order);
    return [{ id: String(order.ordersno), security, side, price, qty, settle, by, time: Number(ordertime), order }];
  }

  private declarations(how: string): OrderRow[] {
    return this.floor.agreed().filter((order) => howOf(order) === how);
  }

  /** An order has come to the exchange. What it answers is its own from now on. Gives why it goes back, or ''. */
  receive(order: OrderRow): string {
    if (!isAnswer(order)) {
      const terms = { ...order, instrqty: order.orderqty, instrprice: order.orderprice };
      return confirmationRefusal(terms, [this.books, this.host.securities, this.projectOf(order)!], order);
    }
    const refused = this.answerRefusal(order, order.orderqty, order.orderprice);
    if (refused) return refused;
    const offer = this.find(order, answeredBy(order))!;
    if (howOf(order) === 'confirm') this.confirmed.add(offer.id);
    else if (!offer.order) this.offers.take(offer, order.orderqty);
    this.answered.set(order, offer);
    return '';
  }

  /** One step of time: those who agree are matched. */
  work(): void {
    this.releases.work();
    const waiting = new Set(this.floor.agreed());
    for (const [order, offer] of this.answered) if (!waiting.has(order)) this.free(order, offer);
    for (const order of this.steps.keys()) if (!waiting.has(order)) this.steps.delete(order);
    // who has answered an offer comes before whoever else would take it
    for (const [order, offer] of [...this.answered]) this.conclude(order, offer);
    for (const order of waiting) if (this.floor.isWaiting(order)) this.meet(order, waiting);
  }

  private meet(order: OrderRow, waiting: ReadonlySet<OrderRow>): void {
    const how = howOf(order);
    if (how === 'offered') return this.floor.meetMarket(order);
    const other = [...waiting].find((one) => this.floor.isWaiting(one) && this.agree(order, one));
    if (other) {
      const qty = Math.min(leftOf(order), leftOf(other));
      const [first, second] = [order, other].map((side) => this.floor.fulfil(side, order.orderprice, qty));
      return this.releases.note(first!, second!);
    }
    if (how !== 'named') return;
    const outsider = outsiders.find((one) => one.market === order.market && names(order, one));
    const steps = (this.steps.get(order) ?? 0) + 1;
    this.steps.set(order, steps);
    if (outsider && steps >= ANSWER_STEPS) this.answerFor(outsider, order);
  }

  /** Whoever takes his answer back leaves the offer to others, and may answer it again. */
  private free(order: OrderRow, offer: Answerable): void {
    this.answered.delete(order);
    if (howOf(order) === 'confirm') this.confirmed.delete(offer.id);
    else if (!offer.order) this.offers.giveBack(offer, order.orderqty);
  }

  private conclude(order: OrderRow, offer: Answerable): void {
    this.answered.delete(order);
    if (offer.order && !this.floor.isWaiting(offer.order)) return this.floor.reject(order, '对方已撤销报价');
    const other = offer.order ? this.floor.fulfil(offer.order, offer.price, order.orderqty) : offer.by;
    this.releases.note(this.floor.fulfil(order, offer.price, order.orderqty), other);
  }

  private answerFor(outsider: Participant, order: OrderRow): void {
    const manner = mannerOf(outsider);
    if (manner === 'takes') this.releases.note(this.floor.fulfil(order, order.orderprice, leftOf(order)), outsider);
    else if (manner === 'refuses') this.floor.reject(order, `对方已拒绝：${outsider.companyname}`);
  }

  /** Two declarations say the same of one trade, and each names the other's side. */
  private agree(order: OrderRow, other: OrderRow): boolean {
    const [how, sides] = [howOf(order), [order, other].map(({ bsflag }) => dealOf(bsflag)!.side)];
    const isSame =
      order.projectid !== other.projectid &&
      order.market === other.market &&
      order.stkcode === other.stkcode &&
      howOf(other) === how &&
      sides[0] !== sides[1] &&
      order.orderprice === other.orderprice;
    if (!isSame || how === 'priced') return isSame;
    return (
      order.orderqty === other.orderqty &&
      numberOfAgreement(order) === numberOfAgreement(other) &&
      textOf(order['settle_type']) === textOf(other['settle_type']) &&
      codesOf(order)[0]!.of === codesOf(other)[0]!.of &&
      names(order, this.selfOf(other)) &&
      names(other, this.selfOf(order))
    );
  }

  /** Says no to a declaration of another account, or answers its wish to take a trade back. Gives why he can't, or ''. */
  decline(terms: TradeRow): string {
    const project = this.projectOf(terms);
    if (isReleaseAnswer(textOf(terms.bsflag))) return this.releases.answerBy(terms, project?.fundname ?? '');
    const id = answeredBy(terms);
    if (!id) return '请输入报价编号';
    const offer = project && this.declaredTo(project, { stkcode: textOf(terms.stkcode) }).find((one) => one.id === id);
    if (!offer) return `申报已成交、变更或撤销：${id}`;
    if (offer.order) this.floor.reject(offer.order, `对方已拒绝：${project.fundname}`);
    else this.confirmed.add(id);
    return '';
  }

  private selfOf(order: OrderRow): Participant {
    return participantOf(this.books.account(order).project, order.market);
  }

  private projectOf({ projectid }: TradeRow): Project | undefined {
    return this.books.accounts.get(Number(projectid))?.project;
  }

  private securityOf({ market, stkcode }: TradeRow): Security | undefined {
    return this.host.securities.get(textOf(market), textOf(stkcode));
  }
}

/** What a partner has declared to every account in Shenzhen, of each bond, under these numbers. */
const standing = [
  { number: '8801', side: 'sell' },
  { number: '8802', side: 'buy' },
] as const;

const isAnswer = (terms: TradeRow) => howOf(terms) === 'answer' || howOf(terms) === 'confirm';
const leftOf = ({ orderqty, matchqty }: OrderRow) => sub(orderqty, matchqty);
