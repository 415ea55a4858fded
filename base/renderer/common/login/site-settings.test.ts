/*
 * Runs the settings against a config held in a map, a practice offer of sites and a stubbed speed
 * measurement. Each test edits the form, confirms or cancels it, and then compares the form with
 * what reached the map.
 */
import { expect, it } from 'vitest';
import { ManualClock } from '../../../core/common/clock';
import { TradeSites } from '../../../core/common/vocabulary/trade-sites';
import { unreachable } from './login-services';
import { SiteSettings } from './site-settings';
import { storageKeys } from './storage';

const site = (NAME: string, PORT: number) => ({ NAME, HOST: 'ws://127.0.0.1', PORT });
const practice = { northCentre: [site('n1', 1), site('n2', 2)], southCentre: [site('s', 3)] };

function open() {
  const stored = new Map<string, unknown>();
  let restarts = 0;
  const settings = new SiteSettings({
    config: {
      // Values are cloned on the way in and out, so a later edit in the form can't change what
      // counts as stored.
      get: (key) => structuredClone(stored.get(key) ?? null),
      set: (key, value) => void stored.set(key, structuredClone(value)),
      delete: (key) => void stored.delete(key),
      loadPrivate: async () => ({}),
      getPrivate: () => null,
    },
    sites: new TradeSites({ environment: 'practice', practice }),
    services: { measureSite: { query: async (address) => (address.endsWith('2') ? 80 : unreachable) } },
    clock: new ManualClock(),
    restart: () => restarts++,
  });
  settings.open();
  return { settings, stored, restarts: () => restarts };
}

it('stores nothing that is wrong, and nothing that was given up', () => {
  const { settings, stored } = open();
  settings.change({ select: '1', shSiteType: 'address', shAddress: '10.0.0.1:80' });
  settings.changeProxy({ isOpen: true });
  settings.confirm();
  expect(settings.faults).toEqual({
    northCentre: 'IP地址格式不合法，需以ws://或wss://开头',
    southCentre: '',
    proxyHost: '未输入代理IP地址',
    proxyPort: '未输入端口',
  });
  // Cancelling reads the empty config again, so the choice is back at "0" and the proxy is off.
  settings.cancel();
  expect([settings.isOpen, settings.select.select, settings.proxy.isOpen, stored.size]).toEqual([false, '0', false, 0]);
});

it('restarts for a new proxy when the user agrees, and keeps the settings open when not', () => {
  const { settings, stored, restarts } = open();
  settings.changeProxy({ isOpen: true, host: '10.0.0.8', port: '80800' });
  settings.confirm();
  expect([settings.faults.proxyPort, settings.asksForRestart]).toEqual([expect.stringContaining('端口号'), false]);
  // The trailing space is trimmed by `confirm`, so this port passes where 80800 was above 65535.
  settings.changeProxy({ port: '8080 ' });
  settings.confirm();
  settings.answerRestart(false);
  expect([settings.isOpen, restarts(), stored.size]).toEqual([true, 0, 0]);
  settings.confirm();
  settings.answerRestart(true);
  expect([settings.isOpen, restarts(), settings.label]).toEqual([false, 1, '登录设置 · 代理']);
  expect(stored.get(storageKeys.proxy)).toMatchObject({ host: '10.0.0.8' });
});

it('shows what each site took to answer and remembers the addresses that were typed', async () => {
  const { settings } = open();
  // A timer runs after the pending promises, so by then both measurements and the end of the test
  // are through.
  await new Promise((resolve) => setTimeout(resolve));
  expect(settings.options.northCentre.map(({ level }) => level)).toEqual(['overTime', 'good']);
  expect([settings.speedOf('northCentre'), settings.secondsLeft]).toEqual([80, 0]);
  for (const shAddress of ['ws://a:1', 'ws://b:2', 'ws://a:1 ;']) {
    settings.change({ select: '1', shSiteType: 'address', shAddress });
    settings.confirm();
  }
  expect(settings.recentAddresses.northCentre).toEqual(['ws://a:1', 'ws://b:2']);
});
