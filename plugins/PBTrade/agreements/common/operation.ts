import { type Day, type Doubt, type RepoCalc, type TradeCalendar, type TradeRow, textOf } from '@ob/trade';
import { requestIdOf } from '../../data/common/trace-marks';
import { doubtOfOnce, isUnderWay } from '../../rules/common/answered-once';
import type { SentAnswers } from '../../rules/common/sent-answers';
import { type BusinessDays, type Due, dueOf, hasBorrowed } from './contracts';

// What can be done with a contract that runs. One popup serves all: an operation says which contracts it takes, what is
// typed, what follows from that, and what the firm is told.

/** What operations are worked out from, beside what is typed. */
export interface Desk {
  readonly contract: TradeRow;
  readonly calc: RepoCalc;
  readonly calendar: TradeCalendar;
  readonly today: Day;
  /** What the contract's security is counted in. */
  readonly unit: string;
}

export interface Case extends Desk {
  /** As typed: rates in per cent. */
  readonly values: TradeRow;
}

export interface OperationField {
  /** As the rules name it when it is wrong. */
  readonly name: string;
  readonly label: string;
  readonly kind?: string;
  readonly value?: unknown;
  readonly props?: object;
  isHidden?(values: TradeRow): boolean;
}

/** Something to be read: a value of `terms`. */
export type Fact = readonly [field: string, label: string, unit?: string | undefined];

export type OperationName = 'expiredPurchase' | 'expiredContinue' | 'earlyStop' | 'pledgeChange' | 'releasePledge';

/** What the popup asks, about a contract or about what somebody else wants of it. */
export interface Inquiry {
  /** Of its rules. */
  readonly name: string;
  readonly caption: string;
  /** The kind of the declaration, and its flags: of who has borrowed, and of who has lent. Answers tell their own. */
  readonly kind?: string;
  readonly flags?: readonly [borrower: string, lender?: string];
  fields(desk: Desk): readonly OperationField[];
  /** The contract as it stands, and what comes of what is typed. */
  readonly facts: readonly Fact[];
  readonly results?: readonly Fact[];
  /** What else changes with a value that is typed. */
  readonly follow?: Readonly<Record<string, (typed: unknown, the: Case) => TradeRow>>;
  /** Everything that is known of it, as contracts hold it: the form shows this, and the firm is told. */
  terms(the: Case): TradeRow;
  input(the: Case, terms: TradeRow): TradeRow;
  /** Can be tried against the risk rules. */
  readonly isTried?: boolean;
  /** Stands there while nothing is wrong. */
  readonly notice?: string | ((values: TradeRow) => string);
  /** What is pledged, to be read. */
  readonly bonds?: readonly TradeRow[];
}

export interface ContractOperation extends Inquiry {
  readonly name: OperationName;
  readonly due: Due;
  /** Only who has borrowed can ask for it. */
  readonly isBorrowers: boolean;
  /** What is said of a contract that it doesn't take. */
  readonly refusal: string;
}

const IN_FORCE = '1';

/** Why a contract isn't taken. '' when it is. */
export function refusalOf(operation: ContractOperation, contract: TradeRow | undefined, days: BusinessDays): string {
  if (!contract) return '请选中合约明细进行操作';
  const isTaken =
    String(contract['brp_contract_status']) === IN_FORCE &&
    dueOf(contract, days) === operation.due &&
    (hasBorrowed(contract) || !operation.isBorrowers);
  return isTaken ? '' : operation.refusal;
}

/**
 * That a declaration about a contract is on its way already: records don't say which contract they are about. Those of this window are
 * known by their request. Of other windows, and of earlier pages, a mark tells that there was one (`isMarked`): it may be any that the
 * contract's account has under way. What the other side has refused may be declared again.
 */
export function doubtOfOperation(
  sent: SentAnswers,
  instrs: () => Iterable<TradeRow>,
  contract: TradeRow,
  { operations }: { readonly operations: readonly ContractOperation[] },
  isMarked: () => boolean,
): Doubt<string> {
  const key = textOf(contract['kid']);
  const captionOf = ({ projectid, bsflag, entrust_prop }: TradeRow) =>
    textOf(projectid) === textOf(contract['projectid'])
      ? operations.find(({ kind, flags }) => kind === entrust_prop && flags?.some((flag) => flag === bsflag))?.caption
      : undefined;
  const isOwn = (instr: TradeRow) => sent.requestsOf(key).includes(requestIdOf(instr));
  const isStrange = (instr: TradeRow) => isUnderWay(instr) && captionOf(instr) && !sent.has(requestIdOf(instr));
  return doubtOfOnce(sent, {
    ...{ key, counts: isUnderWay, nameOf: (instr) => (isOwn(instr) && sent.about(key)) || captionOf(instr) || '' },
    found() {
      const all = sent.countDone(key) || isMarked() ? [...instrs()] : [];
      return [...all.filter(isOwn), ...(isMarked() ? all.filter(isStrange) : [])];
    },
    question: (before) => `已对该合约提交申报（${before}），请先核对指令。确定再次操作？`,
    since: (name) => `该合约已有申报（${name}），本次未提交，请核对指令`,
  });
}

/** As the rules check it and the firm gets it. */
export function inputOf(operation: Inquiry, the: Case): TradeRow {
  const { contract } = the;
  const [borrower, lender = borrower] = operation.flags ?? [];
  return {
    ...{ projectid: contract['projectid'], market: contract['market'], stkcode: contract['stkcode'] },
    ...{ bsFlag: hasBorrowed(contract) ? borrower : lender, entrustProp: operation.kind, risk_precalc: 0 },
    ...operation.input(the, operation.terms(the)),
  };
}
