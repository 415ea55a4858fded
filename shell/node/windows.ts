import { sleep, systemClock } from '../../base/core/common/clock';
import { Emitter } from '../../base/core/common/lifecycle';
import { isOwnOrigin } from '../common/hosts';
import { type Beginning, startBrowser, windowAddress } from './beginning';
import type { Bus } from './bus';
import { answerFetch, askBeforeFetch, type CachedFile, requestPaused } from './cached-files';
import { type BrowserEvent, type Chromium, openInRunning } from './chromium';
import { BROWSER_GONE } from './contents';
import type { PageContents } from './page-contents';
import { type Place, placeOn } from './profile';
import { ShellWindow, type WindowOptions } from './window';

export interface PageHost {
  bus: Bus;
  origin(): string;
  /** What makes a browser one of ours. It gets that over the control pipe: no command line lets anyone in. */
  pass(): object;
  profile: string;
  headless: boolean;
  /** A browser that was started before there were windows. */
  begun?: Beginning['begun'];
  /** Without a display: tells people where the window can be seen, instead of opening it. */
  offer?(window: ShellWindow): void;
  /** Chromium can't be started: no window will ever be seen. */
  fail(error: unknown): void;
  /** Where files of other servers are kept on this machine. */
  cachedFile?: CachedFile;
  /** A script for every document that a window shows. */
  guard: string;
  /** The room that windows have, as far as an earlier page has told it. */
  screen(): { width: number; height: number } | undefined;
  /** The page of ours that has this address. */
  pageAt(url: string): PageContents | undefined;
}

const longestLoad = 10_000;

interface TargetInfo {
  targetId: string;
  type: string;
  url: string;
  title: string;
  /** The page that opened it may write into it: the terminal opens none of its own like that. */
  canAccessOpener?: boolean;
}

/** How often a window without an address is looked at, and for how long it may be on its way to one. */
const LOOK = 1000;
const LONGEST_WAY = 60;
const FIRST_LOOK = 50;
/** What is only looked at: nobody types into it. */
const PASSIVE = /^(application\/pdf|image\/(?!svg)|audio\/|video\/|text\/(plain|csv)$)/;

/** All windows of this run. Chromium starts with the first one and again when it died under the others. */
export class Windows {
  browser: Chromium | undefined;
  private readonly open = new Set<ShellWindow>();
  private readonly sessions = new Map<string, Promise<string>>();
  /** The views' pages, by their targets. */
  private readonly frames = new Map<string, PageContents>();
  private readonly strays = new Emitter<string>();
  /** A page wanted to open a window of its own on a web address. It was closed again. */
  readonly onStray = this.strays.event;
  private readonly failures = new Emitter<string>();
  /** A page, or a site in a frame, could not be loaded. */
  readonly onLoadFailed = this.failures.event;
  /** Windows that sites have opened. They are told of more than once. */
  private readonly turnedAway = new Set<string>();
  private readonly onTheirWay = new Set<string>();
  private waiting: ShellWindow[] = [];
  private lastId = 0;
  isClosing = false;
  /** The browser has said something: it runs, and doesn't wait for an older one to end. */
  private isAlive = false;

  private begun: Beginning['begun'];

  constructor(readonly host: PageHost) {
    this.begun = host.begun;
  }

  get all(): ShellWindow[] {
    return [...this.open];
  }

  /** The window is known at once and opens on the next turn, the visible ones first. */
  create(options: WindowOptions): ShellWindow {
    // not sooner: it may show its page by now, and one that belongs to no window is closed
    if (!this.lastId && this.begun) this.follow(this.begun.browser);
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
    window.isOpened = false;
    this.enqueue(window);
  }

  async call(targetId: string, method: string, params: object): Promise<unknown> {
    return this.browser?.send(method, params, await this.sessionOf(targetId));
  }

  async close(patience: number): Promise<void> {
    this.isClosing = true;
    await this.browser?.close(patience);
  }

  /** One that is not shown yet stays out of people's way. */
  placeOf({ options, isVisible }: ShellWindow): Place {
    // unseen, it has whatever size it is given
    const screen = this.host.headless ? undefined : this.host.screen();
    const place = placeOn(screen, options);
    return screen && !isVisible ? { ...place, x: screen.width, y: screen.height } : place;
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

  private openOne(window: ShellWindow): Promise<void> {
    return this.tryToOpen(window).catch((error) => this.host.fail(error));
  }

  private async tryToOpen(window: ShellWindow): Promise<void> {
    if (window.isDestroyed || this.isClosing) return;
    if (this.host.offer) return this.host.offer(window);
    const { x, y, ...size } = this.placeOf(window);
    const { width, height } = window.isVisible ? size : { width: 1, height: 1 };
    const url = this.addressOf(window);
    window.isOpened = true;
    const isOnItsWay = this.begun?.url === url;
    this.begun = undefined;
    if (!this.browser?.isRunning) {
      this.follow(startBrowser(this.host, url, { x, y, width, height }));
      if (!this.host.headless) return;
    } else if (isOnItsWay && !this.host.headless) return;
    if (this.host.headless) {
      await this.browser?.send('Target.createTarget', { url, newWindow: true, width, height }).catch(() => {});
      return;
    }
    const opener = await this.openerFor(window);
    if (!opener) return openInRunning(this.host.profile, url);
    const place = x === undefined || y === undefined ? '' : `,left=${x},top=${y}`;
    const features = `popup,noopener,width=${width},height=${height}${place}`;
    await this.call(opener, 'Runtime.evaluate', {
      expression: `window.open(${JSON.stringify(url)}, '_blank', ${JSON.stringify(features)})`,
      userGesture: true,
    }).catch(() => this.reopen(window));
    // it has taken the keys from the window where somebody types
    if (!window.isVisible) this.all.find(({ isVisible }) => isVisible)?.focus();
  }

  /** Makes the running browser one that the pages are shown to, and that asks no questions for them. */
  async letIn(): Promise<void> {
    const paste = { permission: { name: 'clipboard-read' }, setting: 'granted', origin: this.host.origin() };
    this.browser?.send('Browser.setPermission', paste).catch(() => {});
    await this.browser?.send('Storage.setCookies', { cookies: [this.host.pass()] });
  }

  private addressOf(window: ShellWindow): string {
    return windowAddress(this.host.origin(), window.id);
  }

  /** A page that can open the window; none when all have crashed or take too long to load. */
  private async openerFor(window: ShellWindow): Promise<string | undefined> {
    let end = systemClock.passed() + longestLoad;
    while (systemClock.passed() < end) {
      // a second start meanwhile would take it for one that hangs, and end it
      if (!this.isAlive) end = systemClock.passed() + longestLoad;
      const live = this.all.filter((one) => one !== window && one.isOpened && !one.contents.isCrashed);
      const found = live.find(({ targetId, contents }) => targetId && !contents.isLoading);
      if (found || !live.length) return found?.targetId;
      await sleep(systemClock, 10);
    }
    return undefined;
  }

  private follow(browser: Chromium): void {
    this.browser = browser;
    this.sessions.clear();
    this.isAlive = false;
    browser.onEvent((event) => {
      this.isAlive = true;
      this.hear(event);
    });
    browser.onExit((error) => {
      if (this.browser !== browser || this.isClosing) return;
      if (!this.isAlive) return this.host.fail(error);
      this.browser = undefined;
      this.sessions.clear();
      this.frames.clear();
      for (const window of this.all) {
        window.targetId = undefined;
        window.contents.setCrashed(BROWSER_GONE);
      }
    });
    void browser.send('Target.setDiscoverTargets', { discover: true }).catch(() => {});
    // most often it is there before the first page asks
    void this.letIn().catch(() => {});
  }

  private hear(event: BrowserEvent): void {
    const { method, params, sessionId } = event;
    if (method === requestPaused && this.browser && this.host.cachedFile) {
      return void answerFetch(this.browser, event, this.host.cachedFile);
    }
    const info = params.targetInfo as TargetInfo | undefined;
    if (method === 'Target.attachedToTarget') {
      // a frame of another site, which waits for this
      if (info?.type === 'iframe') this.guard(String(params.sessionId));
      return;
    }
    if (info?.type === 'page') return this.hearOfPage(info);
    if (info?.type === 'iframe') return this.hearOfFrame(info);
    const targetId = String(params.targetId);
    const window = this.all.find((one) => one.targetId === targetId);
    if (method === 'Target.targetDestroyed') {
      window?.setClosed();
      this.frames.delete(targetId);
      this.turnedAway.delete(targetId);
      this.onTheirWay.delete(targetId);
    }
    if (method === 'Target.targetCrashed') {
      const contents = window?.contents ?? this.frames.get(targetId);
      contents?.setCrashed(String(params.status ?? 'crashed'), Number(params.errorCode));
    }
    if (method === 'Page.frameNavigated') {
      const { unreachableUrl } = Object(params.frame) as { unreachableUrl?: string };
      if (unreachableUrl) this.failures.fire(unreachableUrl);
    }
    if (method === 'Page.javascriptDialogOpening') {
      if (params.type === 'beforeunload') void this.windowOf(sessionId).then((one) => one?.hearBeforeUnload());
      // nobody would ever answer it
      else if (!params.hasBrowserHandler)
        void this.browser?.send('Page.handleJavaScriptDialog', { accept: false }, sessionId);
    }
  }

  /** Views have processes of their own, which may crash alone. */
  private hearOfFrame({ targetId, url }: TargetInfo): void {
    const contents = URL.canParse(url) ? this.host.pageAt(url) : undefined;
    if (contents) this.frames.set(targetId, contents);
  }

  private hearOfPage({ targetId, url, title, canAccessOpener }: TargetInfo): void {
    // only while it has no page: anybody may open another one on its address
    const isNew = (one: ShellWindow) =>
      !one.targetId && (url.includes(one.contents.key) || url.split('?')[0] === this.addressOf(one));
    const window = this.all.find((one) => one.targetId === targetId) ?? this.all.find(isNew);
    if (window) {
      if (window.targetId !== targetId) this.watch(window, targetId);
      // until it has a title, a page is called by its address, which is nobody's business
      if (title && !title.includes(window.contents.key)) window.contents.title = title;
      return;
    }
    const isOurs = URL.canParse(url) && isOwnOrigin(new URL(url).origin, this.host.origin());
    const isWeb = /^https?:/.test(url) && !isOurs;
    // closed before it had opened, or a browser's window: neither belongs to the terminal
    if (isOurs || isWeb || url.startsWith('chrome://new')) this.closeTarget(targetId);
    if (isWeb && !this.turnedAway.has(targetId)) this.strays.fire(url);
    if (isWeb) this.turnedAway.add(targetId);
    else if (url.startsWith('blob:')) {
      this.onTheirWay.delete(targetId);
      void this.watchMade(targetId);
    } else if (canAccessOpener && !this.onTheirWay.has(targetId)) void this.watchEmpty(targetId);
  }

  /** Many sites open an empty window and send it somewhere. One could as well write into it what looks like the terminal. */
  private async watchEmpty(targetId: string): Promise<void> {
    this.onTheirWay.add(targetId);
    for (let looks = 0; looks < LONGEST_WAY; looks++) {
      await sleep(systemClock, LOOK);
      if (!this.onTheirWay.has(targetId) || this.turnedAway.has(targetId)) return;
      const expression = 'Boolean(document.body?.childNodes.length)';
      const look = this.call(targetId, 'Runtime.evaluate', { expression });
      const { result } = (await look.catch(() => ({}))) as { result?: { value?: unknown } };
      // it has arrived meanwhile, and somebody else looks at what it shows
      if (!this.onTheirWay.has(targetId)) return;
      if (result?.value) break;
    }
    this.closeTarget(targetId);
  }

  /** Sites show reports and pictures of their own making in windows. A document that they make could look like the terminal. */
  private async watchMade(targetId: string): Promise<void> {
    for (let looks = 0; looks < LONGEST_WAY; looks++) {
      const look = this.call(targetId, 'Page.getResourceTree', {});
      const { frameTree } = (await look.catch(() => ({}))) as { frameTree?: { frame: Record<string, string> } };
      const { url = '', mimeType = '' } = frameTree?.frame ?? {};
      if (!frameTree || (url.startsWith('blob:') && !PASSIVE.test(mimeType))) break;
      if (url.startsWith('blob:')) return;
      await sleep(systemClock, FIRST_LOOK);
    }
    this.closeTarget(targetId);
  }

  private watch(window: ShellWindow, targetId: string): void {
    window.setTarget(targetId);
    window.paintDark();
    void this.sessionOf(targetId).then(
      (session) => this.guard(session),
      () => {},
    );
  }

  /** One page is spoken to through a session that lives as long as the page. */
  private sessionOf(targetId: string): Promise<string> {
    const known = this.sessions.get(targetId);
    if (known) return known;
    if (!this.browser) return Promise.reject(new Error('Chromium is not running'));
    const session = this.browser
      .send<{ sessionId: string }>('Target.attachToTarget', { targetId, flatten: true })
      .then(({ sessionId }) => sessionId);
    this.sessions.set(targetId, session);
    session.catch(() => this.sessions.delete(targetId));
    return session;
  }

  private guard(sessionId: string): void {
    const send = (method: string, params: object) => void this.browser?.send(method, params, sessionId).catch(() => {});
    send('Page.enable', {});
    send('Page.addScriptToEvaluateOnNewDocument', { source: this.host.guard, runImmediately: true });
    const frames = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter: [{ type: 'iframe' }] };
    send('Target.setAutoAttach', frames);
    if (this.host.cachedFile) send('Fetch.enable', askBeforeFetch);
    send('Runtime.runIfWaitingForDebugger', {});
  }

  private async windowOf(sessionId: string | undefined): Promise<ShellWindow | undefined> {
    for (const [targetId, session] of this.sessions) {
      if ((await session.catch(() => undefined)) === sessionId)
        return this.all.find((window) => window.targetId === targetId);
    }
    return undefined;
  }
}

function loaded(contents: PageContents): Promise<void> {
  if (!contents.isLoading) return Promise.resolve();
  return new Promise((resolve) => {
    contents.onLoaded(resolve);
    contents.onDestroyed(resolve);
  });
}
