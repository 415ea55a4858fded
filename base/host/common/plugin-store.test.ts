/*
 * Runs the plugin store against a host that writes down which scripts and styles it is asked for,
 * together with the real registry and module loader. The registry's saved text lives outside the
 * store, so a second `start()` within a test plays a page that opens anew. What was fetched, how
 * often and in which order is read from `run` and `styles`.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { ModuleLoader, packageResolver } from './modules';
import { PluginRegistry } from './plugin-registry';
import { PluginStore } from './plugin-store';

const warn = vi.hoisted(() => vi.fn());
vi.mock('../../core/common/process-log', () => ({ processLog: { info() {}, warn, error() {}, debug() {} } }));

let run: string[];
let fails: string | undefined;
let styles: string[];
let text: string | null;

function start() {
  const memo = {
    read: () => text,
    write(next: string) {
      text = next;
    },
  };
  return new PluginStore({
    clock: { passed: () => 0 },
    manifest: {
      PBTrade: { js: 'trade.js', css: 'trade.css' },
      Query: { js: 'query.js', chunkFiles: ['more.css', 'query.js'] },
      OpManager: { js: 'op.js' },
    },
    registry: new PluginRegistry(memo, 'placeholder'),
    sysMenu: [
      { id: 'BOND', pluginId: 'OpManager', title: '', preview: 'money', order: 0, deps: ['PBTrade', 'Query'] },
      { id: 'T0Trade', pluginId: 'PBTrade', title: '', preview: 'money', order: 0 },
    ],
    // The address is written down at the call and a failure comes a tick later, so loads that
    // start together overlap. Attempt 0 leaves the address bare.
    async runScript(url, attempt) {
      run.push(attempt ? `${url}?${attempt}` : url);
      await Promise.resolve();
      if (url === fails) throw new Error('404');
    },
    addStyle: (url) => void styles.push(url),
    externalPage: 'web page',
  });
}

beforeEach(() => {
  [run, styles, fails, text] = [[], [], undefined, null];
});

test('a plugin runs once, however many ask for it, and then those that it needs', async () => {
  const store = start();
  const loaded: string[] = [];
  store.onLoaded((id) => loaded.push(id));
  const answers = await Promise.all([
    store.loadPlugin('PBTrade'),
    store.loadPlugin('T0Trade'),
    store.loadPlugin('BOND'),
  ]);
  expect(answers).toEqual(['PBTrade', 'PBTrade', 'OpManager']);
  // BOND belongs to OpManager, whose script runs before its deps. T0Trade waits in the queue of
  // PBTrade and then finds it loaded.
  expect(run).toEqual(['trade.js', 'op.js', 'query.js']);
  expect(loaded).toEqual(['PBTrade', 'OpManager', 'Query']);
  // without a style of its own it looks like the trading plugin
  expect(styles).toEqual(['trade.css', 'trade.css', 'trade.css', 'more.css']);
});

test('a script that failed can be had the next time, and one that was cleared runs again', async () => {
  const store = start();
  fails = 'trade.js';
  await expect(store.loadPlugin('PBTrade')).rejects.toMatchObject({ result: { code: -1 } });
  fails = undefined;
  expect(await store.loadPlugin('PBTrade')).toBe('PBTrade');
  store.clearPlugin('PBTrade');
  await store.loadPlugin('PBTrade');
  // The failure counts the attempts up to 1 and clearing the loaded plugin counts them up to 2, so
  // the script gets a new address each time.
  expect(run).toEqual(['trade.js', 'trade.js?1', 'trade.js?2']);
});

test.each([
  ['ExternalMenu', 'ExternalMenu'],
  ['Nothing', 'No plugin info can be located.[id=Nothing]'],
])('%s answers %s without a script', async (id, answer) => {
  // Both rows are compared as texts: the id that comes back, or the message of the rejection.
  // ExternalMenu is a base plugin, which loads without an entry in the manifest.
  expect(
    await start()
      .loadPlugin(id)
      .catch((error) => error.message),
  ).toBe(answer);
  expect(run).toEqual([]);
});

test('parts are found by their key, also before and after the page starts anew', () => {
  const store = start();
  store.register({ id: 'PBTrade:L1QuoteSub', title: 'L1', secret: 1 } as never);
  expect(store.getImpl('PBTrade:L1QuoteSub')).toBe('placeholder');
  store.register({ id: 'PBTrade:L1QuoteSub', api: 'api' }, 'impl');
  // Without an implementation a loaded part is left as it is, so the api and implementation of the
  // line before survive.
  store.register({ id: 'PBTrade:L1QuoteSub' });
  expect([store.getImpl('PBTrade:L1QuoteSub'), store.getAPI('PBTrade:L1QuoteSub')]).toEqual(['impl', 'api']);
  expect([store.getImpl('PBTrade:L2'), text?.includes('secret')]).toEqual([undefined, false]);
  // Just the infos are saved, so after a new start the part is known but not loaded.
  expect(start().getImpl('PBTrade:L1QuoteSub')).toBe('placeholder');
  store.clearPlugin('PBTrade');
  expect(store.getMeta('PBTrade:L1QuoteSub')).toBeUndefined();
  store.register(null);
  expect(warn).toHaveBeenLastCalledWith('[pluginStore][register] empty!', null, undefined);
});

test('a web page becomes a plugin without a script', async () => {
  const store = start();
  expect(await store.loadPlugin({ id: 'News', url: 'https://news' })).toBe('News');
  expect(store.getImpl('News')).toBe('web page');
});

test('shared packages are found by name, others are left to whoever knows them', () => {
  const loader = new ModuleLoader((name) => `own ${name}`);
  loader.addModuleResolver(packageResolver({ '@ob/ui': 'kit' }));
  loader.addModuleResolver((name) => (name === 'chart' ? 'chart' : false));
  expect(['@ob/ui/Button', '@ob/other/deep', 'chart', 'react'].map(loader.load)).toEqual([
    'kit',
    'own @ob/other',
    'chart',
    'own react',
  ]);
  expect(() => new ModuleLoader().load('x')).toThrow('Module x not found');
});

test('what a plugin listens to ends when it is loaded anew', async () => {
  const store = start();
  await store.loadPlugin('PBTrade');
  const ended = vi.fn();
  store.ownedBy('PBTrade').add({ dispose: ended });
  store.clearPlugin('Query');
  expect(ended).not.toHaveBeenCalled();
  store.clearPlugin('PBTrade');
  expect(ended).toHaveBeenCalledOnce();
  // Clearing forgets the disposed store, so `ownedBy` gives a new one here, and what it holds
  // lives on until the next clearing.
  store.ownedBy('PBTrade').add({ dispose: ended });
  expect(ended).toHaveBeenCalledOnce();
});
