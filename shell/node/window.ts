import { raceTimeout } from '../../base/core/common/async';
import { sleep, systemClock } from '../../base/core/common/clock';
import { Emitter } from '../../base/core/common/lifecycle';
import type { Bus } from './bus';
import { PageContents } from './page-contents';
import type { Windows } from './windows';

export interface Rect {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface WindowOptions {
  /** A page of ours: "/pages/…". */
  url: string;
  width: number;
  height: number;
  x?: number;
  y?: number;
  /** Unless false, the window is seen as soon as it exists. A hidden one is minimised. */
  show?: boolean;
  /** It fills the screen when it is first seen. */
  maximized?: boolean;
  title?: string;
}

/** Chromium asks before it closes a page only if the page wants that. A page may load itself anew without a question. */
const holdOpen = `{
  let isReload = false;
  navigation.addEventListener('navigate', (event) => { isReload = event.navigationType === 'reload'; });
  addEventListener('beforeunload', (event) => { if (!isReload) event.preventDefault(); });
}`;

/** Milliseconds between two looks at where a window is, and how many it has to be there in a row. */
const LOOK = 50;
const STAYS = 6;
const LONGEST_MOVE = 3000;
const FRAME = 40;

export class ShellWindow {
  readonly contents: PageContents;
  targetId: string | undefined;
  /** Chromium was told to open it. */
  isOpened = false;
  contentSize = { width: 0, height: 0 };
  isVisible: boolean;
  isFullScreen = false;
  isMaximized: boolean;
  private tools: string | undefined;
  private closeAsked: (() => void) | undefined;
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
    this.isMaximized = options.maximized === true;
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

  /** One that is seen already stays as large as it is. */
  show(): void {
    const { isVisible, isMaximized } = this;
    this.isVisible = true;
    void this.state()
      .then((state) => (state === 'minimized' ? this.setState('normal') : undefined))
      .then(() => (isVisible ? undefined : this.comeOut(isMaximized)))
      .then(() => this.focus());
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
    if (on || (await this.state()) === 'fullscreen') await this.setState(on ? 'fullscreen' : 'normal');
    this.isFullScreen = on;
  }

  focus(): void {
    void this.whenFound()
      .then(() => this.windows.browser?.send('Target.activateTarget', { targetId: this.targetId }))
      .catch(() => {});
  }

  /** The browser's tools, for people who look for a fault in the page. */
  async toggleDevTools(): Promise<void> {
    const { browser } = this.windows;
    const isClosed = await browser?.send('Target.closeTarget', { targetId: this.tools }).then(
      () => true,
      () => false,
    );
    if (isClosed) this.tools = undefined;
    else
      this.tools = (
        await browser?.send<{ targetId: string }>('Target.openDevTools', { targetId: this.targetId })
      )?.targetId;
  }

  /** From now on the system's own ways to close the window ask instead. `close` closes it. */
  askBeforeClose(asked: () => void): void {
    // there is nothing to close it with
    if (this.windows.host.headless) return;
    this.closeAsked = asked;
    // a page that nobody has touched would be closed without a question
    const touched = { expression: holdOpen, userGesture: true };
    this.contents.onLoaded(() => void this.call('Runtime.evaluate', touched).catch(() => {}));
  }

  /** Chromium asks whether the page may go. */
  hearBeforeUnload(): void {
    // it goes to start anew, or with all others
    const accept = this.contents.isLoading || this.windows.isClosing || !this.closeAsked;
    void this.call('Page.handleJavaScriptDialog', { accept }).catch(() => {});
    if (!accept) this.closeAsked?.();
  }

  close(): void {
    if (this.targetId) this.windows.closeTarget(this.targetId);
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
    const state = await this.state();
    this.isFullScreen = state === 'fullscreen';
    // until it is seen it keeps what it was made with
    if (this.isVisible) this.isMaximized = state === 'maximized';
    this.resized.fire();
  }

  setTarget(targetId: string): void {
    if (this.targetId === targetId) return;
    this.targetId = targetId;
    if (this.windows.host.headless) void this.setPageSize(this.options.width, this.options.height).catch(() => {});
    else void this.settle();
    this.found.fire();
  }

  /** Chromium opens each window like its first one. */
  async settle(): Promise<void> {
    await this.takePlace();
    if (this.isVisible) return this.isMaximized ? this.place({ windowState: 'maximized' }) : undefined;
    return this.goAway();
  }

  /** Who is still taking the window in, Chromium or its manager, may miss that it shall go: it is away when it stays away. */
  private async goAway(): Promise<void> {
    const end = systemClock.passed() + LONGEST_MOVE;
    let isNew = true;
    for (let stays = 0; stays < STAYS && systemClock.passed() < end; stays++) {
      const found = await this.placement().catch(() => undefined);
      const isAway = found?.bounds.windowState === 'minimized';
      // as it came it took the keys; where nothing can be minimised, people may be at work in another program by now
      const hasKeys = !isAway && (isNew || (await this.hasKeys()));
      // somebody wants to see it by now
      if (this.isVisible || this.isDestroyed) return;
      if (!isAway) {
        isNew = false;
        stays = -1;
        if (found) await this.placeAt(found.windowId, { windowState: 'minimized' });
        if (hasKeys) this.windows.all.find((window) => window.isVisible)?.focus();
      }
      await sleep(systemClock, LOOK);
    }
  }

  private async hasKeys(): Promise<boolean> {
    const look = this.call('Runtime.evaluate', { expression: 'document.hasFocus()' }).catch(() => undefined);
    const { result } = Object(await raceTimeout(look, LOOK)) as { result?: { value?: unknown } };
    return result?.value === true;
  }

  /**
   * From where it was out of people's way; where the screen has no room for it, it fills that. Chromium says at once that the window is where it was told to be, but a window
   * manager that is still restoring it puts it back: it is there when it stays there.
   */
  private async comeOut(isMaximized: boolean): Promise<void> {
    const end = systemClock.passed() + LONGEST_MOVE;
    await this.takePlace();
    for (let stays = 0; stays < STAYS && systemClock.passed() < end && !this.isDestroyed; stays++) {
      await sleep(systemClock, LOOK);
      if (await this.isInPlace()) continue;
      stays = -1;
      await this.takePlace();
    }
    const { width, height } = this.windows.placeOf(this);
    const isCut = width < this.options.width || height < this.options.height;
    if (isMaximized || isCut) await this.place({ windowState: 'maximized' });
  }

  private async takePlace(): Promise<void> {
    const { x, y, width, height } = this.windows.placeOf(this);
    await this.place({ left: x, top: y, width, height });
  }

  /** Its frame is the window manager's. */
  private async isInPlace(): Promise<boolean> {
    const wanted = this.windows.placeOf(this);
    const found = await this.getBounds().catch(() => undefined);
    if (found?.state !== 'normal') return true;
    const isNear = (side: keyof Rect) => Math.abs(found[side] - (wanted[side] ?? found[side])) <= FRAME;
    return (['x', 'y', 'width', 'height'] as const).every(isNear);
  }

  /** What is seen before the page has drawn itself. */
  paintDark(): void {
    void this.call('Emulation.setDefaultBackgroundColorOverride', { color: { r: 13, g: 15, b: 20, a: 1 } }).catch(
      () => {},
    );
  }

  async call(method: string, params: object = {}): Promise<unknown> {
    await this.whenFound();
    return this.windows.call(this.targetId as string, method, params);
  }

  private whenFound(): Promise<void> {
    if (this.targetId) return Promise.resolve();
    if (this.windows.host.offer) return Promise.reject(new Error('The window is in a browser of its own'));
    return new Promise((resolve) => void this.found.event(() => resolve()));
  }

  private async setPageSize(width: number, height: number): Promise<void> {
    await this.call('Emulation.setDeviceMetricsOverride', { width, height, deviceScaleFactor: 1, mobile: false });
  }

  private async setState(wanted: string): Promise<void> {
    const state = await this.state();
    if (state === wanted) return;
    // from there it comes back first, and is as large as it was before: Chromium remembers
    const isAway = state === 'minimized' || state === 'fullscreen';
    if (isAway) await this.place({ windowState: 'normal' });
    if (wanted !== 'normal' || !isAway) await this.place({ windowState: wanted });
  }

  private async state(): Promise<string | undefined> {
    return (await this.getBounds().catch(() => undefined))?.state;
  }

  private async place(bounds: object): Promise<void> {
    const found = await this.placement().catch(() => undefined);
    if (found) await this.placeAt(found.windowId, bounds);
  }

  private async placeAt(windowId: number, bounds: object): Promise<void> {
    try {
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

function bounds({ x, y }: { x?: number; y?: number }): { left?: number; top?: number } {
  return { left: x, top: y };
}
