/*
 * Drives the practice firm's back office over real lines and checks what users then see in logins,
 * menus and calls. An administrator logs in once and makes the changes; other terminals are opened
 * as needed and closed at the end. The tests share one firm and build on each other: the first
 * creates `nova`, the second freezes him and the third thaws him to act as a keeper of users, so
 * they can't be reordered or run singly without care.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { CONTENT_FILES, type StationFile } from '../../base/backend/common/content-files';
import { LoginErrno, readLoginAnswer } from '../../base/backend/common/login-answer';
import { encryptLoginSecret } from '../../base/backend/node/login-cipher';
import type { Answer } from '../../base/core/common/dataset';
import { ADMIN_PAGE_LBM as A } from '../../base/core/common/vocabulary/admin-function-ids';
import { PB_LBM } from '../../base/core/common/vocabulary/function-ids';
import { ADMIN_PAGE, PB_MENU } from '../../base/core/common/vocabulary/menus';
import { rowsToObjects } from '../../base/schema/common/convert';
import { projectIds } from '../common/seed-projects';
import { PRACTICE_PASSWORD } from '../common/seed-users';
import { practice, startPracticeFirst } from './practice.testing';
import { connect, type TestTerminal } from './test-terminal';

// What the back office changes is what logins, menus and calls are answered from.

let key: string;
let admin: TestTerminal;
/**
 * Holds each terminal that `logIn` opened, also those whose login was refused, so that `afterAll`
 * can close them.
 */
const open: TestTerminal[] = [];

startPracticeFirst({ projects: 24, securities: 1200 });
beforeAll(async () => {
  // Secrets can only be encrypted once this key is fetched, so it comes before the administrator's
  // login.
  key = ((await (await fetch(`${practice.origin}/${CONTENT_FILES.stations}`)).json()) as StationFile).login_public_key;
  admin = (await logIn('80012')).terminal;
});
afterAll(() => {
  for (const terminal of open) terminal.close();
});

const secret = (text: string) => encryptLoginSecret(text, key);

/**
 * Opens a new line each time and doesn't throw when the firm refuses: the refusal is in `answer`,
 * for the test to look at.
 */
async function logIn(ucode: string, password = PRACTICE_PASSWORD) {
  const terminal = await connect(`ws://127.0.0.1:${practice.sites.northCentre[0]!.PORT}/msg`);
  open.push(terminal);
  const secrets = { pwd: secret(password), mac: secret('02'), hdd: secret('disk') };
  return { terminal, answer: await terminal.login({ ucode, checkflags: '0', ...secrets }) };
}
/**
 * Keeps the login's order of menus and leaves out those that aren't granted.
 */
const menusIn = (answer: Answer) =>
  readLoginAnswer(answer).menus.flatMap(({ menuid, granted }) => (granted === '1' ? menuid : []));
const rows = (answer: Answer) => rowsToObjects((answer.data as unknown[])[0]);

/**
 * The row has the shape that ADD_MODIFY_USER takes, so tests change a field or two in it and send
 * it back.
 */
const infoOf = async (userid: number) => rows(await admin.call(A.QUERY_USER_INFO, { userid }))[0];

const nova = {
  ...{ userid: '100201', usercode: 'nova', username: '新来', orgid: '1001', usertype: 'dealer', pwdvaliddays: 90 },
  ...{ user_validdate: 20991231, userpwdtype: '2' },
};
/**
 * `more` is spread last, so it can also replace the action: 'A' adds a user, 'U' changes him.
 */
const save = (more: object) => admin.call(A.ADD_MODIFY_USER, { ...nova, action: 'A', ...more });

test('whoever joins may do what his roles and his own rights say, until they are taken away', async () => {
  // A refused password leaves no user behind: the next line adds the same userid with success, and
  // only the third try finds it taken.
  expect(await save({ userpwd: 'clear text' })).toMatchObject({ errno: -1, errmsg: '密码未加密' });
  expect(await save({ userpwd: secret('first one') })).toMatchObject({ errno: 0 });
  expect(await save({ userpwd: secret('first one') })).toMatchObject({ errmsg: '用户编号100201已存在' });
  expect(menusIn((await logIn('nova', 'first one')).answer)).toEqual([]);

  // A right of his own, beside those that come with role 12. The spreads below reuse it with
  // another user, menu or action.
  const own = { userid: 100201, menuid: ADMIN_PAGE.USER_MANAGER, action: 'A' };
  await admin.call(A.SET_USER_ROLES, { userid: 100201, roleid: 12, action: 'A' });
  expect(await admin.call(A.SET_USER_RIGHT, own)).toMatchObject({ errno: 0 });
  const { terminal, answer } = await logIn('nova', 'first one');
  const trading = [PB_MENU.PBTrade, PB_MENU.SINGLE_INST, PB_MENU.SINGLE_INST_KCB];
  // The order counts: the three menus of the role come first, then his own right.
  expect(menusIn(answer)).toEqual([...trading, ADMIN_PAGE.USER_MANAGER]);
  expect(await terminal.call(A.QUERY_USER_LIST)).toMatchObject({ errno: 0 });
  // Managing users doesn't include managing roles; each function asks for its own menu.
  expect(await terminal.call(A.SET_ROLES, { action: 'A' })).toMatchObject({ errmsg: '您没有此功能的权限' });
  // nobody gives what he hasn't
  const more = { ...own, userid: 100001, menuid: ADMIN_PAGE.DAY_END };
  expect(await terminal.call(A.SET_USER_RIGHT, more)).toMatchObject({ errmsg: '您没有【日终清算】的授权权限' });

  const office = { userid: 100201, roleid: 2, action: 'A' };
  expect(await terminal.call(A.SET_USER_ROLES, office)).toMatchObject({ errno: -1 });
  await terminal.call(A.COPY_USER_RIGHT, { userid: 100016, templateuserid: 80013 });
  // Read from the firm's own record, not from an answer: after the copy role 1 is still his only
  // one.
  expect([...practice.staff.user(100016)!.roles]).toEqual([1]);

  // This menu came with role 12, not as a right of his own, so it can't be taken away singly.
  const role = { ...own, menuid: PB_MENU.SINGLE_INST_KCB, action: 'D' };
  expect(await admin.call(A.SET_USER_RIGHT, role)).toMatchObject({ errno: -1 });
  await admin.call(A.SET_USER_RIGHT, { ...own, action: 'D' });
  // The terminal is still the one from before the change, so rights are looked up at each call and
  // not fixed at login.
  expect(await terminal.call(A.QUERY_USER_LIST)).toMatchObject({ errmsg: '您没有此功能的权限' });
});

test('a change without a password keeps it, and who is frozen is out', async () => {
  // The empty password means "as it was", which the login with 'first one' on the next line
  // proves.
  expect(await save({ action: 'U', username: '改名', userpwd: '' })).toMatchObject({ errno: 0 });
  const { terminal, answer } = await logIn('nova', 'first one');
  expect(readLoginAnswer(answer).user.uname).toBe('改名');
  // Listening starts before the freeze, because a push that comes while nobody listens is lost to
  // the test.
  const told = terminal.next(({ topic }) => topic === 'sys.userManager');
  await admin.call(A.SET_USER_STATUS, { userid: 100201, status: '1' });
  expect(await told).toMatchObject({ data: { err: 'invalidSession' } });
  // The password is right, yet a frozen user gets the same error number as for a wrong one.
  expect((await logIn('nova', 'first one')).answer).toMatchObject({ errno: LoginErrno.WRONG_PASSWORD });
  // User 8888 is out of reach for all three functions, even to the administrator who has just
  // changed the name and status of `nova`.
  for (const funcid of [A.SET_USERPWD, A.SET_USER_STATUS, A.ADD_MODIFY_USER])
    expect(
      await admin.call(funcid, { userid: 8888, action: 'U', status: '1', userpwd: secret('another') }),
    ).toMatchObject({
      errno: -1,
    });
});

test('nobody keeps what he did for another organisation, and copying takes and gives only what is whose copies', async () => {
  // The firm's own record, not a copy. The checks further down read it again after each change.
  const user = practice.staff.user(100016)!;
  const [role, projects] = [{ userid: 100016, roleid: 11, action: 'A' }, projectIds(user.projects)];
  expect(await admin.call(A.SET_USER_ROLES, role)).toMatchObject({ errno: 0 });
  // Everything but the organisation stays as the firm told it, and the empty password keeps the
  // old one.
  const moved = { ...(await infoOf(100016)), orgid: '1002', action: 'U', userpwd: '' };
  expect(await admin.call(A.ADD_MODIFY_USER, moved)).toMatchObject({ errno: 0 });
  // Role 11 belongs to organisation 1001 and goes with the move to 1002; role 1 stays. Granting
  // role 11 again is then refused on the next line.
  expect([...user.roles]).toEqual([1]);
  expect(await admin.call(A.SET_USER_ROLES, role)).toMatchObject({ errmsg: '角色【交易员】属于其他机构' });

  // somebody who keeps users, and has one account himself
  const [keeper, few] = [practice.staff.user(100201)!, [projects[0]!]];
  // Written straight into the firm's record, past all checks. Status '0' undoes the freeze of the
  // test before, without which the login below would fail.
  Object.assign(keeper, { status: '0', projects: few, access: { direct: '1', many: ['2001'] } });
  keeper.menus.add(ADMIN_PAGE.USER_MANAGER);
  const { terminal } = await logIn('nova', 'first one');
  const copy = { userid: 100016, templateuserid: 100201 };
  // A template with no accounts: copying it can only take away.
  Object.assign(practice.staff.user(100015)!, { projects: [], products: undefined });
  expect(await terminal.call(A.COPY_USER_RIGHT, { ...copy, templateuserid: 100015 })).toMatchObject({ errno: 0 });
  // The keeper has the first account alone, so only that one is taken. With accounts [a, b, c], a
  // keeper of [a] and an empty template, [b, c] remain.
  expect(user.projects).toEqual(projects.slice(1));
  expect(await terminal.call(A.COPY_USER_RIGHT, { userid: 100201, templateuserid: 80012 })).toMatchObject({
    errmsg: '不能为自己复制权限',
  });
  // nor does he have anything to do with users of organisations that he doesn't see
  const stranger = { ...(await infoOf(600001)), action: 'U', userpwd: secret('mine now') };
  // The refusal reads as if the user didn't exist, so it doesn't give away that he does.
  expect(await terminal.call(A.ADD_MODIFY_USER, stranger)).toMatchObject({ errmsg: '用户编号600001不存在' });
  expect(await terminal.call(A.COPY_USER_RIGHT, { ...copy, templateuserid: 600001 })).toMatchObject({ errno: -1 });
});

test('rights on accounts are what a user can load and trade', async () => {
  // `fundids` narrows the answer to the one fund, which the set of fund ids below confirms.
  const target = { targetuserid: 100015, fundids: '502' };
  const lines = rows(await admin.call(A.QUERY_PROD_ASSET_COMB, target));
  expect(new Set(lines.map(({ fundid }) => fundid))).toEqual(new Set([502]));
  const before = readLoginAnswer((await logIn('100015')).answer).projects;
  // Rights travel as a table: the names of the columns once, then one array per row in the same
  // order. Action 'D' takes the right away, 'U' changes it.
  const keys = ['fundid', 'projectid', 'combid', 'qryflag', 'operflag', 'action'];
  const fundrightdata = { keys, rows: [[501, 1003, 0, '0', '0', 'D']] };
  expect(await admin.call(A.SET_OPRATE_RIGHT, { userid: 100015, fundrightdata })).toMatchObject({ errno: 0 });
  const after = readLoginAnswer((await logIn('100015')).answer).projects;
  // Compared with the list from before, so that a change to any other account fails the test as
  // well.
  expect(after).toEqual(before.filter(({ pid }) => pid !== 1003));

  // who only carries out what others place can't place anything himself
  const executes = {
    keys: [...keys, 'layer', 'traderight'],
    rows: [
      [501, 1001, 0, '1', '1', 'U', '1', '02'],
      [501, 1002, 0, '1', '0', 'U', '1', ''],
    ],
  };
  expect(await admin.call(A.SET_OPRATE_RIGHT, { userid: 100015, fundrightdata: executes })).toMatchObject({ errno: 0 });
  const { terminal, answer } = await logIn('100015');
  // nor is he offered what he only looks at
  expect(readLoginAnswer(answer).projects).toEqual([{ pid: 1001 }]);
  // Project 1001 is offered at login, as its `operflag` is '1', but `traderight` '02' doesn't let
  // him place orders there. Project 1002 has `operflag` '0' and isn't offered at all.
  const order = { projectid: 1001, market: '1', stkcode: '600000', bsflag: '0B', pricemode: '2', price: 10 };
  const kind = { instrtype: '1', instrsubtype: '1' };
  const placed = await terminal.callBinary(30002, { ...kind, instrstkpack_list: [{ ...order, instrqty: 100 }] });
  expect(placed).toMatchObject({ errmsg: '没有该资产单元的交易权限' });
  // Starting a waiting condition order would be another way to place one, so it has to meet the
  // same refusal.
  const [waiting] = rows(await terminal.call(PB_LBM.QUERY_CONDITION_ORDER_DATA));
  const start = { cmd: 41002, strategy_info: { strategy_sno: waiting?.['strategy_sno'] } };
  const started = await terminal.call(PB_LBM.MANAGE_CONDITION_ORDER, start);
  // The project is checked along with the answer, to be sure that the refusal concerns 1001 and
  // not another account.
  expect([waiting?.['projectid'], started]).toMatchObject([1001, { errmsg: '没有该资产单元的交易权限' }]);
  const accounts = rows(await terminal.call(PB_LBM.ALL_RIGHT_ASSET));
  expect(accounts.find(({ projectid }) => projectid === 1001)).toMatchObject({ traderight: '02' });
});

test('a role never stands below itself', async () => {
  // Role 12 stands below role 11, so making it the parent of 11 would close a ring.
  const role = { roleid: 11, rolename: '交易员', orgid: '1001', roletype: '0', parentroleid: 12, action: 'U' };
  expect(await admin.call(A.SET_ROLES, role)).toMatchObject({ errmsg: '上级角色不能是本角色或其下级' });
});
