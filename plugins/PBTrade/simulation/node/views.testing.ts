import { join } from 'node:path';
import { type Clock, DisposableStore, sleep, toDisposable } from '@ob/trade';
import { IPC_EVENTS, viewChannels } from '../../../../base/core/common/ipc-events';
import { ConfigMirror } from '../../../../shared/common/mirror';
import { createClient } from '../../../../shared/common/procedure-client';
import type { Ipc } from '../../../../shell/common/types';
import { everywhere, hearing, timersOf, viewOf } from './dom.testing';
import type { Programs } from './programs.testing';

// The pages that lie over a window's own, each with modules, timers and keys of its own, as their frames have them. They stand
// in the window's document, where a user's hands and eyes are, and know no more of it than their part.

/** The pages that there are here, by the names of their files. */
const scripts: Readonly<Record<string, string>> = {
  ETFArbitrage: '../../../ETFArbitrage/page/start.tsx',
  delivered: 'delivered-orders.testing.ts',
};
/** The terminal's own programs have smaller numbers. */
const FIRST = 100;
/** Until a page has loaded what it begins with. */
const LOADING = 300;

type Bridge = Readonly<Record<string, unknown>> & { readonly ipc: Ipc };

/** Opens the views that the window asks for, as the main process does. `bridge` is what the window's page got. */
export function openViews(clock: Clock, { main, openPlace }: Pick<Programs, 'main' | 'openPlace'>, bridge: Bridge) {
  const channels = viewChannels(1);
  const { viewShow, viewHide, viewReady } = IPC_EVENTS.window;
  const views = new Map<number, ReturnType<typeof openView>>();
  const own = new DisposableStore();
  let lastId = FIRST;

  function openView({ url = '', menuId }: { readonly url?: string; readonly menuId?: unknown }) {
    const script = scripts[url];
    if (!script) throw new Error(`there is no page "${url}" here`);
    const frame = Object.assign(document.createElement('div'), { className: 'shell-view', hidden: true });
    document.body.append(frame);
    const id = ++lastId;
    const load = () => {
      const living = new DisposableStore();
      const { ipc, leave } = openPlace(id);
      let isThere = true;
      living.add(
        toDisposable(() => {
          isThere = false;
          leave();
          frame.replaceChildren();
        }),
      );
      frame.innerHTML = '<div id="main"></div>';
      const place = { windowId: 1, hostId: bridge.ipc.id, viewId: id, menuId };
      const config = new ConfigMirror(ipc, { rev: 0, data: {} });
      const OB = { ...bridge, ...{ ipc, place, config }, is: { mainRenderer: false, obPlugin: false } };
      const client = createClient(ipc, IPC_EVENTS.request.port, clock, { db: IPC_EVENTS.request.tables });
      const isOwn = (event: Event) => {
        const view = viewOf(event);
        return isThere && (view === frame || (!view && !(event.target instanceof Element)));
      };
      const globals = globalsOf(frame, isOwn, { ...timersOf(clock, living), ...{ OB, client, plugins: {} } });
      Reflect.set(globalThis, Symbol.for('view-globals'), globals);
      forgetModules();
      void import(`${join(import.meta.dirname, script)}?view`);
      return living;
    };
    let page = load();
    const loaded = sleep(clock, LOADING);
    const tell = (name: string) => main.sendTo(id, name, id);
    return {
      id,
      reload() {
        page.dispose();
        page = load();
      },
      async show() {
        await loaded;
        frame.hidden = false;
        tell(viewShow);
        return true;
      },
      hide() {
        frame.hidden = true;
        tell(viewHide);
      },
      begin: () => tell(viewReady),
      dispose() {
        page.dispose();
        frame.remove();
      },
    };
  }

  const find = (id: unknown) => views.get(Number(id));
  const remove = (id: unknown) => {
    find(id)?.dispose();
    views.delete(Number(id));
  };
  const answers = {
    [channels.create](options: unknown) {
      const view = openView(Object(options));
      views.set(view.id, view);
      return { viewId: view.id, webContentsId: view.id };
    },
    [channels.select]: (id: unknown) => find(id)?.show() ?? false,
    [channels.sendReadyEvent]: (id: unknown) => find(id)?.begin(),
  };
  for (const [name, answer] of Object.entries(answers)) own.add(main.handle(name, (_event, given) => answer(given)));
  own.add(main.on(channels.hide, (_event, id) => find(id)?.hide()));
  own.add(main.on(channels.remove, (_event, id) => remove(id)));
  own.add(
    toDisposable(() => {
      for (const id of [...views.keys()]) remove(id);
    }),
  );
  return {
    dispose: () => own.dispose(),
    /** Their pages have died, and begin anew. */
    reload() {
      for (const view of views.values()) view.reload();
    },
  };
}

/** What is global there: the window's, but for what each page has of its own. */
function globalsOf(frame: HTMLElement, isOwn: (event: Event) => boolean, given: object): object {
  const ofDocument: Readonly<Record<PropertyKey, unknown>> = {
    ...hearing(everywhere.document, isOwn),
    body: frame,
    getElementById: (id: string) => frame.querySelector(`#${id}`),
    querySelector: (selector: string) => frame.querySelector(selector),
    querySelectorAll: (selector: string) => frame.querySelectorAll(selector),
  };
  const real = document;
  const own = new Proxy(real, {
    get(_target, name) {
      if (name === 'activeElement') return frame.contains(real.activeElement) ? real.activeElement : frame;
      if (name in ofDocument) return ofDocument[name];
      const value = Reflect.get(real, name, real);
      return typeof value === 'function' ? value.bind(real) : value;
    },
    set: (_target, name, value) => Reflect.set(real, name, value, real),
  });
  const globals: Record<PropertyKey, unknown> = {
    ...{ ...given, ...hearing(everywhere.window, isOwn), document: own },
  };
  const page = new Proxy(globals, {
    get: (_target, name) => (name in globals ? globals[name] : Reflect.get(globalThis, name)),
    has: (_target, name) => name in globals || name in globalThis,
  });
  globals['window'] = page;
  return globals;
}

/** A page begins with modules that remember nothing. Those of its window stay as they are. */
function forgetModules(): void {
  const { evaluatedModules } = Reflect.get(globalThis, '__vitest_worker__');
  for (const [id, one] of evaluatedModules.idToModuleMap) {
    if (!/\?view$|view-globals/.test(id)) continue;
    Object.assign(one, { promise: undefined, exports: undefined, evaluated: false });
    one.importers.clear();
  }
}
