import type { Channel, Ipc } from '../../../shell/common/types';
import { type Disposable, toDisposable } from '../../core/common/lifecycle';
import { AppConstants } from '../../core/common/vocabulary/app-constants';

const { channelName, type, updateTopic } = AppConstants.tradeRecordDB;
export type RecordTopic = keyof typeof updateTopic;

/** Tells a window's parts when pushed records of a topic are in the trade-record database. One a window. */
export class TradeRecordUpdateHub implements Disposable {
  private readonly callbacks = new Map<string, Set<() => void>>();
  private channel: Channel | undefined;

  constructor(private readonly ipc: Pick<Ipc, 'channel'>) {}

  on(topic: RecordTopic, callback: () => void): Disposable {
    const callbacks = this.callbacks.get(topic) ?? new Set();
    this.callbacks.set(topic, callbacks.add(callback));
    this.channel ??= this.listen();
    return toDisposable(() => {
      callbacks.delete(callback);
      if (![...this.callbacks.values()].some(({ size }) => size)) this.dispose();
    });
  }

  /** Forgets all callbacks. */
  dispose(): void {
    this.callbacks.clear();
    this.channel?.close();
    this.channel = undefined;
  }

  private listen(): Channel {
    const channel = this.ipc.channel(channelName);
    channel.onMessage((message) => {
      const update = Object(message) as { type?: unknown; topic?: unknown };
      if (update.type !== type.dbUpdate) return;
      for (const callback of this.callbacks.get(String(update.topic)) ?? []) callback();
    });
    return channel;
  }
}
