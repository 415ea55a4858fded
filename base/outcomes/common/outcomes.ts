import type { LbmAnswer } from '../../backend/common/calls';
import { ANSWER_LIMIT, TIMED_OUT } from '../../backend/common/calls';
import type { Clock } from '../../core/common/clock';
import { errorOf, getDatasetValue } from '../../core/common/dataset';
import { type Disposable, toDisposable } from '../../core/common/lifecycle';
import { processLog } from '../../core/common/process-log';
import { type TradeRow, textOf } from '../../core/common/trade/row';
import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';

/** A failed answer comes first, a good one second; the other place is empty. */
export type Callback = (error: LbmAnswer | null | undefined, answer?: LbmAnswer | null) => void;

/** What became of a request. Of one that is unknown the pushes will tell; until then it must not be sent again. */
export type RequestOutcome = 'done' | 'refused' | 'unknown';

export function outcomeOf(answer: LbmAnswer): RequestOutcome {
  if (answer.errcode === TIMED_OUT) return 'unknown';
  return Number(answer.errcode || answer.errno || 0) === 0 ? 'done' : 'refused';
}

export interface RowOutcome {
  readonly row: TradeRow;
  /** Unknown: no answer came, and the pushes will tell. Kept: never sent, because the user or a rule held it back. */
  readonly state: RequestOutcome | 'kept';
  /** Why it wasn't done, or what is still to be done. */
  readonly reason: string;
  /** Refused by the line, not by the firm, which has never heard of it. */
  readonly isUnsent?: boolean;
  /** Of what was done: the records of what it has placed carry it. */
  readonly requestId?: string | undefined;
  /** What is heard of it next: of one that is unknown this may be that it still is, of an order that the exchange has thrown it out. */
  readonly later?: Promise<RowOutcome> | undefined;
}

/** A call about several rows may go well, and some of its rows not: the answer has a line for each, in their order. */
export function outcomesIn(rows: readonly TradeRow[], answer: LbmAnswer): RowOutcome[] {
  const state = outcomeOf(answer);
  const reason = errorOf(answer)?.errmsg ?? '';
  if (state === 'unknown') {
    const later = answer.later?.then((next) => outcomesIn(rows, next));
    return rows.map((row, index) => ({ row, state, reason, later: later?.then((outcomes) => outcomes[index]!) }));
  }
  if (answer.isUnsent) return rows.map((row) => ({ row, state, reason, isUnsent: true }));
  const refusals = getDatasetValue(answer, 0).map((line) => textOf(line['errmsg']));
  const isTold = refusals.length === rows.length;
  // it says that something was refused, and not what
  const doubt = isTold || state === 'refused' ? undefined : refusals.find(Boolean);
  if (doubt) return rows.map((row) => ({ row, state: 'unknown', reason: doubt }));
  return rows.map((row, index) => {
    const refusal = isTold && refusals[index];
    if (refusal) return { row, state: 'refused', reason: refusal };
    return { row, state, reason, ...(answer.reqmsgid && { requestId: answer.reqmsgid }) };
  });
}

/** What became of a request about one row. Without an answer nobody knows, and the pushes will tell. */
export function outcomeIn(row: TradeRow, answer: LbmAnswer | undefined): RowOutcome {
  const [outcome] = answer ? outcomesIn([row], answer) : [];
  return outcome ?? { row, state: 'unknown', reason: '没有应答，请以最新指令为准' };
}

/** What is known in the end of what was unknown, or that nothing was heard for long. */
export const inTheEnd = async (outcome: RowOutcome): Promise<RowOutcome> => (await outcome.later) ?? outcome;

/** Late answers and pushes come in hundreds: what they say is told together. */
const NEWS = 300;

/** Tells the outcomes anew each time that more of them have become known. */
export function untilKnown(
  clock: Pick<Clock, 'after'>,
  outcomes: readonly RowOutcome[],
  changed: (outcomes: readonly RowOutcome[]) => void,
): Disposable {
  const current = [...outcomes];
  let isWanted = true;
  let planned: Disposable | undefined;
  const tell = () => {
    planned = undefined;
    changed([...current]);
  };
  const follow = async (index: number) => {
    while (current[index]!.later) {
      const { state, reason, later } = current[index]!;
      const next = await later!;
      if (!isWanted) return;
      current[index] = next;
      if (next.state !== state || next.reason !== reason) planned ??= clock.after(NEWS, tell);
    }
  };
  for (const index of current.keys()) void follow(index);
  return toDisposable(() => {
    isWanted = false;
    planned?.dispose();
  });
}

export type SendRows = (rows: readonly TradeRow[], callback: Callback) => void;

/** One request an instruction, or more for a long one. */
export function sendEach(rows: readonly TradeRow[], send: SendRows, most?: number): Promise<RowOutcome[]> {
  return sendGroups(byInstruction(rows, most), send);
}

/** Milliseconds for which sending takes up the page. Then what the user does has its turn. */
const SLICE = 10;

/** Begins with one after the other without waiting for answers, however many there are. */
export async function inTurn<Item, Result>(
  clock: Pick<Clock, 'passed' | 'after'>,
  items: readonly Item[],
  begin: (item: Item) => Promise<Result>,
): Promise<Result[]> {
  const begun: Promise<Result>[] = [];
  let since = clock.passed();
  for (const item of items) {
    if (clock.passed() - since > SLICE) {
      await new Promise<void>((resolve) => clock.after(0, resolve));
      since = clock.passed();
    }
    begun.push(begin(item));
  }
  return Promise.all(begun);
}

/** One request a group. Each row gets its outcome, whatever becomes of the others. */
export async function sendGroups(groups: readonly TradeRow[][], send: SendRows): Promise<RowOutcome[]> {
  const sent = groups.map(async (group) => {
    try {
      return outcomesIn(group, await answerTo((callback) => send(group, callback)));
    } catch (error) {
      processLog.error('[sendGroups] it is unknown whether this went out', group, error);
      return group.map((row): RowOutcome => ({ row, state: 'unknown', reason: '' }));
    }
  });
  return (await Promise.all(sent)).flat();
}

/** The answer, whatever it says. */
export function answerTo(send: (callback: Callback) => void): Promise<LbmAnswer> {
  return new Promise((resolve) => send((error, answer) => resolve((error ?? answer)!)));
}

/**
 * The answer, or after a while that the request's outcome is unknown, and by `later` what became of it. Only for questions that
 * wait longer than that, and never reject.
 */
export function inTimeOrLater(clock: Pick<Clock, 'after'>, answer: Promise<LbmAnswer>): Promise<LbmAnswer> {
  return new Promise((resolve) => {
    const unknown = { errcode: TIMED_OUT, errmsg: '未收到应答，请求可能已执行，请核对后再操作', later: answer };
    const givingUp = clock.after(ANSWER_LIMIT, () => resolve(unknown));
    void answer.then((known) => {
      givingUp.dispose();
      resolve(known);
    });
  });
}

/** The good answer. Another one rejects, as it stands. */
export function successOf(send: (callback: Callback) => void): Promise<LbmAnswer> {
  return new Promise((resolve, reject) => send((error, answer) => (error ? reject(error) : resolve(answer!))));
}

/** Requests about instructions go out for one instruction at a time, and so for one project. */
export function byInstruction(rows: readonly TradeRow[], most?: number): TradeRow[][] {
  return groupsOf(rows, (row) => `${textOf(row[F.FN_PROJECTID])}_${textOf(row[F.FN_INSTRSNO])}`, most);
}

export function byProject(rows: readonly TradeRow[], most?: number): TradeRow[][] {
  return groupsOf(rows, (row) => textOf(row[F.FN_PROJECTID]), most);
}

function groupsOf(
  rows: readonly TradeRow[],
  keyOf: (row: TradeRow) => string,
  most = Number.POSITIVE_INFINITY,
): TradeRow[][] {
  const open = new Map<string, TradeRow[]>();
  const groups: TradeRow[][] = [];
  for (const row of rows) {
    const key = keyOf(row);
    let group = open.get(key);
    if (!group || group.length >= most) {
      group = [];
      open.set(key, group);
      groups.push(group);
    }
    group.push(row);
  }
  return groups;
}
