/*
 * Feeds single values to a fresh store and checks which are kept, rounded, converted or refused.
 */
import { expect, it } from 'vitest';
import { QuoteSdkConfigStore } from './settings';

// A refused value leaves the default: 999 is under 1000, so `connectTimeout` stays 3000;
// `softwareVer` has none and stays undefined.
it.each([
  ['connectTimeout', 999, 3000],
  ['connectTimeout', '1500.9', 1500],
  ['hearbeatInterval', 3000, 3000],
  ['lostHearbeatCount', 0, 2],
  ['lostHearbeatCount', 'x', 2],
  ['softwareVer', '12', 12],
  ['softwareVer', 'x', undefined],
  ['appid', 5, '5'],
  ['gzipCodeList', false, undefined],
  ['tradeOpStation', 'kept', 'kept'],
])('setting %s to %s', (name, value, kept) => {
  const settings = new QuoteSdkConfigStore();
  settings.set({ [name]: value });
  expect(settings.get(name)).toBe(kept);
  expect(settings.getAll()).not.toHaveProperty('tradeOpStation');
});
