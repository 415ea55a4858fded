import type { Port } from '../../../shell/common/types';
import { quietTopics } from '../../backend/common/quote/view-quotes';
import type { Clock } from '../../core/common/clock';
import { type Disposable, DisposableStore, Emitter } from '../../core/common/lifecycle';
import { processLog } from '../../core/common/process-log';
import { isRecord } from '../../core/common/trade/row';

// How a window and the views in it talk: requests and replies over a port of their own. A message is the view's because
// it comes out of the view's port, whatever it says about its sender.

export interface ViewMessage {
  topic: string;
  /** The request's, also in its reply. */
  uid: string;
  type: 'req' | 'res';
  payload?: unknown;
  /** Names the sender in logs. */
  from: string;
}

export type Outgoing = { topic: string; payload?: unknown; uid?: string };

export const baseTopics = {
  doAction: 'base.do.action',
  tradeLock: 'base.trade.lock',
  themeChange: 'base.theme.change',
  syncTopic: 'base.cachestore.sync',
  initBondInfo: 'base.cachestore.bondInfo.init',
  getBondInfoOnce: 'base.cachestore.bondInfo.getBondInfoOnce',
  timeDiff: 'base.server.timeDiff',
  sqliteTradeOnDbUpdate: 'sqliteTradeOnDbUpdate',
  requestIsSdbDone: 'requestIsSdbDone',
  requestIsSdbComplete: 'requestIsSdbComplete',
  msgMangerEvent: 'msg.manager.event',
  directToMsg: 'directToMsg',
  asyncMsgRemind: 'msg.remind',
  maskShow: 'mask.manager.show',
  maskHide: 'mask.namager.hide',
  navigate: 'base.menu.navigate',
  backendDownload: 'base.download.backend',
  showSystemSettings: 'base.systemSetting.show',
  isMenuPreload: 'base.menu.isPreload',
} as const;

export const requestTimeout = 120_000;

/** Topics that would fill the log. */
export const logTopicFilterSet = new Set<string>(quietTopics);

export interface MessengerHost {
  readonly clock: Clock;
  /** Never gives a text twice. */
  newId(): string;
}

/** One end of the line between a window and a view. What is sent waits until the other end is there. */
export class ViewMessenger implements Disposable {
  private port: Port | undefined;
  private outbox: ViewMessage[] = [];
  private readonly messages = new Emitter<ViewMessage>();
  private readonly answers = new Map<string, (reply: ViewMessage) => void>();
  readonly onMessage = this.messages.event;

  constructor(
    private readonly host: MessengerHost,
    readonly id: string,
  ) {}

  /** A page that was loaded anew brings a new port; the old one ends. */
  connect(port: Port): void {
    const old = this.port;
    this.port = port;
    old?.close();
    port.onMessage((data) => {
      if (port === this.port && isMessage(data)) this.receive(data);
    });
    port.onClose(() => {
      if (port === this.port) this.port = undefined;
    });
    const waiting = this.outbox;
    this.outbox = [];
    for (const message of waiting) port.postMessage(message);
  }

  onTopic(topic: string, listener: (message: ViewMessage) => void): Disposable {
    return this.onMessage((message) => {
      if (message.topic === topic) listener(message);
    });
  }

  /** Never rejects: without an answer in time the reply says "timeout". `retries` more attempts go before the last. */
  async request(message: Outgoing, timeout = requestTimeout, retries = 0): Promise<ViewMessage> {
    for (let left = retries; left > 0; left--) {
      const reply = await this.ask({ ...message, uid: undefined }, timeout);
      const { errcode, errmsg } = Object(reply.payload) as { errcode?: unknown; errmsg?: unknown };
      if (errcode !== -1 && errmsg !== 'timeout') return reply;
    }
    return this.ask(message, timeout);
  }

  async reply(request: Partial<ViewMessage>, payload: unknown): Promise<void> {
    const { uid = '', topic = '' } = request;
    if (!uid && !topic) throw new Error('请求参数必须包含 uid 或 topic 字段');
    this.send({ topic, uid, payload: await payload, type: 'res', from: this.id });
  }

  postMessage({ topic, payload, uid = '' }: Outgoing): void {
    this.send({ topic, payload, uid, type: 'req', from: this.id });
  }

  dispose(): void {
    this.port?.close();
    this.port = undefined;
    this.outbox = [];
    this.messages.dispose();
  }

  private ask({ topic, payload, uid = this.host.newId() }: Outgoing, timeout: number): Promise<ViewMessage> {
    return new Promise((resolve) => {
      const waiting = new DisposableStore();
      const answer = (reply: ViewMessage) => {
        waiting.dispose();
        this.answers.delete(uid);
        resolve(reply);
      };
      this.answers.set(uid, answer);
      waiting.add(
        this.host.clock.after(timeout, () => {
          processLog.warn(`[vmc][timeout]${timeout}`, this.id, topic);
          const payload = { errcode: -1, errno: -1, errmsg: 'timeout', data: [] };
          answer({ topic, uid, from: this.id, type: 'res', payload });
        }),
      );
      this.send({ topic, payload, uid, type: 'req', from: this.id });
    });
  }

  private send(message: ViewMessage): void {
    if (this.port) this.port.postMessage(message);
    else this.outbox.push(message);
  }

  private receive(message: ViewMessage): void {
    if (!logTopicFilterSet.has(message.topic)) processLog.debug('[vmc]收到接口请求', this.id, message.topic);
    if (message.type === 'res') this.answers.get(message.uid)?.(message);
    this.messages.fire(message);
  }
}

function isMessage(data: unknown): data is ViewMessage {
  return isRecord(data) && typeof data['topic'] === 'string';
}
