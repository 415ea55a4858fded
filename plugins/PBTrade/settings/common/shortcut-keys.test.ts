/*
 * Checks which key presses chosenKey accepts for one shortcut, given the keys already stored.
 */
import { expect, test } from 'vitest';
import { chosenKey } from './shortcut-keys';

/**
 * The shortcut being set is cancell_order, so its own F5 is no clash. download_file isn't among
 * the offered shortcuts, and its F2 can be had.
 */
const taken = { cancell_order: 'F5', add_order: 'F6', download_file: 'F2' };
const free = { altKey: false, shiftKey: false, ctrlKey: false };

test.each([
  ['a free key', { key: 'F8' }, { key: 'F8' }],
  ['the key that it has', { key: 'F5' }, { key: 'F5' }],
  ['another one’s key', { key: 'F6' }, { fault: '系统当前快捷键重复[F6],请重新设置' }],
  ['the key of what isn’t offered', { key: 'F2' }, { key: 'F2' }],
  ['a letter', { key: 'a' }, { fault: '系统当前不支持此快捷键[A],请重新设置' }],
  ['a key with another', { key: 's', ctrlKey: true }, { fault: '系统当前不支持此快捷键[CTRL+S],请重新设置' }],
  ['Ctrl on its way to another', { key: 'Control', ctrlKey: true }, {}],
])('a shortcut takes function keys that are free: %s', (_name, press, chosen) => {
  expect(chosenKey({ ...free, ...press }, 'cancell_order', taken)).toEqual(chosen);
});
