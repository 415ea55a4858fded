import { mkdtempSync, readFileSync } from 'node:fs';
import { request } from 'node:http';
import { join } from 'node:path';
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { CONTENT_FILES, type StationFile } from '../../base/backend/common/content-files';
import { LOGIN_CENTRE_PATH, LoginErrno, readLoginAnswer } from '../../base/backend/common/login-answer';
import { encryptLoginSecret } from '../../base/backend/node/login-cipher';
import { sleep, systemClock } from '../../base/core/common/clock';
import { PRACTICE_PASSWORD } from '../common/seed-users';
import { startPractice } from './practice';
import { folder, practice, startPracticeFirst } from './practice.testing';
import { connect, type TestTerminal } from './test-terminal';

let key: string;
let open: TestTerminal[] = [];

startPracticeFirst();
beforeAll(async () => {
  const configs = (await (await fetch(`${practice.origin}/${CONTENT_FILES.stations}`)).json()) as StationFile;
  expect(configs.station_config[0]?.stations).toEqual(practice.sites);
  key = configs.login_public_key;
});
afterEach(() => {
  practice.faults.clear();
  for (const terminal of open) terminal.close();
  open = [];
});

const secret = (text: string) => encryptLoginSecret(text, key);

async function terminal(centre: 'northCentre' | 'southCentre' = 'northCentre', kind = 'msg') {
  const { HOST, PORT } = practice.sites[centre][0]!;
  const connected = await connect(`${HOST}:${PORT}/${kind}`);
  open.push(connected);
  return connected;
}

const loginParams = (ucode: string, password = PRACTICE_PASSWORD, checkflags = '1') => ({
  ucode,
  checkflags,
  ...{ pwd: secret(password), mac: secret('02-00'), hdd: secret('disk') },
});

test.each([
  ['100001', 'northCentre', 0],
  ['600001', 'southCentre', 0],
  ['600001', 'northCentre', LoginErrno.WRONG_CENTRE],
  ['103000000001', 'southCentre', 0],
  ['100003', 'northCentre', LoginErrno.LOGGED_IN],
  ['100007', 'northCentre', LoginErrno.NOT_REGISTERED],
  ['nobody', 'northCentre', LoginErrno.WRONG_PASSWORD],
] as const)('account %s at the %s', async (account, centre, errno) => {
  const { call } = await terminal(centre);
  expect(await call(922006, loginParams(account))).toMatchObject({ errno, funcid: 922006 });
});

test('a wrong password is refused, also one that was not encrypted', async () => {
  const { call } = await terminal();
  expect(await call(922001, loginParams('100001', 'wrong'))).toMatchObject({ errno: LoginErrno.WRONG_PASSWORD });
  const clear = { ...loginParams('100001'), pwd: PRACTICE_PASSWORD };
  expect(await call(922001, clear)).toMatchObject({ errno: LoginErrno.WRONG_PASSWORD });
});

test('the login answer holds the session that later calls need', async () => {
  const { call, login, callBinary } = await terminal();
  expect(await call(100030, { callflag: 2 })).toMatchObject({ errno: LoginErrno.NO_SESSION });
  const answer = readLoginAnswer(await login(loginParams('100004')));
  expect(answer.user).toMatchObject({ uid: 100004, pwdmustmod: '0' });
  expect(answer.projects).toHaveLength(12);
  expect(answer.session.g_stationaddr).toBe('IP[127.0.0.1]MAC[02-00]LIP[127.0.0.1]HDD[disk]');
  expect(await call(100030, { callflag: 2 })).toMatchObject({ errno: 0, data: [{ rows: [[100004, '0']] }] });

  const config_list = [{ paramname: 'skin', paramvalue: '{"dark":true}' }];
  await callBinary(44006, { action_type: 1, userid: 100004, config_list });
  const read = await callBinary(44006, { action_type: 2, userid: 100004, config_list });
  expect(read.results).toEqual([config_list]);
  expect(await callBinary(44006, { action_type: 2, userid: 100001, config_list })).toMatchObject({ errcode: -1 });
});

test('a password is changed once, and the old one is worth nothing then', async () => {
  const { call, login } = await terminal();
  const { user } = readLoginAnswer(await login(loginParams('100002')));
  expect(user.pwdmustmod).toBe('1');
  const change = { uid: user.uid, oldpwd: secret(PRACTICE_PASSWORD), newpwd: secret('better one') };
  expect(await call(922011, { ...change, uid: 100001 })).toMatchObject({ errno: -1 });
  expect(await call(922011, change)).toMatchObject({ errno: 0 });
  expect(await call(922006, loginParams('100002'))).toMatchObject({ errno: LoginErrno.WRONG_PASSWORD });
  expect(await call(922006, loginParams('100002', 'better one', '0'))).toMatchObject({ errno: 0 });
});

test('a second login ends the first session and says so', async () => {
  const first = await terminal();
  await first.login(loginParams('100008'));
  const second = await terminal();
  expect(await second.call(922006, loginParams('100008'))).toMatchObject({ errno: LoginErrno.LOGGED_IN });
  const told = first.next((message) => message.topic === 'sys.userManager');
  await second.login(loginParams('100008', PRACTICE_PASSWORD, '0'));
  expect(await told).toMatchObject({ data: { err: 'invalidSession' } });
  expect(await first.call(100030)).toMatchObject({ errno: LoginErrno.NO_SESSION });
});

test('the login centre knows where an account lives', async () => {
  const ask = async (custid: string, pwd: string) => {
    const url = `${practice.sites.northCentre[0]!.LOGIN_URL}${LOGIN_CENTRE_PATH}`;
    return (await fetch(url, { method: 'POST', body: JSON.stringify({ custid, pwd, center: 1 }) })).json();
  };
  expect(await ask('104000000001', secret(PRACTICE_PASSWORD))).toMatchObject({ data: { station: 'selectAtp' } });
  expect(await ask('104000000001', secret('wrong'))).toMatchObject({ errorCode: '280300601' });
});

test('both heartbeats are answered', async () => {
  const { send, next } = await terminal('northCentre', 'req');
  const pong = next((message) => message.topic === 'sys.hb');
  const heartbeat = next((message) => message.topic === 'server.heartbeat');
  send('{"topic":"sys.hb","data":{"method":"ping"}}');
  send('{"topic":"qxpb.heartbeat.req","msgid":"1","data":{"method":"ping"}}');
  expect(await pong).toMatchObject({ data: { method: 'pong' } });
  expect(await heartbeat).toMatchObject({ msgid: '1' });
});

test('faults happen as often as told, and only where they are meant', async () => {
  const { faults } = practice;
  const north = await terminal();
  const south = await terminal('southCentre');
  faults.add({ kind: 'refuse', funcid: 922021, site: '仿真站点1', text: '今天不行' });
  expect(await south.call(922021)).toMatchObject({ errno: 0 });
  expect(await north.call(922021)).toMatchObject({ errno: -1, errmsg: '今天不行' });
  expect(await north.call(922021)).toMatchObject({ errno: 0 });

  faults.add({ kind: 'twice', funcid: 922021 });
  const again = north.next((message) => message.topic === 'qxpb.json', 1);
  await north.call(922021);
  expect(await again).toBeDefined();

  faults.add({ kind: 'drop', site: '仿真站点1', ms: 60_000 });
  await north.closed;
  await expect(terminal()).rejects.toThrow();
  expect(await south.call(922021)).toMatchObject({ errno: 0 });
});

test('instructions that wait at a firm that has stopped keep it no longer', async () => {
  const clock = { ...systemClock, after: vi.fn(systemClock.after) };
  const other = await startPractice({ folder: mkdtempSync(join(folder, 'other-')), clock });
  other.faults.add({ kind: 'stall' });
  const { send } = await connect(`ws://127.0.0.1:${other.sites.northCentre[0]!.PORT}/msg`);
  send(JSON.stringify({ topic: 'qxpb.http', data: { funcid: 30002, jgparams: {}, jparams: {} } }));
  await vi.waitFor(() => expect(clock.after).toHaveBeenCalled());
  await other.stop();
  await sleep(systemClock, 100);
  clock.after.mockClear();
  await sleep(systemClock, 200);
  expect(clock.after).not.toHaveBeenCalled();
});

test('a request for no address does not end it', async () => {
  const { port } = new URL(practice.origin);
  const status = await new Promise((resolve, reject) => {
    request({ port, path: '//[' }, (response) => resolve(response.statusCode))
      .on('error', reject)
      .end();
  });
  expect(status).toBe(404);
});

test('only who knows the key of this run can ask for faults', async () => {
  const control = readFileSync(join(folder, 'control'), 'utf8');
  const [url, authorization] = [/url = "(.*)"/, /header = "Authorization: (.*)"/].map(
    (part) => part.exec(control)![1]!,
  );
  const post = (headers: Record<string, string>, fault: object) =>
    fetch(url!, { method: 'POST', headers, body: JSON.stringify(fault) });
  expect((await post({}, { kind: 'silent' })).status).toBe(403);
  const headers = { authorization: authorization! };
  expect((await post(headers, { kind: 'explode' })).status).toBe(400);
  expect(await (await post(headers, { kind: 'late', ms: 5 })).json()).toEqual([{ kind: 'late', ms: 5 }]);
});

test('with its day every session ends, and who logs in again is told the next trading day', async () => {
  const { today, next } = practice.day;
  const before = await terminal();
  expect(readLoginAnswer(await before.login(loginParams('100004', undefined, '0'))).status.tradedate).toBe(today);
  practice.faults.add({ kind: 'day' });
  expect(await before.call(100030, { callflag: 2 })).toMatchObject({ errno: LoginErrno.NO_SESSION });
  const after = await terminal();
  expect(readLoginAnswer(await after.login(loginParams('100004'))).status.tradedate).toBe(next);
});
