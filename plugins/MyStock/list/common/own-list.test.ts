/*
 * Checks the user's list both as a pure change of an array and by way of settings kept in a map.
 * Most cases compare market and code in order; those for alerts and stored rows compare whole
 * entries, and one lets two terminals write to a common file.
 */
import { expect, it } from 'vitest';
import { changed, changeOwn, type OwnSettings, type OwnStock, readOwn } from './own-list';

/**
 * Their `at` is 0, 1 and 2, the same numbers that adding them one after another to an empty list
 * gives.
 */
const [a, b, c] = ['600000', '600004', '000001'].map((code, at): OwnStock => {
  return { market: code[0] === '6' ? 'sh' : 'sz', code, name: code, at };
});
const bell = { above: 12 };

function settingsOf(stored: ReadonlyMap<string, unknown> = new Map()): OwnSettings & { map: Map<string, unknown> } {
  const map = new Map(stored);
  return {
    map,
    keys: () => [...map.keys()],
    getItem: (key) => map.get(key),
    setItem: (key, value) => void map.set(key, value),
    removeItem: (key) => void map.delete(key),
  };
}
const codesOf = (list: readonly OwnStock[]) => list.map(({ market, code }) => `${market}${code}`).join(' ');

it.each([
  ['adds at the end', { type: 'MyStock:ADD_STOCK', ...c }, 'sh600000 sh600004 sz000001'],
  ['adds none twice', { type: 'MyStock:ADD_STOCK', ...a, name: '' }, 'sh600000 sh600004'],
  ['takes away', { type: 'MyStock:REMOVE_STOCK', ...a }, 'sh600004'],
  ['leaves the same code of another market', { type: 'MyStock:REMOVE_STOCK', ...a, market: 'sz' }, 'sh600000 sh600004'],
  ['moves up', { type: 'MyStock:MOVE_STOCK', ...b, to: 0 }, 'sh600004 sh600000'],
  ['moves down', { type: 'MyStock:MOVE_STOCK', ...a, to: 1 }, 'sh600004 sh600000'],
  ['is for others', { type: 'StockQuote:ADD_STOCK', ...c }, 'sh600000 sh600004'],
  ['names nothing', { type: 'MyStock:ADD_STOCK' }, 'sh600000 sh600004'],
])('%s, also when it is read again', (_what, action, codes) => {
  expect(codesOf(changed([a!, b!], action))).toBe(codes);
  const settings = settingsOf();
  // Adding a and b through actions stores the list that the direct call above was given, so both
  // ways must end alike.
  for (const stock of [a, b]) changeOwn(settings, { type: 'MyStock:ADD_STOCK', ...stock });
  changeOwn(settings, action);
  expect(codesOf(readOwn(settings))).toBe(codes);
});

it('ends an alert with empty conditions, and with the security', () => {
  const list = changed([a!, b!], { type: 'MyStock:SET_STOCK_BELL', ...a, conds: bell });
  expect(list).toEqual([{ ...a, conds: bell }, b]);
  expect(changed(list, { type: 'MyStock:SET_STOCK_BELL', ...a, conds: {} })).toEqual([a, b]);
  const left = changed(list, { type: 'MyStock:REMOVE_STOCK', ...a });
  // The alert went with the security, and a now stands behind b: 1 + 1 = 2.
  expect(changed(left, { type: 'MyStock:ADD_STOCK', ...a })).toEqual([b, { ...a, at: 2 }]);
});

it('keeps what two terminals of the user have changed, each without knowing of the other', () => {
  const first = settingsOf();
  for (const stock of [a, b]) changeOwn(first, { type: 'MyStock:ADD_STOCK', ...stock });
  const file = new Map(first.map);
  const second = settingsOf(file);
  // Writes to the file only the keys that this terminal changed or removed. Entries an action
  // leaves alone remain the same objects in the map, so comparing by identity is enough.
  const save = (settings: ReturnType<typeof settingsOf>, action: object) => {
    const before = new Map(settings.map);
    changeOwn(settings, { ...action });
    for (const [key, value] of settings.map) if (before.get(key) !== value) file.set(key, value);
    for (const key of before.keys()) if (!settings.map.has(key)) file.delete(key);
  };
  save(first, { type: 'MyStock:ADD_STOCK', ...c });
  save(second, { type: 'MyStock:REMOVE_STOCK', ...a });
  // The second terminal hasn't seen c, so both new securities get 2 as their `at`. Their order is
  // therefore left open, and the codes are sorted before they are compared.
  save(second, { type: 'MyStock:ADD_STOCK', market: 'sh', code: '510010', name: '' });
  expect(
    codesOf(readOwn(settingsOf(file)))
      .split(' ')
      .toSorted(),
  ).toEqual(['sh510010', 'sh600004', 'sz000001']);
});

it('moves one between two that two terminals have added at once', () => {
  // b and c both stand at 1, as after two additions at once. The middle between them is 1 again,
  // so the move numbers the whole list anew: b 0, a 1, c 2. Left at 1, all three would tie and a
  // would be read first, as it is stored first.
  const stored = [a!, b!, { ...c!, at: b!.at }].map((one) => [`MyStock:stock:${one.market}:${one.code}`, one] as const);
  const settings = settingsOf(new Map(stored));
  changeOwn(settings, { type: 'MyStock:MOVE_STOCK', ...a, to: 1 });
  expect(codesOf(readOwn(settings))).toBe('sh600004 sh600000 sz000001');
});

it('reads what was stored, and nothing else', () => {
  // The null has the right prefix but is no record, and `other` holds a whole security under a key
  // without the prefix; both are left out.
  const stored = { 'MyStock:stock:sh:600000': { ...a, conds: bell }, 'MyStock:stock:x': null, other: b };
  expect(readOwn(settingsOf(new Map(Object.entries(stored))))).toEqual([{ ...a, conds: bell }]);
});
