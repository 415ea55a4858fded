import type { Clock } from '../../core/common/clock';
import { formatDate } from '../../core/common/date';
import type { Disposable } from '../../core/common/lifecycle';
import { processLog } from '../../core/common/process-log';
import { isRecord, textOf } from '../../core/common/trade/row';
import type { ClientLogRow } from './client-log';

interface LateCall {
  msgID: string;
  funcID: string;
  /** The limit that it passed, in milliseconds. */
  timeout: number;
  /** When it did: yyyyMMddHHmmssSSS. */
  time: string;
  /** How long the call took in the end. */
  deltatime?: number;
}

const TAG = '[timeoutReport]';
const API_CALL_TIMEOUT = '190';
const REPORT = 10_000;

/** Tells the firm which of its functions took longer than the limits that it set for them. */
export class TimeoutReport implements Disposable {
  private readonly limits = new Map<string, number>();
  private readonly running = new Map<string, Disposable>();
  private readonly late = new Map<string, { call: LateCall; begun: number }>();
  private reporting: Disposable | undefined;

  constructor(
    private readonly clock: Clock,
    private readonly uid: () => number | string,
    private readonly writeOBLog: (rows: ClientLogRow[]) => void,
  ) {}

  /**
   * Takes the value of the system parameter REPORT_TIMEOUT_FUNCID_CONFIG: a JSON list of {funcid, timeout}, where
   * `funcid` names functions separated by commas. Of two limits for a function the later one counts.
   */
  init(config: string): void {
    processLog.info(TAG, '[init] reportConfig:', config);
    for (const entry of readList(config)) {
      if (!isRecord(entry)) continue;
      for (const funcid of textOf(entry['funcid']).split(',')) {
        if (funcid.trim()) this.limits.set(funcid.trim(), Number(entry['timeout']) || 0);
      }
    }
  }

  startTiming({ msgID, funcID }: { msgID: string; funcID: number | string }): void {
    const timeout = this.limits.get(String(funcID));
    if (timeout === undefined) return;
    const begun = this.clock.passed();
    const timer = this.clock.after(timeout, () => {
      this.running.delete(msgID);
      const time = formatDate('yyyyMMddhhmmssS', this.clock.now());
      const call: LateCall = { msgID, funcID: String(funcID), timeout, time };
      this.late.set(msgID, { call, begun });
      processLog.warn(TAG, 'API调用超时', JSON.stringify(call));
    });
    this.running.set(msgID, timer);
  }

  /** The call's answer has come, though its caller may have given up by then. */
  stopTiming({ msgID }: { msgID: string }): void {
    this.running.get(msgID)?.dispose();
    this.running.delete(msgID);
    const { call, begun = 0 } = this.late.get(msgID) ?? {};
    if (!call || call.deltatime !== undefined) return;
    call.deltatime = this.clock.passed() - begun;
    processLog.info(TAG, '记录deltatime', JSON.stringify(call));
    this.reporting ??= this.clock.every(REPORT, () => this.report());
  }

  dispose(): void {
    this.reporting?.dispose();
    for (const timer of this.running.values()) timer.dispose();
    this.running.clear();
  }

  private report(): void {
    const answered = [...this.late.values()].filter(({ call }) => call.deltatime !== undefined);
    if (!answered.length) return;
    const rows = answered.map(({ call: { msgID, funcID, timeout, time, deltatime } }): ClientLogRow => {
      this.late.delete(msgID);
      const info = JSON.stringify({ timeout, time });
      return { type: API_CALL_TIMEOUT, id: funcID, sno: msgID, projectid: 0, info, diy1: this.uid(), diy2: deltatime };
    });
    processLog.info(TAG, 'API调用超时统计上报', JSON.stringify(rows));
    this.writeOBLog(rows);
  }
}

function readList(config: string): unknown[] {
  if (!config) return [];
  try {
    const list: unknown = JSON.parse(config);
    return Array.isArray(list) ? list : [];
  } catch (error) {
    processLog.error(TAG, '[init]', error);
    return [];
  }
}
