import type { Clock } from '../clock';
import type { Disposable } from '../lifecycle';
import type { Log } from '../process-log';

/** Leaves a line at every interval, so that the log shows when a thread was too busy to run its timers. */
export class IntervalTimer implements Disposable {
  private running: Disposable | undefined;

  constructor(
    private readonly id: string,
    private readonly clock: Clock,
    private readonly logger: Pick<Log, 'log'>,
  ) {}

  start(ms = 15_000): void {
    const tag = `[心跳][${this.id}]`;
    this.logger.log(`${tag} start, time: ${ms}`);
    this.stop(false);
    let last = this.clock.passed();
    this.running = this.clock.every(ms, () => {
      const now = this.clock.passed();
      const late = now - last - ms;
      last = now;
      this.logger.log(late > 100 ? `${tag} delayTime: ${late}` : tag);
    });
  }

  stop(log = true): void {
    if (log) this.logger.log(`[心跳][${this.id}] stop`);
    this.running?.dispose();
    this.running = undefined;
  }

  dispose(): void {
    this.stop(false);
  }
}
