import { ConnectStatus, CSCmd } from '@ob/quotes';
import { type Disposable, Emitter, processLog } from '@ob/trade';
import { serverTime } from '../server-time';
import { type AuthHost, type AuthResult, type Level2Credentials, level2Auth, NO_ANSWER } from './auth';
import { type ConnectionHost, type Heard, Level2PlusConnection, type Level2Site } from './connection';

export type ManagerHost = ConnectionHost & AuthHost;

const RECONNECT_INTERVAL = 3000;
/** A login that has worked is answered at once, or the site is of no use. */
const AGAIN = 3000;
/** How long a login may take, with all that it tries. */
const LONGEST_LOGIN = 25_000;
const NO_SITE: AuthResult = { isIn: false, code: -100, desc: '行情站点连接失败', ahead: 0 };

/**
 * The way to the firm's cloud, whichever site carries it: the first one that answers, unless one was chosen. Nothing but the
 * login goes out before that has worked. After a lost line all sites are tried until one answers, and the login that has
 * worked is made again; then `onReady` says that everything has to be asked for.
 */
export class Level2PlusConnectionManager implements Disposable {
  private connections: Level2PlusConnection[] = [];
  private active: Level2PlusConnection | undefined;
  private expected: Level2PlusConnection | undefined;
  private credentials: Level2Credentials | undefined;
  private hasWorked = false;
  private timer: Disposable | undefined;
  /** Ends the first login. */
  private answer: ((result: AuthResult) => void) | undefined;
  /** In milliseconds since 1970. */
  serverNow = () => this.host.clock.now();

  private readonly ready = new Emitter<void>();
  private readonly lost = new Emitter<void>();
  private readonly refused = new Emitter<AuthResult>();
  private readonly messages = new Emitter<Heard>();
  readonly onReady = this.ready.event;
  readonly onLost = this.lost.event;
  /** A login that had worked doesn't any more: the user is logged out. */
  readonly onRefused = this.refused.event;
  readonly onMessage = this.messages.event;

  constructor(private readonly host: ManagerHost) {}

  get isReady(): boolean {
    return this.active?.isAuthed ?? false;
  }

  get lastHeard(): number {
    return this.active?.lastHeard ?? 0;
  }

  /** Takes the place of the login before. */
  login(sites: readonly Level2Site[], credentials: Level2Credentials): Promise<AuthResult> {
    this.logout();
    if (!sites.length) return Promise.resolve(NO_SITE);
    this.credentials = credentials;
    this.connections = sites.map((site) => this.open(site));
    const chosen = this.connections.filter(({ site }) => site.isCompass);
    return new Promise((resolve) => {
      const limit = this.host.clock.after(LONGEST_LOGIN, () => this.endLogin(NO_SITE));
      this.answer = (result) => {
        limit.dispose();
        resolve(result);
      };
      this.connect(chosen[Math.floor(Math.random() * chosen.length)]);
    });
  }

  logout(): void {
    this.answer?.(NO_SITE);
    this.answer = this.credentials = this.active = this.expected = undefined;
    this.hasWorked = false;
    this.timer?.dispose();
    this.timer = undefined;
    const { connections } = this;
    this.connections = [];
    for (const connection of connections) connection.close('退出登录');
  }

  dispose(): void {
    this.logout();
  }

  /** Gives the request's number; nothing when no line takes it. */
  send(cmd: number, message: object): number | undefined {
    if (!this.isReady) return undefined;
    const seq = this.host.nextSeq();
    return this.active?.post(cmd, seq, message) ? seq : undefined;
  }

  /** The line is of no use: looks for a new one. */
  reconnect(why: string): void {
    this.active?.close(why);
  }

  private open(site: Level2Site): Level2PlusConnection {
    const connection = new Level2PlusConnection(this.host, site);
    connection.onMessage((heard) => {
      if (connection === this.active && heard.head.cmd !== CSCmd.AUTH) this.messages.fire(heard);
    });
    connection.onStatus((status) => {
      if (!this.connections.includes(connection)) return;
      if (status === ConnectStatus.CONNECTED) void this.use(connection);
      else if (status === ConnectStatus.CLOSED) this.closed(connection);
    });
    return connection;
  }

  /** Until one answers, all are tried again and again. One that is expected has the first try for itself. */
  private connect(expected?: Level2PlusConnection): void {
    this.expected = expected;
    this.timer?.dispose();
    this.timer = this.host.clock.after(RECONNECT_INTERVAL, () => this.connect());
    for (const connection of this.connections) connection.connect();
  }

  private async use(connection: Level2PlusConnection): Promise<void> {
    const { credentials } = this;
    if (this.active || (this.expected && this.expected !== connection) || !credentials) return connection.close('备用');
    this.active = connection;
    this.expected = undefined;
    this.timer?.dispose();
    for (const other of this.connections) if (other !== connection) other.close('备用');
    processLog.info('[lv2plus][sdk]', 'connectedSite:', connection.name, connection.url, connection.time);
    const timeout = this.hasWorked ? AGAIN : undefined;
    const result = await level2Auth(connection, credentials, { ...this.host, timeout });
    // the line was lost meanwhile, or the user has left
    if (this.active !== connection || this.credentials !== credentials) return;
    if (result.isIn) {
      connection.isAuthed = this.hasWorked = true;
      this.serverNow = serverTime(this.host.clock, result.ahead);
      this.answer?.(result);
      this.answer = undefined;
      this.ready.fire();
    } else if (result.code === NO_ANSWER && this.hasWorked) connection.close('登录没有应答');
    else this.endLogin(result);
  }

  private endLogin(result: AuthResult): void {
    const { answer, hasWorked } = this;
    this.answer = undefined;
    this.logout();
    answer?.(result);
    if (hasWorked) this.refused.fire(result);
  }

  private closed(connection: Level2PlusConnection): void {
    if (connection === this.active) {
      this.active = undefined;
      this.lost.fire();
      // one that takes lines and says nothing would be the first to answer, again and again
      const next = this.connections[(this.connections.indexOf(connection) + 1) % this.connections.length];
      this.connect(next === connection ? undefined : next);
    } else if (connection === this.expected) {
      // the others have been sent away for it
      this.connect();
    }
  }
}
