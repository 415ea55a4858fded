/*
 * Checks how a menu becomes the address of its page, with a host made of plain variables that the
 * test changes between calls. One `PluginEntries` serves the whole test, so the order of the calls
 * matters: a refusal, then a success that is kept, then a lookup past the cache.
 */
import { expect, test, vi } from 'vitest';
import { ManualClock } from '../../core/common/clock';
import { Emitter } from '../../core/common/lifecycle';
import { PluginEntries } from './plugin-entries';

vi.mock('../../core/common/process-log', () => ({ processLog: { info() {}, warn() {}, error() {} } }));

test('a menu leads to the page of its package once that was checked', async () => {
  const menus: Record<number, { linkplugins: string }> = { 1: { linkplugins: '1' }, 2: { linkplugins: '0' } };
  const bound = new Emitter<unknown>();
  const prepared: unknown[] = [];
  let config = 'abc';
  let fault = '校验失败';
  const entries = new PluginEntries({
    ...{ clock: new ManualClock(0), supplied: async () => undefined, menu: (id) => menus[id], onMenus: bound.event },
    async prepare(info) {
      prepared.push(info);
      return fault;
    },
    callLBM: (async (funcid: number) => {
      // The version record names no `index`, so the page's name falls back to index.html.
      const plugin = { version: '1', version_config: { files: {} } };
      const info = { plugin_version_info: JSON.stringify({ data: { plugin } }) };
      return { errcode: 0, data: [funcid === 922029 ? info : { plug_id: 'Quotes', plug_config: config }] };
    }) as never,
  });
  expect((await entries.getEntry(2)).errmsg).toContain('未关联');
  expect((await entries.getEntry(3)).errmsg).toContain('无此菜单权限');
  expect(await entries.getEntry(1)).toEqual({ errmsg: '校验失败' });
  fault = '';
  expect(await entries.getEntry(1)).toEqual({
    errmsg: '',
    entry: '/ob/Quotes/index.html#abc',
    bizId: 'Quotes',
    pluginProcess: [],
  });
  config = '{"bizId":"7","query":"a=1","hash":"x"}';
  // The answer for menu 1 is cached by now: the new link shows only once `useCache` is false.
  expect((await entries.getEntry(1)).entry).toContain('#abc');
  expect(await entries.getEntry(1, false)).toMatchObject({ entry: '/ob/Quotes/index.html?a=1#x', bizId: '7' });
  // Menu 1 came here three times: refused, accepted and uncached. A refusal isn't kept, and menus
  // 2 and 3 are turned away before `prepare`.
  expect(prepared).toHaveLength(3);

  const waiting = entries.getEntry(4, true, true);
  menus[4] = { linkplugins: '1' };
  bound.fire(undefined);
  expect((await waiting).errmsg).toBe('');
});
