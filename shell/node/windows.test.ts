import { afterEach, expect, it, vi } from 'vitest';
import type { Bus } from './bus';
import { type Chromium, openInRunning } from './chromium';
import { type PageHost, Windows } from './windows';

vi.mock('./chromium');
afterEach(() => vi.useRealTimers());

it('a browser that waits for the end of an older one gets none beside it, which would end it', async () => {
  vi.useFakeTimers();
  let speak = (_event: object) => {};
  const browser = {
    isRunning: true,
    send: async () => ({}),
    onEvent(listener: typeof speak) {
      speak = listener;
    },
    onExit() {},
  };
  const origin = 'http://ombrel.localhost:1';
  const windows = new Windows({
    ...{ bus: { newId: () => 1 } as Bus, origin: () => origin, pass: () => ({}), screen: () => undefined },
    begun: { browser: browser as unknown as Chromium, url: `${origin}/window/2` },
  } as unknown as PageHost);
  for (const show of [false, true]) windows.create({ url: '', width: 9, height: 9, show });
  await vi.advanceTimersByTimeAsync(60_000);
  expect(openInRunning).not.toHaveBeenCalled();
  speak({ method: '', params: {} });
  await vi.advanceTimersByTimeAsync(11_000);
  expect(openInRunning).toHaveBeenCalledOnce();
});
