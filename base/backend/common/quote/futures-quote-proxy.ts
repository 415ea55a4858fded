import { type Disposable, Emitter, toDisposable } from '../../../core/common/lifecycle';
import { isRecord, type TradeRow } from '../../../core/common/trade/row';
import { PB_TOPIC } from '../../../core/common/vocabulary/function-ids';
import type { QuoteChannel } from './quote-line';

type Command = 'initConnection' | 'manualSetConnect' | 'reconnect' | 'send';

/** Hears why a topic brings nothing, and '' when it does again. */
export type OnFault = (fault: string) => void;

const LOST = '期货行情未连接';

/**
 * The main window's front to the worker that keeps the connection for futures quotes. A topic is subscribed to for as
 * long as anybody holds it, also when the worker has gone over to another site.
 */
export class FuturesQuoteConnectionProxy {
  /** What the worker last told of its connection; `active_index` is its site, -1 for none. */
  state: TradeRow | undefined;
  private site = -1;
  private login: { account: string; more: object } | undefined;
  /** Those who hold each topic. */
  private readonly holders = new Map<string, Set<{ onFault?: OnFault }>>();
  private readonly reconnects = new Emitter<void>();
  private readonly pushes = new Emitter<unknown>();
  private readonly states = new Emitter<void>();
  /** The worker has a site, for the first time, again, or another one. */
  readonly onReconnected = this.reconnects.event;
  /** What the firm pushes on the topics. */
  readonly onPush = this.pushes.event;
  readonly onStateChange = this.states.event;

  constructor(private readonly channel: QuoteChannel) {
    channel.onMessage((message) => {
      if (!isRecord(message)) return;
      const { type, payload } = message;
      if (type === PB_TOPIC.MSG_PUB) this.pushes.fire(payload);
      else if (type === 'stateChange' && isRecord(payload)) this.stateChanged(payload);
    });
  }

  /**
   * The site setting and the centre are those that the login window asked for; `station` is what the content server says
   * of the firm's sites.
   */
  initConnection(account: string, site: unknown, requestCenterName: string, station?: unknown): void {
    this.login = { account, more: { site, requestCenterName, station } };
    this.connect();
  }

  /** The worker has failed. Another one takes its place with the next command. */
  workerLost(): void {
    this.stateChanged({ active_index: -1 });
  }

  /** Once more as for the last login. */
  connect(): void {
    if (this.login) this.command('initConnection', this.login.account, this.login.more);
  }

  manualSetConnect(index: number): void {
    this.command('manualSetConnect', index);
  }

  reconnect(): void {
    this.command('reconnect', '');
  }

  /** A message {topic, data}, or its JSON text, as it is. */
  send(message: string | { topic: string; data?: unknown }): void {
    this.command('send', message);
  }

  /** Until the answer is disposed. */
  subscribe(topic: string, onFault?: OnFault): Disposable {
    const holder = { onFault };
    const others = this.holders.get(topic);
    if (others) others.add(holder);
    else {
      this.holders.set(topic, new Set([holder]));
      this.tell('qxpb.sub', topic);
    }
    if (this.site === -1)
      queueMicrotask(() => this.site === -1 && this.holders.get(topic)?.has(holder) && onFault?.(LOST));
    return toDisposable(() => {
      const left = this.holders.get(topic);
      if (!left?.delete(holder) || left.size) return;
      this.holders.delete(topic);
      this.tell('qxpb.unsub', topic);
    });
  }

  private stateChanged(state: TradeRow): void {
    this.state = state;
    this.states.fire();
    const site = Number(state['active_index']);
    if (site === this.site) return;
    this.site = site;
    for (const holders of this.holders.values()) for (const { onFault } of holders) onFault?.(site === -1 ? LOST : '');
    if (site === -1) return;
    for (const topic of this.holders.keys()) this.tell('qxpb.sub', topic);
    this.reconnects.fire();
  }

  private tell(topic: 'qxpb.sub' | 'qxpb.unsub', about: string): void {
    this.send({ topic, data: { topic: about } });
  }

  private command(action: Command, data: unknown, more: object = {}): void {
    this.channel.postMessage({ action, data, ...more });
  }
}
