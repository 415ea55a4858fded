import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, request } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { WebSocket } from 'ws';
import { Entrance } from './entrance';
import { PageServer, type PageServerOptions } from './page-server';

let folder: string;
let server: PageServer;
let port: number;
let cookie: string;
const opened: string[] = [];

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'pages-'));
  for (const name of ['main.html', 'main.js', 'plugin.html']) writeFileSync(join(folder, name), '<head></head>');
  const options: PageServerOptions = {
    ...{ pages: folder, bridge: join(folder, 'main.js'), packages: {} },
    resolveAsset: (path) => (path === 'plugin.html' ? join(folder, path) : undefined),
    windowPage: () => '/pages/main.html?c=key',
    letIn: async () => {},
    boot: (key) => (key === 'key' ? { id: 7 } : undefined),
    onPage: (key) => void opened.push(key),
    onPort: (name) => void opened.push(name),
  };
  const entrance = await Entrance.open(0);
  port = entrance.port;
  server = new PageServer(options, entrance);
  server.open();
  const { name, value } = server.pass as { name: string; value: string };
  cookie = `${name}=${value}`;
});
afterAll(() => {
  server.close();
  rmSync(folder, { recursive: true });
});

interface Got {
  status?: number;
  body: string;
  refresh: unknown;
  pass?: string;
}

function get(path: string, headers: Record<string, string> = {}): Promise<Got> {
  const own = { host: `ombrel.localhost:${port}`, cookie };
  return new Promise((resolve, reject) => {
    const asking = request({ host: '127.0.0.1', port, path, headers: { ...own, ...headers } }, async (response) => {
      let body = '';
      for await (const chunk of response) body += chunk;
      const { refresh, 'set-cookie': [pass] = [] } = response.headers;
      resolve({ status: response.statusCode, body, refresh, pass });
    });
    asking.on('error', reject).end();
  });
}

it.each([
  ['a window’s page', '/pages/main.html?c=key', {}, 200],
  ['a page that nobody was told of', '/pages/main.html?c=other', {}, 403],
  ['a page under a view’s host', '/pages/main.html?c=key', { host: 'orders-1.ombrel.localhost:PORT' }, 200],
  ['without the pass', '/pages/main.js', { cookie: '' }, 403],
  ['by another name of this machine', '/pages/main.js', { host: '127.0.0.1:PORT' }, 403],
  ['by a name that only ends like ours', '/pages/main.js', { host: 'evilombrel.localhost:PORT' }, 403],
  ['for a site from elsewhere', '/pages/main.js', { origin: 'http://evil.example' }, 403],
  ['for another view', '/pages/main.js', { origin: 'http://orders-1.ombrel.localhost:PORT' }, 403],
  ['what is no address', '//[', {}, 404],
  ['what only a proxy is asked', 'http://ombrel.localhost/', {}, 403],
  ['what no file can be called', '/pages/%00', {}, 404],
  ['another folder', '/pages/..%2f..%2fetc/passwd', {}, 404],
])('answers %s', async (_what, path, headers, status) => {
  const own = Object.entries(headers).map(([name, value]) => [name, value.replace('PORT', String(port))]);
  expect((await get(path, Object.fromEntries(own))).status).toBe(status);
});

it('a plugin’s own page gets the bridge when it is a view’s, and is a file like others when not', async () => {
  expect((await get('/ob/plugin.html?c=key')).body).toContain('"id":7');
  expect((await get('/ob/plugin.html')).body).toBe('<head></head>');
});

it('a ticket lets a browser in, once', async () => {
  const { pathname, search } = new URL(server.admit('/window/1'));
  const ticket = () => get(pathname + search, { cookie: '' });
  expect(await ticket()).toMatchObject({
    status: 200,
    refresh: '0; url=/window/1',
    pass: expect.stringContaining(cookie),
  });
  expect((await ticket()).status).toBe(403);
});

it('only pages of ours come to the bus, and to the ports who knows their names', async () => {
  const outcome = (host: string, path: string, origin?: string) =>
    new Promise((resolve) => {
      const socket = new WebSocket(`ws://127.0.0.1:${port}${path}`, { headers: { host, cookie }, origin });
      socket.on('open', () => resolve(true)).on('error', () => resolve(false));
    });
  const [own, view] = ['ombrel.localhost', 'orders-1.ombrel.localhost'].map((name) => `${name}:${port}`) as [
    string,
    string,
  ];
  const here = `127.0.0.1:${port}`;
  expect(await outcome(own, '/bus/a', `http://${own}`)).toBe(true);
  expect(await outcome(view, '/bus/b', `http://${view}`)).toBe(true);
  expect(await outcome(here, '/port/c', `http://${view}`)).toBe(true);
  expect(await outcome(here, '/bus/d', `http://${own}`)).toBe(false);
  expect(await outcome(own, '/bus/e', 'http://evil.example')).toBe(false);
  expect(await outcome(here, '/port/f', `http://localhost:${port}`)).toBe(false);
  expect(opened).toEqual(['a', 'b', 'c']);
});

it('leaves a port to whoever has it at the other address of this machine, where browsers look first', async () => {
  const other = createServer();
  const isThere = await new Promise((resolve) => {
    other.on('error', () => resolve(false)).listen(0, '::1', () => resolve(true));
  });
  // a machine without that address has nobody there
  if (!isThere) return;
  const taken = (other.address() as AddressInfo).port;
  const entrance = await Entrance.open(taken);
  expect(entrance.port).not.toBe(taken);
  const second = new PageServer({} as never, entrance);
  second.open();
  second.close();
  other.close();
});

it('answers who came before it could, and ends with its doors shut', async () => {
  const entrance = await Entrance.open(0);
  const { port } = entrance;
  const asked = fetch(`http://127.0.0.1:${port}/pages/main.html`, { headers: { connection: 'close' } });
  await new Promise((resolve) => setTimeout(resolve, 100));
  const late = new PageServer({} as never, entrance);
  late.open();
  expect((await asked).status).toBe(403);
  late.close();
  await expect(fetch(`http://127.0.0.1:${port}/`)).rejects.toThrow();
});
