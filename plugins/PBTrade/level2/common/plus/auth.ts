import { AuthCode, type AuthRsp, CSCmd, type Level2AuthReq } from '@ob/quotes';
import { type Clock, parseDate, processLog } from '@ob/trade';
import type { Level2PlusConnection } from './connection';

export interface Level2Credentials {
  account: string;
  pwd: string;
}

export interface AuthHost {
  readonly clock: Clock;
  /** Proves that the password is known. It is never sent. */
  sign(login: Omit<Level2AuthReq, 'sha256'>, password: string): string;
  nextSeq(): number;
  /** How long an answer may take, in milliseconds. */
  readonly timeout?: number | undefined;
}

export interface AuthResult {
  isIn: boolean;
  code: number;
  desc: string;
  /** How far the server's clock is ahead of this one's. */
  ahead: number;
}

export const NO_ANSWER = -101;
const TIMEOUT = 10_000;

/** Logs in on a line. When this computer's clock may be why it was refused, once more by the server's. */
export async function level2Auth(
  line: Level2PlusConnection,
  credentials: Level2Credentials,
  host: AuthHost,
): Promise<AuthResult> {
  const first = await tryAuth(line, credentials, host, 0);
  return first.isIn || !first.ahead ? first : tryAuth(line, credentials, host, first.ahead);
}

function tryAuth(
  line: Level2PlusConnection,
  { account, pwd }: Level2Credentials,
  { clock, sign, nextSeq, timeout = TIMEOUT }: AuthHost,
  correction: number,
): Promise<AuthResult> {
  const login = { ver: 1, account, mac: '', timestamp: `${Math.round(clock.now() + correction)}000000` };
  const seq = nextSeq();
  return new Promise((resolve) => {
    const end = (result: AuthResult) => {
      timer.dispose();
      answers.dispose();
      closing.dispose();
      resolve(result);
    };
    const none = { isIn: false, code: NO_ANSWER, desc: 'authed timeout', ahead: 0 };
    const timer = clock.after(timeout, () => end(none));
    const closing = line.onStatus(() => end(none));
    const answers = line.onMessage(({ head, answer }) => {
      if (head.cmd !== CSCmd.AUTH || head.seq !== seq) return;
      const { error, timestamp } = answer as unknown as AuthRsp;
      const { code = 0, desc = '' } = error ?? {};
      const ahead = timestamp ? momentOf(timestamp) - clock.now() : 0;
      processLog.info('[lv2plus][sdk]', '[auth]response:', 'timeDiff:', ahead, 'code:', code, desc);
      end({ isIn: code === AuthCode.OK || code === AuthCode.OK_WITH_NOTICE, code, desc, ahead });
    });
    line.post(CSCmd.AUTH, seq, { ...login, sha256: sign(login, pwd) });
  });
}

/** 17 digits of a date, or milliseconds since 1970, perhaps with more digits behind. */
function momentOf(timestamp: string): number {
  return timestamp.length === 17 ? (parseDate(timestamp)?.getTime() ?? 0) : Number(timestamp.slice(0, 13));
}
