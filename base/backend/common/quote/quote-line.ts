import { safeJSONParse } from '../../../core/common/json';
import { type Disposable, Emitter } from '../../../core/common/lifecycle';
import { processLog } from '../../../core/common/process-log';
import { isRecord, textOf } from '../../../core/common/trade/row';
import type { SessionRecord } from '../session-record';
import type { WorkerChannel } from '../worker-channels';
import type { QuoteFailure } from './quote-record';

export type QuoteChannel = Pick<WorkerChannel, 'postMessage' | 'onMessage'>;

interface Request {
  type: string;
  payload: unknown;
}

/** These are answered once. All others last until they are ended. */
const single = new Set(['codesearch-request', 'rtbatch-request', 'site-info-request']);
const ends: Readonly<Record<string, string>> = { 'site-info-unwatch': 'site-info-watch' };

/**
 * A window's talk with the worker of level-1 quotes: what it says comes under its type to whoever listens to that.
 * Requests that last are remembered, so that they go on in another worker when the first one has failed.
 */
export class QuoteLine {
  private readonly listeners = new Map<string, Emitter<unknown>>();
  /** By their id, or their type when they have none. */
  private readonly lasting = new Map<string, Request>();
  /** Single ones that wait for the line to open. */
  private waiting: Request[] = [];
  private isOpen = false;
  private isAuthorised = false;

  constructor(
    private readonly channel: QuoteChannel,
    private readonly user: Pick<SessionRecord, 'PB_USERINFO'>,
  ) {
    channel.onMessage((messages) => {
      for (const message of [messages].flat()) {
        if (isRecord(message)) this.fire(textOf(message['type']), message['payload']);
      }
    });
  }

  /** From now on the worker can be told where the quote servers are. What was asked for before is asked for now. */
  open(): void {
    if (this.isOpen) return;
    this.isOpen = true;
    const requests = [...this.lasting.values(), ...this.waiting];
    this.waiting = [];
    for (const request of requests) this.post(request);
  }

  /** The worker has failed. Until `open` nobody hears of new prices, and all who watch one are told so. */
  close(): void {
    this.isOpen = false;
    this.isAuthorised = false;
    const failure: QuoteFailure = { error: { code: -1, text: '行情服务已中断' } };
    for (const [id, { type }] of this.lasting) this.fire(`${type.replace(/-request$/, '-response')}-${id}`, failure);
  }

  send(type: string, payload?: unknown): void {
    const request = { type, payload };
    const fields = typeof payload === 'string' ? safeJSONParse(payload) : payload;
    const id = (isRecord(fields) && textOf(fields['id'])) || type;
    const isEnd = type === 'sdk-destroy' || type in ends;
    if (isEnd) this.lasting.delete(ends[type] ?? id);
    else if (!single.has(type)) this.lasting.set(id, request);
    if (this.isOpen) this.post(request);
    else if (single.has(type)) this.waiting.push(request);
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

  private fire(type: string, payload: unknown): void {
    this.listeners.get(type)?.fire(payload);
  }

  /** The first message after the login is preceded by the user's right to Hong Kong quotes. */
  private post(request: Request): void {
    const { uid } = this.user.PB_USERINFO;
    if (uid && !this.isAuthorised) {
      this.isAuthorised = true;
      this.channel.postMessage({ type: 'site-authggt', payload: { uid } });
    }
    processLog.debug('[quote][send]', request.type, request.payload);
    this.channel.postMessage(request);
  }
}
