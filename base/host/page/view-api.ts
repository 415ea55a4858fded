import type { Ipc } from '../../../shell/common/types';
import type { Api } from '../../backend/common/api';
import { Barrier } from '../../core/common/async';
import type { Clock } from '../../core/common/clock';
import { IPC_EVENTS } from '../../core/common/ipc-events';
import { type Disposable, Emitter } from '../../core/common/lifecycle';
import { processLog } from '../../core/common/process-log';
import { isRecord, type TradeRow } from '../../core/common/trade/row';
import { logButtonClick } from '../../core/page/click-log';
import type { BaseCacheInfo, BaseCacheOptions } from '../common/base-cache-info';
import type { Transferred } from '../common/view-manager';
import { baseTopics, type Outgoing, type ViewMessage, ViewMessenger } from '../common/view-messages';
import type { HostBridge } from './host';
import { setSkin } from './skin';

export interface ViewApiHost {
  readonly ipc: Ipc;
  readonly clock: Clock;
  readonly place: HostBridge['place'];
  /** Takes over what the window knows, before anything of the view is drawn. */
  merge(info: Partial<BaseCacheInfo>): unknown;
  queryQuote: Api['queryQuote'];
  /** Once, when the view has all that its window knows and may show its data. */
  begin(): void;
  transfer(request: { viewId: number; bizId: string; bounds: { x: number; y: number } }): Promise<Transferred>;
}

export interface ErrorInfo {
  errcode: number;
  errmsg: string;
}

/** A view's side of the line to the window that it is in. */
export class ViewApi {
  readonly line: ViewMessenger;
  private readonly readyToBegin = new Barrier();
  private starting: Promise<ErrorInfo | undefined> | undefined;
  private hasBegun = false;
  private readonly shown = new Emitter<void>();
  private readonly hidden = new Emitter<void>();
  readonly onShow = this.shown.event;
  readonly onHide = this.hidden.event;

  constructor(private readonly host: ViewApiHost) {
    const { clock, place } = host;
    this.line = new ViewMessenger(
      { clock, newId: () => crypto.randomUUID().replaceAll('-', '') },
      `VEC_${place.viewId ?? ''}`,
    );
  }

  readonly onMessage = (listener: (message: ViewMessage) => void) => this.line.onMessage(listener);

  /** Hears the messages of one topic. */
  on(topic: string, listener: (message: ViewMessage) => void): Disposable {
    return this.line.onTopic(topic, listener);
  }

  /** Connects the view with its window, and gives it what the window knows. */
  init(): Promise<ErrorInfo | undefined> {
    this.starting ??= this.start();
    return this.starting;
  }

  /** Resolves when the view may show its data: one that was loaded ahead waits until it is opened. */
  async ready(): Promise<ErrorInfo | undefined> {
    const error = await this.init();
    if (error) return error;
    if (await this.isPreload()) await this.readyToBegin.wait();
    if (this.hasBegun) return undefined;
    this.hasBegun = true;
    this.host.begin();
    addEventListener('click', (event) => this.btnClick(event), true);
    return undefined;
  }

  async isPreload(): Promise<boolean> {
    const { menuId } = this.host.place;
    const { payload } = await this.request(baseTopics.isMenuPreload, { menuId });
    processLog.info('[ViewApi] 当前插件id为', menuId, payload);
    return payload === true;
  }

  openReadyBarrier(): void {
    this.readyToBegin.open();
  }

  request(topic: string, payload?: unknown, timeout?: number, retries?: number): Promise<ViewMessage> {
    return this.line.request({ topic, payload }, timeout, retries);
  }

  postMessage(message: Outgoing): void {
    this.line.postMessage(message);
  }

  queryQuote(...asked: Parameters<Api['queryQuote']>): Promise<TradeRow[]> {
    return this.host.queryQuote(...asked);
  }

  /** Takes over what the window knows by now: all of it, or the named parts. */
  async requestCacheSync(options: BaseCacheOptions = {}): Promise<ErrorInfo | undefined> {
    const { payload } = await this.request(baseTopics.syncTopic, options);
    if (!isRecord(payload) || payload['errcode'] !== undefined) {
      processLog.error('[ViewApi] the window did not tell what it knows', options);
      return { errcode: -1, errmsg: '未能取得主窗口的数据，请重新打开此页面' };
    }
    const info = payload as Partial<BaseCacheInfo>;
    await this.host.merge(info);
    if (info.theme) setSkin(info.theme);
    return undefined;
  }

  /** For buttons that keep their clicks to themselves: support reads which were pressed. */
  btnClick({ target }: Pick<Event, 'target'>): void {
    if (target instanceof Element) logButtonClick(target, { pageUrl: location.href });
  }

  /** Moves this view into a window of its own, where its page starts anew. Spelt as plugins call it. */
  async newWinodw(): Promise<Transferred> {
    const { viewId } = this.host.place;
    if (!viewId) return { code: -1, errmsg: `[id: ${viewId}]指定的 viewId 不存在或不支持新窗口打开` };
    return this.host.transfer({ viewId, bizId: `vec_new_tmp_${viewId}`, bounds: { x: 0, y: 0 } });
  }

  private async start(): Promise<ErrorInfo | undefined> {
    const { ipc, place } = this.host;
    processLog.info('[ViewApi] init');
    if (!place.viewId || !place.hostId) {
      processLog.warn('[ViewApi] 仅支持在 BrowserView 环境下调用');
      return { errcode: -1, errmsg: '仅支持在 BrowserView 环境下调用' };
    }
    const { viewShow, viewHide, viewReady, viewMsgRequest } = IPC_EVENTS.window;
    ipc.on(viewShow, () => this.shown.fire());
    ipc.on(viewHide, () => this.hidden.fire());
    ipc.on(viewReady, () => {
      processLog.info('[ViewApi] 收到ready事件，开放ReadyBarrier');
      this.openReadyBarrier();
    });
    this.line.onTopic(baseTopics.themeChange, ({ payload }) => setSkin(String(payload)));
    this.line.onTopic(baseTopics.doAction, (request) => {
      this.act(request.payload);
      if (request.uid) void this.line.reply(request, { errcode: 0 });
    });
    const [mine, theirs] = ipc.createPorts();
    this.line.connect(mine);
    ipc.postMessage(viewMsgRequest, {}, [theirs], place.hostId);
    this.tellOfDialogs();

    return this.requestCacheSync({ dict: true });
  }

  private act(payload: unknown): void {
    const { action, payload: more } = Object(payload) as { action?: string; payload?: { url?: string } };
    const hash = more?.url?.split('#')[1];
    if (action === 'replace' && hash !== undefined) location.replace(`#${hash}`);
  }

  /** The window darkens what is around the view for as long as the view has a dialog. */
  private tellOfDialogs(): void {
    document.addEventListener(
      'toggle',
      ({ target }) => {
        if (!(target instanceof HTMLDialogElement) || !target.open) return;
        this.postMessage({ topic: baseTopics.maskShow });
        // a dialog may leave the page with its closing, so it is listened to itself
        target.addEventListener('close', () => this.postMessage({ topic: baseTopics.maskHide }), { once: true });
      },
      true,
    );
  }
}
