/*
 * Keeps two separate states: the general login, read once from stored text, and the trade login,
 * which messages and callers change while the program runs. Locking hides the trade login without
 * discarding it, so unlocking brings it back. Listeners hear of changes through the events, which
 * fire after the fields are set.
 */
import type { MsgManager } from '../../backend/common/msg-manager';
import type { CommonParams, SessionRecord } from '../../backend/common/session-record';
import { safeJSONParse } from '../../core/common/json';
import { Emitter } from '../../core/common/lifecycle';
import { isRecord } from '../../core/common/trade/row';

export interface LoginInfoHost {
  readonly messages: Pick<MsgManager, 'on' | 'event'>;
  readonly user: Pick<SessionRecord, 'PB_GPARAMS' | 'PB_USERINFO'>;
  /** The JSON text of the last login, if one was kept. */
  readonly stored: string | null;
}

type TradeLogin = Partial<CommonParams>;

/** Whether the user is logged in, may trade, or has locked trading for a while. */
export class LoginInfoStore {
  readonly loginInfo: unknown;
  private tradeLogin: TradeLogin | null = null;
  private isLocked = false;
  private readonly changed = new Emitter<unknown>();
  private readonly locked = new Emitter<void>();
  private readonly unlocked = new Emitter<void>();
  private readonly tradeLoginChange = new Emitter<void>();
  readonly onChange = this.changed.event;
  readonly onTradeLock = this.locked.event;
  readonly onTradeUnlock = this.unlocked.event;
  readonly onTradeLoginChange = this.tradeLoginChange.event;

  constructor({ messages, user, stored }: LoginInfoHost) {
    const known = stored ? safeJSONParse(stored) : null;
    // Text that doesn't give a record, or gives an empty one such as {}, counts as not logged in.
    this.loginInfo = isRecord(known) && Object.keys(known).length ? known : null;
    messages.on(messages.event.loginFinish, (params) => {
      // Read before unlockTrade clears it. A login that ends a lock is told as an unlock, any
      // other as a change of trade login.
      const wasLocked = this.isLocked;
      // Without a record in the message, the session's own parameters stand in.
      this.tradeLogin = isRecord(params) ? (params as TradeLogin) : user.PB_GPARAMS;
      if (wasLocked) this.unlockTrade();
      else this.tradeLoginChange.fire();
    });
    messages.on(messages.event.basePbtrade, (notice) => {
      if (!isRecord(notice) || notice['type'] !== 'trade.session.expired') return;
      // a second login doesn't end this one: he goes on, and keeps his menus
      if (user.PB_USERINFO.ignoreForceLogout) return;
      // The lock goes too, so an expired session reads as logged out and not as locked.
      this.tradeLogin = null;
      this.isLocked = false;
      this.tradeLoginChange.fire();
    });
  }

  emitChange(value?: unknown): void {
    this.changed.fire(value);
  }

  isLogin(): boolean {
    return this.loginInfo !== null;
  }

  getLogin(): unknown {
    return this.loginInfo;
  }

  /** Null while trading is locked. */
  getTradeLogin(): TradeLogin | null {
    return this.isLocked ? null : this.tradeLogin;
  }

  /** Also while trading is locked. */
  getTradeLoginId(): number | undefined {
    return this.tradeLogin?.g_userid;
  }

  isTradeLogin(): boolean {
    return this.getTradeLogin() !== null;
  }

  isTradeLocked(): boolean {
    return this.isLocked;
  }

  /**
   * Keeps tradeLogin, so getTradeLoginId still answers while isTradeLogin turns false.
   */
  lockTrade(): void {
    this.isLocked = true;
    this.locked.fire();
  }

  unlockTrade(): void {
    this.isLocked = false;
    this.unlocked.fire();
  }

  /**
   * Fires no event, and leaves the lock as it was.
   */
  logoutTrade(): void {
    this.tradeLogin = null;
  }

  /**
   * Replaces the login silently: tradeLoginChange isn't fired here.
   */
  tradeLoginChanged(params: TradeLogin): void {
    this.tradeLogin = params;
  }
}
