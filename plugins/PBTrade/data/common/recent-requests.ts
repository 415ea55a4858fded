import { type Clock, PBDicts as F, type LbmAnswer, outcomesIn, type TradeRow, tableRows, textOf } from '@ob/trade';

/** So long after its request an order may still come by itself. Whoever sees it later decides anew. In ms. */
const COMES = 60_000;

interface Sent {
  readonly at: number;
  readonly rows: readonly TradeRow[];
  /** The keys of the instructions that have come of it. */
  readonly instrs: Set<string>;
}

/** Requests for orders of the last minute. Records name them: instructions soon, and their orders behind them. */
export class RecentRequests {
  private readonly sent = new Map<string, Sent>();

  constructor(private readonly clock: Pick<Clock, 'passed'>) {}

  sending(id: string, request: TradeRow): void {
    for (const [known, one] of this.sent) if (!this.isRecent(one)) this.sent.delete(known);
    this.sent.set(id, { at: this.clock.passed(), rows: tableRows(request['instrstk']), instrs: new Set() });
  }

  /** Of what was refused as a whole no order comes. */
  answered(id: string, answer: LbmAnswer): void {
    const rows = this.sent.get(id)?.rows ?? [];
    if (outcomesIn(rows, answer).every(({ state }) => state === 'refused')) this.sent.delete(id);
  }

  /** A push has shown an instruction of it. */
  arrived(id: string, kid: unknown): void {
    this.sent.get(id)?.instrs.add(textOf(kid));
  }

  instrsOf(id: string): readonly string[] {
    return [...(this.sent.get(id)?.instrs ?? [])];
  }

  of(projectid: unknown): string[] {
    const isOwn = (row: TradeRow) => textOf(row[F.FN_PROJECTID]) === textOf(projectid);
    return [...this.sent].flatMap(([id, one]) => (this.isRecent(one) && one.rows.some(isOwn) ? id : []));
  }

  /** What it asked for; nothing where its orders have had their time. */
  rowsOf(id: string): readonly TradeRow[] {
    const one = this.sent.get(id);
    return one && this.isRecent(one) ? one.rows : [];
  }

  private isRecent({ at }: Sent): boolean {
    return this.clock.passed() - at < COMES;
  }
}
