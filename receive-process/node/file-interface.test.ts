import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { type AddressInfo, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, it, vi } from 'vitest';
import { WebSocket } from 'ws';
import { DbReadTradeRecord } from '../../base/backend/node/sqlite/trade-record-reader';
import { DbWriteTradeRecord } from '../../base/backend/node/sqlite/trade-record-writer';
import { FileInterfaceService, type ServiceStatus } from './file-interface';

const folder = mkdtempSync(join(tmpdir(), 'file-interface-'));
const services: FileInterfaceService[] = [];
afterAll(() => {
  for (const service of services) service.close();
  rmSync(folder, { recursive: true, force: true });
});

function open() {
  const told: ServiceStatus[] = [];
  const service = new FileInterfaceService(
    (path) => DbReadTradeRecord.getInstance(path),
    (status) => told.push(status),
  );
  services.push(service);
  service.receive({ type: 'init', dbDirPath: folder });
  return { service, told };
}

async function freePort(): Promise<number> {
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  server.close();
  return port;
}

it('lets programs read the accounts that may be exported, and no web site anything', async () => {
  const writer = new DbWriteTradeRecord(folder);
  await writer.createTable('order');
  await writer.upsert('order', [
    { kid: 'a', projectid: 1 },
    { kid: 'b', projectid: 2 },
    { kid: 'c', projectid: 3 },
  ]);
  const port = await freePort();
  const createWs = {
    type: 'createWs',
    IPSetting: { ip: '127.0.0.1', port },
    cache: { authExportProjectIdInfo: { 1: 1, 2: 2 } },
  };
  const { service, told } = open();
  service.receive(createWs);
  await vi.waitFor(() => expect(told).toEqual([{ status: '0' }, { status: '1' }]));

  const program = new WebSocket(`ws://127.0.0.1:${port}`);
  await once(program, 'open');
  const ask = async (request: object) => {
    program.send(JSON.stringify(request));
    return JSON.parse(String((await once(program, 'message'))[0]));
  };
  const rows = [
    { kid: 'a', projectid: 1 },
    { kid: 'b', projectid: 2 },
  ];
  expect(await ask({ id: 1, method: 'query', topic: 'order' })).toEqual({ id: 1, topic: 'order', total: 2, rows });
  expect(await ask({ id: 2, method: 'query', topic: 'order', projectid: 3 })).toMatchObject({ total: 0, rows: [] });
  expect(await ask({ method: 'query', topic: 'order', offset: 1, limit: 1 })).toMatchObject({ rows: [{ kid: 'b' }] });
  expect(await ask({ id: 3, method: 'query', topic: 'sqlite_master' })).toMatchObject({
    id: 3,
    error: expect.any(String),
  });
  expect(await ask({ id: 4, method: 'subscribe', topics: ['miniOrder'] })).toEqual({ id: 4 });
  const heard = once(program, 'message');
  service.receive({ type: 'dbUpdate', topic: 'miniOrder', data: [{ projectid: 3 }, { projectid: 2 }] });
  expect(JSON.parse(String((await heard)[0]))).toEqual({ topic: 'miniOrder', rows: [{ projectid: 2 }] });

  // one was taken from the user
  service.receive({ ...createWs, cache: { authExportProjectIdInfo: { 1: 1 } } });
  expect(await ask({ method: 'query', topic: 'order' })).toMatchObject({ total: 1, rows: [{ projectid: 1 }] });

  const site = new WebSocket(`ws://127.0.0.1:${port}`, { origin: 'https://elsewhere.example' });
  await expect(once(site, 'open')).rejects.toThrow();
  const second = open();
  second.service.receive(createWs);
  await vi.waitFor(() => expect(second.told[1]).toMatchObject({ status: '2', code: 'EADDRINUSE' }));
});
