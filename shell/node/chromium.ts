// Starts Chromium and speaks its control protocol over a pipe that nobody else can reach.
import { type ChildProcess, spawn } from 'node:child_process';
import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { Emitter } from '../../base/core/common/lifecycle';

export interface BrowserEvent {
  method: string;
  params: Record<string, unknown>;
  /** Of the page that it is about; the browser's own events have none. */
  sessionId?: string;
}

const flags = [
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--disable-quic',
  // heeds the frames of sites that may not take the keys
  '--enable-features=BlockingFocusWithoutUserActivation',
  '--disable-session-crashed-bubble',
  '--hide-crash-restore-bubble',
  '--password-store=basic',
  // trading goes on in covered and minimised windows at full speed
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
  '--disable-ipc-flooding-protection',
  '--autoplay-policy=no-user-gesture-required',
];

// the last three draw lists below an address bar, which our windows don't have: two pages more for each of them
const unused =
  '--disable-features=Translate,MediaRouter,GlobalMediaControls,WebUIOmniboxPopup,WebUIOmniboxAimPopup,WebUIOmniboxFullPopup';
/** Where nobody hears anything, sounds need no process of their own. */
const unheard = `${unused},AudioServiceOutOfProcess`;

const names = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge', 'chrome'];
const usualPlaces = [
  '/usr/lib/chromium/chromium',
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  '/Applications/Chromium.app/Contents/MacOS/Chromium',
  join(process.env.PROGRAMFILES ?? '', 'Google/Chrome/Application/chrome.exe'),
  join(process.env['PROGRAMFILES(X86)'] ?? '', 'Microsoft/Edge/Application/msedge.exe'),
];

export function findChromium(): string {
  const set = process.env.NOVRA_CHROMIUM;
  if (set) return set;
  const suffix = process.platform === 'win32' ? '.exe' : '';
  const onPath = (process.env.PATH ?? '')
    .split(delimiter)
    .flatMap((folder) => names.map((name) => join(folder, name + suffix)));
  const found = [...onPath, ...usualPlaces].find((path) => {
    try {
      accessSync(path, constants.X_OK);
      return true;
    } catch {
      return false;
    }
  });
  if (!found)
    throw new Error('没有找到 Chromium，窗口未打开。请安装 Chromium，或用环境变量 NOVRA_CHROMIUM 指定它的路径。');
  return found;
}

/** Whether a window could be seen. */
export function hasDisplay(): boolean {
  return process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
}

export interface ChromiumOptions {
  profile: string;
  headless: boolean;
  /** The address of the first window; headless windows are all made through `send`. */
  app?: string;
}

/** What every start of the program with this profile has in common. */
const commonFlags = (profile: string) => [
  `--user-data-dir=${profile}`,
  ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
];

/** Hands a window to the Chromium that runs with this profile: a second one starts, passes it on and ends. */
export function openInRunning(profile: string, url: string): void {
  spawn(findChromium(), [...commonFlags(profile), `--app=${url}`], { stdio: 'ignore' }).on('error', () => {});
}

/** A window with no terminal behind it. Resolves when it was closed, rejects when it can't be opened. */
export function openAlone(profile: string, url: string, { width, height }: { width: number; height: number }) {
  const args = [...commonFlags(profile), ...flags, unused, `--app=${url}`, `--window-size=${width},${height}`];
  const child = spawn(findChromium(), args, { stdio: 'ignore', env: { ...process.env, GTK_THEME: 'Adwaita:dark' } });
  return new Promise<void>((resolve, reject) => {
    child.on('error', reject);
    child.on('exit', () => resolve());
  });
}

export class Chromium {
  private readonly child: ChildProcess;
  private readonly pipe: Writable;
  private readonly calls = new Map<number, { resolve(value: never): void; reject(error: Error): void }>();
  private lastCall = 0;
  private readonly events = new Emitter<BrowserEvent>();
  private readonly exited = new Emitter<unknown>();
  readonly onEvent = this.events.event;
  readonly onExit = this.exited.event;

  constructor(options: ChromiumOptions) {
    const args = [
      ...commonFlags(options.profile),
      '--remote-debugging-pipe',
      ...flags,
      ...(options.headless
        ? [unheard, '--headless=new', '--hide-scrollbars', '--force-prefers-reduced-motion']
        : [unused]),
      ...(process.env.NOVRA_DEBUG_PORT ? [`--remote-debugging-port=${process.env.NOVRA_DEBUG_PORT}`] : []),
      options.app ? `--app=${options.app}` : '--no-startup-window',
    ];
    this.child = spawn(findChromium(), args, {
      stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
      // what a window is filled with before its page has drawn itself
      env: { ...process.env, GTK_THEME: 'Adwaita:dark' },
    });
    this.pipe = this.child.stdio[3] as Writable;
    this.pipe.on('error', () => {});
    this.read(this.child.stdio[4] as Readable);
    this.child.on('error', (error) => this.end(error));
    this.child.on('exit', (code, signal) => this.end(`Chromium 已退出（${signal ?? code}）`));
  }

  /** Rejects when Chromium refuses the call or is gone. */
  send<T = Record<string, unknown>>(method: string, params: object = {}, sessionId?: string): Promise<T> {
    if (!this.isRunning) return Promise.reject(new Error(`${method}: Chromium is not running`));
    const id = ++this.lastCall;
    return new Promise<T>((resolve, reject) => {
      this.calls.set(id, { resolve, reject });
      this.pipe.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    });
  }

  get isRunning(): boolean {
    return this.child.exitCode === null && this.child.signalCode === null && this.child.pid !== undefined;
  }

  /** Asks it to close, and ends it when it doesn't. */
  async close(patience: number): Promise<void> {
    if (!this.isRunning) return;
    const gone = new Promise<void>((resolve) => this.child.once('exit', () => resolve()));
    this.send('Browser.close').catch(() => {});
    const timer = setTimeout(() => this.child.kill('SIGKILL'), patience);
    await gone;
    clearTimeout(timer);
  }

  kill(): void {
    this.child.kill('SIGKILL');
  }

  private read(stream: Readable): void {
    let rest: Buffer[] = [];
    stream.on('error', () => {});
    stream.on('data', (chunk: Buffer) => {
      for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0)) {
        rest.push(chunk.subarray(0, end));
        this.receive(JSON.parse(Buffer.concat(rest).toString('utf8')));
        rest = [];
        chunk = chunk.subarray(end + 1);
      }
      if (chunk.length) rest.push(chunk);
    });
  }

  private receive(message: { id?: number; result?: unknown; error?: { message: string } } & BrowserEvent): void {
    if (message.id === undefined) return this.events.fire(message);
    const call = this.calls.get(message.id);
    this.calls.delete(message.id);
    if (message.error) call?.reject(new Error(message.error.message));
    else call?.resolve(message.result as never);
  }

  private end(reason: unknown): void {
    for (const call of this.calls.values()) call.reject(new Error('Chromium has ended'));
    this.calls.clear();
    this.exited.fire(reason);
    this.exited.dispose();
  }
}
