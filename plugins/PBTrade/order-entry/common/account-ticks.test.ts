/*
 * Checks how accounts are sorted into those that may be ticked and those that need a question or a
 * notice first, and the wording of these notices. The cases share one set of accounts, named after
 * what is wrong with them, so that expected lists can be read as names.
 */
import { expect, test } from 'vitest';
import {
  activationGuide,
  agencyStatus,
  chosenAccounts,
  judge,
  laymenNotice,
  missingAccountNotice,
  type TradeAccount,
} from './account-ticks';

/**
 * In order by default; `more` is spread last and so overrides any field.
 */
const account = (projectname: string, more: object = {}): TradeAccount => ({
  ...{ projectname, fundacctstatus: '0', isFreeze: '0', prof_flag: '1', mm_status: '0', mm_flag: '1' },
  isCreditAsset: () => false,
  ...more,
});
/**
 * The fourth has its flags as numbers, which must count like the text '1'.
 */
const accounts = [
  account('sound'),
  account('frozen', { isFreeze: '1' }),
  account('inactive', { fundacctstatus: '1' }),
  account('frozen and inactive', { isFreeze: 1, fundacctstatus: 1 }),
  account('layman', { prof_flag: '0' }),
  account('with password', { mm_flag: '0' }),
];

// With agency the password flag decides instead of the activation: 'inactive' becomes ready, 'with
// password' doesn't. An account that is both frozen and inactive is listed once, under what rules
// it out first.
test.each([
  [
    { isAgency: false },
    { ready: 'sound,layman,with password', frozen: 'frozen', inactive: 'inactive,frozen and inactive' },
  ],
  [
    { isAgency: true },
    { ready: 'sound,inactive,layman', frozen: 'frozen,frozen and inactive', inactive: 'with password' },
  ],
  [
    { isAgency: false, isForProfessionals: true },
    { ready: 'sound,with password', frozen: 'frozen', laymen: 'layman' },
  ],
])('%j', (rules, expected) => {
  const names = Object.entries(judge(accounts, rules)).map(([kind, of]) => [
    kind,
    of.map((one: TradeAccount) => one['projectname']).join(),
  ]);
  // `toMatchObject` lets a row leave out lists, as the third does with `inactive`.
  expect(Object.fromEntries(names)).toMatchObject(expected);
});

test('says whom it means', () => {
  // With false the names are dropped, although two accounts are passed.
  const two = accounts.slice(0, 2);
  expect([laymenNotice(two, true), laymenNotice(two, false)].map((text) => text.split('为')[0])).toEqual([
    '账户"sound"、"frozen"',
    '该账户',
  ]);
  const inactive = [account('', { fundacctfullname: '东岭一号' }), account(''), account('')];
  expect(activationGuide(inactive, { isAgency: false })[0]).toBe('账户：东岭一号等3个账户未激活');
});

test('a choice of accounts is kept, unless none of them is there any more', () => {
  const all = ['1', '2', '3'];
  // '-1' is no list and means all. In ['2', 9] the unknown 9 is dropped; [3, 1] matches as text
  // and comes back in the order of `all`.
  const chosen = ['-1', ['2', 9], [3, 1], ['9'], undefined].map((stored) => chosenAccounts(stored, all));
  expect(chosen.map((ids) => ids && [...ids])).toEqual([undefined, ['2'], ['1', '3'], undefined, undefined]);
});

// The flag goes first: without it a status of '0' doesn't help.
test.each([
  [{ mm_flag: '1', mm_status: '0' }, '正常'],
  [{ mm_flag: 1, mm_status: 1 }, '冻结'],
  [{ mm_flag: '0', mm_status: '0' }, '非免密账号'],
])('an account without a password is told to be %o', (account, status) => {
  expect(agencyStatus(account)).toBe(status);
});

// The second sentence is compared, the one that depends on the number of ticks.
test('who has double-clicked a holding of an account that isn’t there reads whether his order would go out for others', () => {
  expect([0, 2].map((ticked) => missingAccountNotice(ticked).split('。')[1])).toEqual([
    '已取消勾选所有账户',
    '原先勾选的2个仍然勾选，请核对后再下单',
  ]);
});
