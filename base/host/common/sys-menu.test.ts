/*
 * Checks how the user's menus become a tree, lead to entries of the plugin bar and decide what is
 * allowed. Building the tree writes `pid` and `children` into the menu records themselves, so each
 * test takes fresh ones from `start`.
 */
import { expect, test, vi } from 'vitest';
import { SessionRecord } from '../../backend/common/session-record';
import { PB_MENU, SYS_MENU } from '../../core/common/vocabulary/menus';
import { pagesBelow, SysMenuUtil } from './sys-menu';

// Vitest lifts this above the imports, so `sys-menu` already loads with the silent log.
vi.mock('../../core/common/process-log', () => ({ processLog: { info() {}, warn() {}, error() {}, debug() {} } }));

const menu = (menuid: number, menupos: string, menutype = '1') => ({ menuid, menupos, menutype, menucaption: menupos });

function start() {
  const user = new SessionRecord();
  user.PB_USERINFO.uid = 70001;
  const own = [
    menu(PB_MENU.PBTrade, 'B'),
    menu(PB_MENU.SINGLE_INST, 'BA'),
    menu(PB_MENU.SINGLE_INST_A, 'BAA', '2'),
    menu(7, 'BAAB', '2'),
    menu(8, 'BAB', '3'),
    menu(PB_MENU.DATAQUERY_STKHOLD, 'CA'),
  ];
  user.PB_USERMENU = Object.fromEntries(own.map((one) => [one.menuid, one]));
  // Known but not granted: C still links CA to the bar, yet is no root itself.
  user.ALL_MENU = { [PB_MENU.DATAQUERY]: menu(PB_MENU.DATAQUERY, 'C'), 9: menu(9, 'BAC', '2') };
  // Attaching may shorten `entries` in place, hence the copy of the list.
  const host = {
    user: () => user,
    entries: [...SYS_MENU],
    hasPlugin: (id: string) => ['PBTrade', 'Query'].includes(id),
    isCalendarEnabled: () => false,
  };
  return { user, host, menus: new SysMenuUtil(host) };
}

test('menus stand below each other by their position, those of others are left out', () => {
  const { user, host, menus } = start();
  const [trade, ...others] = menus.getSysMenu(true, false, true);
  expect(others).toEqual([]);
  const single = pagesBelow(trade)[0];
  // a page deep down hangs on the second level
  expect(pagesBelow(single).map(({ menuid }) => menuid)).toEqual([PB_MENU.SINGLE_INST_A, 7]);
  // Type 3 is filed under '3' alone, so 8 is missing from the pages above.
  expect(single?.children?.['3']?.map(({ menuid }) => menuid)).toEqual([8]);
  expect(host.entries.find(({ id }) => id === 'PBTrade')?.raw).toBe(trade);
  // The uid is checked first, so even a tree already built is withheld.
  user.PB_USERINFO.uid = 0;
  expect(menus.getSysMenu()).toEqual([]);
});

test('a menu leads to the entry of the bar above it and to its plugin', () => {
  const { menus } = start();
  // 7 is at BAAB, but type 2 skips BAA and takes BA as parent, whose two letters match level 2.
  expect(menus.findParentMenu(7, 2)?.menuid).toBe(PB_MENU.SINGLE_INST);
  expect(menus.findParentMenu(PB_MENU.PBTrade, 2)).toBeNull();
  expect(menus.findSysMenu(PB_MENU.DATAQUERY_STKHOLD)?.id).toBe('Query');
  // A menu that is found outweighs the name.
  expect(menus.findRealPluginId('anything', 7)).toBe('PBTrade');
  expect(menus.findRealPluginId('PBTrade:L1QuoteSub')).toBe('PBTrade');
  expect(menus.findRealPluginId('LEVEL2')).toBe('PBTrade');
  expect([menus.findRealPluginId('StockQuote'), menus.findRealPluginId('StockQuote', 0, false)]).toEqual([
    '',
    'StockQuote',
  ]);
  // Relies on the lookups above having set `pid`, as `findByMenuId` builds nothing; ids compare as
  // numbers, so text matches.
  expect(menus.findByMenuId(7, [{ menuid: String(PB_MENU.SINGLE_INST) }])).toBeDefined();
});

test('only what the back end granted is allowed', () => {
  const { menus } = start();
  const asked = [7, 9, PB_MENU.DATAQUERY, PB_MENU.HOMEPAGE, PB_MENU.INVESTMENT_CALENDAR];
  expect(asked.map((menuid) => menus.hasAuth(null, menuid))).toEqual([true, false, false, true, false]);
  expect([menus.hasAuth('PBTrade'), menus.hasAuth('Nothing')]).toEqual([true, false]);
});
