import { expect, test } from 'vitest';
import { getMiniMode, needPreload } from './user-modes';
import { PB_MENU } from './vocabulary/menus';

test('speed mode needs the right and the choice', () => {
  const read = (key: string) => (key.endsWith('FoMonitor_7') ? 'speedMode' : 'normalMode');
  expect([getMiniMode(7, true, read), getMiniMode(7, false, read), getMiniMode(8, true, read)]).toEqual([1, 0, 0]);
});

test('views are made ahead of use only for users who may open them and have no busier menu', () => {
  const user =
    (...menus: number[]) =>
    (menu: number) =>
      menus.includes(menu);
  expect(needPreload('1', user(PB_MENU.T0_STRATEGY_TRADE))).toBe(true);
  expect(needPreload('0', user(PB_MENU.T0_STRATEGY_TRADE))).toBe(false);
  expect(needPreload('1', user(PB_MENU.T0_STRATEGY_TRADE, PB_MENU.FAST_INST))).toBe(false);
  expect(needPreload('1', user())).toBe(false);
});
