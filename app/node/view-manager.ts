/*
 * Keeps the views that lie over one window's page and drives them with commands sent to that page.
 * A request goes through create, which finds or makes the view in take and puts it into the page
 * with attach, or into a window of its own with moveOut; select shows it once its page has loaded
 * or the wait is over. A view belongs to one manager's map, while its host is the manager whose
 * window draws it, and commands go to the host. Creations and refits share one spaced queue,
 * selections wait in another.
 */
import { fitView, type ViewBounds } from '../../app/common/view-bounds';
import { Sequencer } from '../../base/core/common/async';
import type { Clock } from '../../base/core/common/clock';
import { IPC_EVENTS, VIEW_CREATED, viewChannels } from '../../base/core/common/ipc-events';
import { type Disposable, DisposableStore, Emitter } from '../../base/core/common/lifecycle';
import { processLog } from '../../base/core/common/process-log';
import type { ContentsId } from '../../shell/common/types';
import { type ViewCommand, viewCommand } from '../../shell/common/view';
import type { PageContents } from '../../shell/node/page-contents';
import type { Shell } from '../../shell/node/shell';
import type { ShellWindow } from '../../shell/node/window';
import { formatAppUrl } from './app-urls';

export interface ViewOptions {
  url?: string;
  viewId?: ContentsId;
  /**
   * Compared strictly, so 7 does not find '7'; a falsy one is not searched for.
   */
  bizId?: string | number;
  /** The menu of the user that it serves. */
  menuId?: string | number;
  mode?: 'current' | 'new-window';
  active?: boolean;
  bounds?: ViewBounds;
  incognito?: boolean;
  title?: string;
}

/** One embedded view. Its number is that of its contents. */
export interface ManagedView {
  readonly id: ContentsId;
  readonly contents: PageContents;
  options: ViewOptions;
  bounds: ViewBounds;
  /**
   * Set back to the host's zoomFactor by each show; a factor given to zoom lasts until then.
   */
  zoom: number;
  isShown: boolean;
  /** Its page is in its window. */
  isAttached: boolean;
  /** In whose window it is seen: a view in a window of its own still belongs to its manager. */
  manager: BrowserViewManager;
  /**
   * Commands about the view go to this window's page. It differs from manager while the view is in
   * another window.
   */
  host: BrowserViewManager;
  /** Closes the window of its own that it is in. */
  comeBack?: () => void;
}

/** What all windows together know: where a view is, and how it gets a window of its own. */
export interface ViewRegistry {
  managers(): BrowserViewManager[];
  /** Crashes of its page are told to the user. */
  guard(view: ManagedView): void;
  transfer(view: ManagedView): { host: BrowserViewManager; onClosed(listener: () => void): Disposable };
}

const spacing = 50;
const longestLoad = 3000;
const noInsets: ViewBounds = { x: 0, y: 0, right: 0, bottom: 0 };

export class BrowserViewManager implements Disposable {
  readonly views = new Map<ContentsId, ManagedView>();
  /**
   * 0 and null both find no view as long as no contents has the number 0, since Number(null) is 0.
   * remove leaves this as it is; selected then finds nothing in the map.
   */
  selectedId: ContentsId | null = 0;
  bounds: ViewBounds = noInsets;
  /** Everything over this window's page is enlarged by this. */
  zoomFactor = 1;
  /**
   * select runs on this one, so views are shown in the order asked for even if a later one loads
   * first. Creations and refits go through the other.
   */
  private readonly createSequencer = new Sequencer();
  private readonly selectThrottler = new Sequencer();
  /**
   * Minus infinity makes the first pause negative, so the first task runs at once.
   */
  private lastTask = Number.NEGATIVE_INFINITY;
  private fitting: Disposable | undefined;
  private readonly owned = new DisposableStore();
  private readonly removed = this.owned.add(new Emitter<ContentsId>());
  private readonly activated = this.owned.add(new Emitter<ContentsId>());
  readonly onRemoved = this.removed.event;
  readonly onActivated = this.activated.event;

  constructor(
    private readonly shell: Shell,
    private readonly clock: Clock,
    readonly window: ShellWindow,
    private readonly registry: ViewRegistry,
    readonly options: { bizId?: string | number; incognito?: boolean } = {},
  ) {
    this.answerPage();
    this.owned.add(window.onResized(() => this.fixBounds()));
    this.owned.add(window.contents.onConnected(() => this.restore()));
  }

  find(id: unknown, bizId?: unknown): ManagedView | undefined {
    // Number lets '101' find 101; undefined becomes NaN, which is no key here, and the search goes
    // on by bizId.
    const known = this.views.get(Number(id));
    return known ?? (bizId ? this.getAll().find((view) => view.options.bizId === bizId) : undefined);
  }

  /** Looks in this window, then in every other. */
  findView(id: unknown, focus = false): ManagedView | undefined {
    const view =
      this.find(id) ??
      this.registry
        .managers()
        .map((manager) => manager.find(id))
        .find(Boolean);
    if (view && focus) view.host.window.focus();
    return view;
  }

  getAll(): ManagedView[] {
    // A copy, so views may leave the map while a caller loops.
    return [...this.views.values()];
  }

  selected(): ManagedView | undefined {
    return this.find(this.selectedId);
  }

  broadcast(channel: string, args: unknown[], filter: (contents: PageContents) => boolean = () => true): void {
    for (const { contents } of this.getAll()) if (filter(contents)) contents.send(channel, ...args);
  }

  async create(given: ViewOptions, fromMain = false, notify = true): Promise<ManagedView | undefined> {
    if (this.window.isDestroyed || (!given.url && !given.viewId)) return undefined;
    return this.spaced(async () => {
      const options: ViewOptions = { mode: 'current', incognito: this.options.incognito, ...given };
      const view = this.take(options);
      if (options.mode === 'new-window') {
        this.moveOut(view, () => {
          // The view ends with its window. remove does it all if the view is still in the map;
          // otherwise the notice and the destruction follow here.
          if (this.remove(view.id)) return;
          this.tellRemoved(view.id, true);
          view.contents.destroy();
        });
      } else {
        // one that is here already goes on with what it does
        if (view.host !== this || !view.isAttached) {
          view.comeBack?.();
          view.host = this;
          this.attach(view);
        }
        // Not awaited: select can wait three seconds for the page, and the queue of creations
        // would stand still meanwhile.
        if (options.active) void this.select(view.id, true, options.bounds);
      }
      if (notify) this.window.contents.send(VIEW_CREATED, view.id, view.options, fromMain);
      return view;
    });
  }

  /** Gives a view a window of its own until that is closed. Then it comes back here; its page starts anew each time. */
  transfer(id: unknown): { code: number; errmsg: string } {
    const view = this.find(id);
    if (!view) return { code: -1, errmsg: `[id: ${id}]指定的 viewId 不存在或不支持新窗口打开` };
    if (view.host !== this) return { code: -2, errmsg: '当前已在独立窗口中打开' };
    // Kept because moveOut sets the view's bounds to noInsets.
    const { bounds } = view;
    this.window.contents.send(IPC_EVENTS.window.viewTransfer, { viewId: view.id });
    this.moveOut(view, () => {
      if (!this.views.has(view.id) || this.window.isDestroyed) return;
      view.bounds = bounds;
      view.host = this;
      this.attach(view);
      this.window.contents.send(IPC_EVENTS.window.viewRestore, { viewId: view.id });
    });
    return { code: 0, errmsg: '' };
  }

  /** Answers one view a record, in the same order. */
  async mutiCreate(list: unknown): Promise<ContentsId[]> {
    if (!Array.isArray(list)) return [];
    // create queues in the order of the calls and Promise.all keeps that order; a record that
    // yields no view leaves a 0 in its place.
    const views = await Promise.all(list.map((options) => this.create(record(options), false, false)));
    return views.map((view) => view?.id ?? 0);
  }

  async select(id: unknown, focus = true, bounds?: ViewBounds, show = true): Promise<boolean> {
    const view = this.find(id);
    if (!view) {
      this.findView(id, true);
      return false;
    }
    if (view.host !== this) {
      view.host.window.focus();
      this.selectedId = view.id;
      // The view is not in the host's map, so it is handed over; find would miss it there.
      if (show) view.host.show(view.id, undefined, 'new-window', view);
      return true;
    }
    return this.createSequencer.queue(async () => {
      // Set before the wait, so a refit or zoom in the meantime already goes to this view.
      this.selectedId = view.id;
      const reason = await this.loaded(view);
      if (!this.views.has(view.id)) return false;
      if (show) this.show(view.id, bounds, reason);
      if (focus) this.command({ do: 'focus', id: view.id });
      if (this.window.id > 1) this.updateTitle();
      this.activated.fire(view.id);
      return true;
    });
  }

  show(id: unknown, bounds: ViewBounds | undefined, reason: string, view = this.find(id)): boolean {
    if (!view || view.contents.isDestroyed) return false;
    processLog.info(`[VM]show: viewId: ${view.id}, from: ${reason}`);
    view.isShown = true;
    // place works with this factor, and it comes before the show command, so the page has the
    // rectangle when it shows the view.
    view.zoom = this.zoomFactor;
    this.place(view, bounds);
    this.command({ do: 'show', id: view.id });
    view.contents.send(IPC_EVENTS.window.viewShow, view.id);
    return true;
  }

  hide(id: unknown): boolean {
    const view = this.find(id);
    if (!view) return false;
    view.isShown = false;
    view.host.command({ do: 'hide', id: view.id });
    view.contents.send(IPC_EVENTS.window.viewHide, view.id);
    return true;
  }

  remove(id: unknown, destroy = true, notify = true): boolean {
    const view = this.find(id);
    if (!view) return false;
    // Deleted before the destroy, so a select that waits for this view and is woken by it finds
    // the view gone and answers false.
    this.views.delete(view.id);
    view.host.command({ do: 'remove', id: view.id });
    if (destroy) view.contents.destroy();
    this.removed.fire(view.id);
    // Read after the destroy, so the notice tells whether the page ended or lives on with another
    // manager.
    if (notify) this.tellRemoved(view.id, view.contents.isDestroyed);
    return true;
  }

  clear(): void {
    for (const view of this.getAll()) {
      view.host.command({ do: 'remove', id: view.id });
      view.contents.destroy();
    }
    this.views.clear();
    this.selectedId = null;
  }

  doAction(id: unknown, given: unknown): boolean {
    const { action, payload = {} } = record(given) as { action?: string; payload?: ViewOptions };
    const view = this.find(id);
    if (!view || !action || view.contents.isDestroyed) return false;
    switch (action) {
      case 'reload':
        Object.assign(view.options, payload);
        // While a load is running no second one is started; the new options are kept all the same.
        if (!view.contents.isLoading) view.contents.reload();
        return true;
      case 'replace':
        if (payload.url) this.load(view, payload.url);
        return true;
      case 'toggleDevTools':
        view.host.window.toggleDevTools().catch((error) => processLog.error('[vm][doAction]', error));
        return true;
      default:
        processLog.warn('[vm][doAction]未定义的动作类型', action);
        return false;
    }
  }

  /** Without arguments it waits until the window has stopped changing. */
  fixBounds(bounds?: ViewBounds, id?: unknown): void {
    if (bounds || id !== undefined) return this.fit(this.find(id) ?? this.selected(), bounds);
    this.fitting?.dispose();
    // Each resize drops the waiting timer and starts 100 ms anew: with resizes at 0, 60 and 120
    // the fit is asked for once, at 220.
    this.fitting = this.clock.after(100, () => this.fit(this.selected() ?? this.guest(), undefined));
  }

  zoom(factor?: number, id?: unknown, bounds?: ViewBounds): void {
    const view = this.find(id) ?? this.selected();
    if (!view || view.contents.isDestroyed) return;
    view.zoom = factor ?? this.zoomFactor;
    this.fit(view, bounds);
  }

  sendReadyEvent(id: unknown): boolean {
    const view = this.find(id);
    if (view && !view.contents.isDestroyed) return view.contents.send(IPC_EVENTS.window.viewReady, view.id);
    const why = view ? 'webContents is destroyed' : 'not found';
    processLog.warn(`[ViewManager]sendReadyEvent: viewId ${id} ${why}`);
    return false;
  }

  /** The first two windows keep their titles. */
  updateTitle(title?: string): void {
    if (this.window.id < 3) return;
    const view = this.selected() ?? this.guest();
    // A title given by the caller wins, even an empty one, then that of the options, then that of
    // the page. Without any text the bare name is sent.
    const text = title ?? (view?.options.title ?? view?.contents.title ?? '').trim();
    this.window.contents.send('shell:title', text ? `${text} - Ombrel` : 'Ombrel');
  }

  dispose(): void {
    this.clear();
    this.fitting?.dispose();
    this.owned.dispose();
  }

  /** Puts the view's page into this window's page, where it starts to load. */
  private attach(view: ManagedView): void {
    view.isShown = false;
    view.isAttached = true;
    // Comes before the command, so a select that follows waits for this load and doesn't take an
    // earlier one for it.
    view.contents.setLoading();
    this.command({ do: 'create', id: view.id, url: view.contents.address });
    // The bounds in the options are meant for the manager's window; a host that isn't the manager
    // starts from none.
    this.place(view, view.manager === this ? view.options.bounds : noInsets);
  }

  private moveOut(view: ManagedView, closed: () => void): void {
    view.host.command({ do: 'remove', id: view.id });
    const { host, onClosed } = this.registry.transfer(view);
    // host.show copies the host's factor into the view, so it has to be set before that call.
    host.zoomFactor = this.zoomFactor;
    view.bounds = noInsets;
    view.host = host;
    host.attach(view);
    host.show(view.id, undefined, 'new-window', view);
    const closing = onClosed(closed);
    view.comeBack = () => {
      view.comeBack = undefined;
      // Ends the listener before the window closes. Otherwise closed would run and, for a view
      // created in a window of its own, destroy the page that is being fetched back.
      closing.dispose();
      host.window.close();
    };
    view.contents.onDestroyed(() => host.window.close());
  }

  /** The view of another window that this one was opened for. */
  private guest(): ManagedView | undefined {
    const all = this.registry.managers().flatMap((manager) => manager.getAll());
    return all.find(({ host, manager }) => host === this && manager !== this);
  }

  private take(options: ViewOptions): ManagedView {
    const everywhere = this.registry.managers();
    // First this window by number or bizId, then the others by number, then the selected view of a
    // window that was itself opened under this bizId.
    const found =
      this.find(options.viewId, options.bizId) ??
      (options.viewId ? everywhere.map((manager) => manager.find(options.viewId)).find(Boolean) : undefined) ??
      (options.bizId ? everywhere.find((manager) => manager.options.bizId === options.bizId)?.selected() : undefined);
    if (found) {
      // A new url among the options is noted here, not loaded.
      Object.assign(found.options, options);
      if (found.manager !== this) found.manager.remove(found.id, false);
      found.manager = this;
      this.views.set(found.id, found);
      return found;
    }
    const contents: PageContents = this.shell.createView(formatAppUrl(options.url ?? 'placeholder'), {
      // view is declared further down, so this may run only after take has passed that
      // declaration.
      reload: () => view.host.command({ do: 'reload', id: contents.id }),
      destroy: () => {},
    });
    const view: ManagedView = {
      id: contents.id,
      contents,
      options,
      bounds: options.bounds ?? {},
      zoom: this.zoomFactor,
      isShown: false,
      isAttached: false,
      manager: this,
      host: this,
    };
    this.views.set(view.id, view);
    this.registry.guard(view);
    // host is read when the load ends, so after a move the present window gets the title.
    contents.onLoaded(() => view.host.updateTitle());
    return view;
  }

  private load(view: ManagedView, url: string): void {
    view.contents.url = formatAppUrl(url);
    view.host.command({ do: 'load', id: view.id, url: view.contents.address });
  }

  private async loaded(view: ManagedView): Promise<string> {
    if (!view.contents.isLoading) return 'not isLoading';
    return new Promise((resolve) => {
      const waiting = new DisposableStore();
      // The first of three events decides. dispose then drops the other two, so no timer warns
      // later of a load that ended in time.
      const done = (reason: string) => {
        waiting.dispose();
        resolve(reason);
      };
      waiting.add(view.contents.onLoaded(() => done('did-stop-loading')));
      waiting.add(view.contents.onDestroyed(() => done('destroyed')));
      waiting.add(
        this.clock.after(longestLoad, () => {
          processLog.warn('[VM]select timeout.', view.id);
          done('timeout');
        }),
      );
    });
  }

  private fit(view: ManagedView | undefined, bounds: ViewBounds | undefined): void {
    if (view) void this.spaced(async () => view.host.place(view, bounds));
  }

  private place(view: ManagedView, own: ViewBounds | undefined): void {
    const { contentSize } = this.window;
    // A window without width or height gives nothing to fit into; the view keeps its last bounds.
    if (!contentSize.width || !contentSize.height) return;
    const { mix, place } = fitView(contentSize, view.zoom, [this.bounds, view.bounds], own);
    // Kept as the starting point of the next call: a resize that brings no bounds of its own goes
    // on from it.
    view.bounds = mix;
    processLog.debug(`[ViewManager][fixBounds][bizId:${view.options.bizId}]`, mix, own, view.zoom);
    this.command({ do: 'place', id: view.id, place });
  }

  /** A page that isn't there yet, or no more, gets everything at once when it starts. */
  private command(command: ViewCommand): void {
    if (!this.window.isDestroyed && this.window.contents.isConnected) this.window.contents.send(viewCommand, command);
  }

  private restore(): void {
    // All managers are asked, since a view drawn here can belong to another window's manager.
    for (const manager of this.registry.managers()) {
      for (const view of manager.getAll().filter(({ host }) => host === this)) {
        const wasShown = view.isShown;
        this.attach(view);
        if (wasShown) this.show(view.id, undefined, 'restore', view);
      }
    }
  }

  private tellRemoved(id: ContentsId, isDestroyed: boolean): void {
    if (!this.window.isDestroyed) {
      this.window.contents.send(viewChannels(this.window.id).remove, id, isDestroyed);
    }
  }

  /** One at a time, with a pause between two, and everyone gets the result of their own. */
  private spaced<T>(task: () => Promise<T>): Promise<T> {
    return this.selectThrottler.queue(async () => {
      // Counted from the start of the last task: begun at 1000, with 1020 on the clock now, the
      // pause is 1000 + 50 - 1020 = 30 ms. passed is used and not the time of day, which can be
      // set back.
      const pause = this.lastTask + spacing - this.clock.passed();
      if (pause > 0) await new Promise<void>((resolve) => void this.clock.after(pause, resolve));
      this.lastTask = this.clock.passed();
      return task();
    });
  }

  private answerPage(): void {
    const { ipc } = this.shell;
    const channels = viewChannels(this.window.id);
    const handle = (channel: string, answer: (...args: unknown[]) => unknown) =>
      this.owned.add(ipc.handle(channel, (_event, ...args) => answer(...args)));
    const listen = (channel: string, act: (...args: unknown[]) => unknown) =>
      this.owned.add(ipc.on(channel, (_event, ...args) => void act(...args)));
    handle(channels.create, async (options) => {
      const view = await this.create(record(options), false, false);
      return view && { viewId: view.id, webContentsId: view.contents.id };
    });
    handle(channels.mutiCreate, (list) => this.mutiCreate(list));
    // Only false and null turn the focus off, and only false turns the showing off; an argument
    // left out means yes.
    handle(channels.select, (id, focus, bounds, show) =>
      this.select(id, focus !== false && focus !== null, (bounds ?? undefined) as ViewBounds, show !== false),
    );
    handle(channels.doAction, (id, action) => this.doAction(id, action));
    handle(channels.sendReadyEvent, (id) => this.sendReadyEvent(id));
    listen(channels.hide, (id) => this.hide(id));
    listen(channels.remove, (id) => this.remove(id));
    listen(channels.clear, () => this.clear());
    listen(channels.zoom, (id) => this.zoom(undefined, id));
  }
}

/** Pages send records, or their JSON text. */
function record(value: unknown): ViewOptions {
  if (typeof value !== 'string') return typeof value === 'object' && value !== null ? value : {};
  try {
    // Runs again on the outcome, so text inside text is unpacked too, and a parsed null or number
    // becomes an empty record.
    return record(JSON.parse(value));
  } catch (error) {
    processLog.error('[vm] 参数无法解析', error);
    // An empty record has neither url nor viewId, so create answers undefined and doAction false.
    return {};
  }
}
