import { expect, it } from 'vitest';
import { readStations, stationFor, updatingNotice } from './content';

const { entries } = readStations({
  station_config: [
    { rule: '*', uid: [] },
    { rule: 'a', uid: ['100001'] },
    { rule: 'b', orgid: ['1001'] },
    { rule: 'c', menuid: '11, 12' },
  ],
});

it.each([
  ['100001', '1001', [], 'a'],
  ['100002', '1001', ['12'], 'b'],
  ['100002', '', ['12'], 'c'],
  ['10000', '', ['1'], '*'],
])('finds the sites that are meant for account %s', (account, orgid, menus, rule) => {
  expect(stationFor(entries, account, { orgid, menus })?.rule).toBe(rule);
});

it('shows a notice on its day only', () => {
  const notice = { serverUpdating: true, serverUpdateDate: '20260731', serverUpdatingTips: '升级' };
  const at = (day: number) => updatingNotice(notice, new Date(2026, 6, day, 12).getTime());
  expect([at(31), at(30), updatingNotice('<html>', 0)]).toEqual(['升级', '', '']);
});
