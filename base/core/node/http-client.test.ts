/*
 * Runs HttpClient against a real HTTP server on the loopback address, which picks its answer from
 * a table by the path of the request. The origin of that server and a temporary folder are set up
 * once before the tests and shared by them, so both are empty until then and may be read only
 * inside a test. Most cases compare what the client hands back with what the server sent; the
 * downloads also look at what is left on the disk. The case of reused connections has a server of
 * its own, as it must spoil its sockets.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { processLog } from '../common/process-log';
import { md5 } from './digest';
import { HttpClient } from './http-client';

/**
 * Six letters, repeated 50,000 times.
 */
const large = Buffer.alloc(300_000, 'ombrel');
const answers: Record<string, (response: ServerResponse, request: IncomingMessage) => void> = {
  '/echo': async (response, request) => {
    // Sends back what arrived, so that a test can see the request as the server saw it.
    let body = '';
    for await (const piece of request) body += piece;
    const { method, url, headers } = request;
    response.end(JSON.stringify({ method, url, headers, body }));
  },
  '/broken': (response) => response.writeHead(500, { 'content-type': 'application/json' }).end('{"a":'),
  '/text': (response) => response.writeHead(200, { 'content-type': 'text/html' }).end('{"a":1}'),
  '/gzip': (response) => response.writeHead(200, { 'content-encoding': 'gzip' }).end(gzipSync('{"name":"终端"}')),
  '/large': (response) => response.end(large),
  '/cut': (response) => {
    // Promises 300,000 bytes and sends 1,000. The delay lets the headers arrive first, so that the
    // client fails while it reads the body and not while it connects.
    response.writeHead(200, { 'content-length': large.length }).write(large.subarray(0, 1000));
    setTimeout(() => response.destroy(), 20);
  },
};
/**
 * Only the part before the "?" chooses the answer: "/echo?x=1" finds "/echo". Any path that isn't
 * in the table, such as "/nowhere", gets an empty 404.
 */
const server = createServer((request, response) =>
  answers[request.url!.split('?')[0]!]
    ? answers[request.url!.split('?')[0]!]!(response, request)
    : response.writeHead(404).end(),
);
let origin = '';
let folder = '';

beforeAll(async () => {
  // Port 0 lets the system choose a free one, which is known only once the server listens; hence
  // the origin is built afterwards.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  folder = mkdtempSync(join(tmpdir(), 'http-'));
});

afterAll(() => {
  server.close();
  rmSync(folder, { recursive: true });
});

it('keeps each cookie once and sends them until a header says otherwise', async () => {
  // Whole pairs are compared, not names: the second "a=1" is dropped, while "a=3" stands beside
  // "a=1".
  const client = new HttpClient('a=1; b=2', { 'X-Site': 'sh' }).setCookie('a=1').setCookie('a=3');
  expect(client.getCookie(false)).toEqual(['a=1', 'b=2', 'a=3']);
  const { data } = await client.get(`${origin}/echo?x=1`, { y: '乙' });
  expect(data).toMatchObject({ method: 'GET', url: '/echo?x=1&y=%E4%B9%99' });
  expect(data).toMatchObject({ headers: { cookie: 'a=1; b=2; a=3', 'x-site': 'sh', origin } });
  // A cookie header given with the call replaces the kept cookies, in whatever case its name is
  // written.
  expect(client.getHeaders(origin, { Cookie: 'own=1' })['cookie']).toBe('own=1');
  expect(client.setCookie('c=4', true).getCookie()).toBe('c=4');
});

it.each([
  [undefined, 'name=%E4%B9%99&n=1'],
  [{ 'Content-Type': 'application/json' }, '{"name":"乙","n":1}'],
])('writes a body as the content type %j asks', async (headers, body) => {
  // Without headers the default content type makes it a form. The JSON has 18 characters but 20
  // bytes, as "乙" takes three, and the length must be the 20.
  const { data } = await new HttpClient().post(`${origin}/echo`, { name: '乙', n: 1 }, headers);
  expect(data).toMatchObject({ method: 'POST', body, headers: { 'content-length': String(Buffer.byteLength(body)) } });
});

it('reads any complete answer', async () => {
  // Keeps the expected warning out of the output and lets the test count it: only "/broken" has
  // been read by then.
  const warn = vi.spyOn(processLog, 'warn').mockReturnValue();
  const client = new HttpClient();
  const read = async (path: string) => {
    const { data, response } = await client.get(origin + path);
    return [response.statusCode, data];
  };
  expect(await read('/broken')).toEqual([500, '{"a":']);
  expect(warn).toHaveBeenCalledOnce();
  expect(await read('/text')).toEqual([200, '{"a":1}']);
  // This answer has no content type, and is therefore tried as JSON once it is decompressed.
  expect(await read('/gzip')).toEqual([200, { name: '终端' }]);
  await expect(client.get(`${origin}/cut`)).rejects.toThrow();
  warn.mockRestore();
});

it('asks again when the server has closed the connection that it kept', async () => {
  const used = new WeakSet<object>();
  // Each socket is good for one answer. A second request on it is cut off, as by a server that has
  // just given up an idle connection.
  const impatient = createServer(({ socket }, response) => {
    if (used.has(socket)) return void socket.destroy();
    used.add(socket);
    response.end('1');
  });
  await new Promise<void>((resolve) => impatient.listen(0, '127.0.0.1', resolve));
  const url = `http://127.0.0.1:${(impatient.address() as AddressInfo).port}`;
  const client = new HttpClient();
  const ask = async () => (await client.get(url)).data;
  // Two calls at once need two sockets, so the third may meet two spent ones in a row before a new
  // connection answers it.
  expect([...(await Promise.all([ask(), ask()])), await ask()]).toEqual([1, 1, 1]);
  // A spent socket may be left from before; a POST that meets it fails and isn't sent again.
  await expect(client.post(url)).rejects.toThrow();
  impatient.close();
});

describe('a download', () => {
  it('arrives whole under its name', async () => {
    const path = join(folder, 'new/large.bin');
    // The folder "new" isn't there yet, and the digest is in capitals: the download has to cope
    // with both.
    await new HttpClient().download(`${origin}/large`, path, md5(large).toUpperCase());
    expect(readFileSync(path).equals(large)).toBe(true);
  });

  // An empty digest turns that check off, so the first case fails by the missing bytes and the
  // last by its status 404.
  it.each([
    ['cut off', '/cut', ''],
    ['not the expected one', '/large', md5('other')],
    ['missing', '/nowhere', ''],
  ])('leaves what was there when the file is %s', async (_fault, url, digest) => {
    const path = join(folder, 'kept.bin');
    writeFileSync(path, 'before');
    await expect(new HttpClient().download(origin + url, path, digest)).rejects.toThrow();
    expect(readFileSync(path, 'utf8')).toBe('before');
    // The temporary file lies beside the target, so a forgotten one would show up here.
    expect(readdirSync(folder).filter((name) => name.endsWith('.part'))).toEqual([]);
  });
});
