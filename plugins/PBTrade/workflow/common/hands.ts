import {
  PBDicts as F,
  filterAwaitList,
  isDoneApprover,
  isDoneTrader,
  isInstrFinalState,
  isRefuseApprover,
  type TradeRow,
  textOf,
} from '@ob/trade';

/** What a user has to do with an instruction of somebody else: it waits for him, or he has passed or refused it. */
export type Hand = 'waiting' | 'passed' | 'refused';
export type HandOf = (row: TradeRow) => Hand | undefined;

const MOST = 5000;

/** Who did what is a long text, which many records share: it is read once. */
export function handsOf(uid: unknown): HandOf {
  const known = new Map<string, Hand | undefined>();
  const id = textOf(uid);
  return (row) => {
    if (filterAwaitList(row, uid)) return isInstrFinalState(row) ? undefined : 'waiting';
    const text = textOf(row[F.FN_INSTR_OPERATE_LIST]);
    if (!text.includes(id)) return undefined;
    const key = `${textOf(row[F.FN_FLOWTYPE])} ${text}`;
    if (known.has(key)) return known.get(key);
    const isPassed = isDoneApprover(row, uid) || isDoneTrader(row, uid);
    const hand = isRefuseApprover(row, uid) ? 'refused' : isPassed ? 'passed' : undefined;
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

  constructor(private readonly handOf: HandOf) {}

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
      if (before === now) continue;
      if (before) counts[before]--;
      if (now) counts[now]++;
      if (now) this.hands.set(kid, now);
      else this.hands.delete(kid);
    }
    this.counts = counts;
  }
}
