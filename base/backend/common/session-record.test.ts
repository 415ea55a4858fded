/*
 * Checks what a session record answers about roles, organisation and menus once its fields are
 * filled, directly or through the setters. Each case builds its own records, so no state passes
 * from one to the next.
 */
import { expect, it } from 'vitest';
import { SessionRecord } from './session-record';
import { SessionSetters } from './session-setters';

class Setters extends SessionSetters {
  emit(): void {}
}

function session(info: object = {}, members: object = {}): SessionRecord {
  const user = Object.assign(new SessionRecord(), members);
  Object.assign(user.PB_USERINFO, info);
  return user;
}

// Roles are compared as whole items between commas: "12,8888" holds the manager's role, "18888"
// does not.
it.each([
  [{ roleids: '12,8888' }, true, false],
  [{ roleids: '18888' }, false, false],
  [{ uid: 8888 }, true, true],
])('%j: system manager %s, special right %s', (info, isManager, hasRight) => {
  expect([session(info).isSystemManager(), session(info).getIsSpecialRight()]).toEqual([isManager, hasRight]);
});

it('knows the organisation, whichever way the login answer came', () => {
  const PB_USERORG = [{ orgid: 1 }, { orgid: '2' }];
  const table = { keys: ['id', 'name'], rows: [[2, '二部']], colnum: 2, rownum: 1 };
  // Ten empty sets put the table at index 10, where getUserOrgName looks. Its id 2 matches orgid
  // '2' because both are compared as strings.
  const sets = Array.from({ length: 10 }, () => ({}));
  const login = session({ orgid: '2' }, { PB_USERORG, PB_LOGIN_CALLBACK: { data: [...sets, table] } });
  expect([login.getUserOrgName(), login.getDefaultOrg()]).toEqual(['二部', { orgid: '2' }]);
  expect([session().getUserOrgName(), session().getDefaultOrg()]).toEqual(['', undefined]);
});

it("reads the user's addresses from the station, and keeps those that are known", () => {
  const [fresh, known] = [session(), session({ ip: '10.0.0.1' })];
  const values = { g_userid: 7, g_sessionid: 's', g_stationaddr: 'IP[1.2.3.4]MAC[AA-BB]LIP[5.6.7.8]HDD[x]' };
  for (const user of [fresh, known]) new Setters(user).bindPBGParams(values);
  expect(fresh.PB_USERINFO).toMatchObject({ ip: '1.2.3.4', mac: 'AA-BB' });
  // A known ip ends the binding early, so mac stays empty although the station text names one.
  expect(known.PB_USERINFO).toMatchObject({ ip: '10.0.0.1', mac: '' });
});

it('goes to workers as data, and works there', () => {
  // Group 1 is given twice and must come out once, in the order of first appearance.
  const user = session({ uid: 7 }, { VELTA_SERVER_GROUP: [1, 2, 1].map((servergroup) => ({ servergroup })) });
  new Setters(user).bindUserMenu({ 99000370: { menuid: 99000370 } });
  const copy = new SessionRecord();
  copy.restore(JSON.parse(JSON.stringify(user.snapshot())));
  expect([copy.PB_USERINFO.uid, copy.isT0TradeUser(), copy.isSimpleTradeUser()]).toEqual([7, true, false]);
  expect([copy.getServerGroupList(), Object.keys(copy.PB_USERMENU)]).toEqual([[1, 2], Object.keys(user.PB_USERMENU)]);
});

it('has all records again after a load that leaves nothing out', () => {
  const user = session();
  const setters = new Setters(user);
  // The undefined that follows must leave the 1 in place, while 0 counts as a value and replaces
  // it.
  for (const filter of [1, undefined]) setters.bindFixUserFilter(filter);
  expect(user.VELTA_FIX_USER_FILTER).toBe(1);
  setters.bindFixUserFilter(0);
  expect(user.VELTA_FIX_USER_FILTER).toBe(0);
});
