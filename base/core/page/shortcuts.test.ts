/*
 * Drives `Shortcuts` without a browser: a fake target gives away the keydown listener, and `press`
 * calls it with made-up events. Handlers that are bound through `bind` push their name to `heard`,
 * so a result lists who heard the key, in order, and ends with whether the default was prevented.
 * Every test starts with new shortcuts. The listener is registered by the first binding that
 * succeeds, so a test has to bind before it presses.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { BASE_LAYER, type KeyPress, type ShortcutOptions, Shortcuts, WINDOW_LAYER } from './shortcuts';

/**
 * Hoisted, because `vi.mock` is moved above the imports and its factory needs `warn` to exist by
 * then.
 */
const warn = vi.hoisted(() => vi.fn());
vi.mock('../common/process-log', () => ({ processLog: { warn } }));

let listener: (press: KeyPress) => void;
let shortcuts: Shortcuts;
let heard: string[];

beforeEach(() => {
  warn.mockClear();
  heard = [];
  shortcuts = new Shortcuts(() => ({ addEventListener: (_type, listen) => (listener = listen) }));
});

function bind(key: string, layer: number, name: string, more?: Partial<ShortcutOptions>) {
  return shortcuts.bind({ key, layer, ...more }, () => heard.push(name));
}

/** Returns who heard the key, and whether the browser still does its own thing with it. */
function press(key: string, more: Partial<KeyPress> = {}) {
  // Handlers read the variable when they run, so a new array is enough to forget earlier presses.
  heard = [];
  let prevented = false;
  // `code` is the key's name unless `more`, spread last, overrides it.
  const none = { code: key, ctrlKey: false, altKey: false, shiftKey: false, metaKey: false, isComposing: false };
  listener({ ...none, key, defaultPrevented: false, preventDefault: () => (prevented = true), ...more });
  return [...heard, prevented];
}

test('a key goes from the top layer down until a binding keeps it, and a removed layer hears nothing', () => {
  bind('F5', BASE_LAYER, 'page');
  bind('Enter', BASE_LAYER, 'page');
  const dialog = shortcuts.createLayer();
  expect(shortcuts.getActiveLayerId()).toBe(dialog);
  bind('F5', dialog, 'dialog');
  bind('Enter', dialog, 'dialog', { disBubble: true });

  // F5 passes through the dialog to the page, Enter stops at `disBubble`, and F6, bound nowhere,
  // keeps its default.
  expect([press('F5'), press('Enter'), press('F6')]).toEqual([['dialog', 'page', true], ['dialog', true], [false]]);
  shortcuts.removeLayer(dialog);
  expect(shortcuts.getActiveLayerId()).toBe(BASE_LAYER);
  expect(press('Enter')).toEqual(['page', true]);
});

test('a key that ends a word, or that a field used itself, is no shortcut', () => {
  bind('Enter', BASE_LAYER, 'order');
  expect(press('Enter', { isComposing: true })).toEqual([false]);
  expect(press('Enter', { defaultPrevented: true })).toEqual([false]);
});

test('a key that edits a text stays with its field, unless a binding asks for it', () => {
  // Matches whatever selector it is asked for, and so passes for a text field.
  const target = { matches: () => true } as unknown as EventTarget;
  bind('del', BASE_LAYER, 'page');
  bind('f5', BASE_LAYER, 'page');
  bind('ctrl+a', BASE_LAYER, 'all');
  expect([press('Delete'), press('Delete', { target }), press('F5', { target })]).toEqual([
    ['page', true],
    [false],
    ['page', true],
  ]);
  const all = { ctrlKey: true };
  expect([press('a', all), press('a', { ...all, target })]).toEqual([['all', true], [false]]);
  const panel = shortcuts.createLayer();
  // `accepts` takes the place of the rule for text fields: the panel hears Delete there, but the
  // default is not prevented, so the field still deletes. The page's binding has no `accepts` and
  // is skipped.
  bind('del', panel, 'panel', { accepts: ({ ctrlKey }) => !ctrlKey });
  expect([press('Delete', { target }), press('Delete')]).toEqual([
    ['panel', false],
    ['panel', 'page', true],
  ]);
});

test('a binding that declines a key leaves it to the layers below, the window’s own last', () => {
  let isMine = false;
  bind('f6', WINDOW_LAYER, 'window');
  // `disBubble` counts only once the binding has accepted the key; a declined F6 still reaches the
  // window's layer.
  bind('f6', BASE_LAYER, 'page', { disBubble: true, accepts: () => isMine });
  bind('f7', BASE_LAYER, 'page', { accepts: () => isMine });
  expect([press('F6'), press('F7')]).toEqual([['window', true], [false]]);
  isMine = true;
  expect([press('F6'), press('F7')]).toEqual([
    ['page', true],
    ['page', true],
  ]);
});

test('panels may have the same key: the one that is seen hears it, of several the one that it was pressed in', () => {
  // No text field, but without a target no panel would be asked whether it contains the press.
  const target = { matches: () => false } as unknown as EventTarget;
  const panels = [0, 1, 2].map(() => ({ isSeen: true, isPressed: false }));
  for (const [at, panel] of panels.entries()) {
    const element = { checkVisibility: () => panel.isSeen, contains: () => panel.isPressed };
    bind('f5', BASE_LAYER, `panel ${at}`, { panel: () => element });
    // Another panel may share the key, the same element may not.
    expect(bind('f5', BASE_LAYER, 'again', { panel: () => element })).toBeUndefined();
  }
  // Panels 1 and 2 are left; with no target the first that is seen wins.
  panels[0]!.isSeen = false;
  expect(press('F5')).toEqual(['panel 1', true]);
  panels[2]!.isPressed = true;
  expect(press('F5', { target })).toEqual(['panel 2', true]);
  for (const panel of panels) panel.isSeen = false;
  expect(press('F5')).toEqual([false]);
});

test('names of keys are read in any form', () => {
  // Both this and the pressed key become "ctrl+shift+del", since the order of modifiers is fixed.
  bind('Shift+Ctrl+Delete', BASE_LAYER, 'clear');
  bind('ctrl+a', BASE_LAYER, 'all');
  bind('tilde', BASE_LAYER, 'cancel grid');
  bind('enter', BASE_LAYER, 'numpad', { code: 'NumpadEnter' });
  expect(press('Delete', { ctrlKey: true, shiftKey: true })).toEqual(['clear', true]);
  expect([press('A', { ctrlKey: true }), press('a')]).toEqual([['all', true], [false]]);
  expect(press('`')).toEqual(['cancel grid', true]);
  expect([press('Enter'), press('Enter', { code: 'NumpadEnter' })]).toEqual([[false], ['numpad', true]]);
});

test('a region hears keys while it is the current one and no dialog keeps them', () => {
  // Both belong to the page's own layer, which is the active one here.
  const [left, right] = [shortcuts.createRegion(), shortcuts.createRegion()];
  bind('esc', left, 'left');
  bind('esc', right, 'right');
  shortcuts.setRegion(right);
  expect(press('Escape')).toEqual(['right', true]);
  const dialog = shortcuts.createLayer();
  bind('esc', dialog, 'dialog', { disBubble: true });
  expect(press('Escape')).toEqual(['dialog', true]);
  shortcuts.removeLayer(dialog);
  shortcuts.removeRegion(right);
  // Removing the current region leaves none current; `left` does not take over.
  expect(press('Escape')).toEqual([false]);
});

test('what cannot be bound is refused with a warning, and a released key is free again', () => {
  const binding = bind('f8', BASE_LAYER, 'first');
  // In turn: taken in another spelling, empty, a letter without Ctrl or Alt, and a layer that does
  // not exist.
  expect([
    bind('F8', BASE_LAYER, 'second'),
    bind('', BASE_LAYER, ''),
    bind('a', BASE_LAYER, ''),
    bind('f9', 99, ''),
  ]).toEqual([undefined, undefined, undefined, undefined]);
  expect(warn.mock.calls.map(([text]) => text)).toEqual([
    '对应key和layer的快捷键重复绑定过: ',
    '快捷键key必传',
    '此快捷键不在白名单内: ',
    '快捷键layerId必传',
  ]);
  binding?.dispose();
  bind('f8', BASE_LAYER, 'second');
  // Disposing again must not touch the new owner of the key: a binding takes away only its own
  // entry.
  binding?.dispose();
  expect(press('F8')).toEqual(['second', true]);

  shortcuts.unbind('F8', BASE_LAYER);
  expect(press('F8')).toEqual([false]);
  shortcuts.unbind('F8', BASE_LAYER);
  // The warning has the key as the caller wrote it, not as "f8".
  expect(warn).toHaveBeenLastCalledWith('没有找到要解绑对应key,layer的快捷键: ', 'F8', BASE_LAYER);
});

test('a key that does something does it once, however long it is held, and one that moves goes on', () => {
  bind('F8', BASE_LAYER, 'order');
  bind('ctrl+1', BASE_LAYER, 'quick order');
  bind('Enter', BASE_LAYER, 'page');
  bind('down', BASE_LAYER, 'next');
  const dialog = shortcuts.createLayer();
  bind('Enter', dialog, 'dialog', { disBubble: true });
  const held = { repeat: true };
  // A held key that is bound still has its default prevented, though its handler is not called
  // again; only keys that move, like the arrow, repeat.
  expect([press('F8'), press('F8', held), press('Enter', held), press('ArrowDown', held)]).toEqual([
    ['order', true],
    [true],
    [true],
    ['next', true],
  ]);
  const quick = { ctrlKey: true };
  expect([press('1', quick), press('1', { ...quick, ...held })]).toEqual([['quick order', true], [true]]);
});
