/*
 * Keeps what credit clients ask to borrow and their wishes to extend loans, and moves both one
 * step further at each call of work(). demand() and extend() check a request and store it as
 * WAITING; work() raises its age until fulfil() or prolong() settles it, changes the credit books
 * and announces what changed there. Both kinds share one run of numbers and one timetable of ages.
 * The offers are made once, in the constructor, and fulfil() takes from them.
 */
import { type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { accountBusiFlag, marketType, stkType_const } from '../../../base/core/common/vocabulary/codes';
import { daysLater, openDay } from '../agreements/interest';
import { clientOf } from '../base-info/accounts';
import type { Books, ExchangeHost } from '../exchange/books';
import type { Project } from '../seed-projects';
import { type Demand, type DemandStatus, demandRow, readDemand, type Term, type Wanted } from './demands';
import { type Extension, extensionRow, readExtension } from './extensions';
import { type Day, LONGEST, type Offer, offerRow, offersOf, rateOf, summaryRows } from './offers';

// Lends securities to credit accounts. What is wanted waits for three seconds and is carried out in the next two, as far as
// there is something; who offers less than the rate waits on. What a client has got he may sell short.

const WAITS = 6;
/**
 * Ages, counted in calls of work(), at which the status changes: 6 gives DISPATCHING, 8 gives
 * PROCESSING. Other ages have no entry and leave the status alone, so at 7 it is still
 * DISPATCHING; at 10 the request is settled.
 */
const fate: Readonly<Partial<Record<number, DemandStatus>>> = { [WAITS]: 'DISPATCHING', [WAITS + 2]: 'PROCESSING' };
const DONE = WAITS + 4;
const open: readonly DemandStatus[] = ['WAITING', 'DISPATCHING', 'PROCESSING'];
const MINUTE = 60_000;

export class Lender {
  readonly demands = new Map<number, Demand>();
  readonly extensions = new Map<number, Extension>();
  readonly offers: Readonly<Record<Day, readonly Offer[]>>;
  /** By the numbers of the clients. */
  private readonly clients: ReadonlyMap<string, Project>;
  /**
   * The number given out last, for demands and extensions alike: the first is 5001, and no number
   * stands for both.
   */
  private last = 5000;

  constructor(
    private readonly host: Pick<ExchangeHost, 'clock' | 'securities' | 'projects' | 'prices'>,
    private readonly books: Books,
  ) {
    const credit = host.projects.filter(({ busiflag }) => busiflag === accountBusiFlag.credit);
    this.clients = new Map(credit.map((project) => [clientOf(project), project]));
    // Has to be there before the clients are seeded, as seed() picks its securities from the T0
    // offers.
    this.offers = { T0: offersOf(host.securities, 'T0'), T1: offersOf(host.securities, 'T1') };
    for (const [at, [clientId, project]] of [...this.clients].entries()) this.seed(clientId, project, at);
  }

  private get today(): number {
    return this.books.moment().date;
  }

  projectOf(clientId: string): Project | undefined {
    return this.clients.get(clientId);
  }

  /** One in ten clients hasn't signed with the lender. */
  serves(clientId: string): boolean {
    // Counts clients in the order of the projects: positions 7, 17, 27 and so on are refused, as
    // is an unknown client. Another order would refuse others.
    return this.clients.has(clientId) && [...this.clients.keys()].indexOf(clientId) % 10 !== 7;
  }

  supply(day: Day, isSummary: boolean): TradeRow[] {
    const offers = this.offers[day].filter(({ left }) => left > 0);
    if (isSummary) return summaryRows(offers);
    return offers.map((offer) => offerRow(offer, this.host.prices.quote(offer.security).last));
  }

  rates(code: string, durations: readonly number[]): { duration: number; rate: number }[] | undefined {
    const security = this.security(code);
    return security && durations.map((duration) => ({ duration, rate: rateOf(security, duration) }));
  }

  private security(code: string) {
    return this.offers.T0.find(({ security }) => security.code === code)?.security;
  }

  /** A new one, or a change of one that waits. Gives its number, or why not. */
  demand(asked: TradeRow, id?: number): number | string {
    const before = id === undefined ? undefined : this.demands.get(id);
    if (id !== undefined && (!before || before.clientId !== textOf(asked['clientId']))) return '申请单不存在';
    if (before && before.status !== 'WAITING') return '只有待处理状态可以修改';
    if (!this.serves(textOf(asked['clientId']))) return '客户尚未开通借券服务';
    const wanted = readDemand(asked, {
      today: this.today,
      isTradeDay: (day) => openDay(day) === day,
      project: (clientId) => this.clients.get(clientId),
      // Looks in sh first, but a security of another stktype there doesn't hide one with the same
      // code in sz.
      security: (code) =>
        [marketType.sh, marketType.sz]
          .map((market) => this.host.securities.get(market, code))
          .find((one) => one?.stktype === stkType_const.gp),
    });
    if (typeof wanted === 'string') return wanted;
    // Without an id begin() draws a new number; with one it replaces the demand under that number,
    // and the age starts again at 0.
    return this.begin(wanted, { id, channel: 'OBL' }).id;
  }

  withdraw(clientId: string, id: number): string {
    const demand = this.demands.get(id);
    if (!demand || demand.clientId !== clientId) return '申请单不存在';
    if (demand.status !== 'WAITING') return '只有待处理状态可以发起撤销';
    demand.status = 'CANCEL';
    return '';
  }

  extend(asked: TradeRow): number | string {
    const [clientId, compactId] = [textOf(asked['clientId']), textOf(asked['compactId'])];
    const loan = this.books.credit.loans.find(this.clients.get(clientId)?.projectid ?? 0, compactId);
    if (!loan) return `合约不存在：${compactId}`;
    // Compares the loan objects themselves, so it relies on loans.find giving the same object for
    // a loan each time.
    if ([...this.extensions.values()].some((one) => one.loan === loan && open.includes(one.status))) {
      return '合约已有展期申请在处理';
    }
    const left = loan.qty - this.books.credit.returnedOf(loan);
    const wanted = readExtension(asked, { loan, left, today: this.today, daysLater });
    if (typeof wanted === 'string') return wanted;
    const id = ++this.last;
    const made = {
      id,
      clientId,
      loan,
      from: loan.end,
      created: this.host.clock.now(),
      status: 'WAITING',
      age: 0,
    } as const;
    this.extensions.set(id, { ...made, ...wanted, confirmed: undefined });
    return id;
  }

  /** How the loans of a client stand: whether each can end later, and what became of the last wish for that. */
  extensionStates(clientId: string): TradeRow[] {
    const { credit } = this.books;
    return credit.loans.of(this.clients.get(clientId)?.projectid ?? 0, this.today).map((loan) => {
      // The map keeps the order of asking, so the last match is the newest wish.
      const last = [...this.extensions.values()].findLast((one) => one.loan === loan);
      const isOver = loan.end < this.today || credit.returnedOf(loan) === loan.qty;
      return {
        ...{ clientId, compactId: loan.compactId, demandCode: loan.code, gt: '1' },
        extendFlag: isOver || (last && open.includes(last.status)) ? '0' : '1',
        orderStatus: last?.status ?? '',
      };
    });
  }

  extensionRate(clientId: string, compactId: string, days: number): number | undefined {
    const loan = this.books.credit.loans.find(this.clients.get(clientId)?.projectid ?? 0, compactId);
    const security = loan && this.host.securities.get(loan.market, loan.code);
    return security && rateOf(security, days);
  }

  demandsOf = (clientIds: ReadonlySet<string>): TradeRow[] =>
    [...this.demands.values()].filter(({ clientId }) => clientIds.has(clientId)).map(demandRow);

  extensionsOf = (clientId: string): TradeRow[] =>
    [...this.extensions.values()].filter((one) => one.clientId === clientId).map(extensionRow);

  /** Half a second has passed. */
  work(): void {
    for (const demand of this.demands.values()) {
      if (!open.includes(demand.status)) continue;
      // who offers too little waits until somebody takes it
      if (demand.status === 'WAITING' && demand.age >= WAITS - 1 && !this.payable(demand).length) continue;
      demand.age++;
      demand.status = fate[demand.age] ?? demand.status;
      if (demand.age >= DONE) this.fulfil(demand);
    }
    for (const extension of this.extensions.values()) {
      if (!open.includes(extension.status)) continue;
      extension.age++;
      extension.status = fate[extension.age] ?? extension.status;
      if (extension.age >= DONE) this.prolong(extension);
    }
  }

  /**
   * A security that isn't offered has no rate to meet, so all its terms pass. The demand then goes
   * on and ends as FAIL in fulfil(), which finds no offers, instead of waiting on.
   */
  private payable({ security, terms }: Wanted): readonly Term[] {
    return this.security(security.code) ? terms.filter(({ days, rate }) => rate >= rateOf(security, days)) : terms;
  }

  private begin(wanted: Wanted, { id = ++this.last, channel }: { id?: number | undefined; channel: string }): Demand {
    const clientId = clientOf(wanted.project);
    const created = this.demands.get(id)?.created ?? this.host.clock.now();
    const demand: Demand = { ...wanted, id, clientId, channel, created, status: 'WAITING', confirmed: [], age: 0 };
    // Setting a number that is already there keeps its place in the map, so a changed demand
    // doesn't lose its turn in work().
    this.demands.set(id, demand);
    return demand;
  }

  /** As much as there is, in the order of the terms. */
  private fulfil(demand: Demand): void {
    const { security, project, qty, least, begin } = demand;
    const offers = this.offers[begin > this.today ? 'T1' : 'T0'].filter((one) => one.security.code === security.code);
    const parts: { offer: Offer; term: Term; qty: number }[] = [];
    let left = qty;
    for (const term of this.payable(demand)) {
      for (const offer of offers) {
        // Offers are reduced only when the whole demand is known to reach least, so what earlier
        // parts have set aside of this offer is taken off here.
        const free = offer.left - parts.reduce((sum, part) => sum + (part.offer === offer ? part.qty : 0), 0);
        const part = Math.min(left, free);
        // Number('1-182') is NaN, so an offer for any number of days passes, whereas '14' fits a
        // term of 14 days alone. With 3000 wanted for 7 days, 2000 left under '7' and 5000 under
        // '1-182', the parts are 2000 and 1000, as offersOf() puts the fixed durations first.
        if (!part || (offer.duration !== String(term.days) && Number(offer.duration))) continue;
        left -= part;
        parts.push({ offer, term, qty: part });
      }
    }
    // With 3000 wanted, least 2000 and 1500 found, this fails and the offers keep what they had.
    // With least 0 any part will do.
    if (!parts.length || qty - left < least) {
      demand.status = 'FAIL';
      return;
    }
    for (const { offer, qty: part } of parts) offer.left -= part;
    const confirmed = new Map<Term, number>();
    // Parts from several offers for the same term make one loan: 2000 and 1000 become 3000.
    for (const { term, qty: part } of parts) confirmed.set(term, (confirmed.get(term) ?? 0) + part);
    demand.status = 'SUCCESS';
    demand.confirmed = [...confirmed].map(([term, part]) => ({ ...term, qty: part }));
    const price = this.host.prices.quote(security).last;
    for (const { days, rate, qty: part } of demand.confirmed) {
      const { market, code, name } = security;
      const terms = { market, code, name, qty: part, price, rate, days, begin, end: daysLater(begin, days) };
      const kept = this.books.credit.lend(project, terms, this.today);
      if (kept) this.books.changed('credit.cash.private', project.projectid, kept);
    }
  }

  /** The same source lends on as long as it isn't asked for more than half a year; else another one has to agree. */
  private prolong(extension: Extension): void {
    const { loan, days, to, rate, isAdjustable } = extension;
    // The days of the loan and the new ones together are held against 364: 182 and 182 pass, 182
    // and 183 fail unless isAdjustable is set.
    if (loan.days + days > 2 * LONGEST && !isAdjustable) {
      extension.status = 'FAIL';
      return;
    }
    extension.status = 'SUCCESS';
    extension.confirmed = { rate, day: this.today };
    for (const contract of this.books.credit.extendLoan(loan, { end: to, rate, days: loan.days + days })) {
      this.books.changed('credit.contract', contract.projectid, this.books.valued(contract));
    }
  }

  /** Each client has asked for something this morning: here, and by way of others. */
  private seed(clientId: string, project: Project, at: number): void {
    if (!this.serves(clientId)) return;
    const fates: readonly [DemandStatus, string][] = [
      ['SUCCESS', 'OBL'],
      ['FAIL', 'QYWX'],
      ['WAITING', 'STV'],
      ['CANCEL', 'OBL'],
    ];
    for (const [index, [status, channel]] of fates.entries()) {
      // Each security has six offers in a row, so index moves on by one security and at by six.
      // With at 1 and index 2 this is 48, the first offer of the ninth security; the remainder
      // wraps round at the end.
      const { security } = this.offers.T0[(at * 36 + index * 6) % this.offers.T0.length]!;
      // Both rates lie below 3 per cent, the least that rateOf() gives, so the demand seeded as
      // WAITING stays so until it is changed or withdrawn.
      const terms = [
        { days: 7, rate: 0.02 },
        { days: 14, rate: 0.021 },
      ].slice(0, 1 + (index % 2));
      const begin = openDay(this.today);
      const wanted = { project, security, qty: 500 * (index + 1), least: 0, terms, begin, lastBegin: undefined };
      const demand = this.begin(wanted, { channel });
      // Sets the demands a minute apart, four to a client: at 2 and index 1 give ten minutes ago.
      // Early in the day midnight is the limit, so that all of them are of today.
      const created = this.host.clock.now() - (4 * at + index + 1) * MINUTE;
      this.demands.set(demand.id, {
        ...demand,
        status,
        age: WAITS,
        created: Math.max(created, midnight(this.host.clock.now())),
      });
    }
  }
}

const midnight = (ms: number) => new Date(ms).setHours(0, 0, 0, 0);
