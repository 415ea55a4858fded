import { ApproveResult, PBDicts as F, isHedge, numberOf, type RowOutcome, type TradeRow } from '@ob/trade';
import type { InstrRules } from '../../rules/common/instr-rules';
import { whyGone } from '../../rules/common/order-adapter';
import type { ExecTerms } from './exec-form';
import { type PassCheck, runChecks } from './pass-checks';
import { isStillAsked } from './what-is-asked';

// From the ticked instructions of others to what became of each.

export interface ApproveHost {
  readonly rules: Pick<InstrRules, 'calcApproveData' | 'approveOrder'>;
  /** What is being answered, by key, and how. */
  readonly underWay: Map<unknown, Answer>;
  /** Those of which a part had turned out to be ordered while its dealer read that it might be. */
  readonly found: Set<unknown>;
  /** The instruction as the firm's pushes have it now. */
  record(kid: unknown): TradeRow | undefined;
  /** It was sent before, and nothing has told of it yet. */
  isUnsettled(row: TradeRow): boolean;
  /** Somebody else would get the rows now than the last time: whether the user goes on. */
  checkNextPersons(rows: readonly TradeRow[]): Promise<boolean>;
  /** What has to be signed or agreed to first. */
  readonly checks: readonly PassCheck[];
  /** What the user says to the rows; nothing when he leaves them as they are. `doubtful` of them may go out again. */
  ask(question: { rows: readonly TradeRow[]; doubtful: number; wanted: Answer }): Promise<Said | undefined>;
  /** Without those that a colleague has taken meanwhile, of which the user is told. */
  filterLockedInstrs(rows: readonly TradeRow[]): readonly TradeRow[];
  /** Answers are waited for. */
  sending(rows: readonly TradeRow[], opType: ApproveResult, outcomes: Promise<unknown>): void;
}

export type Answer = ApproveResult.PASS | ApproveResult.REJECT;
export interface Said {
  readonly opType: Answer;
  readonly remark: string;
}

export interface Answered {
  readonly opType: ApproveResult;
  readonly outcomes: readonly RowOutcome[];
}

/** While the user was reading or signing. */
const TAKEN = '已由他人处理';
/** It has probably gone out as he sent it before: he mustn't think that a colleague has ordered it, too. */
const DONE = '该指令已处理，未重复委托';
const UNSIGNED = '未确认，或未签署所需协议';
const CHANGED = '指令已变更，请核对后再处理';
const UNDER_WAY = '上一次处理尚未完成，请以其结果为准';
const NOT_WHOLE = '同一期现单的其他指令未处理，整单须一并处理';

/**
 * Nothing comes back when none of the rows waits for the user. While the firm is slow he answers others: what is under way
 * isn't asked about once more. Who wants the opposite of it hears that this comes too late.
 */
export async function approveInstructions(
  host: ApproveHost,
  datas: readonly TradeRow[],
  wanted: Answer,
): Promise<Answered | undefined> {
  const { rules, underWay } = host;
  const all = rules.calcApproveData({ datas }).filterData;
  if (!all.length) return undefined;
  const rows = all.filter(({ kid }) => !underWay.has(kid));
  const isOpposite = ({ kid }: TradeRow) => underWay.has(kid) && underWay.get(kid) !== wanted;
  const late = all.filter(isOpposite).map((row): RowOutcome => ({ row, state: 'kept', reason: UNDER_WAY }));
  if (!rows.length) return { opType: wanted, outcomes: late };
  for (const { kid } of rows) underWay.set(kid, wanted);
  try {
    const answered = await answer(host, rows, wanted);
    return { ...answered, outcomes: [...answered.outcomes, ...late] };
  } finally {
    for (const { kid } of rows) underWay.delete(kid);
  }
}

async function answer(host: ApproveHost, rows: readonly TradeRow[], wanted: Answer): Promise<Answered> {
  const { rules } = host;
  // what somebody else, or a service, sends while the user is reading isn't among them
  const again = new Set(rows.filter((row) => host.isUnsettled(row)).map((row) => row[F.FN_KID]));
  const said = await host.ask({ rows, doubtful: again.size, wanted });
  if (!said) return { opType: wanted, outcomes: [] };
  const { opType, remark } = said;
  for (const { kid } of rows) host.underWay.set(kid, opType);
  if (opType === ApproveResult.PASS && !(await host.checkNextPersons(rows))) return { opType, outcomes: [] };
  const agreed = await runChecks(opType === ApproveResult.PASS ? host.checks : [], rows);
  const now = rows.filter(({ kid }) => agreed.has(kid)).map((row) => host.record(row[F.FN_KID]) ?? row);
  const free = host.filterLockedInstrs(now);
  const locked = new Set(now.filter((row) => !free.includes(row)).map((row) => row[F.FN_KID]));
  const waiting = rules.calcApproveData({ datas: free }).filterData;
  const shown = new Map(rows.map((row) => [row[F.FN_KID], row]));
  const changed = new Set(waiting.flatMap((row) => (isStillAsked(shown.get(row['kid'])!, row) ? [] : row['kid'])));
  const isLeft = ({ kid }: TradeRow) => changed.has(kid) || !agreed.has(kid);
  // alone neither leg of a hedge is ordered
  const broken = new Set(rows.filter((row) => isHedge(row) && isLeft(row)).map((row) => row[F.FN_HEDGEUUID]));
  const isBroken = (row: TradeRow) => isHedge(row) && broken.has(row[F.FN_HEDGEUUID]);
  const open = waiting
    .filter((row) => !isLeft(row) && !isBroken(row))
    .map((row) => ({ ...row, ...agreed.get(row['kid']) }));
  const kids = new Set(open.map((row) => row[F.FN_KID]));
  const gone = rows.filter((row) => !kids.has(row[F.FN_KID]));
  const whyNot = (row: TradeRow) => {
    const { kid } = row;
    if (locked.has(kid)) return '';
    if (changed.has(kid)) return CHANGED;
    if (!agreed.has(kid)) return UNSIGNED;
    return isBroken(row) ? NOT_WHOLE : whyGone(host.record(kid) ?? row, again.has(kid) ? DONE : TAKEN);
  };
  const kept = gone.map((row): RowOutcome => ({ row, state: 'kept', reason: whyNot(row) }));
  const sent = rules.approveOrder({ datas: open, opType, remark, again });
  host.sending(open, opType, sent);
  return { opType, outcomes: [...(await sent), ...kept] };
}

interface Execution extends Partial<ExecTerms> {
  readonly opType: ApproveResult.PASS | ApproveResult.PART_EXEC;
  /** The dealer knows that it may have been sent before. */
  readonly again?: boolean;
}

const orderedOf = (row: TradeRow) => numberOf(row[F.FN_ORDERQTY]) || 0;

/** What speaks against carrying one out, or a part of it; or ''. */
export function executionDoubt(
  { isUnsettled, found }: Pick<ApproveHost, 'isUnsettled' | 'found'>,
  row: TradeRow,
): string {
  if (isUnsettled(row)) return '该指令已发送而尚未见结果，再次执行可能重复委托，请先核对。';
  return found.has(row[F.FN_KID]) ? '该指令上一次执行已生效，再次执行可能重复委托，请先核对。' : '';
}

/**
 * Carries one instruction out on the dealer's terms, as far as they fit it now: `whyNot` is asked again after the user has
 * read and signed. The terms are those that the firm gets.
 */
export async function executeInstr(
  host: ApproveHost,
  row: TradeRow,
  { opType, again = false, other, ...terms }: Execution,
  whyNot: (record: TradeRow) => string = () => '',
): Promise<readonly RowOutcome[]> {
  const kept = (reason: string): RowOutcome[] => [{ row, state: 'kept', reason }];
  // records change in place
  const shown = { ...row };
  // what is signed for is this part alone
  const part = terms.instrqty === undefined ? row : { ...row, [F.FN_ORDERQTY]: 0 };
  const agreed = (await runChecks(host.checks, [{ ...part, ...other, ...terms }])).get(row[F.FN_KID]);
  if (!agreed) return kept(UNSIGNED);
  const record = host.record(row[F.FN_KID]) ?? row;
  if (!host.filterLockedInstrs([record]).length) return kept('');
  const open = host.rules.calcApproveData({ datas: [record] }).filterData;
  if (!open.length) return kept(whyGone(record, again ? DONE : TAKEN));
  // while he read that it might come
  if (again && orderedOf(record) > orderedOf(shown)) {
    host.found.add(row[F.FN_KID]);
    return kept(DONE);
  }
  const reason = whyNot(record) || (isStillAsked(shown, record, terms) ? '' : CHANGED);
  if (reason) return kept(reason);
  const rows = open.map((one) => ({ ...one, ...agreed, ...other, ...terms }));
  host.found.delete(row[F.FN_KID]);
  const sent = host.rules.approveOrder({ datas: rows, opType, again: new Set(again ? [row[F.FN_KID]] : []) });
  host.sending(rows, opType, sent);
  return sent;
}
