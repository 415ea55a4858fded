import {
  type Callback,
  type Clock,
  DONE_SINCE,
  errorOf,
  type LbmAnswer,
  leavePress,
  processLog,
  READING,
  type TradeRow,
} from '@ob/trade';
import { action, makeObservable, observableRef } from 'mobx';
import { type AskOptions, isUnknown } from '../../data/common/requests';

// What is asked with a password. It leaves the panel as a cipher text, and nothing goes out once its user was told that
// time ran out.

/** Milliseconds in which the line still listens for an answer. */
const HEARD = 60_000;

export interface SecretHost {
  readonly clock: Clock;
  commonRquest(funcid: number, options?: AskOptions): (params: TradeRow, callback: Callback) => void;
  /** The cipher text of a password. */
  protect(password: string): Promise<string>;
  /** Milliseconds after which the user is told that nobody has answered. */
  patience(): number;
}

export interface MoneyHost extends SecretHost {
  /** The same was sent before, and may have been done, or `isDone` by now: whether the user means it once more. */
  mayRepeat(about: string, isDone: boolean): Promise<boolean>;
  /** What may have been done, kept for the next page: who logs in again to see whether it was hasn't heard of it there, either. */
  readonly kept: { has(about: string): boolean; set(about: string, isDoubtful: boolean): void };
}

/** What became of something that the user may have left long ago. */
export interface MoneyNotice {
  readonly kind: 'done' | 'warn' | 'error';
  readonly text: string;
  /** What it was. */
  readonly about: string;
}

/** Wherever the user is by then. Gives what takes it away. */
export type Notify = (notice: MoneyNotice) => () => void;

/** Whether something of a kind is under way. Panels that send the same have the same one. */
export class Running {
  isRunning = false;
  /** Of what was sent, the tries that may have been done: nobody knows yet. */
  private readonly doubts = new Map<string, Set<number>>();
  /** How many tries there were. */
  count = 0;
  /** Those that the firm has done. */
  readonly done = new Set<number>();

  constructor() {
    makeObservable<this, 'end'>(this, { isRunning: observableRef, begin: action, end: action });
  }

  /** Says that it is over, once: what is heard of it later is no word about the next one. */
  begin(): () => void {
    this.isRunning = true;
    let isOver = false;
    return () => {
      if (!isOver) this.end();
      isOver = true;
    };
  }

  /** With 0 for a try of an earlier page. */
  doubtsOf(about: string, { has }: MoneyHost['kept']): Set<number> {
    const known = this.doubts.get(about) ?? new Set(has(about) ? [0] : []);
    this.doubts.set(about, known);
    return known;
  }

  private end(): void {
    this.isRunning = false;
  }
}

/**
 * What a panel has just told. Who presses on as it comes hasn't read it: that his password is missing now would take the place of
 * his success, and he would send the same once more; a wrong one would go out again by itself.
 */
export class JustTold {
  private at = Number.NEGATIVE_INFINITY;

  constructor(private readonly clock: Pick<Clock, 'passed'>) {}

  tell(): void {
    this.at = this.clock.passed();
  }

  /** Who types has seen what stands there. */
  type(): void {
    this.at = Number.NEGATIVE_INFINITY;
  }

  /** Whether a press is left out. */
  leavesPress(): boolean {
    if (this.clock.passed() - this.at >= READING) return false;
    this.tell();
    leavePress();
    return true;
  }
}

export type Told =
  | { state: 'done'; answer: LbmAnswer }
  | { state: 'refused'; errcode: number; errmsg: string }
  /** It never left this machine. */
  | { state: 'unsent'; errmsg: string }
  /** The firm may have done it. What comes after all is told as well. */
  | { state: 'unknown' };

export interface SecretRequest {
  readonly funcid: number;
  readonly passwords: readonly string[];
  /** With the cipher texts in the order of the passwords. */
  params(...secrets: readonly string[]): TradeRow;
}

export function askWithSecret(
  host: SecretHost,
  { funcid, passwords, params }: SecretRequest,
  tell: (told: Told) => void,
): void {
  const { clock } = host;
  const limit = host.patience();
  const begun = clock.passed();
  let isOver = false;
  const giveUp = (errmsg: string) => {
    if (isOver) return;
    isOver = true;
    tell({ state: 'unsent', errmsg });
  };
  const timer = clock.after(limit, () => giveUp('密码加密超时，请求未发送，请重试'));
  const send = (secrets: readonly string[]) => {
    const left = limit - (clock.passed() - begun);
    if (isOver || left <= 0) return;
    timer.dispose();
    if (!secrets.every(Boolean)) return giveUp('密码加密失败，请求未发送，请重试');
    isOver = true;
    host.commonRquest(funcid, { givesUpAfter: left, timeout: Math.max(left, HEARD) })(
      params(...secrets),
      (error, answer) => hear(error ?? answer ?? {}),
    );
  };
  Promise.all(passwords.map((password) => host.protect(password))).then(send, (reason: unknown) => {
    processLog.error('[money] the password could not be protected, nothing was sent', funcid, reason);
    timer.dispose();
    giveUp('密码加密失败，请求未发送，请重试');
  });

  let isDoubtful = false;
  function hear(answer: LbmAnswer): void {
    if (isUnknown(answer)) {
      if (!isDoubtful) tell({ state: 'unknown' });
      isDoubtful = true;
      void answer.later?.then(hear);
      return;
    }
    const error = errorOf(answer);
    if (!error) tell({ state: 'done', answer });
    else if (answer.isUnsent) tell({ state: 'unsent', errmsg: error.errmsg });
    else tell({ state: 'refused', ...error });
  }
}

/** The same of money: what may have moved doesn't move again unasked. `tell` warns of what may have been done. */
export async function moveMoney(
  host: MoneyHost,
  transfers: Running,
  about: string,
  request: SecretRequest,
  tell: (told: Told) => MoneyNotice['kind'],
): Promise<void> {
  const end = transfers.begin();
  const doubts = transfers.doubtsOf(about, host.kept);
  const unheard = [...doubts].filter((one) => !transfers.done.has(one));
  if (doubts.size && !(await host.mayRepeat(about, !unheard.length))) return end();
  // its answer has come while he read that there is none: he is asked again before the next one
  const came = unheard.filter((one) => transfers.done.has(one));
  if (came.length) {
    for (const one of came) doubts.add(one);
    host.kept.set(about, true);
    end();
    tell({ state: 'unsent', errmsg: DONE_SINCE });
    return;
  }
  const attempt = ++transfers.count;
  doubts.add(attempt);
  host.kept.set(about, true);
  let isLate = false;
  askWithSecret(host, request, (told) => {
    end();
    const kind = tell(told);
    if (kind === 'done') transfers.done.add(attempt);
    if (kind === 'warn' && told.state !== 'refused') {
      isLate = true;
      return;
    }
    // who types the same again by then may not read that it is done: he is asked before it goes out
    const staysOpen = isLate && kind === 'done';
    // a refused second try says nothing of the first, and a late answer nothing of the second
    for (const one of [...doubts])
      if (one === attempt ? !staysOpen : kind === 'done' && one < attempt) doubts.delete(one);
    host.kept.set(about, doubts.size > 0);
  });
}

/** What the firm allows for a question to a bank, in seconds, and one more. */
export function patienceOf(parameter: unknown): number {
  const seconds = Number(parameter);
  return parameter !== undefined && parameter !== '' && Number.isFinite(seconds) ? (seconds + 1) * 1000 : 5000;
}
