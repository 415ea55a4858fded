import type { Channel, Ipc } from '../../../shell/common/types';
import { type Disposable, Emitter, toDisposable } from '../../core/common/lifecycle';
import { AppConstants } from '../../core/common/vocabulary/app-constants';

const { channelName, type, updateTopic } = AppConstants.tradeRecordDB;
export type RecordTopic = keyof typeof updateTopic;

/** Tells a window's parts when pushed records of a topic are in the trade-record database. One a window. */
export class TradeRecordUpdateHub implements Disposable {
  private readonly callbacks = new Map<string, Set<() => void>>();
  private channel: Channel | undefined;
  private readonly refused = new Set<string>();
  private readonly changes = new Emitter<boolean>();

  constructor(private readonly ipc: Pick<Ipc, 'channel'>) {}

  on(topic: RecordTopic, callback: () => void): Disposable {
    const callbacks = this.callbacks.get(topic) ?? new Set();
    this.callbacks.set(topic, callbacks.add(callback));
    this.channel ??= this.listen();
    return toDisposable(() => {
      callbacks.delete(callback);
      if (!this.changes.size && ![...this.callbacks.values()].some(({ size }) => size)) this.dispose();
    });
  }

  /** While the disk takes no records, of whatever topic, what is read there is old. */
  onRefusal(listener: (isRefused: boolean) => void): Disposable {
    this.channel ??= this.listen();
    return this.changes.event(listener);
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
      this.look(update);
      if (update.type !== type.dbUpdate) return;
      for (const callback of this.callbacks.get(String(update.topic)) ?? []) callback();
    });
    return channel;
  }

  private look(update: { type?: unknown; topic?: unknown }): void {
    const wasRefused = this.refused.size > 0;
    if (update.type === type.dbRefused) this.refused.add(String(update.topic));
    else if (update.type === type.dbUpdate) this.refused.delete(String(update.topic));
    if (wasRefused !== this.refused.size > 0) this.changes.fire(!wasRefused);
  }
}
