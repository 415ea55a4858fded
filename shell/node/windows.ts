import { randomBytes } from 'node:crypto';
import { sleep, systemClock } from '../../base/core/common/clock';
import { Emitter } from '../../base/core/common/lifecycle';
import type { Socket } from '../../base/core/common/socket';
import type { Frame } from '../common/frames';
import type { Bus } from './bus';
import { type BrowserEvent, Chromium, type ChromiumOptions } from './chromium';
import { BusContents } from './contents';

export interface Rect {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface WindowOptions {
  /** A page of ours: "/pages/…", or another address, which then gets no bridge. */
  url: string;
  width: number;
  height: number;
  x?: number;
  y?: number;
  /** Unless false, the window is seen as soon as it exists. A hidden one is minimised. */
  show?: boolean;
  title?: string;
}

export interface PageHost {
  bus: Bus;
  /** An address that lets a window in, once. */
  admit(path: string): string;
  profile: string;
  headless: boolean;
  /** The room that windows have, as far as an earlier page has told it. */
  screen(): { width: number; height: number } | undefined;
}

/** A page of ours, in a window or in a frame: known by a key that only its address has. */
export class PageContents extends BusContents {
  readonly key = randomBytes(16).toString('hex');
  private leave: (() => void) | undefined;
  private readonly connected = new Emitter<void>();
  /** The page's document has started, for the first time or again: what it showed before is gone. */
  readonly onConnected = this.connected.event;

  constructor(
    bus: Bus,
    public url: string,
    private readonly control: { reload(): void; destroy(): void },
  ) {
    super(bus);
  }

  /** The address with the key; pages that are not ours get none. */
  get address(): string {
    if (!this.url.startsWith('/pages/')) return this.url;
    const url = new URL(this.url, 'http://page');
    url.searchParams.set('c', this.key);
    return url.pathname + url.search + url.hash;
  }

  reload(): void {
    if (this.isDestroyed) return;
    this.setLoading();
    this.control.reload();
  }

  destroy(): void {
    if (!this.isDestroyed) this.control.destroy();
    this.setDestroyed();
  }

  override setDestroyed(): void {
    this.leave?.();
    super.setDestroyed();
  }

  connect(socket: Socket): void {
    if (this.isDestroyed) return socket.close();
    const membership = this.bus.join(this.id, (frame) => void socket.send(JSON.stringify(frame)));
    this.leave = membership.leave;
    socket.onMessage((text) => membership.receive(JSON.parse(text as string) as Frame));
    socket.onClose(() => {
      if (this.leave !== membership.leave) return;
      membership.leave();
      this.setLoading();
    });
    this.connected.fire();
    this.joined();
  }

  get isConnected(): boolean {
    return this.bus.has(this.id);
  }
}

export class ShellWindow {
  readonly contents: PageContents;
  targetId: string | undefined;
  contentSize = { width: 0, height: 0 };
  isVisible: boolean;
  isFullScreen = false;
  private readonly closed = new Emitter<void>();
  private readonly resized = new Emitter<void>();
  readonly onClosed = this.closed.event;
  readonly onResized = this.resized.event;
  private readonly found = new Emitter<void>();

  constructor(
    readonly id: number,
    readonly options: WindowOptions,
    private readonly windows: Windows,
    bus: Bus,
  ) {
    this.isVisible = options.show !== false;
    this.contentSize = { width: options.width, height: options.height };
    this.contents = new PageContents(bus, options.url, {
      reload: () => void this.call('Page.reload').catch(() => this.windows.reopen(this)),
      destroy: () => this.close(),
    });
    this.contents.title = options.title ?? '';
  }

  get isDestroyed(): boolean {
    return this.contents.isDestroyed;
  }

  load(url: string): void {
    this.contents.url = url;
    void this.navigate().catch(() => this.windows.reopen(this));
  }

  show(): void {
    const isFirst = !this.isVisible;
    this.isVisible = true;
    void this.setState('normal')
      .then(() => (isFirst ? this.settle() : undefined))
      .then(() => this.focus());
  }

  hide(): void {
    this.isVisible = false;
    void this.setState('minimized');
  }

  minimize(): void {
    void this.setState('minimized');
  }

  maximize(): void {
    void this.setState('maximized');
  }

  restore(): void {
    void this.setState('normal');
  }

  async setFullScreen(on: boolean): Promise<void> {
    await this.setState(on ? 'fullscreen' : 'normal');
  }

  focus(): void {
    void this.whenFound()
      .then(() => this.windows.browser?.send('Target.activateTarget', { targetId: this.targetId }))
      .catch(() => {});
  }

  close(): void {
    if (this.targetId) this.windows.closeTarget(this.targetId);
    else this.windows.unwanted.add(this.contents.key);
    this.setClosed();
  }

  async getBounds(): Promise<Rect & { state: string }> {
    const { bounds } = await this.placement();
    const { left = 0, top = 0, width = 0, height = 0, windowState = 'normal' } = bounds;
    return { x: left, y: top, width, height, state: windowState };
  }

  async setBounds({ x, y, width, height }: Partial<Rect>): Promise<void> {
    if (width && height && this.windows.host.headless) await this.setPageSize(width, height);
    await this.place({ ...bounds({ x, y }), width, height });
  }

  setClosed(): void {
    if (this.isDestroyed) return;
    this.contents.setDestroyed();
    this.windows.forget(this);
    this.closed.fire();
    for (const emitter of [this.closed, this.resized, this.found]) emitter.dispose();
  }

  /** The page told its size; the state is the window system's to say. */
  async setSize(width: number, height: number): Promise<void> {
    this.contentSize = { width, height };
    this.isFullScreen = (await this.getBounds().catch(() => undefined))?.state === 'fullscreen';
    this.resized.fire();
  }

  setTarget(targetId: string): void {
    if (this.targetId === targetId) return;
    this.targetId = targetId;
    if (this.windows.host.headless) void this.setPageSize(this.options.width, this.options.height).catch(() => {});
    else void this.settle();
    this.found.fire();
  }

  async call(method: string, params: object = {}): Promise<unknown> {
    await this.whenFound();
    return this.windows.call(this.targetId as string, method, params);
  }

  /** Chromium opens each window like its first one. */
  private async settle(): Promise<void> {
    const { width, height } = this.options;
    if (this.isVisible) await this.place({ ...bounds(this.windows.placeOf(this.options)), width, height });
    if (this.isVisible) return;
    await this.place({ windowState: 'minimized' });
    this.windows.all.find((window) => window.isVisible)?.focus();
  }

  private async navigate(): Promise<void> {
    await this.call('Page.navigate', { url: this.windows.host.admit(this.contents.address) });
  }

  private whenFound(): Promise<void> {
    if (this.targetId) return Promise.resolve();
    return new Promise((resolve) => void this.found.event(() => resolve()));
  }

  private async setPageSize(width: number, height: number): Promise<void> {
    await this.call('Emulation.setDeviceMetricsOverride', { width, height, deviceScaleFactor: 1, mobile: false });
  }

  private async setState(windowState: string): Promise<void> {
    // a minimised window can't become a maximised one at a stroke
    if (windowState !== 'normal') await this.place({ windowState: 'normal' });
    await this.place({ windowState });
    this.isFullScreen = windowState === 'fullscreen';
  }

  private async place(bounds: object): Promise<void> {
    try {
      const { windowId } = await this.placement();
      await this.windows.browser?.send('Browser.setWindowBounds', { windowId, bounds });
    } catch {
      // closed meanwhile, or a state that this window system doesn't have
    }
  }

  private async placement() {
    await this.whenFound();
    type Placement = { windowId: number; bounds: Record<string, number> & { windowState?: string } };
    const found = await this.windows.browser?.send<Placement>('Browser.getWindowForTarget', {
      targetId: this.targetId,
    });
    if (!found) throw new Error('the window is gone');
    return found;
  }
}

function loaded(contents: PageContents): Promise<void> {
  if (!contents.isLoading) return Promise.resolve();
  return new Promise((resolve) => {
    contents.onLoaded(resolve);
    contents.onDestroyed(resolve);
  });
}

function bounds({ x, y }: { x?: number; y?: number }): { left?: number; top?: number } {
  return { left: x, top: y };
}

/** All windows of this run. Chromium starts with the first one and again when it died under the others. */
export class Windows {
  browser: Chromium | undefined;
  /** Keys of windows that were closed before Chromium had opened them. */
  readonly unwanted = new Set<string>();
  private readonly open = new Set<ShellWindow>();
  private readonly sessions = new Map<string, Promise<string>>();
  private waiting: ShellWindow[] = [];
  private lastId = 0;
  private isClosing = false;

  constructor(readonly host: PageHost) {}

  get all(): ShellWindow[] {
    return [...this.open];
  }

  /** The window is known at once and opens on the next turn, the visible ones first. */
  create(options: WindowOptions): ShellWindow {
    const window = new ShellWindow(++this.lastId, options, this, this.host.bus);
    this.open.add(window);
    this.enqueue(window);
    return window;
  }

  forget(window: ShellWindow): void {
    this.open.delete(window);
    if (window.targetId) this.sessions.delete(window.targetId);
  }

  closeTarget(targetId: string): void {
    this.browser?.send('Target.closeTarget', { targetId }).catch(() => {});
  }

  /** Its Chromium died; the page starts again in a new one. */
  reopen(window: ShellWindow): void {
    if (window.isDestroyed || this.isClosing) return;
    window.targetId = undefined;
    this.enqueue(window);
  }

  /** Speaks to one page, through a session that lives as long as the page. */
  async call(targetId: string, method: string, params: object): Promise<unknown> {
    const browser = this.browser;
    if (!browser) throw new Error('Chromium is not running');
    let session = this.sessions.get(targetId);
    if (!session) {
      session = browser
        .send<{ sessionId: string }>('Target.attachToTarget', { targetId, flatten: true })
        .then(({ sessionId }) => sessionId);
      this.sessions.set(targetId, session);
      session.catch(() => this.sessions.delete(targetId));
    }
    return browser.send(method, params, await session);
  }

  async close(patience: number): Promise<void> {
    this.isClosing = true;
    await this.browser?.close(patience);
  }

  private enqueue(window: ShellWindow): void {
    this.waiting.push(window);
    if (this.waiting.length > 1) return;
    setImmediate(() => {
      const windows = this.waiting.sort((a, b) => Number(b.isVisible) - Number(a.isVisible));
      this.waiting = [];
      void this.openAll(windows);
    });
  }

  /** A hidden one is seen for a moment before it is minimised: it comes when the visible ones have been drawn. */
  private async openAll(windows: ShellWindow[]): Promise<void> {
    const shown = windows.filter((window) => window.isVisible);
    for (const window of shown) void this.openOne(window);
    await Promise.race([Promise.all(shown.map(({ contents }) => loaded(contents))), sleep(systemClock, 3000)]);
    for (const window of windows.filter((one) => !one.isVisible)) void this.openOne(window);
  }

  private async openOne(window: ShellWindow): Promise<void> {
    if (window.isDestroyed || this.isClosing) return;
    const { width, height } = window.options;
    const { x, y } = this.placeOf(window.options);
    const url = window.contents.url.startsWith('/') ? this.host.admit(window.contents.address) : window.contents.url;
    if (!this.browser?.isRunning) {
      this.launch(this.host.headless ? undefined : { url, width, height, x, y });
      if (!this.host.headless) return;
    }
    if (this.host.headless) {
      await this.browser?.send('Target.createTarget', { url, newWindow: true, width, height }).catch(() => {});
      return;
    }
    const place = x === undefined || y === undefined ? '' : `,left=${x},top=${y}`;
    const features = `popup,noopener,width=${width},height=${height}${place}`;
    const opener = await this.someTarget();
    await this.call(opener, 'Runtime.evaluate', {
      expression: `window.open(${JSON.stringify(url)}, '_blank', ${JSON.stringify(features)})`,
      userGesture: true,
    }).catch(() => this.reopen(window));
  }

  /** In the middle of the screen, unless it was told where. */
  placeOf({ x, y, width, height }: WindowOptions): { x?: number; y?: number } {
    const screen = this.host.screen();
    if (!screen) return { x, y };
    return {
      x: x ?? Math.max(0, Math.round((screen.width - width) / 2)),
      y: y ?? Math.max(0, Math.round((screen.height - height) / 2)),
    };
  }

  private async someTarget(): Promise<string> {
    for (;;) {
      const live = this.all.find((window) => window.targetId && !window.contents.isCrashed);
      if (live?.targetId) return live.targetId;
      await new Promise((resolve) => setTimeout(resolve, 10));
    }
  }

  private launch(app: ChromiumOptions['app']): void {
    const browser = new Chromium({ profile: this.host.profile, headless: this.host.headless, app });
    this.browser = browser;
    this.sessions.clear();
    browser.onEvent((event) => this.hear(event));
    browser.onExit(() => {
      if (this.browser !== browser || this.isClosing) return;
      this.browser = undefined;
      this.sessions.clear();
      for (const window of this.all) {
        window.targetId = undefined;
        window.contents.setCrashed('browser-gone');
      }
    });
    void browser.send('Target.setDiscoverTargets', { discover: true }).catch(() => {});
  }

  private hear({ method, params }: BrowserEvent): void {
    const info = params.targetInfo as { targetId: string; type: string; url: string; title: string } | undefined;
    if (info?.type === 'page') {
      const window = this.all.find(({ contents }) => info.url.includes(contents.key));
      window?.setTarget(info.targetId);
      // until it has a title, a page is called by its address, which is nobody's business
      if (window && info.title && !info.title.includes(window.contents.key)) window.contents.title = info.title;
      const key = window ? undefined : [...this.unwanted].find((unwanted) => info.url.includes(unwanted));
      if (key && this.unwanted.delete(key)) this.closeTarget(info.targetId);
      return;
    }
    const window = this.all.find(({ targetId }) => targetId && targetId === params.targetId);
    if (method === 'Target.targetDestroyed') window?.setClosed();
    if (method === 'Target.targetCrashed') {
      window?.contents.setCrashed(String(params.status ?? 'crashed'), Number(params.errorCode));
    }
  }
}
