import type { Page } from 'playwright-core';

/** A question takes an Enter that comes within 100 ms for the one before. No hand is so quick. */
export const ENTERS_APART = 115;

/** For pages that no terminal opens: no Enter comes sooner after another one than a hand can press it. */
export function asByHand(page: Page): Page {
  const { keyboard } = page;
  const held = new Set<string>();
  let last = 0;
  const waitFor = async (key: string) => {
    if (key !== 'Enter' || held.has(key)) return;
    await new Promise((resolve) => setTimeout(resolve, Math.max(0, last + ENTERS_APART - performance.now())));
    last = performance.now();
  };
  const { press, down, up } = keyboard;
  keyboard.press = async (key, options) => {
    await waitFor(key);
    return press.call(keyboard, key, options);
  };
  keyboard.down = async (key) => {
    await waitFor(key);
    held.add(key);
    return down.call(keyboard, key);
  };
  keyboard.up = (key) => {
    held.delete(key);
    return up.call(keyboard, key);
  };
  return page;
}
