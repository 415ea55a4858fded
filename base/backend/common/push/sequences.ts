import { processLog } from '../../../core/common/process-log';

const MOST_EARLY = 100_000;

/**
 * The firm numbers the pushes of each receiver. Here stands the last number up to which nothing is missing: what the
 * firm is asked to send again begins behind it, so it must never move past a number that did not come.
 */
export class Sequences {
  private last = new Map<string, number>();
  /** Numbers that came after a missing one. */
  private readonly early = new Map<string, Set<number>>();

  /** It has come before. */
  has(recvid: string, sno: number): boolean {
    return sno <= (this.last.get(recvid) ?? 0);
  }

  /** False when it came before others that are still to come. */
  receive(recvid: string, sno: number): boolean {
    const last = this.last.get(recvid) ?? 0;
    if (sno === last + 1) this.last.set(recvid, sno);
    else if (!this.last.has(recvid)) this.last.set(recvid, last);
    if (sno <= last + 1) return true;
    const early = this.early.get(recvid) ?? new Set();
    // nobody asks for the missing one; when somebody does, these come again behind it
    if (early.size === MOST_EARLY) early.clear();
    this.early.set(recvid, early.add(sno));
    return false;
  }

  /** The last numbers before those that are missing, by receiver. */
  get holes(): Record<string, number> {
    const holes: Record<string, number> = {};
    for (const [recvid, early] of this.early) {
      let last = this.last.get(recvid) ?? 0;
      while (early.has(last + 1)) last++;
      if ([...early].some((sno) => sno > last)) holes[recvid] = last;
    }
    return holes;
  }

  /** Moves over numbers that came early, up to the first that is missing. The others are to be sent again. */
  catchUp(): void {
    for (const [recvid, early] of this.early) {
      let last = this.last.get(recvid) ?? 0;
      while (early.delete(last + 1)) last++;
      this.last.set(recvid, last);
      if ([...early].some((sno) => sno > last)) {
        processLog.log('PBMSG_FIXED', 'Skip Msgsno', '[pid]:', recvid, '[sno]:', last + 1);
      }
    }
    this.early.clear();
  }

  set(recvid: string, last: number): void {
    this.last.set(recvid, last);
  }

  replace(last: Iterable<[string, number]>): void {
    this.last = new Map(last);
  }

  /** Forgets what came early, and with `all` everything. */
  reset(all: boolean): void {
    this.early.clear();
    if (all) this.last.clear();
  }

  get isEmpty(): boolean {
    return this.last.size === 0;
  }

  /** By receiver. */
  get numbers(): Record<string, number> {
    return Object.fromEntries(this.last);
  }

  get ahead(): Record<string, number[]> {
    return Object.fromEntries([...this.early].map(([recvid, early]) => [recvid, [...early]]));
  }
}
