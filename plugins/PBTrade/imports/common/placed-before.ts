import {
  askAgain,
  type CameSince,
  type Clock,
  type Doubt,
  eitherDoubt,
  PBDicts as F,
  isInstrFinalState,
  numberOf,
  type RowOutcome,
  type TradeRow,
  textOf,
} from '@ob/trade';

const keyOf = ({ projectid, market, stkcode, bsflag }: TradeRow, qty: unknown) =>
  [projectid, market, stkcode, bsflag, numberOf(qty)].map(textOf).join(':');
const keyOfRow = (row: TradeRow) => keyOf(row, row['qty']);

/**
 * The rows that look like instructions of today. A page that was loaded anew has forgotten what became of a sheet, and who
 * chooses it once more would order what has gone out already.
 */
export function placedBefore(instrs: Iterable<TradeRow>, rows: readonly TradeRow[]): TradeRow[] {
  const placed = new Set<string>();
  for (const instr of instrs) {
    // what was taken back may well be ordered again
    if (isInstrFinalState(instr) && !(numberOf(instr[F.FN_MATCHQTY]) > 0)) continue;
    placed.add(keyOf(instr, instr[F.FN_INSTRQTY]));
  }
  return rows.filter((row) => placed.has(keyOfRow(row)));
}

/**
 * That such instructions may have been placed today: so many are known, or `note` says why nobody can tell yet. Records that come while
 * their user reads that show the others.
 */
export function doubtAbout(instrs: () => Iterable<TradeRow>, rows: readonly TradeRow[], note: string): Doubt<TradeRow> {
  const before = placedBefore(instrs(), rows);
  const agreedTo = new Set(before.map(keyOfRow));
  const doubts = [
    before.length && `其中${before.length}行与今日已有的指令相同（账户、证券、方向和数量），可能已经下达过。`,
    note && `${note}，无法核对全部${rows.length}行是否已经下达过。`,
  ].filter(Boolean);
  return {
    text: doubts.length ? `${doubts.join('')}是否仍要继续？` : '',
    cameSince: (agreed) => placedBefore(instrs(), agreed).filter((row) => !agreedTo.has(keyOfRow(row))),
  };
}

export interface PlacedHost {
  readonly clock: Pick<Clock, 'passed'>;
  instrs(): Iterable<TradeRow>;
  /** Why some of these accounts' may be missing, or ''. */
  note(accounts: readonly unknown[]): string;
  confirm(message: string): Promise<boolean>;
}

export const PLACED = '今日已有相同的指令';

export interface Placed {
  /** None of them goes out, as the day has some already, or may have. Each says whether it is one of these. */
  readonly kept?: readonly RowOutcome[];
  /** The last look, after all other questions: a colleague may have the same sheet. */
  readonly cameSince?: CameSince<TradeRow>;
}

/** Who comes back at once knows no records yet. `other`: what else speaks against them. */
export async function heldAsPlaced(
  host: PlacedHost,
  rows: readonly TradeRow[],
  other: Doubt<TradeRow> = { text: '', cameSince: () => [] },
): Promise<Placed> {
  const note = host.note(rows.map(({ projectid }) => projectid));
  const doubt = eitherDoubt(doubtAbout(host.instrs, rows, note), other);
  const cameSince = await askAgain(doubt, rows, host.confirm, host.clock);
  const there = new Set(cameSince ? cameSince(rows) : placedBefore(host.instrs(), rows));
  if (cameSince && !there.size) return { cameSince };
  const reason = cameSince ? '其他行今日已下达，请核对后再次下达' : '已取消';
  return { kept: rows.map((row) => ({ row, state: 'kept', reason: there.has(row) ? PLACED : reason })) };
}
