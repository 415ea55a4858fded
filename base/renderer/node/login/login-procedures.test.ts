import { randomBytes } from 'node:crypto';
import {
  appendFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { type Practice, startPractice } from '../../../../practice/node/practice';
import { readFirmSettings } from '../../../backend/common/firm-settings';
import { systemClock } from '../../../core/common/clock';
import { unzip } from '../../../core/node/archive';
import { unreachable } from '../../common/login/login-services';
import { loginProcedures } from './login-procedures';
import { packLogs } from './problem-report';
import { readSecrets, run, type SecretsHost } from './safe-input';

let folder: string;
let practice: Practice;
const open = (env: Record<string, string> = {}) => {
  const firm = readFirmSettings({ NOVRA_PRACTICE: JSON.stringify(practice), ...env });
  const paths = { userData: folder, temp: folder, downloads: folder, logToday: folder, resource: folder };
  return loginProcedures({ clock: systemClock, env, paths, firm });
};

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'login-'));
  practice = await startPractice({ folder: join(folder, 'practice') });
});
afterAll(async () => {
  await practice.stop();
  rmSync(folder, { recursive: true });
});

it('speaks with the firm: its login centre knows the account by the enciphered password', async () => {
  const services = open();
  const host = practice.sites.northCentre[0]?.LOGIN_URL ?? '';
  const ask = async (password: string) => {
    const [pwd] = await services.secrets.query({ keys: ['password'], password });
    const query = { custid: '102000000001', pwd, center: 1 };
    return JSON.parse((await services.askLoginCentre.query({ host, msgid: 'm', query })).text);
  };
  expect(await ask('practice')).toMatchObject({ errorCode: '0', data: { station: 'southCentre' } });
  expect(await ask('wrong')).toMatchObject({ errorCode: '280300601' });
});

it('measures sites', async () => {
  const { measureSite } = open();
  expect(await measureSite.query(`ws://127.0.0.1:${practice.sites.northCentre[0]?.PORT}`)).toBeLessThan(1000);
  expect(await measureSite.query('ws://127.0.0.1:1')).toBe(unreachable);
});

it('keeps the station file for a day without its content server, not for another one', async () => {
  const server = createServer((_request, response) => response.end('{"station_config":[]}'));
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  const ask = (at: number) => open({ NOVRA_CDN_DEV_IP: `127.0.0.1:${at}` }).stationFile.query(undefined);
  const file = await ask(port);
  expect(file).toEqual({ station_config: [] });
  server.closeAllConnections();
  await new Promise((resolve) => server.close(resolve));
  expect(await ask(port)).toEqual(file);
  expect(await ask(1)).toBeNull();
});

it('packs logs without the databases beside them', async () => {
  writeFileSync(join(folder, 'general.log'), 'line');
  writeFileSync(join(folder, 'trade.db'), 'secret');
  const archive = await open().packLogs.mutation(undefined);
  expect(existsSync(archive)).toBe(true);
  expect(readFileSync(archive, 'latin1')).toMatch(/general\.log/);
  expect(readFileSync(archive, 'latin1')).not.toMatch(/trade\.db/);
});

it('packs a log that is written to meanwhile, and says so when one cannot be read', async () => {
  const logs = mkdtempSync(join(folder, 'logs-'));
  const log = join(logs, 'general.log');
  writeFileSync(log, randomBytes(4_000_000));
  const writing = setInterval(() => appendFileSync(log, 'line'), 1);
  const archive = await packLogs(logs, join(logs, 'logs.zip')).finally(() => clearInterval(writing));
  await unzip(archive, join(logs, 'unpacked'));
  expect(statSync(join(logs, 'unpacked/general.log')).size).toBeGreaterThan(4_000_000);

  mkdirSync(join(logs, 'folder.log'));
  await expect(packLogs(logs, archive)).rejects.toThrow('EISDIR');
});

it.each([
  ['enciphers what was typed', {}, 'x', ['<x>', '<02:00>', '<S1>']],
  ['leaves an empty password empty', {}, '', ['', '<02:00>', '<S1>']],
  ['answers prepared texts', { NOVRA_PWD_CIPHER_TEXT: 'p', NOVRA_MAC_CIPHER_TEXT: 'm' }, 'x', ['p', 'm', '<S1>']],
  ['needs no password in its place', { NOVRA_NO_PASS: '1', NOVRA_NO_PASS_PWD: 'q' }, '', ['q', '<02:00>', '<S1>']],
  ['prefers a typed one to that', { NOVRA_NO_PASS: '1', NOVRA_NO_PASS_PWD: 'q' }, 'x', ['<x>', '<02:00>', '<S1>']],
])('%s', async (_case, env, password, expected) => {
  const host: SecretsHost = {
    env,
    encrypt: async (text) => `<${text}>`,
    macAddress: () => '02:00',
    diskSerial: async () => ' S 1\n',
  };
  expect(await readSecrets(host, ['password', 'mac', 'hdd'], password)).toEqual(expected);
});

it('a helper program that hangs is ended, with what it has started', async () => {
  await expect(run('sh', ['-c', 'sleep 60 & sleep 60'], '', 50)).rejects.toThrow('SIGKILL');
});
