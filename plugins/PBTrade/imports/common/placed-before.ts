import {
  askAgain,
  type CameSince,
  type Clock,
  type Doubt,
  eitherDoubt,
  PBDicts as F,
  isInstrFinalState,
  numberOf,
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
export function doubtAbout(
  instrs: () => Iterable<TradeRow>,
  rows: readonly TradeRow[],
  note: string,
): Doubt<TradeRow> & { readonly known: number } {
  const before = placedBefore(instrs(), rows);
  const known = before.length;
  const agreedTo = new Set(before.map(keyOfRow));
  const doubts = [
    known && `其中${known}行与今日已有的指令相同（账户、证券、方向和数量），可能已经下达过。`,
    note && `${note}，无法核对全部${rows.length}行是否已经下达过。`,
  ].filter(Boolean);
  return {
    known,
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
  /** Why rows don't go out that the day has already, or may have. '' when they go, which the user has been asked about. */
  readonly held: string;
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
  const { known, ...doubt } = doubtAbout(host.instrs, rows, note);
  const cameSince = await askAgain(eitherDoubt(doubt, other), rows, host.confirm, host.clock);
  if (!cameSince) return { held: known ? PLACED : '已取消' };
  return { held: cameSince(rows).length ? PLACED : '', cameSince };
}
