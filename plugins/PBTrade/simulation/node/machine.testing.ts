/*
 * Puts one machine's own view between a program and the world's clock and sockets. Callbacks of
 * timers and socket events pass through do, which runs them at once or, during a sleep, queues
 * them in missed until the machine wakes.
 */
import { type Clock, type Disposable, type Event, type OpenSocket, toDisposable } from '@ob/trade';

/**
 * A user's computer: its clock may be set, and while it sleeps nothing runs on it, though time passes for everybody else. What was due
 * meanwhile, or has come, is done when it wakes.
 */
export class Machine implements Clock {
  private ahead = 0;
  private slept = 0;
  private sleepsSince: number | undefined;
  private missed: (() => void)[] = [];

  constructor(private readonly world: Clock) {}

  now(): number {
    return this.world.now() + this.ahead;
  }

  passed(): number {
    return this.world.passed();
  }

  /**
   * Time asleep doesn't count. Asleep since 1000, it says 1000 when the world says 1300; awake
   * again at 1500, it says 1100 at 1600.
   */
  counted(): number {
    const sleeping = this.sleepsSince === undefined ? 0 : this.world.counted() - this.sleepsSince;
    return this.world.counted() - this.slept - sleeping;
  }

  after(ms: number, run: () => void): Disposable {
    return this.awake((due) => this.world.after(ms, () => due(undefined)), run);
  }

  every(ms: number, run: () => void): Disposable {
    let isMissed = false;
    return this.world.every(ms, () => {
      // One missed turn is queued, so a timer of one second gets one run after a minute's sleep,
      // not sixty.
      if (isMissed) return;
      isMissed = this.sleepsSince !== undefined;
      this.do(() => {
        isMissed = false;
        run();
      });
    });
  }

  get isAsleep(): boolean {
    return this.sleepsSince !== undefined;
  }

  set(ms: number): void {
    this.ahead += ms;
  }

  sleep(ms: number): void {
    if (this.sleepsSince !== undefined) return;
    this.sleepsSince = this.world.counted();
    this.world.after(ms, () => {
      this.slept += this.world.counted() - this.sleepsSince!;
      // Cleared before the queue runs, or do would put off again what these calls set off.
      this.sleepsSince = undefined;
      for (const run of this.missed.splice(0)) run();
    });
  }

  /** Sockets say nothing to a machine that sleeps. */
  socketsOf(open: OpenSocket): OpenSocket {
    return (...address) => {
      const socket = open(...address);
      const own =
        <T>(event: Event<T>): Event<T> =>
        (listener) =>
          this.awake(event, listener);
      return {
        ...socket,
        // A getter, because the spread above has copied the value of that moment.
        get isOpen() {
          return socket.isOpen;
        },
        ...{ onOpen: own(socket.onOpen), onMessage: own(socket.onMessage), onClose: own(socket.onClose) },
      };
    };
  }

  private awake<T>(event: Event<T>, listener: (value: T) => void): Disposable {
    let isOver = false;
    // isOver is read when the call runs, so a listener disposed of during the sleep isn't called
    // on waking.
    const listening = event((value) => this.do(() => isOver || listener(value)));
    return toDisposable(() => {
      isOver = true;
      listening.dispose();
    });
  }

  private do(run: () => void): void {
    if (this.sleepsSince === undefined) run();
    else this.missed.push(run);
  }
}
