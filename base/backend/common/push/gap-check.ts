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

/**
 * Tells the trading window again and again up to where all pushes have come; it asks the firm for those that follow.
 * Both push sides run a check, and the one that receives the pushes speaks.
 */
export class GapCheck {
  isReceiver = false;
  private lastPush = Number.NEGATIVE_INFINITY;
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

  restart(): void {
    this.lastPush = this.clock.passed();
    this.skipped = 0;
  }

  start(settings: GapCheckSettings, canCheck: () => boolean): Disposable {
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
