import { type Disposable, toDisposable } from '../../core/common/lifecycle';
import { processLog } from '../../core/common/process-log';

export interface Leaving {
  /** The terminal ends; otherwise only the user logs out. */
  closeSystem: boolean;
  /** The user has just agreed to it. Only what still runs is worth another question. */
  isAgreed?: boolean;
}

/** Answers whether the user may go. It may ask first, and may end what still runs. */
export type LeaveGuard = (leaving: Leaving) => boolean | Promise<boolean>;

/** All ways out of the main window lead here: its own buttons, the system's, and the keys that close a window. */
export class WayOut {
  private readonly guards = new Set<LeaveGuard>();
  private readonly endings = new Set<LeaveGuard>();
  private isAsking = false;

  guard(guard: LeaveGuard): Disposable {
    this.guards.add(guard);
    return toDisposable(() => this.guards.delete(guard));
  }

  /** For who ends or keeps what still runs. It comes when all others have let the user go: one who stays has it still. */
  ending(guard: LeaveGuard): Disposable {
    this.endings.add(guard);
    return toDisposable(() => this.endings.delete(guard));
  }

  /** Goes when every guard agrees. Who asks again while a guard is still asking changes nothing. */
  async leave(leaving: Leaving, go: () => void): Promise<void> {
    if (this.isAsking) return;
    this.isAsking = true;
    try {
      for (const guards of [this.guards, this.endings]) {
        for (const guard of guards) if (!(await this.ask(guard, leaving))) return;
      }
      go();
    } finally {
      this.isAsking = false;
    }
  }

  /** A guard that fails must not lock the user in. */
  private async ask(guard: LeaveGuard, leaving: Leaving): Promise<boolean> {
    try {
      return await guard(leaving);
    } catch (error) {
      processLog.error('[leave] not asked, as a guard failed:', error);
      return true;
    }
  }
}
