import { type Clock, PBDicts as F, orderedAt, type TradeRow, textOf } from '@ob/trade';

// Which orders a cancel key is for. What the trader has locked stays.

export interface OpenOrders {
  /** In the order in which they are shown. */
  readonly rows: readonly TradeRow[];
  /** The one with the focus. */
  readonly selected: string | null;
  isLocked(kid: string): boolean;
  /** Its cancel is on its way. */
  isSent?(kid: string): boolean;
  /** With which others it went out. */
  batchOf(row: TradeRow): string;
}

/** As the list on the screen has them; those that it doesn't show, the latest first. */
export function inOrder(rows: readonly TradeRow[], shown: readonly string[]): readonly TradeRow[] {
  const places = new Map(shown.map((kid, place) => [kid, place]));
  const placeOf = (row: TradeRow) => places.get(textOf(row[F.FN_KID])) ?? -1;
  return rows.toSorted((one, other) => placeOf(one) - placeOf(other) || orderedAt(other) - orderedAt(one));
}

const instrOf = (row: TradeRow) => textOf(row[F.FN_INSTRKID]) || textOf(row[F.FN_KID]);

export interface ChosenCancels {
  readonly orders: readonly TradeRow[];
  /** How many orders were meant too, and stay: one that is locked went out with them. */
  readonly left: number;
  /** What is meant and is being cancelled already: who presses again means no other. */
  readonly underWay: readonly TradeRow[];
}

/**
 * One: the selected order, or else the first that isn't locked. With `byBatch` all others that went out with it come along. No
 * order takes the place of one that stays.
 */
export function chooseCancels(
  { rows, selected, isLocked, isSent = () => false, batchOf }: OpenOrders,
  mode: 'one' | 'all',
  byBatch: boolean,
): ChosenCancels {
  // the firm takes back whole instructions, with all that is still open of them
  const isOpen = (row: TradeRow) => !isLocked(textOf(row[F.FN_KID]));
  const kept = new Set(rows.filter((row) => !isOpen(row)).map(instrOf));
  const isUnderWay = (row: TradeRow) => isSent(textOf(row[F.FN_KID]));
  const split = (meant: readonly TradeRow[]): ChosenCancels => {
    const underWay = meant.filter(isUnderWay);
    const others = meant.filter((row) => !isUnderWay(row));
    const orders = others.filter((row) => !kept.has(instrOf(row)));
    return { orders, left: others.length - orders.length, underWay };
  };
  const open = rows.filter(isOpen);
  if (mode === 'all') return split(open);
  const row = rows.find((one) => textOf(one[F.FN_KID]) === selected) ?? open[0];
  if (!row || !isOpen(row)) return split([]);
  const batch = byBatch && !isUnderWay(row) && batchOf(row);
  return split(batch ? open.filter((one) => batchOf(one) === batch) : [row]);
}

/** Nobody notices that an order has gone, and decides on another one, faster than this. */
const NOTICING = 500;

/** Knows a key that was meant for an order which was matched while its user's finger was on its way. */
export class MeantOrder {
  private kid = '';
  private goneAt = Number.NEGATIVE_INFINITY;

  constructor(private readonly clock: Pick<Clock, 'counted'>) {}

  /**
   * With each push, before the list has followed it. `next`: whose turn it was there. `isOpen`: or gone because its user
   * wanted that.
   */
  look(next: string | undefined, isOpen: (kid: string) => boolean): void {
    if (next === undefined || next === this.kid || isOpen(next)) return;
    this.kid = next;
    this.goneAt = this.clock.counted();
  }

  get isJustGone(): boolean {
    return this.clock.counted() - this.goneAt < NOTICING;
  }
}
