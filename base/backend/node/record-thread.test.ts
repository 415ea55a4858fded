import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, vi } from 'vitest';
import { updatePaths } from '../../core/node/env';
import { SIDE } from '../common/push/agent';
import { startRecordThread } from './record-thread';

it('a thread that dies is replaced by one that knows the session and gets all records anew', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const folder = mkdtempSync(join(tmpdir(), 'record-thread-'));
  const program = `import { parentPort } from 'node:worker_threads';
    parentPort.on('message', ({ type, data }) => {
      if (data === 'die') process.exit(1);
      parentPort.postMessage({ stored: type });
    });`;
  mkdirSync(join(folder, 'node'));
  writeFileSync(join(folder, 'node', 'record-writer.js'), program);
  writeFileSync(join(folder, 'package.json'), '{"type":"module"}');
  updatePaths({ appPath: folder });
  const heard: unknown[] = [];
  const events = {
    onWritten: () => {},
    onRefused: () => {},
    onStored: (type: unknown) => heard.push(type),
    onMarked: () => {},
    onIncomplete: () => heard.push('incomplete'),
  };
  const recorder = startRecordThread(folder, events);
  recorder.receive({ type: 'user', data: 'of an earlier session' });
  recorder.receive({ type: 'login', data: { data: {} } });
  recorder.receive({ type: 'agent', data: { type: 'READY' } });
  await vi.waitFor(() => expect(heard).toEqual(['user', 'login', 'agent']), 5000);
  heard.length = 0;
  recorder.receive({ type: 'push', data: 'die' });
  await vi.waitFor(() => expect([...heard].sort()).toEqual(['agent', 'incomplete', 'login']), 5000);
  heard.length = 0;
  // one that waits has missed nothing when the session comes
  const waiting = startRecordThread(folder, events, true);
  waiting.receive({ type: 'user', data: 7 });
  waiting.receive({ type: 'agent', data: { type: 'READY' } });
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(heard).toEqual([]);
  waiting.receive({ type: 'agent', data: { type: SIDE.known, payload: { hasSession: true } } });
  await vi.waitFor(() => expect(heard).toEqual(['user', 'agent', 'agent']), 5000);
  rmSync(folder, { recursive: true });
});
