import {
  ANSWER_LIMIT,
  type Callback,
  type Clock,
  CoProgressStatus,
  type Disposable,
  type DisposableStore,
  errorOf,
  PBDicts as F,
  type LbmAnswer,
  type LbmResult,
  type Notice,
  processLog,
  TIMED_OUT,
  type TradeRow,
  textOf,
  unsentReason,
} from '@ob/trade';
import { TraceMarks, TraceStage } from './trace-marks';
import type { TradeCacheStore } from './trade-cache-store';

export interface RequestHost {
  readonly clock: Clock;
  readonly cache: TradeCacheStore;
  readonly api: {
    callLBMAsync(
      funcid: number,
      params: unknown,
      options?: {
        timeout?: number;
        givesUpAfter?: number;
        isQuery?: boolean;
        msgID?: string;
        formatData?: boolean;
        callback?: (result: LbmResult) => void;
        stream?: DisposableStore;
      },
    ): Promise<LbmResult>;
    queryQuote(securities: readonly { market: string; stkcode: string }[]): Promise<TradeRow[]>;
  };
  /** The next one who handles instructions of this kind. */
  nextOperator(projectid: unknown, bsflag: unknown, market: unknown): unknown;
  readonly anyFlag: { bsflag: string; market: string };
  /** The session's user. */
  userId(): number;
  /** IP and MAC address of this machine, as the firm wants them with the orders of day traders. */
  machine(): { ip: string; mac: string };
  sendNotice(notice: Notice): void;
  /** Asks the add-on that reads what futures brokers want to know of a machine. Only where there is one. */
  readSystemInfo?(): void;
}

/** Until then an answer is expected, long after its caller was told that none has come. */
export const ANSWERS_END = 60_000;
/** The records are there, and the answer comes so much later at most, or is lost. */
const BEHIND = 1000;
const UNANSWERED = '未收到应答，请稍后重试';
export const UNKNOWN = '未收到应答，请求可能已执行，请以最新记录为准，核对后再操作';

/**
 * It never arrived, the answer that refused it is lost, or it still waits at a server that this terminal has left since: nobody
 * can tell, so that this is no refusal.
 */
export const NOT_SHOWN = '后台没有该指令的记录，但仍可能执行，请核对后再操作';

/** Hears what the firm's records say of a request. */
interface Unanswered {
  /** That it has placed this, or that this doesn't stand. */
  shows(kid: unknown, stands: boolean): void;
  /** Nothing, though they are complete. */
  isMissing(): void;
}

export interface AskOptions {
  readonly timeout?: number;
  /** When its caller is told, where that isn't `ANSWER_LIMIT`. */
  readonly givesUpAfter?: number | undefined;
  readonly isQuery?: boolean;
  /** Of a request that is traced from its beginning. */
  readonly msgID?: string | undefined;
  /** How many instructions or condition orders it places. Their records carry `msgID`. */
  readonly instrs?: number;
  readonly late?: (answer: LbmAnswer) => void;
  readonly stream?: DisposableStore;
}

/**
 * Asks the firm, and tells what came of it: the answer, or one that says why there is none. A request that never left
 * `isUnsent`, and may be made again. One whose answer did not come has `TIMED_OUT`: the firm may have carried it out.
 */
export class Requests {
  readonly trace: TraceMarks;
  /** Requests that place instructions or condition orders and have no answer, by the id that their rows carry. They hear what the records show. */
  private readonly unanswered = new Map<string, Unanswered>();

  constructor(protected readonly host: RequestHost) {
    this.trace = new TraceMarks(host.clock);
    this.trace.onArrival(({ id, instr }) => this.unanswered.get(id)?.shows(instr[F.FN_KID], true));
  }

  /** No answer has come, nor records of all that it places. */
  protected isAwaited(msgID: string): boolean {
    return this.unanswered.has(msgID);
  }

  /** The firm's records are complete without anything of this request. */
  protected isMissing(msgID: string): void {
    this.unanswered.get(msgID)?.isMissing();
  }

  /** A record of a condition order has come. One that the firm calls invalid doesn't stand, though it has a record. */
  conditionArrived({ strategy_name, strategy_status, kid }: TradeRow): void {
    if (!this.unanswered.size) return;
    this.unanswered.get(textOf(strategy_name))?.shows(kid, textOf(strategy_status) !== CoProgressStatus.invalid);
  }

  /**
   * `answered` is called once for each answer. When none has come as its caller gives up, it hears that the outcome is
   * unknown, and by `later` of that answer what comes after all: an answer, which `late` is told too, pushes of all that
   * was placed, or that it is still unknown, as the firm's records show nothing of it. What changes nothing at the firm is a
   * query: it waits for the line, and is asked again when that is lost.
   */
  protected async ask(
    funcid: number,
    params: unknown,
    answered: (answer: LbmAnswer) => void,
    { timeout = ANSWERS_END, givesUpAfter = ANSWER_LIMIT, isQuery, msgID, instrs, late, stream }: AskOptions = {},
  ): Promise<void> {
    const { clock } = this.host;
    let hear = answered;
    let isDoubtful = false;
    let isRecorded = false;
    let isDenied = false;
    let settling: Disposable | undefined;
    const shown = new Set<unknown>();
    const settle = (answer: LbmAnswer) => {
      settling?.dispose();
      if (msgID) this.unanswered.delete(msgID);
      hear(answer);
    };
    /** The records have all of it: that is as good as an answer. */
    const settleByRecords = () => {
      if (!instrs || shown.size < instrs) return false;
      isRecorded = true;
      settle({ funcid, errcode: 0, errmsg: '', ...(msgID && { reqmsgid: msgID }) });
      return true;
    };
    const doubt = () => {
      // the records have told it already
      if (isRecorded) return;
      const isFirst = !isDoubtful;
      isDoubtful = true;
      if (isFirst && settleByRecords()) return;
      const tell = hear;
      const later = new Promise<LbmAnswer>((resolve) => (hear = resolve));
      tell({ funcid, errcode: TIMED_OUT, errmsg: isQuery ? UNANSWERED : UNKNOWN, later });
    };
    if (msgID && instrs) {
      this.unanswered.set(msgID, {
        shows(kid, stands) {
          if (stands) shown.add(kid);
          else shown.delete(kid);
          if (!isDoubtful) {
            if (shown.size >= instrs) settling ??= clock.after(BEHIND, () => isDoubtful || settleByRecords());
            return;
          }
          if (settleByRecords() || !isDenied) return;
          isDenied = false;
          doubt();
        },
        isMissing() {
          if (!isDoubtful || isDenied || shown.size) return;
          isDenied = true;
          const tell = hear;
          const later = new Promise<LbmAnswer>((resolve) => (hear = resolve));
          const answer = { funcid, errcode: TIMED_OUT, errmsg: NOT_SHOWN, later };
          late?.(answer);
          tell(answer);
        },
      });
    }
    // those say themselves how far it is
    const patience = stream ? timeout : Math.min(givesUpAfter, timeout);
    const givingUp = isQuery ? undefined : clock.after(patience, doubt);
    const callback = ({ jdata, errcode, errmsg }: LbmResult) => {
      givingUp?.dispose();
      const given = jdata ?? { errcode, errmsg };
      const answer = given.isUnsent ? { ...given, errmsg: unsentReason(given.errmsg) } : given;
      // what was never sent does not say what it was
      answer.funcid ??= funcid;
      if (answer.reqmsgid) this.trace.answered(answer.reqmsgid);
      // it has been told already
      if (isRecorded) return;
      if (isDoubtful) late?.(answer);
      settle(answer);
    };
    const limits = isQuery ? { isQuery } : { givesUpAfter: patience };
    const more = { ...(stream && { stream }), ...(msgID && { msgID }) };
    const asked = this.host.api.callLBMAsync(funcid, params, {
      ...{ timeout, ...limits, formatData: false, callback },
      ...more,
    });
    if (msgID) this.trace.mark(TraceStage.sent, { traceid: msgID });
    const result = await asked;
    // what the records have shown is in no doubt any more
    if (result.jdata || isRecorded) return;
    processLog.warn('[tradeRequestService] no answer', funcid, result.req?.msgID);
    if (result.errcode !== TIMED_OUT) return callback(result);
    givingUp?.dispose();
    doubt();
  }
}

/** Each operation says whether the empty place is null or missing. */
export function tell(callback: Callback | undefined, answer: LbmAnswer, empty?: null): void {
  if (typeof callback !== 'function') return;
  if (errorOf(answer)) callback(answer, empty);
  else callback(empty, answer);
}

export function isUnknown(answer: LbmAnswer): boolean {
  return answer.errcode === TIMED_OUT;
}
