import {
  type Clock,
  type Disposable,
  DisposableStore,
  Emitter,
  PBDicts as F,
  GridSelected,
  isHedge,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { type ApprovalKind, approvalKindOf, kindsInOrder } from './approval-kinds';
import type { Hand, HandOf } from './hands';
import { InSight, meantBy } from './in-sight';

interface Known {
  readonly hand: Hand;
  readonly kind: ApprovalKind;
  readonly row: TradeRow;
}

type Counts = Readonly<Record<ApprovalKind, number>>;
const none = () => Object.fromEntries(kindsInOrder.map((kind) => [kind, 0])) as Record<ApprovalKind, number>;

/**
 * What waits for an approver, with the ticks of all its lists, whether somebody has opened them or not: an answer is about
 * all that is ticked. Ticks come with an instruction, where the user wants it so, and go with it.
 */
export class ApprovalBoard implements Disposable {
  readonly ticks: Readonly<Record<ApprovalKind, GridSelected>>;
  readonly counts: Readonly<Record<Hand, Counts>> = { waiting: none(), passed: none(), refused: none() };
  private readonly known = new Map<string, Known>();
  /** Those of them that wait: on a busy day few do, and they are looked through with each push. */
  private readonly waiting = new Map<string, Known>();
  /** In the list before the user. */
  private readonly sight: InSight;
  /** In any. */
  private readonly there: InSight;
  /** The list that the user has before him. */
  private looked: ApprovalKind | undefined;
  /** What its filters let through. */
  private passes: (row: TradeRow) => boolean = () => true;
  private readonly changed = new Emitter<void>();
  readonly onChange = this.changed.event;
  private readonly owned = new DisposableStore();

  constructor(
    private readonly handOf: HandOf,
    public isTicked: boolean,
    clock: Pick<Clock, 'counted'>,
  ) {
    this.sight = new InSight(clock);
    this.there = new InSight(clock);
    const ticks = kindsInOrder.map((kind) => [kind, new GridSelected()] as const);
    this.ticks = Object.fromEntries(ticks) as Record<ApprovalKind, GridSelected>;
    for (const [, own] of ticks) this.owned.add(own.onTicks((kids) => this.follow(own, kids)));
  }

  dispose(): void {
    this.owned.dispose();
  }

  /** The user looks at the list of these, or at none, as far as its filters let them through. */
  look(kind: ApprovalKind | undefined, passes = this.passes): void {
    // who goes along the tabs has read nothing on his way, nor what he has filtered out
    for (const [kid, one] of this.waiting) {
      const isGone = one.kind === this.looked && (kind !== this.looked || !passes(one.row));
      if (isGone && !this.sight.isSeen(one.row)) this.sight.lose(kid);
    }
    this.looked = kind;
    this.passes = passes;
    for (const one of this.waiting.values()) this.see(one);
  }

  /** What of these an answer is for. `isAsked`: the user wants to be. */
  meant(rows: readonly TradeRow[], isAsked: boolean): ReturnType<typeof meantBy> {
    const isSeen = (row: TradeRow) => this.sight.isSeen(row);
    return meantBy(rows, isAsked, { isSeen, isNew: (row) => !this.there.isSeen(row) });
  }

  private see({ kind, row }: Known): void {
    this.there.see(row);
    if (kind === this.looked && this.passes(row)) this.sight.see(row);
  }

  /** All records. What was known keeps its tick. */
  reset(all: Iterable<TradeRow>): void {
    const before = new Set(this.known.keys());
    const rows = [...all];
    for (const row of rows) before.delete(textOf(row[F.FN_KID]));
    for (const kid of before) this.forget(kid);
    this.take(rows);
  }

  take(changed: Iterable<TradeRow>): void {
    const come = new Map<ApprovalKind, string[]>();
    for (const row of changed) {
      const kid = textOf(row[F.FN_KID]);
      const [before, hand] = [this.known.get(kid), this.handOf(row)];
      if (before?.hand === hand) {
        if (before) this.know(kid, { ...before, row });
        continue;
      }
      if (before) this.forget(kid);
      if (!hand) continue;
      const kind = approvalKindOf(row);
      this.know(kid, { hand, kind, row });
      (this.counts[hand] as Record<ApprovalKind, number>)[kind]++;
      if (hand !== 'waiting') continue;
      const kids = come.get(kind);
      if (kids) kids.push(kid);
      else come.set(kind, [kid]);
    }
    for (const [kind, kids] of come) this.ticks[kind].addRows(kids, this.isTicked);
    this.changed.fire();
  }

  total(hand: Hand): number {
    return Object.values(this.counts[hand]).reduce((sum, count) => sum + count, 0);
  }

  /** What is ticked and passes the filters, list by list. */
  chosen(passes: (row: TradeRow) => boolean): TradeRow[] {
    const found = [...this.waiting].filter(([kid, { kind, row }]) => this.ticks[kind].isTicked(kid) && passes(row));
    return kindsInOrder.flatMap((kind) => found.filter(([, one]) => one.kind === kind).map(([, { row }]) => row));
  }

  /** Lists that the user has opened stay as he has left them. */
  tickByDefault(isTicked: boolean, opened: ReadonlySet<ApprovalKind>): void {
    this.isTicked = isTicked;
    for (const kind of kindsInOrder) {
      if (opened.has(kind)) continue;
      const kids = [...this.waiting].filter(([, one]) => one.kind === kind);
      this.ticks[kind].setAll(
        kids.map(([kid]) => kid),
        isTicked,
      );
    }
  }

  /** These are done with. */
  untick(rows: Iterable<TradeRow>): void {
    for (const row of rows) this.ticks[approvalKindOf(row)].setAll([textOf(row[F.FN_KID])], false);
  }

  private know(kid: string, one: Known): void {
    this.known.set(kid, one);
    if (one.hand !== 'waiting') return;
    this.waiting.set(kid, one);
    this.see(one);
  }

  private forget(kid: string): void {
    const { hand, kind } = this.known.get(kid)!;
    this.known.delete(kid);
    this.waiting.delete(kid);
    this.sight.lose(kid);
    this.there.lose(kid);
    (this.counts[hand] as Record<ApprovalKind, number>)[kind]--;
    if (hand === 'waiting') this.ticks[kind].removeRows([kid]);
  }

  /** Of a hedge all is passed or nothing. */
  private follow(ticks: GridSelected, kids: readonly string[]): void {
    const states = new Map<unknown, boolean>();
    for (const kid of kids) {
      const row = this.known.get(kid)?.row;
      if (row && isHedge(row)) states.set(row[F.FN_HEDGEUUID], ticks.isTicked(kid));
    }
    if (states.size) {
      const legs = [...this.waiting].filter(([, { row }]) => isHedge(row));
      for (const state of [true, false]) {
        const same = legs.filter(([, { row }]) => states.get(row[F.FN_HEDGEUUID]) === state);
        if (same.length)
          ticks.setAll(
            same.map(([kid]) => kid),
            state,
          );
      }
    }
    this.changed.fire();
  }
}
