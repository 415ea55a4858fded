/*
 * Checks how pages open tabs beside themselves, how a menu of the web terminal finds its last
 * place, and how the address of a fund's report is filled in. The tab tests run against a stub
 * host that records each navigation, so they can compare the tabs of level 70 with the places led
 * to.
 */
import { expect, test } from 'vitest';
import { deepReportAddress, reportIn } from './deep-report';
import { WebRoutes } from './web-routes';
import { WebTabs } from './web-tabs';

function open() {
  const went: unknown[] = [];
  const tabs = new WebTabs({
    terminal: { baseUrl: () => 'https://web/', query: () => '/?ver=1' },
    isWebAddress: (url) => url.startsWith('https://'),
    menuOf: () => ({ menupos: 'ba' }),
    navigateTo: (...place) => went.push(place),
  });
  // The tabs stand below menu 70, and their numbers join 71 and a counter as text: 711, then 712.
  const ask = (module: string, url: string, title = '') => tabs.openWebPageTab({ module, url, title }, { pid: 71 }, 70);
  const level = tabs.of(70);
  return { tabs, ask, went, level, list: () => level.childList.map((tab) => [tab.menuid, tab.menucaption]) };
}

test('pages open others beside themselves, each address once and under its number', () => {
  const { ask, level, list, went } = open();
  ask('', 'https://a/1', '甲');
  ask('FundProducts', 'product-detail/F1');
  expect(level.childList[1]?.targeturl).toBe('https://web/FundProducts/?ver=1#/product-detail/F1');
  // The address is known, so tab 711 becomes current again and keeps its first title.
  ask('', 'https://a/1', '又');
  expect([list(), level.current]).toEqual([
    [
      [711, '甲'],
      [712, 'F1'],
    ],
    711,
  ]);
  // 711 is at index 1 of these tabs, so 71 before it is seen next.
  level.close(711, [71, 711, 712]);
  expect([list(), level.current]).toEqual([[[712, 'F1']], 71]);
  // A closed address keeps its number, yet its tab is made anew: at the end, with the new title.
  ask('', 'https://a/1', '再');
  expect(list()).toEqual([
    [712, 'F1'],
    [711, '再'],
  ]);
  expect(went.at(-1)).toEqual([70]);
});

test.each([
  ['', 'file:///etc/hosts'],
  ['', 'javascript:alert(1)'],
  ['', ''],
  ['FundProducts', ''],
  ['Other', 'https://a/1'],
])('nothing opens for %j %j', (module, url) => {
  const { ask, list, went } = open();
  ask(module, url);
  expect([list(), went]).toEqual([[], []]);
});

// These modules are matched before the address is checked, so a bare path will do.
test.each([
  ['PremiumSelection', 'x/1', [99005740, { targetUrl: 'x/1' }]],
  ['ManagementCenter', 'y', [99005760, { targetUrl: 'y' }]],
  ['Electron', '99000002', [99000002]],
])('%s leads to a menu', (module, url, place) => {
  const { ask, went } = open();
  ask(module, url);
  expect(went).toEqual([place]);
});

test('a menu of the web terminal is found again where it was left', () => {
  const routes = new WebRoutes();
  const at = (pathname: string, params = {}) => routes.placeOf(50, { pathname, paths: pathname.split('/'), params });
  expect(at('40')).toEqual({ menuid: 50, params: {} });
  expect(at('50/55', { targetUrl: 'a', tab: 1 })).toEqual({ menuid: 55, params: { targetUrl: 'a', tab: 1 } });
  // Only the target address is remembered; `tab` was good for the one visit.
  expect(at('40')).toEqual({ menuid: 55, params: { targetUrl: 'a' } });
});

test("a fund's report goes through two services", () => {
  const template = 'https://r/?s={prodstatus}&d={datastatus}&c={oncounter}&q={qxselling}&RelayState=a/{code}';
  const address = (...records: object[]) => {
    const url = deepReportAddress(template, 'https://web/', '000001', ...(records as never[]));
    return decodeURIComponent(url.split('target=')[1]!);
  };
  const trade = { prodStatus: 3, onCounter: 1, qxSelling: 0 };
  // Where both records have a field the later one wins, even with 0: status 3 replaces 0, and
  // selling 0 replaces 5.
  expect(address({ prodStatus: 0, dataStatus: 2, qxSelling: 5 }, trade)).toBe(
    'https://r/?s=3&d=2&c=1&q=0&RelayState=a%252F000001',
  );
  expect(address({ prodStatus: 4, prodstatus: '7' })).toBe('https://r/?s=7&d=&c=&q=&RelayState=a%252F000001');
  expect(deepReportAddress('', 'https://web/', '1')).toBe('');
  expect(reportIn({ tag: '基金', value: '000001.OF' })).toEqual({ code: '000001', title: '-- 000001 深度报告' });
  expect(reportIn({ tag: '基金', value: '1&x=2' })).toBeUndefined();
});
