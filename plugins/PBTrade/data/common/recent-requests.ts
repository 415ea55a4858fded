import { type Clock, PBDicts as F, type LbmAnswer, outcomesIn, type TradeRow, textOf } from '@ob/trade';
import { lineOf } from './untold-instrs';

/** So long after its request an order may still come by itself. Whoever sees it later decides anew. In ms. */
const COMES = 60_000;

interface Line {
  readonly id: string;
  readonly at: number;
  readonly row: TradeRow;
  /** The keys of the instructions that have come of it. */
  readonly instrs: Set<string>;
}

/**
 * What requests of the last minute have ordered. Records name the request: instructions soon, and their orders behind them. One
 * for a basket has a line for each security, and their orders needn't come together.
 */
export class RecentRequests {
  private readonly sent = new Map<string, readonly Line[]>();
  private readonly lines = new Map<string, Line>();

  constructor(private readonly clock: Pick<Clock, 'passed'>) {}

  sending(id: string, rows: readonly TradeRow[]): void {
    for (const [known, lines] of this.sent) {
      // who has waited for one in vain still finds out whether its instruction is there; those that follow are later
      if (lines.some((line) => this.isRecent(line, 2 * COMES))) break;
      this.sent.delete(known);
      for (const line of lines) this.lines.delete(line.id);
    }
    const at = this.clock.passed();
    const lines = rows.map((row, index): Line => {
      return { id: `${id}:${index}`, at, row, instrs: new Set() };
    });
    this.sent.set(id, lines);
    for (const line of lines) this.lines.set(line.id, line);
  }

  /** Of what was refused no order comes. */
  answered(id: string, answer: LbmAnswer): void {
    const lines = this.sent.get(id) ?? [];
    const rows = lines.map(({ row }) => row);
    for (const [index, { state }] of outcomesIn(rows, answer).entries()) {
      if (state === 'refused') this.lines.delete(lines[index]!.id);
    }
  }

  /** A push has shown an instruction of it. */
  arrived(id: string, instr: TradeRow): void {
    const lines = this.sent.get(id) ?? [];
    const kid = textOf(instr[F.FN_KID]);
    if (lines.some(({ instrs }) => instrs.has(kid))) return;
    const like = lines.filter(({ row }) => lineOf(row) === lineOf(instr));
    (like.find(({ instrs }) => !instrs.size) ?? like[0])?.instrs.add(kid);
  }

  /** The lines that were for an account, the latest last. */
  of(projectid: unknown): string[] {
    const isOwn = (line: Line) => textOf(line.row[F.FN_PROJECTID]) === textOf(projectid) && this.isRecent(line);
    return [...this.lines.values()].filter(isOwn).map(({ id }) => id);
  }

  instrsOf(line: string): readonly string[] {
    return [...(this.lines.get(line)?.instrs ?? [])];
  }

  /** What it asked for; nothing where that was refused, or its order has had its time. */
  rowOf(id: string): TradeRow | undefined {
    const line = this.lines.get(id);
    return line && this.isRecent(line) ? line.row : undefined;
  }

  private isRecent({ at }: Line, limit = COMES): boolean {
    return this.clock.passed() - at < limit;
  }
}
