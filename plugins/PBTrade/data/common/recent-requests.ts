import { type Clock, PBDicts as F, type LbmAnswer, outcomesIn, type TradeRow, textOf } from '@ob/trade';
import { isUnknown } from './requests';
import { lineOf } from './untold-instrs';

/** So long after its request an order may still come by itself. Whoever sees it later decides anew. In ms. */
const COMES = 60_000;

interface Line {
  readonly id: string;
  /** When it was sent, answered, or its instruction came: an order has its time from then on. */
  at: number;
  readonly row: TradeRow;
  /** Its account and security: each record of a basket is held against all of its lines. */
  readonly key: string;
  /** Neither an answer nor a record tells what became of it. */
  isUnheard: boolean;
  /** The keys of the instructions that have come of it. */
  readonly instrs: Set<string>;
}

/**
 * What requests of the last minute have ordered, and those that nobody has answered. Records name the request: instructions
 * soon, and their orders behind them. One for a basket has a line for each security, and their orders needn't come together.
 */
export class RecentRequests {
  private readonly sent = new Map<string, readonly Line[]>();
  private readonly lines = new Map<string, Line>();

  /** `isCounted`: nobody has answered for this request, and its user hasn't said that it never arrived. */
  constructor(
    private readonly clock: Pick<Clock, 'passed'>,
    private readonly isCounted: (id: string) => boolean,
  ) {}

  sending(id: string, rows: readonly TradeRow[]): void {
    for (const [known, lines] of this.sent) {
      // who has waited for one in vain still finds out whether its instruction is there; those that follow are later
      if (lines.some((line) => this.isRecent(line, 2 * COMES))) break;
      if (lines.some(({ isUnheard }) => isUnheard)) continue;
      this.sent.delete(known);
      for (const line of lines) this.lines.delete(line.id);
    }
    const at = this.clock.passed();
    const lines = rows.map((row, index): Line => {
      return { id: `${id}:${index}`, at, row, key: lineOf(row), isUnheard: true, instrs: new Set() };
    });
    this.sent.set(id, lines);
    for (const line of lines) this.lines.set(line.id, line);
  }

  /** Orders that are on their way, as from another terminal or a chase: they are known as if they had just been sent. */
  meet(orders: readonly TradeRow[]): void {
    const recent = [...this.lines.values()].filter((line) => this.isRecent(line));
    const known = new Set(recent.flatMap(({ instrs }) => [...instrs]));
    const at = this.clock.passed();
    for (const row of orders) {
      const [id, instr] = [row[F.FN_KID], row[F.FN_INSTRKID]].map(textOf) as [string, string];
      if (known.has(instr)) continue;
      const line: Line = { id, at, row, key: lineOf(row), isUnheard: false, instrs: new Set([instr]) };
      this.sent.delete(id);
      this.sent.set(id, [line]);
      this.lines.set(id, line);
    }
  }

  /** Of what was refused no order comes. */
  answered(id: string, answer: LbmAnswer): void {
    const lines = this.sent.get(id) ?? [];
    for (const line of isUnknown(answer) ? [] : lines) {
      // a late one has its instructions behind it
      if (line.isUnheard) line.at = this.clock.passed();
      line.isUnheard = false;
    }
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
    const own = lineOf(instr);
    const like = lines.filter(({ key }) => key === own);
    const line = like.find(({ instrs }) => !instrs.size) ?? like[0];
    if (!line) return;
    if (!line.instrs.size) line.at = this.clock.passed();
    line.isUnheard = false;
    line.instrs.add(kid);
  }

  /** Lines that were for an account, in what `isAsked` says, and whose orders may come; the latest last. */
  of(projectid: unknown, isAsked: (row: TradeRow) => boolean = () => true): string[] {
    const isOwn = ({ row }: Line) => textOf(row[F.FN_PROJECTID]) === textOf(projectid) && isAsked(row);
    return [...this.sent].flatMap(([request, lines]) => {
      const own = lines.filter((line) => this.lines.has(line.id) && isOwn(line));
      const isMeant = (line: Line) => this.isRecent(line) || (line.isUnheard && this.isCounted(request));
      return own.filter(isMeant).map(({ id }) => id);
    });
  }

  instrsOf(line: string): readonly string[] {
    return [...(this.lines.get(line)?.instrs ?? [])];
  }

  /** What it asked for; nothing where that was refused, or its order has had its time. */
  rowOf(id: string): TradeRow | undefined {
    const line = this.lines.get(id);
    return line && this.isRecent(line) ? line.row : undefined;
  }

  /** An order may still come of it by itself. */
  mayCome(id: string): boolean {
    const line = this.lines.get(id);
    return line !== undefined && (line.isUnheard || this.isRecent(line));
  }

  private isRecent({ at }: Line, limit = COMES): boolean {
    return this.clock.passed() - at < limit;
  }
}
