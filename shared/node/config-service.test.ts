/*
 * Runs a real config store on a temporary folder and connects mirrors to it over a test bus, to
 * check that they all end with the same settings. A write shows in its own mirror at once, reaches
 * the store and the other mirrors after `settle()`, and gets to disk when the manual clock has
 * advanced. Several tests end the store between these steps and start another, so that what the
 * disk lacks has to come back from the mirrors.
 */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { ManualClock } from '../../base/core/common/clock';
import { settle, testBus } from '../common/bus.testing';
import { ConfigMirror } from '../common/mirror';
import { serveConfig } from './config-service';
import { ConfigStore, readConfig } from './config-store';

let folder = '';
let bus: ReturnType<typeof testBus>;
let clock: ManualClock;
let store: ConfigStore;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'mirror-'));
  bus = testBus();
  clock = new ManualClock(1000);
});
afterEach(() => {
  store.close();
  rmSync(folder, { recursive: true, force: true });
});

/**
 * Starts a store with its service at a place of the bus and returns what ends it. Ending drops the
 * single instance without closing it, so the next `startStore` builds a new store from the folder
 * alone. `store` then points to the new one, which is also the one that `afterEach` closes.
 */
function startStore(id = 9) {
  const place = bus.place(id);
  store = ConfigStore.getInstance({ folder, clock, userId: () => 0 });
  const serving = serveConfig(place.ipc, store, clock.now());
  return () => {
    place.leave();
    serving.dispose();
    // what was not saved is lost with the process
    (ConfigStore as unknown as { instance: undefined }).instance = undefined;
  };
}

const nothing = { rev: 0, data: {} };

test('a write counts at once here, soon everywhere, and then on disk', async () => {
  startStore();
  const [one, other] = [new ConfigMirror(bus.place(1).ipc, nothing), new ConfigMirror(bus.place(2).ipc, nothing)];
  const given = { list: [1] };
  one.set('a', given);
  // Changes the caller's list after the write; the mirror must still hold what was given to `set`.
  given.list.push(2);
  expect(one.get('a')).toEqual({ list: [1] });
  await settle();
  expect(other.get('a')).toEqual({ list: [1] });
  other.delete('a');
  other.set('b', 0);
  await settle();
  // A deleted key reads as null, while the falsy value 0 is kept as it is, here and in the file.
  expect([one.get('a'), one.get('b')]).toEqual([null, 0]);
  clock.advance(100);
  expect(readConfig(folder)).toEqual({ b: 0 });
});

test('what is on disk is told from what is only written here', async () => {
  startStore();
  const mirror = new ConfigMirror(bus.place(1).ipc, nothing);
  // With nothing written there is nothing to wait for: this resolves although the clock stands
  // still.
  await mirror.whenSaved();
  mirror.set('a', 1);
  let isSaved = false;
  void mirror.whenSaved().then(() => {
    isSaved = true;
  });
  await settle();
  expect(isSaved).toBe(false);
  clock.advance(100);
  await settle();
  expect([isSaved, readConfig(folder)]).toEqual([true, { a: 1 }]);
});

test('everybody hears that the disk takes nothing, and when it does again', async () => {
  startStore();
  const [one, other] = [new ConfigMirror(bus.place(1).ipc, nothing), new ConfigMirror(bus.place(2).ipc, nothing)];
  const heard: boolean[] = [];
  other.onKept((isKept) => heard.push(isKept));
  // A folder under this name makes saving fail, until it is removed and the clock has moved on to
  // another try.
  const inTheWay = join(folder, 'main.config-5.1');
  mkdirSync(inTheWay);
  one.set('a', 1);
  await settle();
  clock.advance(100);
  await settle();
  expect(heard).toEqual([false]);
  rmSync(inTheWay, { recursive: true });
  clock.advance(5000);
  await settle();
  expect([heard, readConfig(folder)]).toEqual([[false, true], { a: 1 }]);
});

test('two who change the same setting end with the same value, and no echo undoes a newer write', async () => {
  startStore();
  const mirrors = [1, 2].map((id) => new ConfigMirror(bus.place(id).ipc, nothing)) as [ConfigMirror, ConfigMirror];
  await settle();
  const seen: unknown[] = [];
  mirrors[0].onChange(({ value }) => seen.push(value));
  for (let n = 1; n <= 20; n++) {
    mirrors[0].set('n', n);
    // Gives the bus a turn between the writes, so that echoes of earlier ones can arrive while
    // newer ones are under way. An echo that put an old value back would show up in `seen` as an
    // extra entry.
    await Promise.resolve();
  }
  await settle();
  expect(seen).toEqual(Array.from({ length: 20 }, (_, n) => n + 1));
  mirrors[0].set('n', 'first');
  mirrors[1].set('n', 'second');
  await settle();
  // Which of the two wins is left open; both mirrors must agree with the store.
  expect(mirrors.map((mirror) => mirror.get('n'))).toEqual([store.get('n'), store.get('n')]);
});

test('a page that was given an old state catches up', async () => {
  startStore();
  const main = new ConfigMirror(bus.place(1).ipc, nothing);
  await settle();
  // Taken before `late` is written, so the page starts behind and has to fetch what it missed
  // without losing its own write.
  const old = main.state();
  main.set('late', true);
  await settle();
  const page = new ConfigMirror(bus.place(2).ipc, old);
  page.set('own', 1);
  await settle();
  expect(page.state().data).toEqual({ late: true, own: 1 });
  expect(page.state()).toEqual(main.state());
});

test('a write outlives the store that had not saved it yet', async () => {
  const early = new ConfigMirror(bus.place(1).ipc, nothing);
  early.set('before the store ran', 1);
  await settle();
  const kill = startStore();
  await settle();
  expect(store.get('before the store ran')).toBe(1);
  clock.advance(100);
  await settle();
  // The clock isn't advanced after this write, so it isn't on disk when the store is killed.
  early.set('unsaved', 2);
  await settle();
  kill();
  early.set('meanwhile', 3);
  // Change numbers start from the clock: the first run began at 1000, the next begins at 1600,
  // above those already given out.
  clock.advance(500);
  startStore(10);
  await settle();
  const all = { 'before the store ran': 1, unsaved: 2, meanwhile: 3 };
  expect(store.getAll()).toEqual(all);
  expect(early.state().data).toEqual(all);
});

test('private settings are there when they were awaited, and gone when they are cleared', async () => {
  startStore();
  const [login, main] = [new ConfigMirror(bus.place(1).ipc, nothing), new ConfigMirror(bus.place(2).ipc, nothing)];
  await login.loadPrivate(7);
  login.setPrivate('theme', 'dark');
  expect(await main.loadPrivate(7)).toEqual({ theme: 'dark' });
  expect([main.getPrivate('theme'), main.get('theme')]).toEqual(['dark', null]);
  // Written for another owner than the loaded 7, so it shows only once `account` is loaded.
  main.setPrivate('sites', 'own', 'account');
  expect([main.getPrivate('sites'), await login.loadPrivate('account')]).toEqual([null, { sites: 'own' }]);
  await login.loadPrivate(7);
  const cleared: string[] = [];
  main.onClear((what) => cleared.push(what));
  login.clear('private');
  // Written right after the clearing and must survive it: the two have to take effect in the order
  // they were made.
  login.setPrivate('theme', 'new');
  await settle();
  expect([main.getPrivate('theme'), login.getPrivate('theme'), cleared]).toEqual(['new', 'new', ['private']]);
});

test('windows that change parts of one record leave each other’s alone, also when the store dies in between', async () => {
  const kill = startStore();
  const [one, other] = [new ConfigMirror(bus.place(1).ipc, nothing), new ConfigMirror(bus.place(2).ipc, nothing)];
  await settle();
  one.set('popups', { instr: true });
  await settle();
  clock.advance(100);
  await settle();
  one.setPart('popups', ['order', 'quiet'], true);
  other.setPart('popups', ['cancel', 'quiet'], true);
  // Both windows write below `order`, one `quiet` and the other `prices`. Were the whole record
  // sent instead of the part, the later write would drop the earlier one.
  other.setPart('popups', ['order', 'prices'], { mode: '1' });
  const all = { instr: true, order: { quiet: true, prices: { mode: '1' } }, cancel: { quiet: true } };
  await settle();
  expect([one, other, store].map((place) => place.get('popups'))).toEqual([all, all, all]);
  // Just `instr` was saved by now; the parts have to come from the mirrors again.
  kill();
  clock.advance(500);
  startStore(10);
  await settle();
  expect([one, other, store].map((place) => place.get('popups'))).toEqual([all, all, all]);
});
