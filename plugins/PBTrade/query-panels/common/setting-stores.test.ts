/*
 * Runs the two setting stores against plain Maps in place of real storage. The first test follows
 * values from `set` through the pending state to the exact keys that `save` writes; the second
 * checks which of the built-in, the firm's and the stored value wins.
 */
import { expect, test } from 'vitest';
import { PluginSettingsStore, PriceTypeSettingStore } from './setting-stores';

test('choices of a user are kept with `save`, records added to what is pending, and nothing is kept before the login', () => {
  const stored = new Map<string, unknown>();
  let user = 0;
  const store = new PluginSettingsStore(
    {
      userId: () => user,
      init: () => {},
      getItem: (key) => stored.get(key) ?? null,
      setItem: (key, value) => stored.set(key, value),
    },
    'conditionImport_fileOrder',
  );
  store.set('ConditionScanConfig', { a: 1 });
  store.save();
  // With user 0 both calls above did nothing at all, so that first value isn't waiting for a later
  // `save` either.
  expect(stored.size).toBe(0);
  user = 100001;
  store.set('ConditionScanConfig', { a: 1 });
  store.set('ConditionScanConfig', { b: 2 });
  store.set('folders', ['x', 'y']);
  store.set('folders', []);
  // A plain `get` sees only what the host has stored, so the pending record shows only with the
  // third argument.
  expect(store.get('ConditionScanConfig', 'none')).toBe('none');
  expect(store.get('ConditionScanConfig', 'none', true)).toEqual({ a: 1, b: 2 });
  store.save();
  expect(Object.fromEntries(stored)).toEqual({
    'Settings:PBTrade:ConditionScanConfig:conditionImport_fileOrder': { a: 1, b: 2 },
    'Settings:PBTrade:folders:conditionImport_fileOrder': [],
  });
});

test('an order panel begins with the firm’s chase, or one a minute, five times; what is stored as false or 0 stays so', () => {
  const values = new Map<string, unknown>();
  const settings = {
    get: (key: string, otherwise: unknown) => values.get(key) ?? otherwise,
    set: (key: string, value: unknown) => values.set(key, value),
    save: () => {},
    addConfigListener: () => ({ dispose: () => {} }),
  };
  let sent = { interval: '', num: '' };
  const store = new PriceTypeSettingStore(settings, () => sent);
  expect(store.get()).toMatchObject({ interval: 60, num: 5, priceMode: '3', priceType: 'M', priceTypeSH: 'f' });
  expect(store.getPriceTypeSZ({ b: '本方最优', a: '对手方最优' })).toBe('b');
  sent = { interval: '30', num: '3' };
  // `sent` was replaced after the store was made, yet 30 is found because the store asks for
  // defaults at each read. The stored 0 still wins over the firm's 3.
  store.set({ num: 0, autoAddOrder: false });
  expect(store.get()).toMatchObject({ interval: 30, num: 0, autoAddOrder: false });
});
