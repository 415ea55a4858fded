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

/** These are answered once. All others last until they are ended, unless they say that they don't subscribe. */
const single = new Set([
  ...['codesearch-request', 'rtbatch-request', 'site-info-request', 'nscapflow-request'],
  ...['sync-request', 'groupmeta-request', 'resortgroup-request', 'alertreq-request', 'alertget-request'],
]);
const ends: Readonly<Record<string, string>> = { 'site-info-unwatch': 'site-info-watch' };

export function isLasting(type: string, payload: unknown): boolean {
  return !single.has(type) && fieldsOf(payload)['subscribe'] !== false;
}

/** Requests come as records or as their text. */
function fieldsOf(payload: unknown): Readonly<Record<string, unknown>> {
  const fields = typeof payload === 'string' ? safeJSONParse(payload) : payload;
  return isRecord(fields) ? fields : {};
}

/**
 * A window's talk with the worker of level-1 quotes: what it says comes under its type to whoever listens to that.
 * Requests that last are remembered, so that they go on in another worker when the first one has failed. The others are
 * never made twice: who waits for an answer then hears that there is none.
 */
export class QuoteLine {
  private readonly listeners = new Map<string, Emitter<unknown>>();
  /** By their id, or their type when they have none. */
  private readonly lasting = new Map<string, Request>();
  /** Single ones that nobody has answered. Those that were not posted wait for the line to open. */
  private readonly unanswered = new Map<string, Request & { isPosted: boolean }>();
  private isOpen = false;
  private isAuthorised = false;

  constructor(
    private readonly channel: QuoteChannel,
    private readonly user: Pick<SessionRecord, 'PB_USERINFO'>,
  ) {
    channel.onMessage((messages) => {
      for (const message of [messages].flat()) {
        if (!isRecord(message)) continue;
        const type = textOf(message['type']);
        this.unanswered.delete(/-response-(.+)$/.exec(type)?.[1] ?? type.replace('-response', '-request'));
        this.fire(type, message['payload']);
      }
    });
  }

  /** From now on the worker can be told where the quote servers are. What was asked for before is asked for now. */
  open(): void {
    if (this.isOpen) return;
    this.isOpen = true;
    for (const request of this.lasting.values()) this.post(request);
    for (const request of this.unanswered.values()) {
      request.isPosted = true;
      this.post(request);
    }
  }

  /** The worker has failed. Until `open` nobody hears of new prices, and all who watch one are told so. */
  close(): void {
    this.isOpen = false;
    this.isAuthorised = false;
    const failure: QuoteFailure = { error: { code: -1, text: '行情服务已中断' } };
    const lost = [...this.unanswered].filter(([, { isPosted }]) => isPosted);
    for (const [id] of lost) this.unanswered.delete(id);
    for (const [id, { type }] of [...this.lasting, ...lost]) {
      this.fire(`${type.replace(/-request$/, '-response')}-${id}`, failure);
    }
  }

  send(type: string, payload?: unknown): void {
    const request = { type, payload };
    const id = textOf(fieldsOf(payload)['id']) || type;
    if (type === 'sdk-destroy' || type in ends) {
      this.lasting.delete(ends[type] ?? id);
      this.unanswered.delete(id);
    } else if (isLasting(type, payload)) this.lasting.set(id, request);
    else this.unanswered.set(id, { ...request, isPosted: this.isOpen });
    if (this.isOpen) this.post(request);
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
