import { type Clock, type Disposable, DisposableStore, toDisposable } from '@ob/trade';
import { Window } from 'happy-dom';
import { populateGlobal } from 'vitest/runtime';
import { layOut } from './layout.testing';

// The browser of a page that runs in this process: its document, its timers, which go by the clock that is given, and its luck.

const [WIDTH, HEIGHT] = [1920, 1080];
const FRAME = 16;

/** Whoever listens here hears of the window's page and of its views. */
export let everywhere: Readonly<Record<'window' | 'document', Target>>;

/** React stays when a document goes, with the timers that it has found in its first one, and with its watch, which goes on in the next. */
let timers: Readonly<Record<string, (...args: never[]) => unknown>> = {};
const lasting: Record<string, (...args: never[]) => unknown> = {};
let watch: Performance | undefined;
let latest = 0;

/** What the page's modules know by these names until it is closed. One page at a time. */
export function openDom(clock: Clock, random: () => number): Disposable {
  const own = new DisposableStore();
  const changed: (() => void)[] = [];
  const replace = (name: string, value: unknown, target: object = globalThis) => {
    const before = Object.getOwnPropertyDescriptor(target, name);
    set(name, value, target);
    changed.push(() => {
      if (before) Object.defineProperty(target, name, before);
      else Reflect.deleteProperty(target, name);
    });
  };
  // Node makes these of what it finds when they are first wanted
  void [globalThis.Response, globalThis.WebSocket];
  const globals = Object.getOwnPropertyDescriptors(globalThis);
  own.add(
    toDisposable(() => {
      for (const undo of changed.reverse()) undo();
      // with what the page's scripts have left there
      for (const name of Reflect.ownKeys(globalThis)) if (!(name in globals)) Reflect.deleteProperty(globalThis, name);
      Object.defineProperties(globalThis, globals);
      // Node never forgets a document, nor with it whatever a page has kept there
      void dom.happyDOM.close();
    }),
  );
  const dom = new Window({ url: 'http://ombrel.localhost/pages/main.html', width: WIDTH, height: HEIGHT });
  const { originals } = populateGlobal(globalThis, dom, { bindFunctions: true });
  // Node's own programs beside the page know bytes by these
  for (const [name, value] of originals) if (/Array|Crypto|Performance/.test(String(name))) set(name, value);
  timers = timersOf(clock, own);
  for (const name of Object.keys(timers)) {
    lasting[name] ??= (...args) => timers[name]!(...args);
    replace(name, lasting[name]);
  }
  replace('Date', dateOf(clock));
  watch ??= performance;
  replace('performance', watch);
  const ahead = Math.max(0, latest - clock.counted());
  replace(
    'now',
    () => {
      latest = clock.counted() + ahead;
      return latest;
    },
    watch,
  );
  replace('random', random, Math);
  for (const name of ['AudioContext', 'OscillatorNode', 'GainNode']) replace(name, Silence);
  // React says there which parts of the page it has given up
  const fail = (...told: unknown[]) => {
    const message = told.map((one) => (one instanceof Error ? one.stack : String(one))).join(' ');
    dispatchEvent(new ErrorEvent('error', { message }));
  };
  replace('error', fail, console);
  own.add(layOut(replace));
  // what is pressed in a view never reaches the page around it
  everywhere = { window: listeners(globalThis), document: listeners(document) };
  const isOutside = (event: Event) => !viewOf(event);
  for (const [name, value] of Object.entries(hearing(everywhere.window, isOutside))) replace(name, value);
  for (const [name, value] of Object.entries(hearing(everywhere.document, isOutside))) replace(name, value, document);
  document.body.innerHTML = '<div id="main"></div>';
  return own;
}

/** As users have them. They look for a document when they are loaded, and once in a process. */
export async function loadLibraries(): Promise<void> {
  const { env } = process;
  const before = env['NODE_ENV'];
  env['NODE_ENV'] = 'production';
  await Promise.all([import('react'), import('react-dom/client'), import('react/jsx-runtime'), import('mobx')]);
  env['NODE_ENV'] = before;
}

function set(name: string | symbol, value: unknown, target: object = globalThis): void {
  Object.defineProperty(target, name, { value, configurable: true, writable: true });
}

export function timersOf(clock: Clock, own: DisposableStore) {
  const running = new Map<number, Disposable>();
  own.add(
    toDisposable(() => {
      for (const timer of running.values()) timer.dispose();
    }),
  );
  let last = 0;
  const keep = (start: (id: number) => Disposable) => {
    const id = ++last;
    running.set(id, start(id));
    return id;
  };
  const once = (ms: number, run: () => void) =>
    keep((id) =>
      clock.after(ms, () => {
        running.delete(id);
        run();
      }),
    );
  const clear = (id: number) => {
    running.get(id)?.dispose();
    running.delete(id);
  };
  type Run = (...args: unknown[]) => void;
  return {
    // who waits for something by looking again at once would have time stand still
    setTimeout: (run: Run, ms = 0, ...args: unknown[]) => once(Math.max(1, Number(ms) || 0), () => run(...args)),
    setInterval: (run: Run, ms = 0, ...args: unknown[]) => keep(() => clock.every(Number(ms) || 0, () => run(...args))),
    requestAnimationFrame: (run: Run) => once(FRAME, () => run(clock.counted())),
    requestIdleCallback: (run: Run) => once(FRAME, () => run({ didTimeout: false, timeRemaining: () => 10 })),
    ...{ clearTimeout: clear, clearInterval: clear, cancelAnimationFrame: clear, cancelIdleCallback: clear },
  };
}

function dateOf(clock: Clock): DateConstructor {
  const Real = Date;
  return new Proxy(Real, {
    construct: (_real, args: [], target) => Reflect.construct(Real, args.length ? args : [clock.now()], target),
    apply: () => new Real(clock.now()).toString(),
    get: (real, name) => (name === 'now' ? () => clock.now() : Reflect.get(real, name)),
  });
}

/** A machine without a speaker. */
class Silence {
  readonly currentTime = 0;
  readonly gain = { setValueAtTime() {}, exponentialRampToValueAtTime() {} };
  connect = (next: unknown) => next;
  resume() {}
  suspend() {}
  start() {}
  stop() {}
}

type Listener = Parameters<typeof addEventListener>[1];
type Listen = (type: string, listener: Listener, options?: unknown) => void;
interface Target {
  addEventListener: Listen;
  removeEventListener: Listen;
}

const listeners = (target: EventTarget): Target => ({
  addEventListener: target.addEventListener.bind(target) as Listen,
  removeEventListener: target.removeEventListener.bind(target) as Listen,
});

/** Of the events that are told there those that this accepts. */
export function hearing(target: Target, accepts: (event: Event) => boolean): Target {
  const known = new WeakMap<object, (event: Event) => void>();
  const [add, remove] = [target.addEventListener.bind(target), target.removeEventListener.bind(target)];
  const filtered = (listener: NonNullable<Listener>) => {
    const own =
      known.get(listener) ??
      ((event: Event) => {
        if (!accepts(event)) return;
        if (typeof listener === 'function') listener(event);
        else listener.handleEvent(event);
      });
    known.set(listener, own);
    return own;
  };
  return {
    addEventListener: (type, listener, options) => listener && add(type, filtered(listener), options),
    removeEventListener: (type, listener, options) => listener && remove(type, filtered(listener), options),
  };
}

/** A press may take away what it was on: it belongs where it has begun. */
const places = new WeakMap<Event, Element | null>();
export function viewOf(event: Event): Element | null {
  const known = places.get(event);
  if (known !== undefined) return known;
  const { target } = event;
  const view = target instanceof Element ? target.closest('.shell-view') : null;
  places.set(event, view);
  return view;
}
