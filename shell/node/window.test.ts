import { expect, it, vi } from 'vitest';
import type { Bus } from './bus';
import { ShellWindow, type WindowOptions } from './window';
import type { Windows } from './windows';

const size = { width: 1440, height: 900 };

/**
 * A window as Chromium keeps it: one that was maximised is so again when it comes back from elsewhere. The first three
 * calls of one kind may be missed.
 */
function onScreen(options: Partial<WindowOptions> = {}, missed = '', misses = 3) {
  let state = 'normal';
  let before = 'normal';
  const isAway = () => state === 'minimized' || state === 'fullscreen';
  const set = ({ windowState = state, width }: { windowState?: string; width?: number }) => {
    if (width && state !== 'normal') throw new Error('To resize the window, restore it first');
    if (windowState === 'normal') state = isAway() ? before : 'normal';
    else if (windowState === state) return;
    else if (isAway()) throw new Error('Restore it to normal state first');
    else [before, state] = [state, windowState];
  };
  const browser = {
    async send(method: string, { bounds }: { bounds?: object }) {
      const isMissed = method === missed && misses-- > 0;
      if (isMissed && method === 'Browser.getWindowForTarget') throw new Error('Browser window not found');
      if (method === 'Browser.setWindowBounds' && !isMissed) set(bounds as object);
      return { windowId: 1, bounds: { windowState: state } };
    },
  };
  const other = { isVisible: true, focus: vi.fn() };
  const page = { hasFocus: false };
  const call = async () => ({ result: { value: page.hasFocus } });
  const windows = { host: {}, browser, all: [other], placeOf: () => ({}), call };
  const window = new ShellWindow(
    1,
    { url: '', ...size, ...options },
    windows as unknown as Windows,
    {
      newId: () => 1,
    } as Bus,
  );
  const settled = async () => {
    await new Promise((resolve) => setTimeout(resolve));
    // the page tells of every new size
    await window.setSize(1, 1);
    return state;
  };
  window.setTarget('page');
  return { window, settled, page, other };
}

it('a maximised window is so again after it was minimised, filled the screen or was shown once more', async () => {
  const { window, settled } = onScreen();
  window.maximize();
  const states: string[] = [await settled()];
  for (const act of [
    () => window.minimize(),
    () => window.show(),
    () => window.show(),
    () => void window.setFullScreen(true),
    () => void window.setFullScreen(false),
    () => void window.setFullScreen(false),
    () => window.minimize(),
    () => window.restore(),
    () => window.restore(),
  ]) {
    act();
    states.push(await settled());
  }
  expect(states).toEqual([
    ...['maximized', 'minimized', 'maximized', 'maximized', 'fullscreen', 'maximized', 'maximized'],
    ...['minimized', 'maximized', 'normal'],
  ]);
});

it('a window that was left maximised is hidden at first, and then fills the screen', async () => {
  const { window, settled } = onScreen({ show: false, maximized: true });
  expect(await settled()).toBe('minimized');
  window.show();
  // when it is sure to stay where it was put
  await vi.waitFor(async () => expect(await settled()).toBe('maximized'), 5000);
});

it.each(['Browser.setWindowBounds', 'Browser.getWindowForTarget'])(
  'a hidden window goes away also when that was missed at first, unless it is shown by then: %s',
  async (missed) => {
    const hidden = onScreen({ show: false }, missed);
    const shown = onScreen({ show: false }, missed);
    expect(await hidden.settled()).toBe('normal');
    shown.window.show();
    await vi.waitFor(async () => expect(await hidden.settled()).toBe('minimized'), 5000);
    expect(await shown.settled()).toBe('normal');
  },
);

it('one that can not be minimised takes the keys from nobody but itself', async () => {
  const { other, page } = onScreen({ show: false }, 'Browser.setWindowBounds', Number.POSITIVE_INFINITY);
  const pause = () => new Promise((resolve) => setTimeout(resolve, 300));
  await pause();
  expect(other.focus).toHaveBeenCalledTimes(1);
  page.hasFocus = true;
  await pause();
  expect(other.focus.mock.calls.length).toBeGreaterThan(1);
});

it('one that is shown while it is asked about the keys is not minimised any more', async () => {
  const { window, settled, page } = onScreen({ show: false }, 'Browser.setWindowBounds', 2);
  const asked = new Promise<void>((resolve) => {
    Object.defineProperty(page, 'hasFocus', {
      get() {
        window.show();
        resolve();
        return false;
      },
    });
  });
  await asked;
  expect(await settled()).toBe('normal');
});
