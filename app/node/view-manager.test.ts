/*
 * Runs BrowserViewManager against windows and pages made of plain objects, with a clock that the
 * tests move by hand. A test opens a window, asks for views and advances the clock before it
 * awaits the answer, because creation and selection can wait on that clock. A page's load ends
 * only through finish. What the manager did is then read from its views and from the messages kept
 * in page.sent.
 */
import { expect, it } from 'vitest';
import { ManualClock } from '../../base/core/common/clock';
import { Emitter } from '../../base/core/common/lifecycle';
import type { ViewCommand } from '../../shell/common/view';
import type { Shell } from '../../shell/node/shell';
import type { ShellWindow } from '../../shell/node/window';
import { BrowserViewManager, type ViewRegistry } from './view-manager';

const ipc = { handle: () => ({ dispose() {} }), on: () => ({ dispose() {} }) };

/** Windows without a screen: what their pages are told is kept. */
function fixture() {
  const clock = new ManualClock();
  const managers: BrowserViewManager[] = [];
  let lastId = 100;
  // A page counts as connected and as loading from the start, so commands reach sent at once.
  // destroy only sets the flag and fires nothing.
  const contents = (url = '') => {
    const [loaded, destroyed, connected] = [new Emitter<void>(), new Emitter<void>(), new Emitter<void>()];
    const made = {
      id: ++lastId,
      address: url,
      title: '',
      isLoading: true,
      isDestroyed: false,
      isConnected: true,
      sent: [] as unknown[][],
      onLoaded: loaded.event,
      onDestroyed: destroyed.event,
      onConnected: connected.event,
      send: (...message: unknown[]) => made.sent.push(message) > 0,
      reload() {},
      setLoading() {
        made.isLoading = true;
      },
      destroy() {
        made.isDestroyed = true;
      },
      finish() {
        // The flag falls before the event fires, so a listener that looks at isLoading finds the
        // load over.
        made.isLoading = false;
        loaded.fire();
      },
    };
    return made;
  };
  const shell = { ipc, createView: (url: string) => contents(url) } as unknown as Shell;
  const registry: ViewRegistry = { managers: () => managers, guard() {}, transfer: () => Promise.reject() as never };
  const open = (id: number) => {
    const page = contents();
    // isDestroyed is left out; undefined counts as false, so the manager takes the window for a
    // living one.
    const window = {
      id,
      contents: page,
      contentSize: { width: 1000, height: 600 },
      onResized: new Emitter<void>().event,
      focus() {},
    };
    const manager = new BrowserViewManager(shell, clock, window as unknown as ShellWindow, registry);
    managers.push(manager);
    const commands = () =>
      page.sent.filter(([channel]) => channel === 'shell:view').map(([, command]) => command as ViewCommand);
    return {
      manager,
      page,
      shown: () =>
        commands()
          .filter(({ do: what }) => what === 'show')
          .map(({ id: view }) => view),
    };
  };
  return { clock, open };
}

const finish = (manager: BrowserViewManager, id: number) =>
  (manager.find(id)!.contents as unknown as { finish(): void }).finish();

it('many views at once come back in the order in which they were asked for', async () => {
  const { clock, open } = fixture();
  const { manager } = open(3);
  const made = manager.mutiCreate([{ url: '/pages/a' }, '{"url":"/pages/b"}', { url: '/pages/c' }]);
  // With 50 ms between two creations the three run at 0, 50 and 100, so 200 is enough.
  await clock.advanceAsync(200);
  const ids = await made;
  expect(ids.map((id) => manager.find(id)?.options.url)).toEqual(['/pages/a', '/pages/b', '/pages/c']);
  expect(await manager.mutiCreate('no list')).toEqual([]);
});

it('views come and are shown while the time of the computer is set back', async () => {
  const { clock, open } = fixture();
  const { manager, shown } = open(3);
  clock.setNow(86_400_000);
  const first = manager.create({ url: '/pages/a' });
  await clock.advanceAsync(100);
  // The pause is reckoned from clock.passed(), not from the time of day. Measured by the latter,
  // going from 86,400,000 back to 0 would make the second view wait about a day.
  clock.setNow(0);
  const second = manager.create({ url: '/pages/b' });
  await clock.advanceAsync(100);
  const views = [await first, await second];
  for (const view of views) finish(manager, view!.id);
  await manager.select(views[1]!.id);
  expect(shown()).toEqual([views[1]!.id]);
});

it('asking again for a view that is here does not load its page anew', async () => {
  const { clock, open } = fixture();
  const { manager, page } = open(3);
  const made = manager.mutiCreate([
    { url: '/pages/a', bizId: 'orders' },
    { bizId: 'orders', url: '/pages/a' },
  ]);
  await clock.advanceAsync(200);
  // The second record has no viewId but is matched by its bizId, so both answers carry one number.
  // As the view is attached already, no second create command goes out.
  expect(new Set(await made).size).toBe(1);
  expect(page.sent.filter(([, command]) => (command as ViewCommand).do === 'create').length).toBe(1);
});

it('views are shown in the order of their selection; one that loads holds the others back for three seconds at most', async () => {
  const { clock, open } = fixture();
  const { manager, shown } = open(3);
  const made = manager.mutiCreate([{ url: '/pages/slow' }, { url: '/pages/quick' }]);
  await clock.advanceAsync(100);
  const [slow, quick] = (await made) as [number, number];
  finish(manager, quick);
  const answers = Promise.all([manager.select(slow), manager.select(quick)]);
  // Both selections are asked for at 100, so the three seconds for the slow view end at 3100. The
  // clock stands at 3000 after this step, when nothing is shown yet, and at 3200 after the next.
  await clock.advanceAsync(2900);
  expect(shown()).toEqual([]);
  await clock.advanceAsync(200);
  expect(shown()).toEqual([slow, quick]);
  expect([await answers, manager.selectedId]).toEqual([[true, true], quick]);
});

it('a view that another window asks for moves there alive, and its old window hears of it', async () => {
  const { clock, open } = fixture();
  const [first, second] = [open(3), open(4)];
  const made = first.manager.create({ url: '/pages/a' });
  await clock.advanceAsync(100);
  const view = await made;
  const moved = second.manager.create({ viewId: view?.id });
  await clock.advanceAsync(100);
  expect((await moved)?.id).toBe(view?.id);
  expect([first.manager.views.size, second.manager.views.size, view?.contents.isDestroyed]).toEqual([0, 1, false]);
  // The false says that the page was not destroyed: take removes the view from its old manager
  // without ending it.
  expect(first.page.sent).toContainEqual(['ob:view-remove-3', view?.id, false]);
  expect(await first.manager.select(view?.id)).toBe(false);
});

it('actions are answered, known or not', async () => {
  const { clock, open } = fixture();
  const { manager } = open(3);
  const made = manager.create({ url: '/pages/a' });
  await clock.advanceAsync(100);
  const id = (await made)?.id;
  // replace without a url loads nothing, and reload is skipped while the page still loads, yet
  // both are known actions and answer true. Broken JSON becomes an empty record, which has no
  // action.
  const answers = ['{"action":"replace"}', { action: 'reload' }, { action: 'fly' }, '{broken', {}].map((action) =>
    manager.doAction(id, action),
  );
  expect(answers).toEqual([true, true, false, false, false]);
  expect(manager.doAction(999, { action: 'reload' })).toBe(false);
});
