/*
 * Carries repo and bond-loan deals from a declaration, through the other side's answer, to a
 * change in the contract book. An incoming order is read into terms, checked against accounts,
 * contracts and open declarations, and then either stands as a declaration or is queued as an
 * answer. Nothing is concluded on arrival: the periodic step drops declarations whose order is
 * gone, carries out queued answers, and lastly answers for outside partners. A declaration leaves
 * the open state through one method, which also gives back frozen money or bonds, so that has to
 * run before a contract is opened or changed.
 */
import { sub } from '../../../base/core/common/decimal';
import { numberOf, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { ftPositionType, marketType, brpContractStatus as status } from '../../../base/core/common/vocabulary/codes';
import { mannerOf, outsiders, participantOf, participantsOf } from '../bonds/participants';
import type { Books, ExchangeHost } from '../exchange/books';
import type { Floor } from '../exchange/floor';
import type { InstrLine, OrderRow } from '../exchange/rows';
import type { Security } from '../securities';
import { type Contract, type NewContract, numberOfContract, type Pledged } from './contracts';
import { isOfContracts, otherSide, readDeclared, type Side } from './declared';
import { daysLater, openDay } from './interest';
import { partnersWishes, type Wish } from './partners-wishes';
import { type Asked, answerRefusal, beginRefusal, changeRefusal, pledgeAfter } from './refusals';
import { bondsOf } from './seed-contracts';
import { readTerms, type Terms } from './terms';

// Repos and bond loans that two sides agree on: one declares what it wants, the other says yes or no. Where the other
// side is no account of this firm the practice firm answers, a second later, as its code says.

const ANSWER_STEPS = 2;

/** Waits for its answer. Partners outside have no order. */
export interface Declaration extends Wish {
  /**
   * The order's number, or W1, W2 and so on for a partner's wish that has no order. This is what
   * the other side quotes when it answers.
   */
  id: string;
  order?: OrderRow;
  date: number;
  time: number;
  /**
   * Starts as open and changes once. Closed declarations stay in the map until the next day
   * begins, so code that walks the map has to check the state.
   */
  state: 'open' | 'taken' | 'refused' | 'withdrawn';
}

/** While a contract waits for an answer it says so, where the exchange has a word for that. */
const underWay: Readonly<Partial<Record<Terms['what'], string>>> = {
  renew: status.continueRep,
  change: status.pledgedChangeRep,
  release: status.freePledgeRep,
};

export class Agreements {
  readonly declarations = new Map<string, Declaration>();
  /**
   * How many steps of time a declaration has waited for the practice firm's answer; the entry goes
   * when the declaration ends.
   */
  private readonly steps = new Map<Declaration, number>();
  /**
   * Filled when answering orders arrive and emptied by the next step of time. An entry holds the
   * declaration itself, so a change of its state in between is still seen.
   */
  private readonly answers: { order: OrderRow; declaration: Declaration; isYes: boolean }[] = [];
  /** Money and bonds that orders keep, to give them back. */
  private readonly kept = new Map<OrderRow, () => void>();
  /**
   * Runs on across days, so a partner's number from yesterday is not given out again today.
   */
  private last = 0;

  constructor(
    private readonly host: Pick<ExchangeHost, 'securities' | 'projects'>,
    private readonly books: Books,
    private readonly floor: Floor,
  ) {
    // Declaring wishes asks the books for the time and may mark contracts, so the books must be
    // ready before this object is made.
    this.beginDay();
  }

  /** Whatever was declared the day before is void, and partners want something anew. */
  beginDay(): void {
    // Must come before the map is cleared: ending a declaration unfreezes what its order kept and
    // puts the contract's status back in effect.
    for (const declaration of this.declarations.values())
      if (declaration.state === 'open') this.end(declaration, 'withdrawn');
    this.declarations.clear();
    for (const declared of partnersWishes(this.books, this.host)) this.declare(declared);
  }

  /** A change of pledge may name neither bond nor quantity: the contract has them. */
  complete(line: InstrLine): InstrLine {
    // A quantity of 0 counts as not given.
    if (!isOfContracts(line.bsflag) || (line.stkcode && line.qty)) return line;
    const found = this.contractOf({ ...line.more, projectid: line.projectid, market: line.market });
    if (!found) return line;
    // For a contract with several bonds in pledge and none lent, the row gives the shared code for
    // many bonds and the sum of their quantities: 10 and 20 give 30.
    const { stkcode, matchqty } = this.books.contracts.row(found.contract, found.side);
    return { ...line, stkcode: line.stkcode || textOf(stkcode), qty: line.qty || Number(matchqty) };
  }

  /** Why it can't be declared, or ''. `isOpen`: the other side may still be filled in. */
  refusal({ projectid, market, stkcode, bsflag, qty, price, more }: InstrLine, isOpen: boolean): string {
    if (!isOfContracts(bsflag)) return '';
    // The named fields come after the spread, so they win over fields of the same name in the
    // extra ones.
    return this.unfit({ ...more, projectid, market, stkcode, bsflag, instrqty: qty, instrprice: price }, isOpen);
  }

  unfit(row: TradeRow, isOpen: boolean): string {
    if (!isOfContracts(textOf(row['bsflag']))) return '';
    const terms = this.read(row);
    return typeof terms === 'string' ? terms : this.refusalOf(terms, isOpen);
  }

  private refusalOf(terms: Terms, isOpen: boolean): string {
    const account = this.books.accounts.get(terms.projectid);
    if (!account) return '资产单元不存在';
    const participants = participantsOf(this.host.projects, [terms.market]);
    const asked: Asked = { terms, account, today: this.books.moment().date, participants, isOpen };
    // A yes is checked against the terms of the declaration it accepts; a no needs just an open
    // declaration that fits.
    if (terms.answer) {
      const declaration = this.find(terms);
      if (typeof declaration === 'string') return declaration;
      return terms.answer === 'yes' ? answerRefusal(asked, declaration.terms) : '';
    }
    if (terms.what === 'begin') return beginRefusal(asked);
    const found = this.contractOf({ contractterms: terms.told, ...terms });
    if (!found) return `合约编号不存在：${numberTold(terms.told) || '空'}`;
    // The contract has a single status, which ending a declaration resets, so an account can't
    // declare on it while another declaration is open.
    return this.pending(found.contract) ? '合约已有申报在途' : changeRefusal(asked, found.contract, found.side);
  }

  private read(row: TradeRow): Terms | string {
    const declared = readDeclared(textOf(row['market']), textOf(row['bsflag']), textOf(row['entrust_prop']));
    return typeof declared === 'string' ? declared : readTerms(row, declared, this.host.securities);
  }

  /**
   * A loan's number decides the business before the market does: JD70001 is looked up as loan
   * 70001, while a plain 70001 is a repo of the market's exchange. A contract of another business
   * is not found.
   */
  private contractOf({ contractterms, projectid, market }: TradeRow): { contract: Contract; side: Side } | undefined {
    const told = (contractterms ?? {}) as TradeRow;
    const business = textOf(told['cbpcontract_id']) ? 'loan' : market === marketType.sh ? 'sh' : 'sz';
    return this.books.contracts.find(Number(projectid), business, numberTold(told));
  }

  private pending(contract: Contract): boolean {
    return [...this.declarations.values()].some((one) => one.contract === contract && one.state === 'open');
  }

  /** What is declared to an account and still waits. */
  private find(terms: Terms): Declaration | string {
    const { answered, business, what, side, projectid } = terms;
    // Loans may be answered by the contract's number instead, so a missing quote number stops just
    // the repos here.
    if (!answered && business !== 'loan') return '请输入报价编号';
    const number = numberTold(terms.told);
    // Intentions name no other side, so they are not found here and can't be answered.
    const own = [...this.declarations.values()].filter((one) => one.to?.projectid === projectid);
    const open = own.filter((one) => one.state === 'open' && one.terms.business === business);
    // The quote number goes first. The contract's number helps only for changes to a running loan,
    // as a new loan has no contract yet.
    const declaration =
      open.find(({ id }) => id === answered) ??
      open.find(({ contract }) => contract && business === 'loan' && numberOfContract(contract) === number);
    if (!declaration) return `申报不存在、已应答或已撤销：${answered || number}`;
    const { terms: declared } = declaration;
    if (declared.what !== what)
      return `报价类型与对方申报不符：对方为${declared.told['entrust_prop'] ?? declared.what}`;
    return declared.side === side
      ? `回购方向与对方申报相同：${side === 'borrower' ? '应为逆回购方' : '应为正回购方'}`
      : declaration;
  }

  /** An order has come to the exchange. Gives why it goes back, or ''. */
  receive(order: OrderRow): string {
    const instr = this.books.instrs.get(order.instrkid as string)!;
    // Quantity and price are the order's own and replace those of its instruction.
    const row = { ...instr, instrqty: order.orderqty, instrprice: order.orderprice };
    const terms = this.read(row);
    if (typeof terms === 'string') return terms;
    const refused = this.refusalOf(terms, false);
    if (refused) return refused;
    if (terms.answer) {
      // The cast holds because the check just above made the same search and would have returned
      // its message.
      const declaration = this.find(terms) as Declaration;
      // The declaration may be withdrawn or answered by another order before the next step, which
      // is why its state is looked at again there.
      this.answers.push({ order, declaration, isYes: terms.answer === 'yes' });
      return '';
    }
    const by = participantOf(this.books.account(order).project, order.market);
    const contract = terms.what === 'begin' ? undefined : this.contractOf({ contractterms: terms.told, ...terms });
    const others = participantsOf(this.host.projects, [order.market]);
    const named = others.find(({ trader }) => trader === terms.trader);
    // A known trader that is named wins; otherwise a running contract supplies its other side. An
    // intention is addressed to nobody.
    const to = terms.isIntention ? undefined : (named ?? contract?.contract[otherSide(contract.side)]);
    this.declare({ terms, by, to, order, contract: contract?.contract });
    this.keep(order, terms);
    return '';
  }

  /** Something stands until it is answered. */
  declare(declared: Wish & { order?: OrderRow }): Declaration {
    const id = declared.order ? String(declared.order.ordersno) : `W${++this.last}`;
    const declaration: Declaration = { ...declared, id, ...this.books.moment(), state: 'open' };
    this.declarations.set(id, declaration);
    // Beginning, buying back and stopping early have no word for waiting, so they leave the
    // contract's status alone.
    const waits = declared.contract && underWay[declared.terms.what];
    if (waits) this.books.contracts.mark(declared.contract!, waits);
    return declaration;
  }

  /** A day on which an account has so many more contracts: every third business, and one in ten due today. */
  fill(projectid: number, count: number): void {
    const { accounts, contracts } = this.books;
    const account = accounts.get(projectid)!;
    const today = this.books.moment().date;
    for (let at = 0; at < count; at++) {
      const business = (['sh', 'sz', 'loan'] as const)[at % 3]!;
      const market = business === 'sh' ? marketType.sh : marketType.sz;
      const [self, lender] = [participantOf(account.project, market), outsiders.find((one) => one.market === market)!];
      const [bond, lent] = bondsOf(this.host.securities, business) as [Security, Security];
      const pledged = [{ security: bond, qty: 10, amount: business === 'loan' ? 0 : 900, property: '00' }];
      // The account gets the 10 bonds first, because opening the contract takes 10 off what it can
      // sell.
      account.move(bond, 10);
      contracts.open({
        ...{
          business,
          borrower: self,
          lender,
          pledged,
          rate: 0.02,
          by: 'borrower',
          remark: '',
          begun: openDay(daysLater(today, -7), -1),
        },
        ...{ due: daysLater(today, at % 10 ? (at % 90) + 1 : 0), amount: business === 'loan' ? 1000 : 900 },
        ...(business === 'loan' && { lent: { security: lent, qty: 10 } }),
      });
    }
    this.books.publish();
  }

  /**
   * Only a new deal freezes anything. The lender of a repo sets money aside, the others the bonds
   * named for pledge.
   */
  private keep(order: OrderRow, { side, what, business, amount, in: pledged }: Terms): void {
    if (what !== 'begin') return;
    const account = this.books.account(order);
    const isMoney = side === 'lender' && business !== 'loan';
    const turn = (way: 1 | -1) => {
      if (isMoney) account.freeze('ordered', amount * way);
      else {
        for (const { security, qty } of pledged) {
          const holding = account.holding(security, ftPositionType.Long);
          // Subtracting a negative adds: with 5 frozen and a quantity of 10, way 1 gives 15 and
          // way -1 brings it back to 5.
          holding.orderfrozen_qty = sub(holding.orderfrozen_qty, -qty * way);
          this.books.changedHolding({ account, holding });
        }
      }
      this.books.changedHolding({ account });
    };
    turn(1);
    // The same closure undoes exactly what was frozen, with the amounts of that moment.
    this.kept.set(order, () => turn(-1));
  }

  private free(order: OrderRow | undefined): void {
    if (!order) return;
    // The entry is deleted after use, so a second call gives nothing back twice.
    this.kept.get(order)?.();
    this.kept.delete(order);
  }

  /** One step of time. */
  work(): void {
    for (const declaration of this.declarations.values()) {
      const { order, state } = declaration;
      // Goes first, so that an answer queued in the same step finds the declaration withdrawn and
      // can't close a deal on an order that is gone.
      if (state === 'open' && order && !this.floor.isWaiting(order)) this.end(declaration, 'withdrawn');
    }
    // Taking all entries out empties the queue before they are handled. Of two answers to one
    // declaration the earlier counts and the later is rejected.
    for (const { order, declaration, isYes } of this.answers.splice(0)) {
      if (!this.floor.isWaiting(order)) continue;
      if (declaration.state !== 'open') {
        this.floor.reject(order, declaration.state === 'withdrawn' ? '对方已撤销申报' : '该申报已有应答');
      } else if (isYes) this.agree(declaration, order);
      else {
        this.refuse(declaration, this.books.account(order).project.fundname);
        this.floor.finish(order);
      }
    }
    for (const declaration of this.declarations.values()) if (declaration.state === 'open') this.answer(declaration);
  }

  /** For partners outside. A repo that is bought back on its day needs nobody's consent. */
  private answer(declaration: Declaration): void {
    const { order, to, terms } = declaration;
    // A partner's own wish has no order and waits for an account; an intention has nobody to
    // answer it.
    if (!order || !to) return;
    const isDue = terms.what === 'buyBack' && terms.business !== 'loan';
    // Accounts of this firm answer for themselves, except when a repo is bought back.
    if (to.projectid && !isDue) return;
    const steps = (this.steps.get(declaration) ?? 0) + 1;
    this.steps.set(declaration, steps);
    // With two steps needed, the first step counts 1 and returns, the second counts 2 and answers.
    if (steps < ANSWER_STEPS) return;
    // A partner whose manner is neither to take nor to refuse leaves the declaration open until it
    // is withdrawn or the day changes.
    const manner = isDue ? 'takes' : mannerOf(to);
    if (manner === 'takes') this.agree(declaration);
    else if (manner === 'refuses') this.refuse(declaration, to.companyname);
  }

  private refuse(declaration: Declaration, name: string): void {
    this.end(declaration, 'refused');
    if (declaration.order) this.floor.reject(declaration.order, `对方已拒绝：${name}`);
  }

  private end(declaration: Declaration, state: Declaration['state']): void {
    declaration.state = state;
    this.steps.delete(declaration);
    this.free(declaration.order);
    const { contract, terms } = declaration;
    // A taken declaration is left out because carrying it out sets the contract's next status
    // itself.
    if (contract && state !== 'taken' && underWay[terms.what]) this.books.contracts.mark(contract, status.effect);
  }

  /** Both sides want it. */
  private agree(declaration: Declaration, answer?: OrderRow): void {
    const { terms, order, contract } = declaration;
    // Comes before the contract is touched: frozen money and bonds must be free again, or they
    // would be held twice once the contract moves or locks them.
    this.end(declaration, 'taken');
    const done = contract ? this.change(contract, declaration) : this.books.contracts.open(this.begin(declaration));
    const { amount, rate } = done;
    // Terms without a rate or amount, given as 0, fall back to those of the contract. Both orders
    // are closed with the same figures, and a side without an order is passed over.
    for (const side of [order, answer]) if (side) this.floor.agree(side, terms.rate || rate, terms.amount || amount);
  }

  /**
   * The other side must be known. Both ways to an agreement ensure it, since neither goes on with
   * a declaration that is addressed to nobody. A loan's amount is its face value: 10 bonds count
   * as 1000.
   */
  private begin({ terms, by, to }: Declaration): NewContract {
    const { business, side, security, qty, amount, rate, days, in: pledged, told } = terms;
    const begun = this.books.moment().date;
    return {
      ...{ business, begun, due: daysLater(begun, days), rate, pledged, by: side },
      ...{ borrower: side === 'borrower' ? by : to!, lender: side === 'lender' ? by : to! },
      ...(business === 'loan' ? { lent: { security: security!, qty }, amount: qty * 100 } : { amount }),
      remark: textOf(told['bb_remark'] || told['remark']),
    };
  }

  /**
   * Gives the contract whose rate and amount the orders report: the new one after a renewal,
   * otherwise the same one.
   */
  private change(contract: Contract, { terms, to }: Declaration): Contract {
    const { contracts } = this.books;
    const { what, rate, qty, told, fruits } = terms;
    const after: readonly Pledged[] = pledgeAfter(terms, contract);
    if (what === 'release') contracts.release(contract);
    else if (what === 'buyBack')
      contracts.settle(contract, { qty, short: numberOf(told['underly_short_balance']) || 0 });
    else if (what === 'stop')
      contracts.settle(contract, { rate, qty, short: numberOf(told['underly_short_balance']) || 0 });
    else if (what === 'change') contracts.exchange(contract, after, fruits);
    else {
      // Settling first returns the money and unlocks the old pledge, so bonds that go on into the
      // new contract are not locked twice.
      contracts.settle(contract, {});
      // The declaring side is taken from the old contract and the pledge is the one worked out
      // above; the new contract then keeps the old one's id as its predecessor.
      const begun = this.begin({ terms: { ...terms, in: after }, by: contract[terms.side], to } as Declaration);
      return contracts.open({ ...begun, after: contract.id });
    }
    return contract;
  }
}

/**
 * The loan's number goes before the repo's. Without either the result is empty and matches no
 * contract, as ids start above 70000.
 */
const numberTold = (told: TradeRow): string => textOf(told['cbpcontract_id'] || told['bb_contract_sno'] || '');
