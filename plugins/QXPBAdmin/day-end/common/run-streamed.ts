import { type Clock, DisposableStore, type LbmOptions, type LbmResult, TIMED_OUT, type TradeRow } from '@ob/trade';
import type { ProgressAnswer } from './log-tree';

// One piece of work that the firm answers many times. It is sent once. Its answers may be lost with their line while the work
// goes on: where nothing is heard, the firm is asked how it stands.

export interface StreamHost {
  readonly clock: Clock;
  /** The login is over: the firm answers nothing more. */
  isOver(): boolean;
  call(funcid: number, params: TradeRow, options: LbmOptions): Promise<LbmResult>;
}

export interface StreamedWork {
  readonly funcid: number;
  readonly params: TradeRow;
  /** Reads an answer, and says whether the work is over with it. */
  heard(answer: ProgressAnswer): boolean;
  /**
   * How it stands, in the words of an answer: "none" where the firm hasn't begun it, nothing where nobody can say. Until
   * something was heard of it, `hasBegun` is false: then the firm may still tell of an earlier run.
   */
  ask(hasBegun: boolean): Promise<ProgressAnswer | 'none' | undefined>;
  /** How often it is sent again when the firm has neither answered nor begun it. */
  readonly retries?: number;
}

/** So long the first answer may take. After it there is no limit. */
export const FIRST_ANSWER = 120_000;
/** So long nothing is heard before the firm is asked. */
export const QUIET = 10_000;
const LOST: ProgressAnswer = { errcode: -1, errmsg: '后台没有该任务的执行记录，请核对后再执行', data: [] };

const UNKNOWN = '后台没有应答，结果未知：可能仍在执行，请核对后再操作';
const LOGGED_OUT: ProgressAnswer = { errcode: -1, errmsg: '登录已失效，结果未知：请重新登录后核对', data: [] };

export async function runStreamed(host: StreamHost, work: StreamedWork): Promise<void> {
  for (let left = work.retries ?? 0; ; left--) {
    const vain = await sendOnce(host, work);
    if (!vain) return;
    if (vain.isUnbegun && left > 0) continue;
    work.heard(vain.isUnbegun ? vain.timedOut : { ...vain.timedOut, errmsg: UNKNOWN });
    return;
  }
}

interface Vain {
  readonly timedOut: ProgressAnswer;
  /** The firm says so. Without its word it may be at work. */
  readonly isUnbegun: boolean;
}

/** Answers the time-out when nothing came of it. */
function sendOnce({ clock, call, isOver: isLoggedOut }: StreamHost, work: StreamedWork): Promise<Vain | undefined> {
  return new Promise((resolve) => {
    const stream = new DisposableStore();
    let heardAt = clock.passed();
    let [hasAnswered, isAsking, isOver] = [false, false, false];
    const end = (vain?: Vain) => {
      isOver = true;
      stream.dispose();
      resolve(vain);
    };
    const hear = (answer: ProgressAnswer) => {
      if (isOver) return;
      [hasAnswered, heardAt] = [true, clock.passed()];
      if (work.heard(answer)) end();
    };
    const ask = async (timedOut?: ProgressAnswer) => {
      if (isLoggedOut()) return hear(LOGGED_OUT);
      isAsking = true;
      const told = await work.ask(hasAnswered).catch(() => undefined);
      isAsking = false;
      if (isOver) return;
      if (told && told !== 'none') hear(told);
      else if (timedOut && !hasAnswered) end({ timedOut, isUnbegun: told === 'none' });
      else if (told === 'none' && hasAnswered) hear(LOST);
    };
    stream.add(
      clock.every(QUIET / 2, () => {
        if (!isAsking && clock.passed() - heardAt >= QUIET) void ask();
      }),
    );
    void call(work.funcid, work.params, {
      ...{ stream, callback: hear, timeout: FIRST_ANSWER, alertErr: false },
    }).then((first) => {
      if (first.errcode === TIMED_OUT && !hasAnswered && !isOver) void ask(first);
    });
  });
}
