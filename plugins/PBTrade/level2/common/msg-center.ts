import type {
  Level2Message,
  Level2Source,
  Level2Status,
  Level2SubRequest,
  OnLevel2Data,
  OnLevel2Status,
} from '@ob/trade';
import { Emitter, type Event, genL2MsgId, isRecord, type TradeRow, textOf } from '@ob/trade';
import { GOOD, statusOf } from './faults';
import { level2Topics as T } from './level2-worker';

/** The window's line to a worker: a `WorkerChannel`. */
export interface Level2Channel {
  postMessage(message: unknown): void;
  readonly onMessage: Event<unknown>;
  readonly onLost: Event<void>;
}

interface Subscription {
  readonly request: Level2SubRequest;
  readonly onData: OnLevel2Data;
  readonly onStatus: OnLevel2Status;
  /** Its caller was told that what it has is old, or that there is nothing. */
  isDown: boolean;
  /** Whoever told that knows nothing of it any more: the next book ends it. */
  isOver: boolean;
}

/** A source, as its hubs see it: what its worker says comes to whoever has subscribed. */
export class Level2MsgCenter {
  isReady = false;
  private attempt = 0;
  private answer: ((status: Level2Status) => void) | undefined;
  private readonly subscriptions = new Map<string, Subscription>();
  private readonly logins = new Emitter<Level2Source>();
  private readonly logouts = new Emitter<Level2Status>();
  /** The source takes subscriptions. It knows of none that were made before: see `resub`. */
  readonly onLogin = this.logins.event;
  /** And why not any more; `errno` 0 when the user wanted it. */
  readonly onLogout = this.logouts.event;

  constructor(
    readonly source: Level2Source,
    private readonly channel: Level2Channel,
  ) {
    channel.onMessage((messages) => {
      for (const message of [messages].flat()) if (isRecord(message)) this.hear(message);
    });
    channel.onLost(() => {
      for (const one of [...this.subscriptions.values()]) tellStatus(one, statusOf('offline'));
      const status = { errno: -1, errmsg: '行情服务已中断' };
      this.answer?.(status);
      this.leave(status);
    });
  }

  login(account: TradeRow): Promise<Level2Status> {
    this.answer?.({ errno: -2, errmsg: '登录已重新开始' });
    return new Promise((resolve) => {
      this.answer = (status) => {
        this.answer = undefined;
        resolve(status);
      };
      this.channel.postMessage({ type: T.init, payload: { ...account, attempt: ++this.attempt } });
    });
  }

  logout(): void {
    this.channel.postMessage({ type: T.loginout });
  }

  /** Gives its id at once. What becomes of it, the callbacks hear. */
  sub(request: Level2SubRequest, onData: OnLevel2Data, onStatus: OnLevel2Status): string {
    if (!request.code) return '';
    const subId = genL2MsgId(request, `${this.source}_`);
    this.subscriptions.set(subId, { request, onData, onStatus, isDown: false, isOver: false });
    this.resub(subId);
    return subId;
  }

  resub(subId: string): void {
    const subscription = this.subscriptions.get(subId);
    if (!subscription) return;
    // a source that begins anew doesn't say that nothing is wrong
    subscription.isOver = subscription.isDown;
    this.channel.postMessage({ type: T.subStock, payload: { id: subId, request: subscription.request } });
  }

  unsub(subId: string): boolean {
    if (!this.subscriptions.delete(subId)) return false;
    this.channel.postMessage({ type: T.unsubStock, payload: { id: subId } });
    return true;
  }

  private hear({ type, payload }: TradeRow): void {
    const told = Object(payload) as TradeRow;
    const { errno, errmsg } = told;
    const status = { errno: Number(errno) || 0, errmsg: textOf(errmsg) };
    if (type === T.login) {
      // of an attempt that another one has replaced
      if (told['attempt'] !== this.attempt) return;
      this.isReady = status.errno === 0;
      if (this.isReady) this.logins.fire(this.source);
      return this.answer?.(status);
    }
    if (type === T.loginout) return this.leave(status);
    const subscription = this.subscriptions.get(textOf(told['msgID']));
    if (!subscription) return;
    if (type === T.status) return tellStatus(subscription, status);
    const message = told as unknown as Level2Message;
    if (message.type === 'order' && subscription.isOver) tellStatus(subscription, GOOD);
    // it may be listed later, or only have been slow
    if (message.type === 'noExist') subscription.isDown = subscription.isOver = true;
    subscription.onData(message);
  }

  private leave(status: Level2Status): void {
    this.isReady = false;
    this.logouts.fire(status);
  }
}

function tellStatus(subscription: Subscription, status: Level2Status): void {
  subscription.isDown = status.errno !== 0;
  subscription.isOver = false;
  subscription.onStatus(status);
}
