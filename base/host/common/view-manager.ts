import type { ContentsId, Ipc, Port } from '../../../shell/common/types';
import { Barrier, raceTimeout, Sequencer } from '../../core/common/async';
import { IPC_EVENTS, viewChannels } from '../../core/common/ipc-events';
import { safeJSONParse } from '../../core/common/json';
import { type Disposable, DisposableStore, Emitter } from '../../core/common/lifecycle';
import { processLog } from '../../core/common/process-log';
import { baseTopics, type MessengerHost, type ViewMessage, ViewMessenger } from './view-messages';

/** Distances from the window's edges. */
export interface Bounds {
  x?: number;
  y?: number;
  right?: number;
  bottom?: number;
  width?: number;
  height?: number;
}

export interface ViewOptions {
  url?: string;
  /** One view for each. */
  bizId?: string | number;
  menuId?: number | string;
  /** Of its window, when it gets one of its own. */
  title?: string;
  /** Shown at once, unless false. */
  active?: boolean;
  type?: 'view' | 'webview';
  mode?: 'current' | 'new-window';
  bounds?: Bounds;
  getBounds?(): Bounds;
  /** Its plugin's version record, which is looked up where nobody gives it. */
  metaInfo?: { id?: string | number } & Record<string, unknown>;
}

export interface ViewIds {
  viewId: ContentsId;
  webContentsId: ContentsId;
}

export type ViewStatus = 'show' | 'hide' | 'pause-show' | 'destoryed';

/** The window's end of the line to one view, and what the window knows of the view. */
export class ViewMessageChannel extends ViewMessenger {
  status: ViewStatus;

  constructor(
    host: MessengerHost,
    readonly config: ViewIds & Pick<ViewOptions, 'active' | 'bizId' | 'menuId'>,
  ) {
    if (!config.viewId) throw new Error('[vmc]必须传入 viewId 和 webContentsId 参数');
    super(host, `vmc-VEC_${config.bizId ?? config.webContentsId}`);
    this.status = config.active === false ? 'hide' : 'show';
  }

  get viewId(): ContentsId {
    return this.config.viewId;
  }

  destroy(): void {
    this.status = 'destoryed';
    this.dispose();
  }
}

export interface ManagedView {
  options: ViewOptions;
  readonly vmc: ViewMessageChannel;
  /** Loaded ahead of use: it waits for its ready event. */
  isPreload: boolean;
}

/** Pages from elsewhere, in frames that the page itself makes. They never get the terminal's bridge. */
export interface WebFrames {
  /** Resolves when the document is there. */
  create(id: string, url: string): Promise<ContentsId>;
  has(id: ContentsId): boolean;
  show(id: ContentsId, bounds: Bounds | undefined): void;
  hide(id: ContentsId): void;
  load(id: ContentsId, url: string): void;
  remove(id: ContentsId): void;
}

export interface ViewManagerHost extends MessengerHost {
  readonly ipc: Ipc;
  /** Of the window that this page is in. */
  readonly windowId: number;
  readonly isMainWindow: boolean;
  /** Whether this page is a view itself. */
  readonly isView: boolean;
  readonly webFrames: WebFrames;
}

export interface Transferred {
  code: number;
  errmsg: string;
}

const { viewMsgRequest, viewRestore, viewTransfer } = IPC_EVENTS.window;
const missing: ViewIds = { viewId: 0, webContentsId: 0 };
/** So long a server elsewhere may take to say which plugin it has. */
const META_INFO = 3000;

/**
 * The views of a window, from the side of its page. The main process owns them; this page shows, hides and removes them
 * and answers what they ask.
 */
export class ViewManager implements Disposable {
  private readonly views = new Map<ContentsId, ManagedView>();
  private readonly started = new Barrier();
  private copies = 0;
  private readonly creating = new Sequencer();
  private readonly selecting = new Sequencer();
  private readonly owned = new DisposableStore();
  /** Of views whose creation has not been answered yet. */
  private readonly earlyPorts = new Map<ContentsId, Port>();
  /** The page that each view has now. */
  private readonly pages = new Map<ContentsId, Port>();
  private readonly answers = new Map<string, (payload: unknown, view: ManagedView) => unknown>();
  private readonly messages = this.owned.add(new Emitter<{ message: ViewMessage; viewId: ContentsId }>());
  readonly onMessage = this.messages.event;
  private readonly left = this.owned.add(new Emitter<ContentsId>());
  /** The page in a view is gone, or begins anew: nothing is left of what it had asked for. */
  readonly onPageLeft = this.left.event;
  private readonly changed = this.owned.add(new Emitter<void>());
  /** Other views are on show. */
  readonly onChange = this.changed.event;
  private readonly channels: ReturnType<typeof viewChannels>;

  constructor(private readonly host: ViewManagerHost) {
    this.channels = viewChannels(host.windowId);
  }

  init(): void {
    if (this.started.isOpen()) return;
    if (this.host.isView) {
      processLog.error('[ViewManager] init error', new Error('[ViewManager][init]请勿在 BrowserView 中调用'));
      return;
    }
    this.initEvents();
    this.started.open();
  }

  /** A page that starts anew sends a new port: what comes out of it is that page's, and no other's. */
  private initEvents(): void {
    const { ipc, isMainWindow } = this.host;
    this.owned.add(
      ipc.on(viewMsgRequest, ({ senderId, ports: [port] }) => {
        const view = this.views.get(senderId);
        if (!port) return;
        this.left.fire(senderId);
        this.pages.set(senderId, port);
        port.onClose(() => {
          if (this.pages.get(senderId) === port) this.left.fire(senderId);
        });
        if (view) view.vmc.connect(port);
        else this.earlyPorts.set(senderId, port);
      }),
    );
    this.owned.add(
      ipc.on(this.channels.remove, (_event, viewId, isDestroyed) => {
        if (isDestroyed || !isMainWindow) this.forget(Number(viewId));
      }),
    );
    // whoever asked for it: this page, or the view itself
    this.owned.add(ipc.on(viewTransfer, (_event, notice) => this.setMode(notice, 'new-window')));
    this.owned.add(
      ipc.on(viewRestore, (_event, notice) => {
        const view = this.setMode(notice, 'current');
        if (view?.vmc.status === 'show') void this.show(view.vmc.viewId);
      }),
    );
  }

  /** Answers the requests of views on a topic. */
  answer(topic: string, answer: (payload: unknown, view: ManagedView) => unknown): Disposable {
    this.answers.set(topic, answer);
    return { dispose: () => void this.answers.delete(topic) };
  }

  find(viewId?: ContentsId, bizId?: string | number): ManagedView | undefined {
    const known = viewId ? this.views.get(viewId) : undefined;
    const isMeant = ({ options }: ManagedView) => bizId !== undefined && options.bizId === bizId;
    return known ?? [...this.views.values()].find(isMeant);
  }

  findShowList(): [ContentsId, ManagedView][] {
    return [...this.views].filter(([, { vmc }]) => vmc.status === 'show');
  }

  /** On show in this window, not in one of their own. */
  shownHere(): [ContentsId, ManagedView][] {
    return this.findShowList().filter(([, { options }]) => options.mode !== 'new-window');
  }

  /**
   * A view that has this `bizId` is used again; without one its plugin's own id counts. With `readyNow` one that was loaded
   * ahead of use begins.
   */
  async create(wanted: ViewOptions, recreate = false, readyNow = false): Promise<ViewIds> {
    await this.started.wait();
    const options = await this.withMetaInfo(wanted);
    return this.creating.queue(async () => {
      const given: ViewOptions = { type: 'view', ...options, active: options.active !== false };
      given.bizId ??= options.metaInfo?.id;
      given.bounds ??= options.getBounds?.();
      const known = given.bizId === undefined ? undefined : this.find(undefined, given.bizId);
      if (known && !recreate && this.isAlive(known)) return this.reuse(known, given, readyNow);
      if (known) this.remove(known.vmc.viewId);
      const ids = isForeign(given.url) ? await this.createFrame(given) : await this.createView(given);
      if (!ids.viewId) return missing;
      const vmc = new ViewMessageChannel(this.host, { ...ids, ...pick(given) });
      const view: ManagedView = { options: given, vmc, isPreload: false };
      this.views.set(ids.viewId, view);
      vmc.onMessage((message) => this.hear(message, view));
      const port = this.earlyPorts.get(ids.viewId);
      this.earlyPorts.delete(ids.viewId);
      if (port) vmc.connect(port);
      if (readyNow) await this.ready(ids.viewId);
      if (given.active) await this.show(ids.viewId, { bounds: given.bounds });
      return ids;
    });
  }

  private async withMetaInfo(options: ViewOptions): Promise<ViewOptions> {
    const { url = '', bizId, metaInfo } = options;
    if (bizId !== undefined || metaInfo || !/^(ob:\/|\/ob\/|https?:\/\/)/.test(url)) return options;
    const asked = this.host.ipc.invoke(IPC_EVENTS.plugins.metaInfo, url).catch(() => undefined);
    const found = await raceTimeout(asked, META_INFO, undefined, this.host.clock);
    return found ? { ...options, metaInfo: found as NonNullable<ViewOptions['metaInfo']> } : options;
  }

  async show(
    viewId: ContentsId,
    { focus = true, bounds }: { focus?: boolean; bounds?: Bounds } = {},
  ): Promise<boolean> {
    const view = this.views.get(viewId);
    if (!view) {
      processLog.warn('[viewManager]show. 指定的 viewId不存在', viewId);
      return false;
    }
    const { vmc } = view;
    const place = bounds ?? this.getBounds(viewId);
    if (this.host.webFrames.has(viewId)) {
      this.host.webFrames.show(viewId, place);
      vmc.status = 'show';
      return true;
    }
    return this.selecting.queue(async () => {
      if (vmc.status === 'destoryed' || vmc.status === 'pause-show') return false;
      const isShown = await this.host.ipc.invoke(this.channels.select, viewId, focus, place ?? null, true);
      if (!isShown) return false;
      // while it was being shown somebody may have paused it
      if ((vmc.status as ViewStatus) === 'pause-show' && view.options.mode !== 'new-window') {
        this.host.ipc.send(this.channels.hide, viewId);
        return false;
      }
      vmc.status = 'show';
      this.changed.fire();
      return true;
    });
  }

  /** A paused view is not shown again before its status is set. Without an id the first shown view is meant. */
  async hide(given?: ContentsId, pause = false, bizId?: string | number): Promise<boolean> {
    const [shown] = this.shownHere();
    const viewId = given || this.find(undefined, bizId)?.vmc.viewId || (bizId === undefined ? shown?.[0] : undefined);
    const vmc = viewId && this.views.get(viewId)?.vmc;
    if (!vmc) {
      processLog.warn('[viewManager][hide] 指定的 viewId 不存在', given, bizId);
      return false;
    }
    if (this.host.webFrames.has(viewId)) {
      this.host.webFrames.hide(viewId);
      vmc.status = 'hide';
      return true;
    }
    if (pause) vmc.status = 'pause-show';
    return this.selecting.queue(() => {
      if (vmc.status === 'destoryed') return false;
      // in a window of its own it is in nobody's way
      if (this.views.get(viewId)?.options.mode !== 'new-window') this.host.ipc.send(this.channels.hide, viewId);
      if (!pause) vmc.status = 'hide';
      this.changed.fire();
      return true;
    });
  }

  remove(viewId: ContentsId, destroy = true): void {
    const { ipc, webFrames } = this.host;
    if (webFrames.has(viewId)) webFrames.remove(viewId);
    else if (destroy) ipc.send(this.channels.remove, viewId);
    this.forget(viewId);
  }

  /** Tells a view that was loaded ahead of use to begin. */
  async ready(viewId: ContentsId): Promise<void> {
    const view = this.views.get(viewId);
    if (view) view.isPreload = false;
    await this.host.ipc.invoke(this.channels.sendReadyEvent, viewId);
  }

  setStatus(status: ViewStatus, viewId?: ContentsId, bizId?: string | number): void {
    const view = this.find(viewId, bizId);
    if (view) view.vmc.status = status;
  }

  /** To one view, or to all. */
  postMessage(message: { topic: string; payload?: unknown }, viewId?: ContentsId): void {
    for (const [id, { vmc }] of this.views) if (!viewId || id === viewId) vmc.postMessage(message);
  }

  getBounds(viewId: ContentsId): Bounds | undefined {
    const { options } = this.views.get(viewId) ?? {};
    return options?.getBounds?.() ?? options?.bounds;
  }

  /** Moves a view into a window of its own, where its page starts anew. Resolves when it has come back. */
  async transfer(request: { viewId?: ContentsId; bizId?: string | number; bounds?: Bounds }): Promise<Transferred> {
    const { ipc, isView } = this.host;
    const viewId = request.viewId ?? this.find(undefined, request.bizId)?.vmc.viewId ?? (isView ? ipc.id : 0);
    if (!viewId) {
      processLog.warn('[view][transfer]未指定 viewId');
      return { code: -1, errmsg: '未指定 viewId' };
    }
    const moved = (await ipc.invoke(viewTransfer, { ...request, viewId })) as Transferred;
    if (moved.code) return moved;
    return new Promise((resolve) => {
      const back = this.owned.add(
        ipc.on(viewRestore, (_event, notice) => {
          if (viewIn(notice) !== viewId) return;
          back.dispose();
          resolve({ code: 0, errmsg: 'restore' });
        }),
      );
    });
  }

  /** Opens the page of a view once more, in a window of its own. */
  async copy(viewId: ContentsId): Promise<ViewIds> {
    const view = this.views.get(viewId);
    if (!view) return missing;
    const { bizId, url, menuId, title } = view.options;
    const own = { bizId: `${bizId}_copy_${++this.copies}`, mode: 'new-window', active: false } as const;
    return this.create({ url, menuId, title, ...own });
  }

  /** The room for views has changed. */
  async place(): Promise<void> {
    for (const [viewId] of this.shownHere()) await this.show(viewId, { focus: false });
  }

  /** After the window's size on the screen has changed. */
  zoom(): void {
    const [shown] = this.shownHere();
    if (shown) this.host.ipc.send(this.channels.zoom, shown[0]);
  }

  dispose(): void {
    for (const { vmc } of this.views.values()) vmc.destroy();
    this.views.clear();
    this.owned.dispose();
  }

  private setMode(notice: unknown, mode: ViewOptions['mode']): ManagedView | undefined {
    const view = this.views.get(viewIn(notice));
    if (view) view.options = { ...view.options, mode };
    this.changed.fire();
    return view;
  }

  private isAlive({ vmc }: ManagedView): boolean {
    return vmc.status !== 'destoryed';
  }

  private async reuse(view: ManagedView, given: ViewOptions, readyNow: boolean): Promise<ViewIds> {
    const { viewId, webContentsId } = view.vmc.config;
    const before = view.options.url;
    processLog.info(`[ViewManager]create bizId=${given.bizId} 的 view 已存在`);
    const isFrame = this.host.webFrames.has(viewId);
    const { url = before } = given;
    view.options = { ...view.options, ...given, url };
    if (url && url !== before) {
      const [page, oldPage] = [url, before].map((address) => address?.split('#')[0]);
      const action = { action: 'replace', payload: { url } };
      if (isFrame) this.host.webFrames.load(viewId, url);
      else if (page === oldPage) view.vmc.postMessage({ topic: baseTopics.doAction, payload: action });
      else await this.host.ipc.invoke(this.channels.doAction, viewId, action);
    }
    if (given.active) await this.show(viewId, { bounds: given.bounds });
    if (readyNow && !isFrame) await this.ready(viewId);
    return { viewId, webContentsId };
  }

  private async createFrame({ url = '', bizId }: ViewOptions): Promise<ViewIds> {
    const id = await this.host.webFrames.create(String(bizId ?? ''), url);
    return { viewId: id, webContentsId: id };
  }

  private async createView(given: ViewOptions): Promise<ViewIds> {
    const { getBounds: _, metaInfo: _info, ...options } = given;
    // it is shown by `show`, when this page knows it
    const made = await this.host.ipc.invoke(this.channels.create, { url: 'placeholder', ...options, active: false });
    return (made as ViewIds | undefined) ?? missing;
  }

  private hear(message: ViewMessage, view: ManagedView): void {
    this.messages.fire({ message, viewId: view.vmc.viewId });
    if (message.type === 'res') return;
    const answer = this.answers.get(message.topic);
    if (!answer) return processLog.info(`[viewManager][onviewMessage]no match topic: ${message.topic}`);
    const payload = (async () => answer(message.payload, view))();
    // without an id nobody waits for an answer
    (message.uid ? view.vmc.reply(message, payload) : payload).catch((error: unknown) => {
      processLog.error('[viewManager] a request of a view was not answered', message.topic, error);
    });
  }

  private forget(viewId: ContentsId): void {
    this.views.get(viewId)?.vmc.destroy();
    this.views.delete(viewId);
    this.pages.delete(viewId);
    this.left.fire(viewId);
  }
}

/** The notice is a record, or its JSON text. */
function viewIn(notice: unknown): ContentsId {
  const { viewId } = Object(typeof notice === 'string' ? safeJSONParse(notice) : notice) as { viewId?: unknown };
  return Number(viewId);
}

function isForeign(url = ''): boolean {
  return /^https?:\/\//.test(url);
}

function pick({ active, bizId, menuId }: ViewOptions) {
  return { active, bizId, menuId };
}
