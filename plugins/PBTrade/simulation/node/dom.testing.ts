import { type Clock, type Disposable, DisposableStore, toDisposable } from '@ob/trade';
import { Window } from 'happy-dom';
import { populateGlobal } from 'vitest/runtime';
import { layOut } from './layout.testing';

// The browser of a page that runs in this process: its document, its timers, which go by the clock that is given, and its luck.

const [WIDTH, HEIGHT] = [1920, 1080];
const FRAME = 16;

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
  for (const [name, value] of Object.entries(timersOf(clock, own))) replace(name, value);
  replace('Date', dateOf(clock));
  replace('now', () => clock.counted(), performance);
  replace('random', random, Math);
  for (const name of ['AudioContext', 'OscillatorNode', 'GainNode']) replace(name, Silence);
  // React says there which parts of the page it has given up
  const fail = (...told: unknown[]) => {
    const message = told.map((one) => (one instanceof Error ? one.stack : String(one))).join(' ');
    dispatchEvent(new ErrorEvent('error', { message }));
  };
  replace('error', fail, console);
  own.add(layOut(replace));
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

function timersOf(clock: Clock, own: DisposableStore) {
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
