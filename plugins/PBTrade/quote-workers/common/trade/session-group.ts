import type { Clock } from '@ob/trade';

/** The core of a session, as the server gave it. What else is in it goes back as it came. */
export interface SessionInfo {
  readonly clientAccount: string;
  /** "0" is the ordinary account, "7" the one on credit. */
  readonly assetProp: string;
  readonly [more: string]: unknown;
}

export type SessionCore = ReadonlyMap<string, SessionInfo>;

export interface TokenMethods {
  checkToken(): Promise<unknown>;
  refreshToken(): Promise<unknown>;
}

interface Session {
  readonly core: Map<string, SessionInfo>;
  readonly logins: Map<string, object>;
  readonly related: Map<string, object>;
  readonly extra: Map<string, unknown>;
}

const none: SessionCore = new Map();

/** Who is logged in to the trade servers. Nothing of it is ever stored or logged. */
export class SessionGroup {
  private readonly sessions = new Map<string, Session>();
  private current = '';
  private locked = false;
  private checkedAt = Number.NEGATIVE_INFINITY;
  private tokens: TokenMethods | undefined;
  /** When the user was last active, by the stopwatch. */
  activeAt = Number.NEGATIVE_INFINITY;

  constructor(private readonly clock: Pick<Clock, 'passed'>) {}

  setTokenMethods(tokens: TokenMethods): void {
    this.tokens = tokens;
  }

  /** Since the session timed out, until somebody logs in. */
  isLocked(): boolean {
    return this.locked;
  }

  unlockSession(): void {
    this.locked = false;
  }

  /** By the stopwatch. */
  getCheckTime(): number {
    return this.checkedAt;
  }

  setCheckTime(isChecked: boolean): void {
    if (isChecked) this.checkedAt = this.clock.passed();
  }

  async checkToken(): Promise<unknown> {
    return this.tokens?.checkToken();
  }

  nudge(): void {
    this.activeAt = this.clock.passed();
  }

  isLogin(assetProp: string): boolean {
    return this.getSessionCore().has(assetProp);
  }

  getSessionCore(): SessionCore {
    return this.sessions.get(this.current)?.core ?? none;
  }

  /** Only of who has logged in. */
  setSessionCore(clientAccount: string, assetProp: string, info: SessionInfo): void {
    this.sessions.get(clientAccount)?.core.set(assetProp, info);
  }

  timeoutSession(): void {
    this.sessions.delete(this.current);
    this.current = '';
    this.locked = true;
  }

  setLoginResponse(clientId: string, assetProp: string, answer: object): void {
    const known = this.sessions.get(clientId);
    const session = known ?? { core: new Map(), logins: new Map(), related: new Map(), extra: new Map() };
    session.logins.set(assetProp, answer);
    this.sessions.set(clientId, session);
  }

  setExtra(clientId: string, key: string, value: unknown): void {
    this.sessions.get(clientId)?.extra.set(key, value);
  }

  setSessionRelated(clientId: string, assetProp: string, related: object): void {
    this.sessions.get(clientId)?.related.set(assetProp, related);
  }

  getSession(clientId: string) {
    const session = this.sessions.get(clientId);
    return (
      session && {
        getSessionCore: (): SessionCore => session.core,
        getExtra: (key: string) => session.extra.get(key),
        getRelated: (assetProp: string) => session.related.get(assetProp),
      }
    );
  }

  switchSession(clientId: string, isWanted: boolean): void {
    if (isWanted && this.sessions.has(clientId)) this.current = clientId;
  }
}
