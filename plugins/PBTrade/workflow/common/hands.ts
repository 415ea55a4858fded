import {
  PBDicts as F,
  filterAwaitList,
  instr_status_const,
  isAwaitApprover,
  isDoneApprover,
  isDoneTrader,
  isInstrFinalState,
  isRefuseApprover,
  isTraderFlow,
  MatchExcuteStatus,
  operateListsOf,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { InSight } from './in-sight';

/** What a user has to do with an instruction of somebody else: it waits for him, or he has passed or refused it. */
export type Hand = 'waiting' | 'passed' | 'refused';
export type HandOf = (row: TradeRow) => Hand | undefined;

const MOST = 5000;

/** Of both posts. */
export function handsOf(uid: unknown): HandOf {
  const answered = answersOf(uid, (row) => isDoneApprover(row, uid) || isDoneTrader(row, uid));
  return (row) => {
    if (filterAwaitList(row, uid)) return isInstrFinalState(row) ? undefined : 'waiting';
    return answered(row);
  };
}

/** How often he has answered it. One that came back to him counts as passed or refused again as soon as anybody else has it. */
export function answersBy(uid: unknown, row: TradeRow | undefined): number {
  const { transferList, endList, refuseList } = operateListsOf(row);
  return [transferList, endList, refuseList].flat().filter(({ userid }) => textOf(userid) === textOf(uid)).length;
}

/** Tells whether a record shows an answer of his, of which he had given `before` until then. */
export function answerShown(uid: unknown, wanted: 'passed' | 'refused') {
  const handOf = handsOf(uid);
  return (record: TradeRow, before: number): boolean => {
    if (answersBy(uid, record) <= before) return false;
    const hand = handOf(record);
    // who passes it on to himself has it again
    return hand === wanted || (hand === 'waiting' && wanted === 'passed');
  };
}

const { ApproveReject, NotApprove } = instr_status_const;

/**
 * What an approver has to do with it. What he placed himself has passed, where nobody has acted on it and no dealer has to.
 */
export function approverHandsOf(uid: unknown): HandOf {
  const answered = answersOf(uid, (row) => isDoneApprover(row, uid));
  return (row) => {
    const state = textOf(row[F.FN_EX_INSTRSTATUS]);
    const isMatched = textOf(row[F.FN_MATCHEXECUTESTATUS2]) === MatchExcuteStatus.complete;
    const awaits = isAwaitApprover(row, uid);
    if (awaits && state === NotApprove && !isMatched) return 'waiting';
    const hand = answered(row);
    if (hand === 'refused') return state === ApproveReject ? hand : undefined;
    const isOwn = awaits && textOf(row[F.FN_ORDEROPERID]) === textOf(uid) && !isTraderFlow(row);
    return hand ?? (isOwn && !operateListsOf(row).doneList.length ? 'passed' : undefined);
  };
}

/** Who did what is a long text, which many records share: it is read once. */
function answersOf(uid: unknown, hasPassed: (row: TradeRow) => boolean): HandOf {
  const known = new Map<string, Hand | undefined>();
  const id = textOf(uid);
  return (row) => {
    const text = textOf(row[F.FN_INSTR_OPERATE_LIST]);
    if (!text.includes(id)) return undefined;
    const key = `${textOf(row[F.FN_FLOWTYPE])} ${text}`;
    if (known.has(key)) return known.get(key);
    const hand = isRefuseApprover(row, uid) ? 'refused' : hasPassed(row) ? 'passed' : undefined;
    if (known.size >= MOST) known.clear();
    known.set(key, hand);
    return hand;
  };
}

export type HandCounts = Readonly<Record<Hand, number>>;

/** How many there are of each, kept right by what changes. */
export class HandTally {
  private hands = new Map<string, Hand>();
  counts: HandCounts = { waiting: 0, passed: 0, refused: 0 };

  constructor(
    private readonly handOf: HandOf,
    /** Of what waits. */
    private readonly sight: Pick<InSight, 'see' | 'lose'>,
  ) {}

  reset(all: Iterable<TradeRow>): void {
    this.hands = new Map();
    this.counts = { waiting: 0, passed: 0, refused: 0 };
    this.take(all);
  }

  take(changed: Iterable<TradeRow>): void {
    const counts = { ...this.counts };
    for (const row of changed) {
      const kid = textOf(row[F.FN_KID]);
      const [before, now] = [this.hands.get(kid), this.handOf(row)];
      if (now === 'waiting') this.sight.see(row);
      else this.sight.lose(kid);
      if (before === now) continue;
      if (before) counts[before]--;
      if (now) counts[now]++;
      if (now) this.hands.set(kid, now);
      else this.hands.delete(kid);
    }
    this.counts = counts;
  }
}
