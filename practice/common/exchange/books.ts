import type { Clock } from '../../../base/core/common/clock';
import { buildStkid } from '../../../base/core/common/trade/markets';
import type { OperateLists } from '../../../base/core/common/trade/operate-lists';
import { getInstrStkKeyID } from '../../../base/core/common/trade/record-keys';
import type { TradeRow } from '../../../base/core/common/trade/row';
import { isStockOptionStkType } from '../../../base/core/common/trade/security-kinds';
import { contractType, marketType } from '../../../base/core/common/vocabulary/codes';
import { bsFlagConst } from '../../../base/core/common/vocabulary/trade-types';
import { ContractBook } from '../agreements/contracts';
import { seedContracts } from '../agreements/seed-contracts';
import type { FundAgreements } from '../fund-agreements';
import { momentAt } from '../moment';
import { splitOrder } from '../order-splits';
import type { Prices } from '../prices';
import type { Random } from '../random';
import type { Securities, Security } from '../securities';
import { type Project, seedHoldings, seedSchemes } from '../seed-projects';
import type { FirmWorkflows } from '../workflows';
import { Account } from './account';
import { Advices } from './advices';
import { Covers, isCovered } from './covers';
import { type Contract, CreditBook, worthOf } from './credit';
import { dealOf } from './deals';
import { type FlowStep, noteActor } from './instr-notes';
import { carryOver, type NextDay, RunningRepos } from './next-day';
import { repoContractOf } from './repo-contracts';
import type { Change, HoldingRow, InstrRow, OrderRow, Topic, Trader } from './rows';
import { heldFor } from './standard-bonds';

// What the firm has written down: accounts and the day's records. What one event changes is told once, as it is at its end.

export interface ExchangeHost {
  clock: Clock;
  random: Random;
  prices: Prices;
  securities: Securities;
  projects: readonly Project[];
  /** Everything that one event changed. */
  publish(changes: Change[]): void;
  workflows: Pick<FirmWorkflows, 'find' | 'next'>;
  /** What clients have signed for funds over the counter. */
  fundAgreements?: Pick<FundAgreements, 'use'>;
  /** How the user has his orders split: a row for each value that he has saved. */
  splitsOf?(uid: number): readonly TradeRow[];
}

/** An instruction is told before its orders, and these before their matches. */
const topics: readonly Topic[] = [
  'instr',
  'order',
  'match',
  'advice',
  'credit.contract',
  'credit.cash.private',
  'bbcontract',
  'stkhold',
  'asset',
];

export class Books {
  readonly accounts: ReadonlyMap<number, Account>;
  readonly instrs = new Map<string, InstrRow>();
  readonly orders = new Map<number, OrderRow>();
  readonly matches = new Map<string, TradeRow & { projectid: number }>();
  readonly credit: CreditBook;
  readonly covers: Covers;
  readonly advices: Advices;
  /** Of all instructions, the oldest first. They stay when a day ends. */
  readonly steps: FlowStep[] = [];
  /** Repos that two sides agreed on, and loans of bonds. */
  readonly contracts: ContractBook;
  /** Those of an exchange, from earlier days. */
  private readonly repos = new RunningRepos();
  /** Of the event under way. */
  private readonly changes = new Map<string, Change>();
  private readonly touched = new Map<Account, Set<string>>();

  constructor(protected readonly host: ExchangeHost) {
    const { projects, securities, prices } = host;
    this.credit = new CreditBook(projects, securities);
    this.advices = new Advices(securities, () => this.moment());
    this.accounts = new Map(projects.map((project) => [project.projectid, new Account(project, securities, prices)]));
    for (const account of this.accounts.values()) {
      for (const [schemeid, name] of seedSchemes(account.project)) account.schemes.set(schemeid, name);
      for (const { market, code, qty, ...scheme } of seedHoldings(account.project, securities)) {
        account.hold(securities.get(market, code)!, qty, scheme);
      }
      this.advices.seed(account.project);
      this.credit.seed(account.project, securities, this.moment().date);
      account.loan = this.credit.owed(account.project.projectid);
      // some of what was borrowed can go back
      for (const { market, stkcode, unrepaid_contract_qty } of this.credit.open(
        account.project.projectid,
        contractType.securities,
      )) {
        account.hold(securities.get(market, stkcode)!, unrepaid_contract_qty / 2);
      }
    }
    this.contracts = new ContractBook({
      ...{ accounts: this.accounts, today: () => this.moment().date },
      changedHolding: (of) => this.changedHolding(of),
      tell: (projectid, row) => this.changed('bbcontract', projectid, row),
    });
    seedContracts(this.contracts, { accounts: this.accounts, securities, today: this.moment().date });
    this.covers = new Covers({ accounts: this.accounts, securities, instrs: () => this.instrs.values() });
  }

  /** The quantities of the orders that one becomes, as its user has set it. */
  partsOf(security: Security, qty: number, uid: number): number[] {
    const { splitsOf, random } = this.host;
    return splitOrder(security, qty, splitsOf?.(uid) ?? [], random);
  }

  /** Every record of some projects as it is now, or those of some topics: to tell a holding takes its price. */
  records(projectids: ReadonlySet<number>, wanted?: readonly Topic[]): Change[] {
    return [...this.eachRecord(projectids, wanted)].map((change) => ({ ...change, row: { ...change.row } }));
  }

  /** The same one by one, topic by topic. A row is what it is when it is read, and changes with its record. */
  *eachRecord(projectids: ReadonlySet<number>, wanted = topics): Generator<Change> {
    const ownFor = (topic: Topic) =>
      wanted.includes(topic) ? [...this.accounts].filter(([projectid]) => projectids.has(projectid)) : [];
    for (const [projectid, account] of ownFor('asset')) yield { topic: 'asset', projectid, row: account.assetRow() };
    for (const [projectid, account] of ownFor('stkhold')) {
      for (const holding of account.holdings.values()) {
        yield { topic: 'stkhold', projectid, row: account.holdingRow(holding) };
      }
    }
    const kept: [Topic, () => Iterable<TradeRow & { projectid: number }>][] = [
      ['instr', () => this.instrs.values()],
      ['order', () => this.orders.values()],
      ['match', () => this.matches.values()],
      ['advice', () => this.advices.rows()],
      [
        'credit.contract',
        () =>
          [...this.credit.contracts.values()].flatMap((one) => (projectids.has(one.projectid) ? this.valued(one) : [])),
      ],
      ['credit.cash.private', () => this.credit.reserved.values()],
    ];
    for (const [topic, rows] of kept) {
      if (!wanted.includes(topic)) continue;
      for (const row of rows()) {
        const { projectid } = row;
        if (projectids.has(projectid)) yield { topic, projectid, row: topic === 'instr' ? toldInstr(row) : row };
      }
    }
    if (!wanted.includes('bbcontract')) return;
    for (const row of this.contracts.rows(projectids)) yield { topic: 'bbcontract', projectid: row.projectid, row };
    for (const row of this.repos.rows()) {
      if (projectids.has(row.projectid)) yield { topic: 'bbcontract', projectid: row.projectid, row };
    }
    for (const match of this.matches.values()) {
      const row = projectids.has(match.projectid) ? repoContractOf(match) : undefined;
      if (row) yield { topic: 'bbcontract', projectid: row.projectid, row };
    }
  }

  /** Who has done what with an instruction. */
  note(instr: InstrRow, user: Trader, kind: FlowStep['kind'], ...lists: (keyof OperateLists)[]): void {
    noteActor(instr, user, ...lists);
    this.steps.push({ instr, user, kind, ...this.moment() });
  }

  /** A contract with what it has brought until now. */
  valued(contract: Contract): Contract {
    return { ...contract, ...worthOf(contract, this.host.prices.quote(this.security(contract)).last) };
  }

  account({ projectid }: { projectid: number }): Account {
    return this.accounts.get(projectid)!;
  }

  security({ market, stkcode }: { market: string; stkcode: string }): Security {
    return this.host.securities.get(market, stkcode)!;
  }

  /** Of the money and the holding only the end of the event is told. */
  changedAccount(of: InstrRow | OrderRow): void {
    const account = this.account(of);
    const touched = this.touched.get(account) ?? new Set();
    const deal = dealOf(of.bsflag)!;
    // who lends money in a repo or subscribes holds nothing for it, and what contracts move is told by their book
    if (deal.kind !== 'contract' && deal.kind !== 'issue' && (deal.kind !== 'repo' || !deal.opens)) {
      const held = heldFor(deal, this.security(of));
      for (const { kid } of account.holdingsOf(held, String(of.direction), of)) touched.add(kid);
      // what is owed of an option can't be exercised: it changes what was bought of it, too
      const others = isStockOptionStkType(held.stktype) ? account.holdings.values() : [];
      for (const { kid, stkid } of others) if (stkid === of.stkid) touched.add(kid);
    }
    this.touched.set(account, touched);
    const covering = isCovered(of.bsflag) && this.covers.recount(account, of.market);
    if (covering) this.changedHolding(covering);
  }

  changedHolding({ account, holding }: { account: Account; holding?: HoldingRow | undefined }): void {
    const touched = this.touched.get(account) ?? new Set();
    this.touched.set(account, holding ? touched.add(holding.kid) : touched);
  }

  changed(topic: Topic, projectid: number, row: TradeRow): void {
    const told = topic === 'instr' ? toldInstr(row) : row;
    this.changes.set(`${topic}:${row.kid}`, { topic, projectid, row: { ...told } });
  }

  /** Accounts go on with what they have; the day's records are gone. */
  protected carryOver(day: Pick<NextDay, 'over' | 'today'>): void {
    const next = { ...day, ...this.host };
    this.repos.keep(this.matches.values());
    this.repos.settle(this.accounts, next);
    this.credit.beginDay(day);
    for (const account of this.accounts.values()) {
      carryOver(account, next);
      account.beginDay(this.credit.owed(account.project.projectid));
    }
    for (const records of [this.instrs, this.orders, this.matches]) records.clear();
    this.beginDay();
  }

  /** What the day begins with is told to whoever asks for it, not as a change. */
  protected beginDay(): void {
    this.changes.clear();
    this.touched.clear();
  }

  publish(): void {
    for (const [account, holdings] of this.touched) {
      const { projectid } = account.project;
      for (const kid of holdings) this.changed('stkhold', projectid, account.holdingRow(account.holdings.get(kid)!));
      this.changed('asset', projectid, account.assetRow());
    }
    this.touched.clear();
    for (const { topic, row } of [...this.changes.values()]) {
      const advice = topic === 'instr' && this.advices.row(Number(row.advicesno));
      if (advice) this.changed('advice', advice.projectid, advice);
    }
    if (!this.changes.size) return;
    const changes = [...this.changes.values()].sort((a, b) => topics.indexOf(a.topic) - topics.indexOf(b.topic));
    this.changes.clear();
    this.host.publish(changes);
  }

  moment(): { date: number; time: number } {
    return momentAt(this.host.clock.now());
  }

  findInstr(instrsno: number, market: string, stkcode: string): InstrRow | undefined {
    return this.instrOf(instrsno, buildStkid(market, stkcode));
  }

  instrOf(instrsno: number, stkid: string): InstrRow | undefined {
    return this.instrs.get(getInstrStkKeyID({ instrsno, instrsnomodi: 0, stkid }));
  }
}

/** What is bought over the counter is ordered for an amount: there is no quantity before the issuer has named a price. */
export const isForAmount = (row: TradeRow): boolean =>
  row['market'] === marketType.CW && row['bsflag'] === bsFlagConst.JJSG && !row['matchqty'];

const toldInstr = <Row extends TradeRow>(row: Row): Row => (isForAmount(row) ? { ...row, instrqty: 0 } : row);
