import type { Clock } from '../../core/common/clock';
import type { Disposable } from '../../core/common/lifecycle';
import { processLog } from '../../core/common/process-log';
import { PB_LBM } from '../../core/common/vocabulary/function-ids';
import type { Api } from './api';
import type { LbmResult } from './calls';
import { LoginErrno } from './login-answer';

const STANDARD = 5000;

/** Asks the back end at regular times whether it still serves this user, or another one has taken over. */
export class BusiHeartBreak implements Disposable {
  private duration = STANDARD;
  private next: Disposable | undefined;

  /**
   * `onRows` gets the answer's rows. `onForgotten` gets the session that the firm doesn't know any more, as after a restart;
   * other failures change nothing.
   */
  constructor(
    private readonly clock: Clock,
    private readonly api: Pick<Api, 'callLBMAsync'>,
    private readonly onRows: (rows: LbmResult['data']) => void,
    private readonly onForgotten: (sessionId: string) => void,
  ) {}

  startBusiHeartBreak(): void {
    this.endBusiHeartBreak();
    void this.ask();
    this.next = this.clock.after(this.duration, () => this.startBusiHeartBreak());
  }

  endBusiHeartBreak(): void {
    this.next?.dispose();
  }

  /** The value of the system parameter 999047, in milliseconds. Counts from the next heartbeat on. */
  setDuration(duration?: unknown): void {
    processLog.info('[BusiHeartBreak] 业务心跳duration参数更新：', duration);
    const ms = Number(duration);
    this.duration = ms > 0 ? ms : STANDARD;
  }

  dispose(): void {
    this.endBusiHeartBreak();
  }

  private async ask(): Promise<void> {
    const { errcode, data, req } = await this.api.callLBMAsync(PB_LBM.OB_BUSI_HEARTBREAK, { callflag: 2 });
    if (errcode === 0) this.onRows(data);
    else if (errcode === LoginErrno.NO_SESSION && req) this.onForgotten(req.data.jgparams.g_sessionid);
  }
}
