import { type Disposable, Emitter } from '../../../core/common/lifecycle';
import { processLog } from '../../../core/common/process-log';
import { isRecord } from '../../../core/common/trade/row';
import type { SessionRecord } from '../session-record';
import type { WorkerChannel } from '../worker-channels';

export type QuoteChannel = Pick<WorkerChannel, 'postMessage' | 'onMessage'>;

/** A window's talk with the worker of level-1 quotes: what it says comes under its type to whoever listens to that. */
export class QuoteLine {
  private readonly listeners = new Map<string, Emitter<unknown>>();
  private isAuthorised = false;

  constructor(
    private readonly channel: QuoteChannel,
    private readonly user: Pick<SessionRecord, 'PB_USERINFO'>,
  ) {
    channel.onMessage((message) => {
      if (isRecord(message)) this.listeners.get(String(message['type']))?.fire(message['payload']);
    });
  }

  /** The first message after the login is preceded by the user's right to Hong Kong quotes. */
  send(type: string, payload: unknown): void {
    const { uid } = this.user.PB_USERINFO;
    if (uid && !this.isAuthorised) {
      this.isAuthorised = true;
      this.channel.postMessage({ type: 'site-authggt', payload: { uid } });
    }
    processLog.debug('[quote][send]', type, payload);
    this.channel.postMessage({ type, payload });
  }

  on(type: string, listener: (payload: unknown) => void): Disposable {
    const emitter = this.listeners.get(type) ?? new Emitter<unknown>();
    this.listeners.set(type, emitter);
    const listening = emitter.event(listener);
    return {
      dispose: () => {
        listening.dispose();
        if (!emitter.size && this.listeners.get(type) === emitter) this.listeners.delete(type);
      },
    };
  }
}
