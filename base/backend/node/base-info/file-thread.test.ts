import { createHash } from 'node:crypto';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { gzipSync } from 'node:zlib';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { settle, testBus } from '../../../../shared/common/bus.testing';
import { createFileClient } from '../../common/base-info/file-client';
import { fetchFile, serveFiles } from './file-thread';

const text = JSON.stringify({ data: [{ columns: ['stkname'], rows: [['浦发银行']] }] });
const packed = gzipSync(text);
const digest = createHash('md5').update(packed).digest('hex');

let server: Server;
let origin: string;

beforeAll(async () => {
  server = createServer((request, response) => {
    const path = new URL(request.url ?? '', 'http://localhost').pathname;
    if (path === '/text') response.end('no gzip');
    else response.writeHead(path === '/44050.gz' ? 200 : 404, { 'content-type': 'application/gzip' }).end(packed);
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(() => server.close());

it.each([
  ['the file that was announced', '/44050.gz', digest, { hasArrived: true, isValid: true }],
  ['another file', '/44050.gz', '0'.repeat(32), { hasArrived: true, isValid: false }],
  ['no file', '/missing', digest, { hasArrived: false }],
  ['a file that is not packed', '/text', createHash('md5').update('no gzip').digest('hex'), { isValid: true }],
])('takes %s for what it is', async (_what, path, md5, expected) => {
  const { bytes, ...reply } = await fetchFile(origin + path, md5);
  expect(reply).toMatchObject(expected);
  expect(bytes === undefined).toBe(reply.error !== undefined);
});

it('hands files to the page in whatever order they arrive', async () => {
  const [page, thread] = (() => {
    const bus = testBus();
    return [bus.place(1).ipc, bus.place(2).ipc];
  })();
  const [mine, theirs] = page.createPorts();
  thread.on('port', (_event) => serveFiles(_event.ports[0]!));
  page.postMessage('port', {}, [theirs], 2);
  await settle();
  const fetch = createFileClient(mine);
  const files = await Promise.all([fetch(`${origin}/44050.gz`, digest), fetch(`${origin}/missing`, digest)]);
  expect(files.map((file) => file.text)).toEqual([text, undefined]);
  mine.close();
});
