/*
 * Runs the settings stores on a real SettingsStorage over two maps: `all` for shared settings and
 * `own` for private ones. Both maps and the storage are replaced before each test, so nothing
 * carries over. Tests also write to the maps directly, to play another window or an older file,
 * and compare whole keys to pin down the stored format.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { withPart } from '../../../../shared/common/config-protocol';
import { SessionRecord } from '../../../backend/common/session-record';
import { ManualClock } from '../../../core/common/clock';
import { ActionDispatcher } from '../../../core/common/vocabulary/dispatcher';
import type { PluginId } from '../../../core/common/vocabulary/menus';
import { AppSettingsStore } from './app-settings-store';
import { ConfigHelperStores } from './config-helper-store';
import { MarketStore } from './market-store';
import { MsgCenter } from './msg-center';
import { PrefStore } from './pref-store';
import { SettingsStorage } from './storage';

// Vitest lifts this call above the imports, so the stores load with the silent log.
vi.mock('../../../core/common/process-log', () => ({ processLog: { info() {}, warn() {}, error() {}, debug() {} } }));

let all: Map<string, unknown>;
let own: Map<string, unknown>;
let storage: SettingsStorage;

beforeEach(() => {
  [all, own] = [new Map(), new Map()];
  storage = new SettingsStorage({
    // Null, not undefined, is how ConfigHelperStore knows that nothing is stored.
    get: (key) => all.get(key) ?? null,
    set: (key, value) => void all.set(key, value),
    setPart: (key, part, value) => void all.set(key, withPart(all.get(key), part, value)),
    delete: (key) => void all.delete(key),
    getPrivate: (key) => own.get(key) ?? null,
    setPrivate: (key, value) => void own.set(key, value),
    setPartPrivate: (key, part, value) => void own.set(key, withPart(own.get(key), part, value)),
    deletePrivate: (key) => void own.delete(key),
    loadPrivate: async () => ({}),
    privateKeys: () => [...own.keys()],
    onChange: () => ({ dispose() {} }),
  });
});

/**
 * Each call gives stores with an empty memory over the same storage, much like another window.
 */
const helpers = (isMainWindow = true) => new ConfigHelperStores({ storage, isMainWindow });

test('stored settings keep the keys that files of earlier versions have', () => {
  const stores = helpers();
  stores.getInstance('PriceType').set('A', 1, true);
  stores.getInstance('Form', true).set('B', 2, true);
  new PrefStore(storage).setPref('generral', { zoom: 1.3, __zoomOptions: [] });
  // A shared key ends in the type, while a private one has the type before the key. The null
  // namespace of preferences leaves an empty place between two colons, and `__zoomOptions` is not
  // written.
  expect([...all]).toEqual([
    ['Settings:PBTrade:A:PriceType', 1],
    ['Settings::generral', { zoom: 1.3 }],
  ]);
  expect([...own]).toEqual([['Settings:PBTrade:Form:B', 2]]);
});

test('objects add to what is there, also when it was not read before', () => {
  all.set('Settings:PBTrade:K:T', { a: 1 });
  const store = helpers().getInstance('T');
  // `set` reads the stored { a: 1 } through `get` before merging, though nobody asked for it
  // earlier.
  expect(store.set('K', { b: 2 }).get('K')).toEqual({ a: 1, b: 2 });
  expect(store.set('K', [3]).get('K')).toEqual([3]);
  // A fallback isn't remembered, so the second call gets 2 and not 1. From memory alone, without a
  // fallback, the answer is an empty object.
  expect([store.get('none', 1), store.get('none', 2), store.get('none', undefined, true)]).toEqual([1, 2, {}]);
});

test('an empty text is not written, but listeners hear of the save', () => {
  const store = helpers().getInstance('T');
  let heard = 0;
  store.addConfigListener(() => heard++);
  for (const value of ['', false, 0, null]) store.set(`${value}`, value, true);
  // Only the empty text is skipped: false, 0 and null make three entries, while all four saves are
  // heard.
  expect([all.size, heard]).toEqual([3, 4]);
});

test('nobody reads what was another user’s', () => {
  const stores = helpers();
  const [receivers, shared] = [stores.getInstance('Receivers', true), stores.getInstance('PriceType')];
  receivers.set('risk', ['70001'], true);
  shared.set('A', 1, true);
  // With both maps emptied, only what a store still has in memory can answer below.
  own.clear();
  all.clear();
  stores.forgetPrivate();
  expect([receivers.get('risk', 'nobody'), shared.get('A')]).toEqual(['nobody', 1]);
});

test('what another window has changed holds here, and what was only tried out here stays', () => {
  const stores = helpers();
  const [links, tried] = [stores.getInstance('Links', true), stores.getInstance('Tried')];
  links.set('Links', { click: 'execute_order' }, true);
  // Not saved, so only memory has this value.
  tried.set('A', 1);
  own.set('Settings:PBTrade:Links:Links', { click: 'noexecute_order' });
  stores.hear('Settings:PBTrade:Links:Links', true);
  // Names key B, which this store doesn't hold. Had it named A, the missing stored value would
  // differ from 1 and A would be dropped.
  stores.hear('Settings:PBTrade:B:Tried', false);
  expect([links.get('Links'), tried.get('A')]).toEqual([{ click: 'noexecute_order' }, 1]);
});

test('the main window takes its settings out of the namespace that they once landed in', () => {
  const old = 'Settings:ObPlugin:undefined:K:T';
  all.set(old, 5);
  // This must come before the main window's read, which moves the value. Any other window leaves
  // the old key alone and finds nothing.
  expect(helpers(false).getInstance('T', false, 'PBTrade').get('K')).toBeUndefined();
  expect(helpers().getInstance('T').get('K')).toBe(5);
  expect([...all]).toEqual([['Settings:PBTrade:K:T', 5]]);
});

test('preferences are the stored ones over the defaults', () => {
  const prefs = new PrefStore(storage);
  all.set('Settings::stocktrade', '{"timeout":1800000}');
  // The stored text is parsed first, so `timeout` survives and the group is written back as an
  // object.
  prefs.savePref('stocktrade', 'shEntrustType', 'R');
  expect(prefs.getPref('stocktrade')).toMatchObject({ timeout: 1800000, shEntrustType: 'R', topPriceLimit: '5000000' });
  all.set('Settings::stocktrade', '{broken');
  expect(prefs.getPref('stocktrade')).toMatchObject({ timeout: 600000 });
  // Reading falls back to the defaults, but saving parses without that guard. It throws before
  // anything is written, so the broken text stays.
  expect(() => prefs.savePref('stocktrade', 'a', 1)).toThrow();
});

test('what one user need not be asked, the next one is asked, and keys do what they did', () => {
  let uid = 0;
  // The user's id is asked for on each access, so changing `uid` is enough to switch users.
  const prefs = new PrefStore(storage, () => uid);
  const isSilent = () => Object(prefs.getPref('pbtradepopup')['stockDoOrder'])['noLongerRemind'];
  uid = 1;
  prefs.savePart('pbtradepopup', ['stockDoOrder', 'noLongerRemind'], true);
  prefs.savePart('pbtradeshortcuts', ['cancell_order'], 'F2');
  const cancelKey = () => prefs.getPref('pbtradeshortcuts')['cancell_order'];
  expect([isSilent(), cancelKey()]).toEqual([true, 'F2']);
  // User 2 reads names ending in "_2", where nothing is stored, so the defaults answer.
  uid = 2;
  expect([isSilent(), cancelKey()]).toEqual([undefined, 'F5']);
});

test('tabs keep their order, and new ones appear where they belong', () => {
  let ids = ['A', 'B', 'C', 'HOME'];
  const dispatcher = new ActionDispatcher();
  const none = () => {};
  const store = new AppSettingsStore({
    ...{ storage, dispatcher, tabIds: () => ids, applyZoom: none, reload: none, showTab: none, forgetPlugin: none },
    applySkin: none,
  });
  const act = (type: string, more: object) => dispatcher.handleViewAction({ type, ...more });
  act('WINDOW.SETORDER', { list: ['B', 'A', 'unknown'] });
  // The unknown id is left out, and C and HOME, which the list didn't mention, still appear.
  expect(store.tabs.getTabs()).toEqual(['B', 'A', 'C', 'HOME']);
  // Moves C to the front: C, B, A, HOME.
  act('WINDOW.MOVETAB', { oldIdx: 2, newIdx: 0 });
  act('REMOVE_PLUGIN_TASK', { config: { id: 'A' } });
  ids = ['A', 'B', 'B2', 'C', 'HOME'];
  // A stays away although `ids` still has it, because it was removed. B2 lands behind B, its
  // neighbour in `ids`.
  expect(store.tabs.getTabs()).toEqual(['C', 'B', 'B2', 'HOME']);
  const heard: unknown[] = [];
  // Subscribed after the tab actions, so only the skin and zoom changes are heard.
  store.onChange((change) => heard.push(change));
  act('CONFIG.SETSKIN', { skin: 'light' });
  act('CONFIG.SETZOOM', { zoom: 1.2, basicZoom: 1.5 });
  expect(heard).toEqual([
    { name: 'Skin', value: 'light' },
    { name: 'setZoom', value: 1.2 * 1.5 },
  ]);
  expect([store.getSkin(), all.get('Settings::LayoutRatio'), all.get('Settings::basicZoom')]).toEqual([
    'light',
    '1.2',
    '1.5',
  ]);
});

test('tabs go with their menu or plugin, unless one that stays needs them', () => {
  const user = new SessionRecord();
  // The user has menu 1 and no other.
  user.PB_USERMENU = { 1: { menuid: 1 } };
  const entry = (id: string, pluginId: PluginId, menuId?: number) => {
    return { id, pluginId, title: id, preview: 'money', order: 0, ...(menuId && { menuId }) } as const;
  };
  const entries = [
    entry('PBTrade', 'PBTrade', 2),
    entry('A', 'PBTrade', 1),
    entry('B', 'Query'),
    entry('C', 'PBTrade', 3),
  ];
  const market = new MarketStore({ user: () => user, entries, isPlugin: (id) => id === 'PBTrade' });
  // PBTrade lacks menu 2 but stays because A, which stays, runs on it. B's plugin isn't there, and
  // C lacks menu 3 with nobody needing it.
  expect(market.getRemovePluginList().map(({ id }) => id)).toEqual(['B', 'C']);
  expect(market.getAddPluginList().map(({ id }) => id)).toEqual(['PBTrade', 'A']);
  // A is judged by its entry, SmartInfo by the fixed names since it has no entry, and Query is in
  // neither.
  expect([market.isPBTradeTab('A'), market.isPBTradeTab('SmartInfo'), market.isPBTradeTab('Query')]).toEqual([
    true,
    true,
    false,
  ]);
});

test('the message centre keeps the last fifty', () => {
  const center = new MsgCenter(storage, new ManualClock());
  // Makes m0 to m50, even ones 'risk' and odd ones 'info'; the last pushes out m0.
  for (let n = 0; n < 51; n++) center.notify({ messageId: `m${n}`, payload: { type: n % 2 ? 'info' : 'risk' } });
  expect([center.getAll().length, center.getAll()[0]?.messageId]).toEqual([50, 'm1']);
  // This pushes out m1, and having no type it goes with the 'risk' messages below.
  center.notify({ payload: 'a text' });
  center.read('m3');
  center.clear('risk');
  const kept = new MsgCenter(storage, new ManualClock()).getAll();
  // The odd ones from m3 to m49 remain, which is 24. A new centre reads them, so the read mark was
  // stored too.
  expect([kept.length, kept.find(({ _isUnRead }) => !_isUnRead)?.messageId]).toEqual([24, 'm3']);
});
