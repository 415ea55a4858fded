/*
 * Wraps a hand so that some of its actions come after a slip: a pause, a stray key or a click
 * elsewhere. The wrapped hand has the same methods, so forms can be filled with either.
 */
import { BOUNCE } from '@ob/trade';
import type { Hand } from './hand.testing';
import { dialogs, isUsable } from './layout.testing';
import type { World } from './world.testing';

// Hands that do what they are told, very fast, and press or click something else now and then.

const keys = [
  ...['F1', 'F2', 'F3', 'F4', 'F5', 'F6', 'F7', 'F8', 'F9', 'F10', 'F12', 'Tab', 'ArrowDown', 'ArrowUp', 'Escape'],
  ...['Backspace', 'Delete', ' ', '0', '1'],
];
const PARTS =
  'button, input, label, a, [role=tab], [role=radio], [role=option], .GridRow [role=gridcell], .GridRow .check_box';
/** These lead out of the page, or to other programs. */
const leaving = /退出|锁定|登录|重启|清空|导出|导入|另存|下载|选择文件|上传|打印/;
const pages = '.order-page, .menu-page, .instr-manage, .quick-trade-page, .etf-window';

/**
 * Falls back on label and class when there is no text, as with icons. The filter on leaving words
 * sees this same cut text.
 */
export const nameOf = (element: Element) =>
  (element.textContent || element.getAttribute('aria-label') || element.className || '').slice(0, 30);

/**
 * While dialogs are open only the last one can be clicked, otherwise anything usable on the pages.
 */
export function clickable(): Element[] {
  const asked = dialogs().slice(-1);
  const places = asked.length ? asked : [...document.querySelectorAll(pages)];
  return places
    .flatMap((place) => [...place.querySelectorAll(PARTS)])
    .filter((one) => isUsable(one) && !leaving.test(nameOf(one)));
}

/** He presses on, whatever he is asked. */
export async function pressOn({ pass, between }: World, hand: Hand, times = 4): Promise<void> {
  for (let left = times; left > 0; left--) {
    await hand.press('Enter');
    await pass(between(50, 1500));
  }
}

/** `slips`: how often of a hundred times. */
export function carelessHand({ tell, pass, pick, between, chance }: World, hand: Hand, slips = 12): Hand {
  async function press(key: string): Promise<void> {
    tell(`  slips: ${key}`);
    await hand.press(key);
  }
  // With 12 slips of a hundred, pause, Enter, other key and click each come about 3 times.
  async function slip(): Promise<void> {
    // he reads most questions
    if (dialogs().length && chance(75)) await pass(between(450, 900));
    if (!chance(slips)) return;
    if (chance(25)) return pass(between(30, 1200));
    if (chance(33)) return press('Enter');
    if (chance(50)) {
      const key = pick(keys);
      await press(key);
      if (!chance(30)) return;
      // The second press of the same key may fall within BOUNCE or after it, so both cases are
      // met.
      await pass(between(0, 2 * BOUNCE));
      return press(key);
    }
    const one = pick(clickable());
    if (!one) return;
    tell(`  slips: clicks ${nameOf(one)}`);
    await hand.click(one);
  }
  // Slips go to the inner hand, so one can't set off another, and each ends before the wanted
  // action begins.
  return {
    async press(key, held) {
      await slip();
      await hand.press(key, held);
    },
    async type(text) {
      await slip();
      await hand.type(text);
    },
    async click(element) {
      await slip();
      await hand.click(element);
    },
  };
}
