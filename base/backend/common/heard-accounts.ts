import { toDataset } from '../../core/common/dataset';
import { numberOf, textOf } from '../../core/common/trade/row';
import { rowsToObjects } from '../../schema/common/convert';

/** Stands for an account: any of them may be another now. */
const NOBODY_KNOWS = '0';

/**
 * Whether the firm still tells of each account. It ends that without a word when it takes one from its user: who has it back before
 * his terminal has looked, or had no line meanwhile, sees the same accounts as ever, and hears nothing of this one. So who asks for what
 * was missed asks for the last push that he has as well. An account that is silent then has to be subscribed anew.
 */
export class HeardAccounts {
  /** Since when they have been asked in vain. */
  private readonly silent = new Map<string, number>();
  /** Their pushes may have ended since they were subscribed, and nobody has asked since then. */
  private readonly doubted = new Set<string>();
  /** Silent once, and not doubted since then: of a firm that repeats nothing their silence says nothing, and nobody waits. */
  private readonly mute = new Set<string>();
  /** Doubted ones that were never told of: there is nothing to repeat. */
  private readonly idle = new Set<string>();

  /** None is waited for. */
  get hasAll(): boolean {
    return !this.silent.size;
  }

  doubt(projectid: unknown = NOBODY_KNOWS): void {
    const account = textOf(projectid);
    this.doubted.add(account);
    if (account === NOBODY_KNOWS) this.mute.clear();
    else this.mute.delete(account);
  }

  /** These are subscribed anew, or all. */
  renewed(projects?: readonly string[]): void {
    if (!projects) for (const known of [this.silent, this.doubted, this.mute, this.idle]) known.clear();
    for (const projectid of projects ?? []) {
      this.silent.delete(projectid);
      this.doubted.delete(projectid);
    }
  }

  heard(projectid: string): void {
    this.silent.delete(projectid);
  }

  /** What the firm is to be asked, at this time, for what came after the numbers in `params`. */
  question(params: object, at: number, isMeant: (projectid: string) => boolean): object {
    if (!('reportsno' in params)) return params;
    const rows = rowsToObjects(params.reportsno).map(
      ({ recvid, lastsno }) => [textOf(recvid), numberOf(lastsno)] as const,
    );
    const meant = rows.filter(([projectid]) => isMeant(projectid));
    for (const [projectid, last] of meant) {
      if (last && !this.silent.has(projectid) && !this.mute.has(projectid)) this.silent.set(projectid, at);
    }
    const numbers = new Map(meant);
    if (this.doubted.delete(NOBODY_KNOWS)) for (const projectid of numbers.keys()) this.doubted.add(projectid);
    for (const projectid of this.doubted) {
      // one that is being loaded may have changed hands since that was asked for
      if (!isMeant(projectid)) continue;
      this.doubted.delete(projectid);
      // it has none at all when it was another's just when all were subscribed
      if (!numbers.get(projectid)) this.idle.add(projectid);
    }
    const asked = rows.map(([projectid, last]) => [projectid, Math.max(0, last - 1)]);
    return { ...params, reportsno: toDataset(['recvid', 'lastsno'], asked) };
  }

  /** The firm has answered. Nobody can tell of these whether it still tells of them. */
  takeIdle(): readonly string[] {
    const idle = [...this.idle];
    this.idle.clear();
    return idle;
  }

  /** What was asked for then would be here by now. Each account is told once. */
  takeSilent(askedAt: number): string[] {
    const silent = this.giveUp(askedAt);
    for (const projectid of silent) this.mute.add(projectid);
    return silent;
  }

  /** Nobody waits any more for what was asked for then. */
  giveUp(askedAt: number): string[] {
    const silent = [...this.silent].flatMap(([projectid, since]) => (since <= askedAt ? projectid : []));
    for (const projectid of silent) this.silent.delete(projectid);
    return silent;
  }
}
