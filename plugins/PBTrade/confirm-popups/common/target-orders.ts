import {
  type CameSince,
  type Clock,
  Emitter,
  PBDicts as F,
  isInstrFinalState,
  numberOf,
  storeEvent,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { TradeCacheStore } from '../../data/common/trade-cache-store';
import { sidesOf } from '../../data/common/untold-instrs';
import { placedSince } from './send-order';

/** By then a check of the records has found those whose push was lost. In ms. */
const LATEST = 3_600_000;

interface Sent {
  readonly at: number;
  /** What there was of its side, and what has come since. */
  readonly known: ReadonlySet<string>;
  readonly came: Set<string>;
}

const isAlive = (instr: TradeRow) => !isInstrFinalState(instr) || numberOf(instr[F.FN_MATCHQTY]) > 0;

/**
 * Two people who bring the same to its target in the same moment, or while records are late, see nothing of each other's orders:
 * both go out. Whose the firm has counted later is told, and nobody else: if both took theirs back, none would be left.
 */
export class TargetOrders {
  private readonly finding = new Emitter<readonly TradeRow[]>();
  /** Own ones that somebody else had placed just before. */
  readonly onOvertaken = this.finding.event;
  /** The last order to a target, by its side. */
  private readonly sent = new Map<string, Sent>();

  constructor(
    private readonly host: {
      readonly clock: Clock;
      readonly cache: Pick<TradeCacheStore, 'getInstr' | 'untold' | 'on'>;
      userId(): unknown;
    },
  ) {
    host.cache.on<ReadonlyMap<string, TradeRow>>(storeEvent.CalcInstrChange, (changed) => this.look(changed));
  }

  /** From where quantities are reckoned. What it lets pass goes out. */
  placedSince(): CameSince<TradeRow> {
    const { cache, clock } = this.host;
    const cameSince = placedSince(cache);
    return (rows) => {
      const held = cameSince(rows);
      const going = rows.filter((row) => !held.includes(row));
      const accounts = new Set(going.map(({ projectid }) => textOf(projectid)));
      const known = new Map(going.flatMap(sidesOf).map((side) => [side, new Set<string>()]));
      for (const [kid, instr] of cache.getInstr())
        if (accounts.has(textOf(instr[F.FN_PROJECTID]))) for (const side of sidesOf(instr)) known.get(side)?.add(kid);
      for (const [side, kids] of known) this.sent.set(side, { at: clock.passed(), known: kids, came: new Set() });
      return held;
    };
  }

  private look(changed: ReadonlyMap<string, TradeRow>): void {
    if (!this.sent.size) return;
    const since = this.host.clock.passed() - LATEST;
    const found: TradeRow[] = [];
    for (const [kid, instr] of changed) {
      for (const side of sidesOf(instr)) {
        const sent = this.sent.get(side);
        if (!sent || sent.at < since || sent.known.has(kid) || sent.came.has(kid)) continue;
        sent.came.add(kid);
        const overtaken = this.overtaken([...sent.came].map((one) => this.host.cache.getInstr(one) ?? {}));
        if (!overtaken) continue;
        this.sent.delete(side);
        found.push(overtaken);
      }
    }
    if (found.length) this.finding.fire(found);
  }

  /** What he has ordered later, he has ordered with all that in sight. */
  private overtaken(came: readonly TradeRow[]): TradeRow | undefined {
    const user = textOf(this.host.userId());
    const isOwn = ({ directoperid }: TradeRow) => textOf(directoperid) === user;
    const inOrder = [...came].sort((one, other) => numberIn(one) - numberIn(other));
    const at = inOrder.findIndex(isOwn);
    const own = inOrder[at];
    return own && isAlive(own) && inOrder.slice(0, at).some(isAlive) ? own : undefined;
  }
}

const numberIn = ({ [F.FN_INSTRSNO]: number }: TradeRow) => numberOf(number);
