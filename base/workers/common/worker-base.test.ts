/*
 * Runs a WorkerBase over a test bus and plays its page by hand. `worker` gives one end of a port
 * to the thread's place and keeps the other: what a test posts there reaches the worker, and what
 * the worker posts lands in `heard`. Messages take a while to arrive, so the tests settle before
 * they read what was heard.
 */
import { expect, it, vi } from 'vitest';
import { settle, testBus } from '../../../shared/common/bus.testing';
import type { WorkerEnvelope } from '../../backend/common/envelope';
import { ManualClock } from '../../core/common/clock';
import { WorkerBase } from './worker-base';

for (const level of ['error', 'log'] as const) vi.spyOn(console, level).mockImplementation(() => {});

async function worker() {
  const bus = testBus();
  const [page, thread] = [bus.place(1).ipc, bus.place(2).ipc];
  const [port, theirs] = page.createPorts();
  page.postMessage('port', null, [theirs], 2);
  const given = await new Promise<typeof port>((resolve) => {
    thread.on('port', ({ ports }) => resolve(ports[0]!));
  });
  const clock = new ManualClock(1000);
  const base = new WorkerBase('WKTest', { clock, port: given, channel: (name) => thread.channel(name) });
  const heard: WorkerEnvelope[] = [];
  port.onMessage((message) => heard.push(message as WorkerEnvelope));
  return { base, page, port, heard };
}

it('starts, answers requests that have an answer, and asks its page', async () => {
  const { base, port, heard } = await worker();
  // Kept and not awaited here: the promise resolves when WKInit arrives, which the test sends
  // further down.
  const init = base.init();
  await settle();
  expect(heard).toEqual([{ topic: 'READY' }]);
  port.postMessage({ subTopic: 'WKInit', data: { WKInitParams: { a: 1 }, description: '测试' } });
  expect(await init).toEqual({ WKInitParams: { a: 1 }, description: '测试' });

  base.onSend('double', (data) => Number(data) * 2);
  const request = { topic: 'Req.main_to_wk', caller: 'page', msgID: 'm1' };
  port.postMessage({ subTopic: 'double', ...request, data: 21 });
  // Packed in a REQUEST, the same question reaches the same handler, but 0 * 2 = 0 and a falsy
  // result is not posted. So the list below holds one answer, 21 * 2 = 42.
  port.postMessage({ type: 'REQUEST', payload: { subTopic: 'double', data: { ...request, data: 0 } } });
  await settle();
  expect(heard.slice(1)).toMatchObject([{ topic: 'Ans.main_to_wk', caller: 'page', msgID: 'm1', data: 42 }]);

  const answers: unknown[] = [];
  base.getMainMsg('rows', null, (value) => answers.push(value));
  await settle();
  const asked = heard.at(-1);
  expect(asked).toMatchObject({ topic: 'Req.wk_to_main', subTopic: 'rows', caller: 'WKTest' });
  // The first answer takes the callback out of the map, so the second with the same msgID finds
  // nobody and `answers` stays [1].
  for (const ret of [1, 2]) {
    port.postMessage({ type: 'REQUEST', payload: { subTopic: 'runCallBackMap', data: { msgID: asked?.msgID, ret } } });
  }
  port.postMessage({ type: 'REQUEST', payload: { subTopic: 'WKBaseInfo.TimeDiff', data: { timeDiff: 500 } } });
  await settle();
  expect(answers).toEqual([1]);
  expect(base.getRemoteTime().getTime()).toBe(1500);
});

it('keeps the last handshake of a push side until the worker is set up, and nothing else', async () => {
  const { base, page, port } = await worker();
  const heard: unknown[] = [];
  base.on('BACKEND', (message) => heard.push(message));
  const [side, theirs] = page.createPorts();
  port.postMessage({ type: 'ADD_CHANNEL' }, [theirs]);
  // The worker holds one handshake at most: ts 2 replaces ts 1 and waits for `constructorInited`,
  // while the buffer after them goes straight through.
  for (const ts of [1, 2]) side.postMessage({ type: 'SHAKEHANDPORT', payload: { ts } });
  side.postMessage({ buffer: [] });
  await settle();
  expect(heard).toEqual([{ buffer: [] }]);
  base.constructorInited();
  expect(heard.slice(1)).toEqual([{ type: 'SHAKEHANDPORT', payload: { ts: 2 } }]);
});
