import { processLog } from '../../core/common/process-log';

/** Where it is kept that a user knows something: with his settings on this machine, or at the firm. */
export interface SeenRecord {
  /** Nothing where nothing is kept. Throws when it can't be read. */
  read(): unknown;
  write(): unknown;
}

const UNSEEN: readonly unknown[] = [undefined, null, '', 'false', false];

/** A hint that its user gets until he says that he has read it, or does what it is about. */
export class ShownOnce {
  private isSettled: boolean | undefined;

  constructor(private readonly record: SeenRecord) {}

  /** Whoever can't find out leaves the user alone. */
  async isWanted(): Promise<boolean> {
    if (this.isSettled === undefined) {
      try {
        const seen = !UNSEEN.includes(await this.record.read());
        this.isSettled ??= seen;
      } catch (error) {
        processLog.warn('[hint] not shown: it could not be read whether the user knows it', error);
        return false;
      }
    }
    return !this.isSettled;
  }

  /** It isn't shown again, in this run or a later one. */
  settle(): void {
    if (this.isSettled) return;
    this.isSettled = true;
    this.record.write();
  }
}
