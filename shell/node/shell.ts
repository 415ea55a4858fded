// The desktop shell: windows, hidden processes, worker threads and the bus between them.
import { type ChildProcess, fork, spawn } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import { type Disposable, Emitter } from '../../base/core/common/lifecycle';
import { writeWholeFile } from '../../base/core/node/files';
import type { Frame } from '../common/frames';
import { viewOrigin } from '../common/hosts';
import type { ContentsId, Ipc, Port } from '../common/types';
import { frameLoaded } from '../common/view';
import type { Beginning } from './beginning';
import type { NodeBoot } from './boot';
import { Bus } from './bus';
import type { CachedFile } from './cached-files';
import { type Contents, ProcessContents } from './contents';
import { PageContents } from './page-contents';
import { builtFiles, PageServer, type PageServerOptions, pageKey } from './page-server';
import { contentsLoaded, processMessage, processPort, processQuit } from './process';
import type { ShellWindow, WindowOptions } from './window';
import { Windows } from './windows';

export interface ShellOptions {
  /** The built program: dist/node, dist/pages, dist/bridge.js. */
  dist: string;
  headless: boolean;
  /** Where there is no display: tells where a window can be seen. Any browser on this machine may open it, once. */
  offer?(title: string, address: string): void;
  /** For pages that load files of other servers. */
  cachedFile?: CachedFile;
  /** No window can be seen. */
  fail(error: unknown): void;
  resolveAsset: PageServerOptions['resolveAsset'];
  /** What the bridge of a page finds when it starts, beside its own id. */
  pageData(contents: ContentsId): Record<string, unknown>;
  log(level: 'info' | 'error', ...args: unknown[]): void;
}

export interface ProcessOptions {
  data?: unknown;
  env?: Record<string, string>;
  execArgv?: string[];
  /** Standard output and error are read by the starter instead of being dropped. */
  piped?: boolean;
  /** A hidden window's process begins when somebody speaks to it. */
  waits?: boolean;
}

/** A process that no window is behind, such as the utility process. */
export interface ShellProcess {
  readonly id: ContentsId;
  readonly process: ChildProcess;
  send(message: unknown): void;
  sendPort(message: unknown, port: Port): void;
  onMessage(listener: (message: unknown) => void): Disposable;
  /** Asks it to save and end; a second later it is ended. */
  kill(): boolean;
}

export class Shell {
  readonly ipc: Ipc;
  readonly windows: Windows;
  private readonly pages = new Map<string, PageContents>();
  private readonly viewNames = new Set<string>();
  private readonly processes = new Set<ChildProcess>();
  private readonly workers = new Map<ContentsId, { worker: Worker; owner: ContentsId }>();
  private readonly messages = new Emitter<{ from: ContentsId; message: unknown }>();

  private readonly server: PageServer;
  private readonly bus: Bus;
  private isScreenTold = false;

  constructor(
    private readonly options: ShellOptions,
    private readonly beginning: Beginning,
  ) {
    const { entrance, memory, profile, begun } = beginning;
    // what pages keep in the browser belongs to their address, so it should be the same each time; where this can't be
    // written, nothing else could
    memory.port = entrance.port;
    this.remember();
    const pages: PageServerOptions = {
      ...builtFiles(options.dist),
      resolveAsset: options.resolveAsset,
      windowPage: (id) => this.windows.all.find((window) => window.id === id)?.contents.address,
      letIn: () => this.windows.letIn(),
      boot: (key) => {
        const contents = this.pages.get(key);
        return contents && { ...options.pageData(contents.id), id: contents.id, key };
      },
      onPage: (key, socket) => (this.pages.get(key) ? this.pages.get(key)?.connect(socket) : socket.close()),
      onPort: (name, socket) => this.bus.ipc.acceptDirect(name, socket),
    };
    this.server = new PageServer(pages, entrance);
    this.bus = new Bus(async () => this.server.portAddress);
    this.ipc = this.bus.ipc;
    const { offer } = options;
    this.windows = new Windows({
      bus: this.bus,
      origin: () => this.server.origin,
      pass: () => this.server.pass,
      ...{ profile, begun, headless: options.headless },
      offer: offer && (({ id, contents }) => offer(contents.title, this.server.admit(`/window/${id}`))),
      fail: options.fail,
      cachedFile: options.cachedFile,
      guard: readGuard(options.dist),
      screen: () => memory.screen,
      pageAt: (url) => this.pages.get(new URL(url).searchParams.get(pageKey) ?? ''),
    });
    this.ipc.on(contentsLoaded, ({ senderId }, title) => {
      const contents = this.contentsOf(senderId);
      if (contents instanceof PageContents && title) contents.title = String(title);
      contents?.setLoaded();
    });
    this.ipc.on(frameLoaded, (_event, id) => this.contentsOf(Number(id))?.setLoaded());
    this.ipc.on('shell:resized', ({ senderId }, width, height) => {
      void this.windowOf(senderId)?.setSize(Number(width), Number(height));
    });
    this.ipc.on('shell:screen', (_event, width, height) => {
      const { screen } = memory;
      const isFirst = !this.isScreenTold;
      this.isScreenTold = true;
      if (screen?.width === width && screen?.height === height) return;
      memory.screen = { width: Number(width), height: Number(height) };
      try {
        this.remember();
      } catch (error) {
        options.log('error', '[shell] the size of the screen was not kept', error);
      }
      // the windows that are seen by now did not know where the middle is, or took that of another screen
      const seen = isFirst && !options.headless ? this.windows.all.filter(({ isVisible }) => isVisible) : [];
      for (const window of seen) void window.settle();
    });
    this.ipc.on(processMessage, ({ senderId }, message) => this.messages.fire({ from: senderId, message }));
    this.ipc.on('shell:start-worker', ({ senderId, ports }, request) => {
      const [name, data] = Array.isArray(request) ? request : [];
      this.startWorker(senderId, name, data, ports);
    });
  }

  get instance(): number {
    return this.beginning.instance;
  }

  createWindow(options: WindowOptions): ShellWindow {
    const window = this.windows.create(options);
    this.know(window.contents);
    this.server.open();
    return window;
  }

  /** A page that a window's own page will show in a frame. */
  createView(url: string, control: { reload(): void; destroy(): void }): PageContents {
    const name = this.freeName(url);
    const contents = new PageContents(this.bus, url, control, viewOrigin(name, this.server.origin));
    this.viewNames.add(name);
    contents.onDestroyed(() => this.viewNames.delete(name));
    this.know(contents);
    return contents;
  }

  /** For a view's host. The same page gets the same name in the next run, with what it has kept in the browser. */
  private freeName(url: string): string {
    const [, page = 'view'] = /([^/]+?)(?:\/index)?\.html/.exec(url) ?? [];
    const name = page.toLowerCase().replace(/[^a-z0-9]+/g, '') || 'view';
    for (let count = 1; ; count++) {
      const tried = `${name.slice(0, 40)}-${count}`;
      if (!this.viewNames.has(tried)) return tried;
    }
  }

  /** The window whose page this is; views are in the window that their manager says. */
  windowOf(id: ContentsId): ShellWindow | undefined {
    return this.windows.all.find(({ contents }) => contents.id === id);
  }

  contentsOf(id: ContentsId): (Contents & { setLoaded(): void }) | undefined {
    return this.known.get(id);
  }

  /** A hidden window: a program of ours with the face of a window's contents. */
  createHidden(name: string, program: string, options: ProcessOptions = {}): ProcessContents {
    const contents = new ProcessContents(this.bus, name, (id) => this.fork(id, name, program, options), options.waits);
    this.know(contents);
    return contents;
  }

  startProcess(name: string, program: string, options: ProcessOptions = {}): ShellProcess {
    const id = this.bus.newId();
    const child = this.fork(id, name, program, { ...options, piped: true });
    const membership = this.bus.join(id, (frame) => {
      if (child.connected) child.send(frame);
    });
    child.on('message', (frame) => membership.receive(frame as Frame));
    child.on('exit', () => membership.leave());
    return {
      id,
      process: child,
      send: (message) => this.ipc.sendTo(id, processMessage, message),
      sendPort: (message, port) => this.ipc.postMessage(processPort, message, [port], id),
      onMessage: (listener) =>
        this.messages.event(({ from, message }) => {
          if (from === id) listener(message);
        }),
      kill: () => {
        this.ipc.sendTo(id, processQuit);
        setTimeout(() => child.kill('SIGKILL'), 1000).unref();
        return child.exitCode === null;
      },
    };
  }

  /** Opens a web address in the system's browser. Throws at anything else. */
  async openExternal(url: string): Promise<boolean> {
    if (!/^https?:$/.test(new URL(url).protocol)) throw new Error('not a web address');
    return this.run(url);
  }

  /** Opens a file or folder with the program that the system has for it. */
  openPath(path: string): Promise<boolean> {
    return this.run(path);
  }

  /** Ends everything that this run has started, in less than two seconds. */
  async quit(): Promise<void> {
    for (const child of this.processes) child.kill('SIGTERM');
    const gone = [...this.processes].map((child) => new Promise((resolve) => child.once('exit', resolve)));
    const late = new Promise((resolve) => setTimeout(resolve, 1500));
    await Promise.all([this.windows.close(1200), Promise.race([Promise.all(gone), late])]);
    for (const child of this.processes) child.kill('SIGKILL');
    await Promise.all([...this.workers.values()].map(({ worker }) => worker.terminate()));
    this.server.close();
    // a restart begins before this process has ended, and shall find everything where it was
    this.beginning.leave();
  }

  /** For an end without time to ask. */
  killAll(): void {
    this.windows.browser?.kill();
    for (const child of this.processes) child.kill('SIGKILL');
  }

  private readonly known = new Map<ContentsId, Contents & { setLoaded(): void }>();

  private know(contents: Contents & { setLoaded(): void }): void {
    this.known.set(contents.id, contents);
    if (contents instanceof PageContents) {
      this.pages.set(contents.key, contents);
      // what the page had before it started anew has no use any more
      contents.onConnected(() => this.endWorkersOf(contents.id));
    }
    contents.onDestroyed(() => {
      this.known.delete(contents.id);
      if (contents instanceof PageContents) this.pages.delete(contents.key);
      this.endWorkersOf(contents.id);
    });
  }

  private remember(): void {
    writeWholeFile(this.beginning.memoryPath, JSON.stringify(this.beginning.memory));
  }

  private fork(id: ContentsId, name: string, program: string, options: ProcessOptions): ChildProcess {
    const boot: NodeBoot = { id, name, origin: this.server.origin, data: options.data };
    const child = fork(join(this.options.dist, 'node', `${program}.js`), [], {
      env: { ...process.env, ...options.env, OMBREL_BOOT: JSON.stringify(boot) },
      execArgv: options.execArgv ?? [],
      stdio: options.piped ? ['ignore', 'pipe', 'pipe', 'ipc'] : ['ignore', 'ignore', 'inherit', 'ipc'],
    });
    this.processes.add(child);
    child.on('exit', () => this.processes.delete(child));
    return child;
  }

  private startWorker(owner: ContentsId, name: unknown, data: unknown, [port]: Port[]): void {
    const file = join(this.options.dist, 'node', `${String(name)}.js`);
    if (!port) return;
    if (typeof name !== 'string' || !/^[\w-]+$/.test(name) || !existsSync(file)) {
      this.options.log('error', `[shell] there is no worker "${String(name)}"`);
      return port.close();
    }
    const id = this.bus.newId();
    const boot: NodeBoot = { id, name, origin: this.server.origin, data };
    const portName = this.bus.handOver(port);
    const worker = new Worker(file, { workerData: { boot, port: portName }, name });
    const membership = this.bus.join(id, (frame) => worker.postMessage(frame));
    this.workers.set(id, { worker, owner });
    worker.on('message', (frame: Frame) => membership.receive(frame));
    worker.on('error', (error) => this.options.log('error', `[shell] worker "${name}" failed`, error));
    worker.on('exit', () => {
      this.workers.delete(id);
      membership.leave();
      this.bus.closePort(portName);
    });
  }

  /** The page that asked is gone. A worker hears of it and ends by itself; one that hangs is ended. */
  private endWorkersOf(owner: ContentsId): void {
    const left = [...this.workers.values()].filter((entry) => entry.owner === owner);
    if (left.length) setTimeout(() => left.forEach(({ worker }) => void worker.terminate()), 1000).unref();
  }

  private run(target: string): Promise<boolean> {
    const [command, ...args] =
      process.platform === 'win32'
        ? ['explorer', target]
        : [process.platform === 'darwin' ? 'open' : 'xdg-open', target];
    return new Promise((resolve) => {
      const child = spawn(command as string, args, { stdio: 'ignore', detached: true });
      child.on('error', () => resolve(false));
      child.on('spawn', () => resolve(true));
      child.unref();
    });
  }
}

/** People who look for a fault in a page keep the browser's tools. */
function readGuard(dist: string): string {
  return process.env.NOVRA_DEV === '1' ? '' : readFileSync(join(dist, 'guard.js'), 'utf8');
}
