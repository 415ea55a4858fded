import { add, div, mul, round, sub } from '../../../base/core/common/decimal';
import { buildStkid } from '../../../base/core/common/trade/markets';
import type { TradeRow } from '../../../base/core/common/trade/row';
import { isReitsStkType } from '../../../base/core/common/trade/security-kinds';
import {
  brpContractStatus,
  buybackContractStatus,
  ftPositionType,
  MULTI_PLEDGED_BOND_CODE,
  marketType,
} from '../../../base/core/common/vocabulary/codes';
import type { Participant } from '../bonds/participants';
import { FACE, valuationOf } from '../bonds/terms';
import type { Account } from '../exchange/account';
import type { HoldingRow } from '../exchange/rows';
import type { Security } from '../securities';
import { type Business, flagOf, otherSide, type Side } from './declared';
import { costOf, costUntil, daysBetween } from './interest';

// Repos and loans of bonds that run. One contract has two sides, each of which may be an account of this firm and then
// sees a record of its own. Money, bonds that are lent and bonds in pledge are those of the accounts.

export interface Pledged {
  security: Security;
  qty: number;
  /** What of a repo's money stands against it. */
  amount: number;
  /** Freely traded, or not before some day. */
  property: string;
}

export interface Contract {
  id: number;
  business: Business;
  borrower: Participant;
  lender: Participant;
  /** The money, or the face value of what is lent. */
  amount: number;
  /** Bonds that are lent. */
  lent?: { security: Security; qty: number };
  rate: number;
  begun: number;
  due: number;
  pledged: readonly Pledged[];
  /** What the pledge has earned, and what of that its owner has had back. */
  fruits: number;
  fruitsOut: number;
  status: string;
  /** Who has proposed it. */
  by: Side;
  /** The contract that it goes on from. */
  after?: number | undefined;
  remark: string;
  /** How it came to an end. */
  ended?: { day: number; days: number; total: number };
}

export type NewContract = Omit<Contract, 'id' | 'status' | 'fruits' | 'fruitsOut'>;

interface Host {
  accounts: ReadonlyMap<number, Account>;
  changedHolding(of: { account: Account; holding?: HoldingRow }): void;
  tell(projectid: number, row: TradeRow): void;
  today(): number;
}

const sides = ['borrower', 'lender'] as const;

/** What bonds in pledge count as: their face value, and funds what they are worth. */
export const faceOf = (bonds: readonly Pick<Pledged, 'security' | 'qty'>[]): number =>
  add(0, ...bonds.map(({ security: { stktype, close }, qty }) => mul(qty, isReitsStkType(stktype) ? close : FACE)));

/** The number by which both sides and their exchange know a contract. */
export const numberOfContract = ({ id, business }: Pick<Contract, 'id' | 'business'>): string =>
  business === 'loan' ? `JD${id}` : business === 'sh' ? `SH${id}` : `SZ${id}`;

export class ContractBook {
  readonly all = new Map<number, Contract>();
  private last = 70_000;

  constructor(private readonly host: Host) {}

  /** Those of an account, with its side. */
  *of(projectid: number): Generator<{ contract: Contract; side: Side }> {
    for (const contract of this.all.values()) {
      for (const side of sides) if (contract[side].projectid === projectid) yield { contract, side };
    }
  }

  /** Of an account, by what its terminal calls the contract. */
  find(projectid: number, business: Business, id: string): { contract: Contract; side: Side } | undefined {
    const contract = this.all.get(Number(id.replace(/^JD/, '')));
    const side = sides.find((one) => contract?.[one].projectid === projectid);
    return contract && side && contract.business === business ? { contract, side } : undefined;
  }

  *rows(projectids: ReadonlySet<number>): Generator<TradeRow & { projectid: number }> {
    for (const contract of this.all.values()) {
      for (const side of sides) {
        const { projectid } = contract[side];
        if (projectid && projectids.has(projectid)) yield this.row(contract, side);
      }
    }
  }

  /** Money or bonds go to who borrows them, and he can't sell what he pledges. */
  open(terms: NewContract): Contract {
    const contract = this.note(terms);
    this.lend(contract, 1);
    this.lock(contract, contract.pledged, 1);
    this.tell(contract);
    return contract;
  }

  /** One that is there already when the day begins: the money is where it belongs. */
  note(terms: NewContract): Contract {
    const id = ++this.last;
    const contract = { fruits: 0, fruitsOut: 0, ...terms, id, status: brpContractStatus.effect };
    this.all.set(id, contract);
    return contract;
  }

  /** What was lent goes back with its cost. Of loans `short` bonds are paid for instead. */
  settle(contract: Contract, how: { rate?: number; qty?: number; short?: number } = {}): void {
    const { amount, begun, due, lent } = contract;
    const day = this.host.today();
    const terms = { amount, begun, rate: how.rate ?? contract.rate };
    const { days, interest } = due > day ? costUntil(day, terms) : costOf({ ...terms, due });
    const back = lent && { ...lent, qty: how.qty ?? lent.qty };
    this.lend(back ? { ...contract, lent: back } : contract, -1, add(interest, how.short ?? 0));
    this.lock(contract, contract.pledged, -1);
    contract.ended = { day, days, total: lent ? interest : round(add(amount, interest), 2) };
    this.mark(contract, brpContractStatus.buyback);
  }

  /** The pledge is its owner's again. Who owes nothing any more has paid beside the exchange. */
  release(contract: Contract): void {
    this.lock(contract, contract.pledged, -1);
    this.mark(contract, brpContractStatus.done);
  }

  /** Others stand in pledge from now on, and what they had earned goes back to their owner. */
  exchange(contract: Contract, pledged: readonly Pledged[], fruits: number): void {
    this.lock(contract, contract.pledged, -1);
    this.lock(contract, pledged, 1);
    const face = faceOf(pledged);
    const shareOf = (bond: Pledged) => round(div(mul(contract.amount, faceOf([bond])), face), 2);
    contract.pledged = pledged.map((bond) => ({ ...bond, amount: contract.lent ? 0 : shareOf(bond) }));
    contract.fruitsOut = add(contract.fruitsOut, fruits);
    if (fruits) this.pay(contract, -fruits);
    this.mark(contract, brpContractStatus.effect);
  }

  mark(contract: Contract, status: string): void {
    contract.status = status;
    this.tell(contract);
  }

  private tell(contract: Contract): void {
    for (const side of sides) {
      const { projectid } = contract[side];
      if (projectid) this.host.tell(projectid, this.row(contract, side));
    }
  }

  /** `way` 1 goes to the borrower. Back comes what was lent, with what that has cost. */
  private lend(contract: Contract, way: 1 | -1, cost = 0): void {
    const { lent, amount } = contract;
    for (const side of sides) {
      const account = this.accountOf(contract[side]);
      if (!account) continue;
      const sign = side === 'lender' ? 1 : -1;
      account.lend(lent ? 0 : amount * sign * way, cost * sign);
      if (lent) account.move(lent.security, -lent.qty * sign * way);
      this.touch(account, lent?.security);
    }
  }

  /** To the lender; less than nothing comes from him. */
  private pay(contract: Contract, amount: number): void {
    for (const side of sides) {
      const account = this.accountOf(contract[side]);
      account?.lend(0, side === 'lender' ? amount : -amount);
      if (account) this.touch(account);
    }
  }

  private lock({ borrower }: Contract, bonds: readonly Pledged[], way: 1 | -1): void {
    const account = this.accountOf(borrower);
    if (!account) return;
    for (const { security, qty } of bonds) {
      const holding = account.holding(security, ftPositionType.Long);
      holding.sellable = sub(holding.sellable, qty * way);
      this.touch(account, security);
    }
  }

  private touch(account: Account, security?: Security): void {
    const holding = security && account.holding(security, ftPositionType.Long);
    this.host.changedHolding({ account, ...(holding && { holding }) });
  }

  private accountOf({ projectid }: Participant): Account | undefined {
    return projectid ? this.host.accounts.get(projectid) : undefined;
  }

  /** As an account sees it, which is one of its sides. */
  row(contract: Contract, side: Side): TradeRow & { projectid: number } {
    const projectid = contract[side].projectid!;
    const { id, business, amount, rate, begun, due, pledged, lent, ended, status } = contract;
    const { project } = this.host.accounts.get(projectid)!;
    const [own, other] = [contract[side], contract[otherSide(side)]];
    const { days, last, interest, total } = costOf({ amount, rate, begun, due });
    const number = numberOfContract(contract);
    const face = faceOf(pledged);
    const answer = business === 'loan' && side === 'lender' ? { answer: 'yes' as const } : {};
    return {
      ...{ kid: `${projectid}_${id}`, contract_sno: id, projectid, fundid: project.fundid, pathtype: project.pathtype },
      ...{ trddate: begun, matchtime: 100_000 + (Math.floor(id / 60) % 60) * 100 + (id % 60), ...securityOf(contract) },
      bsflag: flagOf({ business, what: 'begin', side, ...answer }),
      matchqty: lent?.qty ?? add(0, ...pledged.map(({ qty }) => qty)),
      ...{ matchprice: rate, orderprice: rate, matchamt: amount, orderamt: amount, bb_intr: interest },
      ...{ clearamt: lent ? interest : total, bb_matchdate: due, bb_realsettdate: last },
      ...{ bb_days: daysBetween(begun, due), cashholdingdays: days, bbqtyrepay: lent && status !== '2' ? lent.qty : 0 },
      bb_status: due > this.host.today() ? buybackContractStatus.notYetDue : buybackContractStatus.wasDue,
      ...{ total_ticketprice: face, exchrate: face && !lent ? round(div(amount, face), 4) : 0 },
      ...{ hs_contract_id: number, trdmatchid: business === 'sh' ? number : `M${id}` },
      ...{ orig_report_id: business === 'sh' ? `R${id}` : number, brp_contract_status: status },
      ...{ brp_contract_type: contract.after ? '2' : '1', join_contract_id: contract.after ? `${contract.after}` : '' },
      ...{ bb_realmatchdate: ended?.day ?? 0, bb_realdays: ended?.days ?? 0, bb_matchclearamt: ended?.total ?? 0 },
      ...{ fruits: contract.fruits, exch_out_fruits: contract.fruitsOut, stock_property: pledged[0]?.property ?? '' },
      ...{ fundacct_rival: other.trader, oppo_trader_id: other.trader, oppo_agency: other.company },
      ...{ oppo_agency_name: other.companyname, oppo_bond_investor_id: other.investor },
      ...{ oppo_bond_investor_type: other.investortype, oppo_brp_investor_name: nameOf(other) },
      ...{ trader_id: own.trader, agency_no: own.company, bond_investor_id: own.investor },
      ...{
        bond_investor_type: own.investortype,
        brp_investor_name: nameOf(own),
        pledgee_name: nameOf(contract.lender),
      },
      ...{ source_type: contract.by === 'borrower' ? '1' : '2', fair_price: lent ? worthOf(lent.security) : 0 },
      ...{ grace_days: 0, disposal_flag: 0, remark: contract.remark, traderivalremark: contract.remark },
    };
  }
}

/** Who holds the pledge is called by his name there. */
export const nameOf = ({ projectid, tradername, companyname }: Participant): string =>
  projectid ? tradername : companyname;

const worthOf = (security: Security) => valuationOf(security)?.net ?? security.close;

/** What is lent, or pledged. Several bonds in pledge go by a code of their own. */
function securityOf({ lent, pledged, business }: Contract): TradeRow {
  const [only, ...others] = pledged;
  const security = lent?.security ?? (others.length ? undefined : only?.security);
  const market = business === 'sh' ? marketType.sh : marketType.sz;
  const { code: stkcode, name: stkname } = security ?? { code: MULTI_PLEDGED_BOND_CODE, name: '多只质押券' };
  return { market, stkcode, stkname, stkid: buildStkid(market, stkcode) };
}
