import type { Clock } from '../../core/common/clock';
import { parseDate } from '../../core/common/date';
import type { Disposable } from '../../core/common/lifecycle';
import { processLog } from '../../core/common/process-log';
import { LEAP, type ServerClock } from '../../core/common/server-clock';
import { isRecord, textOf } from '../../core/common/trade/row';
import { PB_LBM } from '../../core/common/vocabulary/function-ids';
import type { CallLbm } from './base-info/host';

const LOOK = 1000;
/** Until who got no answer asks again. */
const AGAIN = 15_000;

/** Asks the firm what time it is: when its user wants to know, and as soon as this computer's clock was set. */
export class ServerTime implements Disposable {
  private looking: Disposable | undefined;
  private last = { now: 0, passed: 0 };
  /** When the firm was asked last, as long as it hasn't answered. */
  private askedAt: number | undefined;

  constructor(
    private readonly clock: Clock,
    private readonly server: ServerClock,
    private readonly callLBM: CallLbm,
  ) {}

  now(): Date {
    return this.server.now();
  }

  async query(): Promise<void> {
    if (!this.looking) {
      this.last = this.read();
      this.looking = this.clock.every(LOOK, () => this.look());
    }
    const askedAt = this.clock.passed();
    this.askedAt = askedAt;
    const begin = this.clock.counted();
    const { errcode, errmsg, data } = await this.callLBM(PB_LBM.SYS_STATUS);
    const [row] = data;
    const { phydate, systime } = isRecord(row) ? row : {};
    const time = parseDate(`${textOf(phydate)}${textOf(systime).padStart(6, '0')}`);
    if (errcode || !time) return processLog.warn('[serverTime] 未取得服务器时间', errcode, errmsg, phydate, systime);
    const waited = this.clock.counted() - begin;
    this.server.tell(time.getTime(), waited);
    // a busy page takes itself for one that slept, and hears the answer late: that one says too little
    if (this.askedAt === askedAt && waited < LEAP) this.askedAt = undefined;
  }

  dispose(): void {
    this.looking?.dispose();
  }

  private read() {
    const { clock } = this;
    return { now: clock.now(), passed: clock.passed() };
  }

  /** A clock that is set forward can't be told from a sleep, so the stopwatch goes along; one that is set back shows alone. */
  private look(): void {
    const before = this.last;
    this.last = this.read();
    const [now, passed] = [this.last.now - before.now, this.last.passed - before.passed];
    const isSteady = passed < LOOK + LEAP && Math.abs(now - passed) < LEAP;
    // there may be no line yet after a sleep, just when the clock is set right
    if (isSteady && (this.askedAt === undefined || this.last.passed - this.askedAt < AGAIN)) return;
    if (!isSteady) processLog.info('[serverTime] the clock was set, or the computer slept', now, passed);
    void this.query();
  }
}
