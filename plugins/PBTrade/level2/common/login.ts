import type { Level2Login, Level2Source } from '@ob/trade';
import { type Clock, type Disposable, Emitter, sleep, type TradeRow } from '@ob/trade';
import type { Level2MsgCenter } from './msg-center';

export interface SourceLoginHost {
  readonly clock: Clock;
  readonly center: Pick<Level2MsgCenter, 'source' | 'login' | 'logout' | 'onLogout'>;
  /** With what, and where to; nothing for who has no account there. Asked for at every login, and kept nowhere. */
  account(): TradeRow | undefined;
}

const PAUSE = 2000;
/** A source that couldn't be reached is looked for again, as long as nobody says otherwise. */
const AGAIN = 30_000;

/** The login to one source. All screens share it. */
export class SourceLogin {
  hasLogin = false;
  errmsg = '';
  private running: Promise<boolean> | undefined;
  /** The user has logged out, or was refused: only he begins again. */
  private isOver = false;
  private again: Disposable | undefined;
  private readonly changes = new Emitter<void>();
  readonly onChange = this.changes.event;

  constructor(private readonly host: SourceLoginHost) {
    host.center.onLogout(({ errno, errmsg }) => {
      const wasIn = this.hasLogin;
      this.hasLogin = false;
      this.errmsg = errno ? errmsg : '';
      this.changes.fire();
      // below 0 its worker has failed, or its servers can't be reached: nobody has said that there should be no more
      if (errno >= 0) this.isOver = true;
      else if (wasIn) void this.login();
    });
  }

  get source(): Level2Source {
    return this.host.center.source;
  }

  get isLoading(): boolean {
    return this.running !== undefined;
  }

  get isUsed(): boolean {
    return this.host.account() !== undefined;
  }

  login(tries = 0): Promise<boolean> {
    if (this.hasLogin) return Promise.resolve(true);
    if (!this.isUsed || (this.isOver && !tries)) return Promise.resolve(false);
    this.running ??= this.tryLogin(Math.max(1, tries)).finally(() => {
      this.running = undefined;
      this.changes.fire();
    });
    this.changes.fire();
    return this.running;
  }

  logout(): void {
    this.again?.dispose();
    this.host.center.logout();
  }

  private async tryLogin(tries: number): Promise<boolean> {
    const { center, account, clock } = this.host;
    this.again?.dispose();
    this.isOver = false;
    this.errmsg = '';
    for (let left = tries; left > 0; left--) {
      const { errno, errmsg } = await center.login(account() ?? {});
      this.hasLogin = errno === 0;
      this.errmsg = this.hasLogin ? '' : errmsg || '登录失败';
      // who was refused is refused again, and an account may be locked for it
      this.isOver = errno > 0;
      if (this.hasLogin || this.isOver) break;
      if (left > 1) await sleep(clock, PAUSE);
    }
    if (!this.hasLogin && !this.isOver) this.again = clock.after(AGAIN, () => void this.login());
    return this.hasLogin;
  }
}

const sourceNames: Readonly<Record<Level2Source, string>> = { plus: '云行情', ama: 'AMA' };
const HIDDEN = { userId: '******', password: '******' };
const NONE = { userId: '', password: '' };

/** The login of a screen: to all sources that it uses. */
export class ScreenLogin implements Level2Login {
  private readonly changes = new Emitter<void>();

  constructor(
    private readonly logins: readonly SourceLogin[],
    private readonly host: { isInit(): boolean; usesMds(): boolean },
  ) {
    for (const login of logins) login.onChange(() => this.changes.fire());
  }

  get status() {
    const [plus, ama] = [this.of('plus'), this.of('ama')];
    return {
      ...{ usePlus: plus?.isUsed ?? false, useAma: ama?.isUsed ?? false, useMds: this.host.usesMds() },
      ...{ hasLoginPlus: plus?.hasLogin ?? false, hasLoginAma: ama?.hasLogin ?? false },
    };
  }

  get loginInfo() {
    const { usePlus, useAma } = this.status;
    return { plus: usePlus ? HIDDEN : NONE, ama: useAma ? HIDDEN : NONE };
  }

  get isInit(): boolean {
    return this.host.isInit();
  }

  get hasLogin(): boolean {
    return this.logins.some(({ hasLogin }) => hasLogin);
  }

  get isLoading(): boolean {
    return this.logins.some(({ isLoading }) => isLoading);
  }

  get errmsg(): string {
    if (this.isInit && !this.logins.some(({ isUsed }) => isUsed)) return '没有开通极速行情账户';
    const failed = this.logins.find(({ errmsg }) => errmsg);
    return failed ? `${sourceNames[failed.source]}：${failed.errmsg}` : '';
  }

  async login(tries?: number): Promise<boolean> {
    await Promise.all(this.logins.map((login) => login.login(tries)));
    return this.hasLogin;
  }

  async logout(): Promise<void> {
    for (const login of this.logins) login.logout();
  }

  onChange(listener: () => void) {
    return this.changes.event(listener);
  }

  private of(source: Level2Source): SourceLogin | undefined {
    return this.logins.find((login) => login.source === source);
  }
}
