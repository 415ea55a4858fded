import { formatDate } from '../../../base/core/common/date';
import { round } from '../../../base/core/common/decimal';
import { marketType, CollateralKindCode as settle } from '../../../base/core/common/vocabulary/codes';
import type { Securities, Security } from '../securities';
import { outsiders, type Participant } from './participants';
import { isBond, mayBeSettled, platformMarksOf, valuationOf } from './terms';

// What others offer on the fixed-income platforms. Like prices, offers are functions of the time: each lives for some
// twenty to sixty seconds, in whose second half others have taken a part of it, and then another one takes its place,
// with a number of its own.

export interface Offer {
  /** Its number at the exchange, by which it is answered. */
  id: string;
  security: Security;
  /** Of who offers. */
  side: 'buy' | 'sell';
  price: number;
  qty: number;
  settle: string;
  by: Participant;
  /** As HHmmss. */
  time: number;
}

/** Firm prices of Shanghai, declarations that merge there, and firm prices of Shenzhen. */
export type Board = 'click' | 'merge' | 'match';

const boards: Readonly<Record<Board, { prefix: string; market: string; most: number }>> = {
  click: { prefix: '1', market: marketType.sh, most: 9999 },
  // each account asks for them, page by page
  merge: { prefix: '2', market: marketType.sh, most: 60 },
  match: { prefix: '3', market: marketType.sz, most: 9999 },
};
const SLOT_DIGITS = 4;

export const isOnPlatform = (security: Security): boolean =>
  isBond(security) && (security.market === marketType.NT || /2H|0W/.test(platformMarksOf(security)));

export class Offers {
  /** How many bonds are offered at a time. */
  count = 2000;
  private readonly taken = new Map<string, number>();
  private readonly bonds = new Map<string, readonly Security[]>();

  constructor(
    private readonly clock: { now(): number },
    private readonly securities: Securities,
  ) {}

  /** Slot by slot: both sides of one, or one side. */
  all(board: Board): Offer[][] {
    return Array.from({ length: this.countOf(board) }, (_, slot) => this.at(board, slot)).filter(
      (sides) => sides.length > 0,
    );
  }

  find(board: Board, id: string): Offer | undefined {
    if (!id.startsWith(boards[board].prefix)) return undefined;
    const slot = Number(id.slice(1, 1 + SLOT_DIGITS));
    return slot < this.countOf(board) ? this.at(board, slot).find((offer) => offer.id === id) : undefined;
  }

  take({ id, qty: left }: Offer, qty: number): void {
    // others may take theirs later: what is gone stays gone
    this.taken.set(id, (this.taken.get(id) ?? 0) + Math.min(left, qty));
  }

  /** Who had answered it has thought again. */
  giveBack({ id }: Offer, qty: number): void {
    this.taken.set(id, Math.max(0, (this.taken.get(id) ?? 0) - qty));
  }

  private countOf(board: Board): number {
    return Math.min(this.count, boards[board].most, this.bondsOf(board).length);
  }

  private at(board: Board, slot: number): Offer[] {
    const security = this.bondsOf(board)[slot];
    if (!security) return [];
    const life = 20_000 + (slot % 41) * 1000;
    const moment = this.clock.now() + slot * 997;
    const turn = Math.floor(moment / life);
    const luck = ((slot * 7919 + turn * 104_729) % 1000) / 1000;
    const value = valuationOf(security)!.net * (1 + (luck - 0.5) / 100);
    const isLate = moment % life > life / 2;
    const first = 100 * (1 + Math.floor(luck * 50));
    const by = outsiders[slot % (outsiders.length / 3)]!;
    const offer = {
      ...{ security, by, time: Number(formatDate('hhmmss', new Date(turn * life - slot * 997))) },
      settle: mayBeSettled(security, settle.FDBJS) ? settle.FDBJS : settle.DBJS,
    };
    const number = `${boards[board].prefix}${String(slot).padStart(SLOT_DIGITS, '0')}${turn % 10_000_000}`;
    const sides = [['buy', 'sell'], ['buy'], ['sell']][slot % 3] as Offer['side'][];
    return sides.flatMap((side) => {
      const id = `${number}${side === 'buy' ? 1 : 2}`;
      const qty = (isLate ? Math.floor((first * 0.7) / 10) * 10 : first) - (this.taken.get(id) ?? 0);
      const price = round(side === 'buy' ? value : value * 1.0005, 3);
      return qty > 0 ? [{ ...offer, id, side, price, qty }] : [];
    });
  }

  private bondsOf(board: Board): readonly Security[] {
    const { market } = boards[board];
    const known = this.bonds.get(market);
    if (known) return known;
    const bonds = this.securities.of(
      (one) => one.market === market && !one.isSuspended && isOnPlatform(one) && valuationOf(one) !== undefined,
    );
    this.bonds.set(market, bonds);
    return bonds;
  }
}
