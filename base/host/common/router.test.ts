/*
 * Drives the router through the real page history and menu table, while the clock, the address and
 * the plugins are played by hand. A request goes in by `set`, `navigateTo` or a changed address;
 * what comes out is its answer, the texts in `errors` and the lines in `changes`. A promise put
 * into `loads` before a request decides when, or whether, its plugin arrives. The state is built
 * anew before each test, save for `loaded` and `warn`.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { SessionRecord } from '../../backend/common/session-record';
import { ManualClock } from '../../core/common/clock';
import { Emitter } from '../../core/common/lifecycle';
import { PB_MENU, SYS_MENU } from '../../core/common/vocabulary/menus';
import { PageHistory } from './history';
import { PluginRouter } from './router';
import { SysMenuUtil } from './sys-menu';

const warn = vi.hoisted(() => vi.fn());
vi.mock('../../core/common/process-log', () => ({ processLog: { info() {}, warn, error() {}, debug() {} } }));

const { PBTrade, SINGLE_INST, SINGLE_INST_A, DATAQUERY, DATAQUERY_SECURITYINFO_NEWSTOCK } = PB_MENU;
/**
 * The place in the tree serves as the caption too, so 'BA' in an error text names the menu at BA.
 */
const menu = (menuid: number, menupos: string, menutype = '1') => ({ menuid, menupos, menutype, menucaption: menupos });

let clock: ManualClock;
let hash: string;
let address: Emitter<void>;
let loads: Record<string, Promise<string>>;
let router: PluginRouter;
let errors: string[];
let changes: string[];
const loaded = new Emitter<string>();

beforeEach(() => {
  clock = new ManualClock();
  [hash, errors, changes, loads] = ['', [], [], {}];
  address = new Emitter();
  const user = new SessionRecord();
  user.PB_USERINFO.uid = 70001;
  const own = [
    menu(PBTrade, 'B'),
    menu(SINGLE_INST, 'BA'),
    menu(SINGLE_INST_A, 'BAA', '2'),
    menu(DATAQUERY, 'C'),
    menu(DATAQUERY_SECURITYINFO_NEWSTOCK, 'CAA', '2'),
  ];
  user.PB_USERMENU = Object.fromEntries(own.map((one) => [one.menuid, one]));
  const menus = new SysMenuUtil({
    user: () => user,
    entries: [...SYS_MENU],
    hasPlugin: (id) => ['PBTrade', 'Query'].includes(id),
    isCalendarEnabled: () => true,
  });
  // Like a browser, it tells of a new address only after the code that wrote it has run on. The
  // history so hears of the router's own writes too, and they must not count as a second change.
  const write = (text: string) => {
    hash = text;
    queueMicrotask(() => address.fire());
  };
  const history = new PageHistory({ read: () => hash, write, onChange: address.event }, true);
  router = new PluginRouter({
    ...{ clock, history, menus, isMainWindow: true, showError: (text: string) => errors.push(text) },
    plugins: { onLoaded: loaded.event, loadPlugin: async (id) => loads[String(id)] ?? String(id) },
  });
  router.onChange(({ config, isNavigation }) => changes.push(`${config.pluginId}/${config.pathname} ${isNavigation}`));
});

/**
 * Without this a request waits for one of the time limits tested below.
 */
const ready = () => router.addRoutes([{ moduleId: 'PBTrade', menuid: SINGLE_INST }]).setReady('PBTrade');

test('goes to a place in a plugin, says so once, and writes the address', async () => {
  ready();
  const request = { menuid: SINGLE_INST, params: { code: '600519' } };
  expect(await router.set(request)).toBe('');
  expect(hash).toBe(`#PBTrade/${SINGLE_INST}?code=600519`);
  expect(await router.set(request)).toBe('');
  expect(changes).toEqual([`PBTrade/${SINGLE_INST} true`]);
  // An address that changes from outside, as by the browser's back button, is reported with
  // `isNavigation` false.
  hash = `#PBTrade/${SINGLE_INST}/x`;
  address.fire();
  expect(changes[1]).toBe(`PBTrade/${SINGLE_INST}/x false`);
});

test('a plugin is ready when it says so, 5 s after its script, or 10 s after it was asked', async () => {
  router.addRoutes([{ moduleId: 'PBTrade', menuid: SINGLE_INST }]);
  const going = router.set({ menuid: SINGLE_INST });
  loaded.fire('PBTrade');
  await clock.advanceAsync(4999);
  expect(changes).toEqual([]);
  await clock.advanceAsync(1);
  expect([await going, changes.length, router.isReady('PBTrade')]).toEqual(['', 1, true]);

  router.addRoutes([{ moduleId: 'Query', menuid: DATAQUERY }]);
  // Nothing fires `loaded` for Query, so its wait can end by the 10 s limit alone.
  void router.set({ menuid: DATAQUERY });
  await clock.advanceAsync(9999);
  expect(changes.length).toBe(1);
  await clock.advanceAsync(200);
  expect(changes.length).toBe(2);
});

test('what cannot be opened is refused with the reason', async () => {
  loads['PBTrade'] = new Promise(() => {});
  const late = router.set({ menuid: SINGLE_INST });
  await clock.advanceAsync(8000);
  // A failure to load comes back as the answer's text, not as a rejection, and adds nothing to
  // `errors`.
  expect(await late).toBe('插件加载超时[PBTrade]');
  loads['PBTrade'] = Promise.reject(new Error('[PBTrade] 插件加载失败'));
  expect(await router.set({ menuid: SINGLE_INST })).toBe('[PBTrade] 插件加载失败');
  expect(await router.set({ moduleId: 'StockQuote' })).toContain('模块不存在或没有该模块的权限');
  router.setRoutersParams(SINGLE_INST, { canNavigate: false });
  // the plugin's own routes do not open it again
  ready();
  // False stands for a menu that may not be opened, where a text gives another reason and '' means
  // success.
  expect([await router.set({ menuid: SINGLE_INST }), await router.navigateTo(SINGLE_INST_A)]).toEqual([false, false]);
  expect([await router.navigateTo(DATAQUERY_SECURITYINFO_NEWSTOCK), await router.navigateTo(0)]).toEqual([
    false,
    false,
  ]);
  // Four refusals leave three texts: menu 0 is turned down in silence.
  expect(errors).toEqual(['BA', 'BAA', 'CAA'].map((name) => `您暂无【${name}】菜单的权限，请联系您的客户经理`));
  expect(changes).toEqual([]);
});

test('who opens a menu reads why its plugin is not shown', async () => {
  loads['PBTrade'] = Promise.reject(new Error('[PBTrade] 插件加载失败'));
  // Unlike `set`, which hands the reason back, `navigateTo` shows it.
  await router.navigateTo(SINGLE_INST);
  expect(errors).toEqual(['[PBTrade] 插件加载失败']);
});

test('the place that was asked for last is shown, however long another plugin loads', async () => {
  ready();
  let finish = (_id: string) => {};
  loads['Query'] = new Promise((resolve) => {
    finish = resolve;
  });
  const slow = router.set({ menuid: DATAQUERY });
  await router.set({ menuid: SINGLE_INST });
  finish('Query');
  await slow;
  // Query was asked for first and arrives last, so it must neither move the route nor report a
  // change.
  expect([changes, router.current.menuid]).toEqual([[`PBTrade/${SINGLE_INST} true`], SINGLE_INST]);
});

test('a plugin that is loaded again is shown where it was', async () => {
  ready();
  await router.set({ menuid: SINGLE_INST });
  let finish = (_id: string) => {};
  loads['PBTrade'] = new Promise((resolve) => {
    finish = resolve;
  });
  router.reload('PBTrade');
  expect([router.isReady('PBTrade'), router.current.menuid]).toEqual([false, 0]);
  finish('PBTrade');
  await clock.advanceAsync(0);
  ready();
  await clock.advanceAsync(100);
  // An equal request is otherwise reported once. Reloading clears the current place, so the same
  // line comes twice.
  expect(changes).toEqual(Array(2).fill(`PBTrade/${SINGLE_INST} true`));
});

test('a page deep in a menu opens that menu and tells it which page', async () => {
  ready();
  const acts: unknown[] = [];
  router.addRoutes([{ moduleId: 'PBTrade', menuid: SINGLE_INST, action: (params) => acts.push(params) }]);
  expect(await router.navigateTo(SINGLE_INST_A, { params: { code: 1 } })).toBe(true);
  expect(router.current).toMatchObject({ menuid: SINGLE_INST, paths: [`${SINGLE_INST}`, `${SINGLE_INST_A}`] });
  // Reading the config uses `forceNavigate` up: the first read gives true, the second false. One
  // kept result could not stand for both calls.
  expect([router.getNavigateConfig().forceNavigate, router.getNavigateConfig().forceNavigate]).toEqual([true, false]);
  expect(acts).toEqual([{ code: 1 }]);
  const list = [{ menuid: SINGLE_INST_A, value: 'instr_trade' }];
  const pages: string[] = [];
  const change = { info: router.current, thirdMenuList: list, customTabChange: (name: string) => pages.push(name) };
  // The route is in SINGLE_INST, so of these two calls just one may switch the tab. The page's
  // number in the path then gives way to the tab's name, instr_trade.
  await router.updateRouter({ ...change, subMenuid: DATAQUERY });
  await router.updateRouter({ ...change, subMenuid: SINGLE_INST });
  expect([pages, router.current.pathname]).toEqual([['instr_trade'], `${SINGLE_INST}/instr_trade`]);
});

test('routes by path belong to whoever named them last', () => {
  const names = [
    { moduleId: 'PBTrade', pathname: 'detail' },
    { moduleId: 'Query', pathname: 'detail' },
    { moduleId: 'PBTrade', pathname: /^stock\/\d+$/g },
    { moduleId: 'PBTrade' },
  ];
  router.addRoutes(names);
  expect(warn.mock.calls.map(([text]) => text)).toEqual(
    expect.arrayContaining(['[PluginRouter][add]pathname 字段重复', expect.stringContaining('必须指定')]),
  );
  expect(router.findConfig({ pathname: 'detail' })?.moduleId).toBe('Query');
  // Asked twice because of the `g` flag: a match leaves `lastIndex` at 12, the length of
  // 'stock/600519', and a plain second `test` would start there and fail.
  expect([1, 2].map(() => router.findConfig({ pathname: 'stock/600519' })?.pluginId)).toEqual(['PBTrade', 'PBTrade']);
  // The first part behind the plugin is read as the menu's number. `paths` keeps texts, while the
  // 1 of the query becomes a number.
  expect(router.getConfig('#PBTrade/123/456?a=1')).toMatchObject({
    menuid: 123,
    paths: ['123', '456'],
    params: { a: 1 },
  });
});
