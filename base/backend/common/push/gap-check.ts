import type { Clock } from '../../../core/common/clock';
import type { Disposable } from '../../../core/common/lifecycle';
import { processLog } from '../../../core/common/process-log';
import type { Sequences } from './sequences';

/** From the trading window's READY. */
export interface GapCheckSettings {
  /** Seconds without pushes after which missing ones are asked for. */
  MAX_CHECK_MSG_RECVTIME?: number;
  /** Milliseconds for each five accounts. */
  CHECK_MSG_INTERVAL?: number;
  ASSETNUM?: number;
}

const CHECK_MSG_INTERVAL = 5000;
const CHECK_PBASSET_CALC_INTERVAL = 10_000;
/** Ticks until the numbers are told although pushes keep coming. */
const PATIENCE = 6;
/** A push that came after a missing one is often only faster. After so long it isn't. */
const OVERTAKEN = 2000;

/**
 * Tells the trading window again and again up to where all pushes have come; it asks the firm for those that follow.
 * Both push sides run a check, and the one that receives the pushes speaks. With many accounts the period is minutes long: a
 * hole that is seen is told at once, and then again with all others.
 */
export class GapCheck {
  isReceiver = false;
  private lastPush = Number.NEGATIVE_INFINITY;
  private looking: Disposable | undefined;
  private told: Readonly<Record<string, number>> = {};
  private canCheck = () => false;
  private limit = 5000;
  private skipped = 0;

  constructor(
    private readonly clock: Clock,
    private readonly sequences: Sequences,
    private readonly post: (type: 'PBMSG_FIXED' | 'VALID_PBASSET', payload: unknown) => void,
  ) {}

  /** Milliseconds without a push. */
  get silence(): number {
    return this.clock.passed() - this.lastPush;
  }

  heard(): void {
    this.lastPush = this.clock.passed();
  }

  /** A number came that doesn't follow the last one. */
  overtaken(): void {
    this.looking ??= this.clock.after(OVERTAKEN, () => {
      this.looking = undefined;
      if (!this.isReceiver || !this.canCheck()) return;
      const { holes } = this.sequences;
      const isNew = Object.entries(holes).some(([recvid, last]) => this.told[recvid] !== last);
      this.told = holes;
      if (isNew) this.report();
    });
  }

  restart(): void {
    this.lastPush = this.clock.passed();
    this.skipped = 0;
  }

  start(settings: GapCheckSettings, canCheck: () => boolean): Disposable {
    this.canCheck = canCheck;
    const { MAX_CHECK_MSG_RECVTIME = 5, CHECK_MSG_INTERVAL: interval, ASSETNUM = 0 } = settings;
    this.limit = 1000 * MAX_CHECK_MSG_RECVTIME;
    const period = Math.ceil(ASSETNUM / 5) * (interval || CHECK_MSG_INTERVAL);
    if (!(period > 0)) {
      processLog.warn(`[PBMSG_FIXED] skip! ASSETNUM:${ASSETNUM} CHECK_MSG_INTERVAL:${interval}`);
      return { dispose() {} };
    }
    return this.clock.every(period, () => {
      if (this.isReceiver && canCheck()) this.tick();
    });
  }

  report(): void {
    if (!this.isReceiver) return;
    this.sequences.catchUp();
    this.restart();
    if (!this.sequences.isEmpty) this.post('PBMSG_FIXED', this.sequences.numbers);
  }

  private tick(): void {
    if (this.silence > this.limit || ++this.skipped >= PATIENCE) this.report();
    this.post('VALID_PBASSET', { currTime: this.clock.now(), CHECK_PBASSET_CALC_INTERVAL });
  }
}
