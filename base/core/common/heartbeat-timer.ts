import { type Clock, systemClock } from './clock';
import type { Disposable } from './lifecycle';
import { processLog } from './process-log';

/** A tick that comes later says that the program was held up. */
const LATE = 100;

/** Says in the log that a program lives, and when it was too busy to. */
export class HeartbeatTimer {
  private static readonly timers = new Map<string, HeartbeatTimer>();
  private ticking: Disposable | undefined;

  constructor(
    private readonly id: string,
    private readonly clock: Clock = systemClock,
  ) {}

  /** One of each name. */
  static getInstance(id: string): HeartbeatTimer {
    const known = HeartbeatTimer.timers.get(id) ?? new HeartbeatTimer(id);
    HeartbeatTimer.timers.set(id, known);
    return known;
  }

  start(ms = 15_000): void {
    this.stop(false);
    processLog.info(`[心跳][${this.id}] start, time: ${ms}`);
    let due = this.clock.passed() + ms;
    this.ticking = this.clock.every(ms, () => {
      const late = this.clock.passed() - due;
      if (late > LATE) processLog.warn(`[心跳][${this.id}] delayTime: ${late}`);
      else processLog.debug(`[心跳][${this.id}]`);
      due = this.clock.passed() + ms;
    });
  }

  stop(log = true): void {
    if (log) processLog.info(`[心跳][${this.id}] stop`);
    this.ticking?.dispose();
    this.ticking = undefined;
  }
}
