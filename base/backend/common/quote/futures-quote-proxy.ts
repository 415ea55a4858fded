import { type Disposable, Emitter, toDisposable } from '../../../core/common/lifecycle';
import { isRecord, type TradeRow } from '../../../core/common/trade/row';
import type { QuoteChannel } from './quote-line';

type Command = 'initConnection' | 'manualSetConnect' | 'reconnect' | 'send';

/**
 * The main window's front to the worker that keeps the connection for futures quotes. A topic is subscribed to for as
 * long as anybody holds it, also when the worker has gone over to another site.
 */
export class FuturesQuoteConnectionProxy {
  /** What the worker last told of its connection; `active_index` is its site, -1 for none. */
  state: TradeRow | undefined;
  private site = -1;
  /** How many hold each topic. */
  private readonly holders = new Map<string, number>();
  private readonly reconnects = new Emitter<void>();
  /** The worker has a site, for the first time, again, or another one. */
  readonly onReconnected = this.reconnects.event;

  constructor(private readonly channel: QuoteChannel) {
    channel.onMessage((message) => {
      if (!isRecord(message) || message['type'] !== 'stateChange' || !isRecord(message['payload'])) return;
      this.state = message['payload'];
      const site = Number(this.state['active_index']);
      if (site === this.site) return;
      this.site = site;
      if (site === -1) return;
      for (const topic of this.holders.keys()) this.tell('qxpb.sub', topic);
      this.reconnects.fire();
    });
  }

  /** The site setting and the centre are those that the login window asked for. */
  initConnection(account: string, site: unknown, requestCenterName: string): void {
    this.command('initConnection', account, { site, requestCenterName });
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
  subscribe(topic: string): Disposable {
    const others = this.holders.get(topic) ?? 0;
    this.holders.set(topic, others + 1);
    if (!others) this.tell('qxpb.sub', topic);
    return toDisposable(() => {
      const left = (this.holders.get(topic) ?? 1) - 1;
      if (left) this.holders.set(topic, left);
      else {
        this.holders.delete(topic);
        this.tell('qxpb.unsub', topic);
      }
    });
  }

  private tell(topic: 'qxpb.sub' | 'qxpb.unsub', about: string): void {
    this.send({ topic, data: { topic: about } });
  }

  private command(action: Command, data: unknown, more: object = {}): void {
    this.channel.postMessage({ action, data, ...more });
  }
}
