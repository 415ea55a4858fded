/*
 * Checks how the login window reads the content server's files: which station entry fits an
 * account, what is kept of the account for its next login, and when the updating notice shows.
 * Files and settings are plain objects here, and times are fixed.
 */
import { expect, it } from 'vitest';
import { ManualClock } from '../../../core/common/clock';
import { readStationMatch, readStations, saveStationMatch, stationFor, updatingNotice } from './content';

/**
 * '*' stands first on purpose: it must still give way to later entries that name the account.
 */
const { entries } = readStations({
  station_config: [
    { rule: '*', uid: [] },
    { rule: 'a', uid: ['100001'] },
    { rule: 'b', orgid: ['1001'] },
    { rule: 'c', menuid: '11, 12' },
  ],
});

// Row two fits both b and c, and the earlier entry wins. In the last row '10000' and '1' are mere
// parts of '100001' and '11', which doesn't count.
it.each([
  ['100001', '1001', [], 'a'],
  ['100002', '1001', ['12'], 'b'],
  ['100002', '', ['12'], 'c'],
  ['10000', '', ['1'], '*'],
])('finds the sites that are meant for account %s', (account, orgid, menus, rule) => {
  expect(stationFor(entries, account, { orgid, menus })?.rule).toBe(rule);
});

it('knows at the next login which organisation and menus the account has', async () => {
  const files = new Map<string, unknown>();
  let owner = '';
  const config = {
    ...{ get: () => null, set() {}, delete() {} },
    // Reading without a user goes to whoever was opened last, so readStationMatch must load the
    // account before it reads.
    async loadPrivate(user: string | number) {
      owner = String(user);
      return {};
    },
    getPrivate: (key: string) => files.get(owner + key) ?? null,
    setPrivate: (key: string, value: unknown, user: string | number = owner) => void files.set(user + key, value),
  };
  const match = { orgid: '1001', menus: ['12'] };
  // Nobody is opened yet: the match gets to its account because saveStationMatch names it.
  saveStationMatch(config, '101000000001', match);
  expect(await readStationMatch(config, '101000000001', new ManualClock())).toEqual(match);
  expect(await readStationMatch(config, '100001', new ManualClock())).toEqual({ orgid: '', menus: [] });
});

it('shows a notice on its day only', () => {
  const notice = { serverUpdating: true, serverUpdateDate: '20260731', serverUpdatingTips: '升级' };
  // Months count from 0, so 6 is July, and day 31 gives '20260731'.
  const at = (day: number) => updatingNotice(notice, new Date(2026, 6, day, 12).getTime());
  expect([at(31), at(30), updatingNotice('<html>', 0)]).toEqual(['升级', '', '']);
});
