/*
 * Runs the server behind a test bus and calls it both through the typed client and with bare
 * messages on a port. The page sits at place 1, place 0 passes its ports on, and `runProcess` puts
 * a server at place 2, which then answers on the port itself. Messages need `settle()` to arrive,
 * and what the client does after a wait needs `clock.advance()`, so both come before the results
 * are looked at.
 */
import { expect, test, vi } from 'vitest';
import { ManualClock } from '../../base/core/common/clock';
import { settle, testBus } from './bus.testing';
import { createClient } from './procedure-client';
import { BadInput, feed, PortSocketServer, type Router } from './procedure-server';
import type { Mutation, Query, Subscription } from './procedure-types';

interface Table {
  math: { half: Query<number, number>; never: Query<undefined, void> };
  say: Mutation<string>;
  ticks: Subscription<undefined, number>;
}

/**
 * The router, `ticks` and `said` are made once and shared by each `runProcess`, so a second server
 * answers from the same table and `ticks.emit` reaches the subscribers of whichever server runs.
 */
function start() {
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
  const bus = testBus();
  const clock = new ManualClock();
  const ticks = feed<number>();
  const said: unknown[] = [];
  const router: Router<Table> = {
    math: {
      half: {
        query(input) {
          if (typeof input !== 'number') throw new BadInput('no number');
          return input / 2;
        },
      },
      never: { query: () => new Promise(() => undefined) },
    },
    say: { mutation: (input) => void said.push(input) },
    ticks: { subscription: ticks },
  };
  const runProcess = () => {
    const { ipc, leave } = bus.place(2);
    const server = new PortSocketServer(router);
    ipc.on('port', (event) => {
      for (const port of event.ports) server.addPort(port);
    });
    return { server, leave };
  };
  const page = bus.place(1).ipc;
  // stands for the main process, which hands ports on
  const main = bus.place(0).ipc;
  main.on('port', (event) => main.postMessage('port', {}, event.ports, 2));
  return { page, clock, ticks, said, runProcess, client: createClient<Table>(page, 'port', clock) };
}

test('calls are answered, each by itself, also with the reason why not', async () => {
  const { client, said, runProcess } = start();
  runProcess();
  // `allSettled` keeps failures beside answers, in the order of the calls. `toString.x` checks
  // that a name which plain objects inherit isn't taken for a procedure.
  const answers = await Promise.allSettled([
    client.math.half.query(3),
    client.say.mutate('hi'),
    client.math.half.query('x' as never),
    (client as unknown as { toString: { x: { query(): Promise<void> } } }).toString.x.query(),
  ]);
  expect(answers).toMatchObject([
    { value: 1.5 },
    { value: undefined },
    { reason: { message: 'no number', data: { code: 'BAD_REQUEST', path: 'math.half' } } },
    { reason: { data: { code: 'NOT_FOUND', path: 'toString.x' } } },
  ]);
  expect(said).toEqual(['hi']);
});

test('speaks the form that other programs on the port know', async () => {
  const { page, runProcess } = start();
  runProcess();
  const [port, theirs] = page.createPorts();
  const heard: unknown[] = [];
  port.onMessage((data) => heard.push(data));
  page.postMessage('port', {}, [theirs]);
  port.postMessage([
    { id: 1, method: 'query', params: { input: 8, path: 'math.half' } },
    { id: 2, method: 'subscription', params: { path: 'ticks' } },
  ]);
  port.postMessage({ id: 2, method: 'subscription.stop' });
  // `math.half` exists, but as a query: path and kind must both fit, or the answer is NOT_FOUND,
  // -32601.
  port.postMessage({ id: 3, method: 'mutation', params: { input: 8, path: 'math.half' } });
  port.postMessage('?');
  await settle();
  // One reply for each of the four requests and one for the text that is none. No tick was
  // emitted, so the subscription adds just `started` and `stopped`.
  expect(heard).toHaveLength(5);
  expect(heard).toEqual(
    expect.arrayContaining([
      { id: 1, result: { type: 'data', data: 4 } },
      { id: 2, result: { type: 'started' } },
      { id: 2, result: { type: 'stopped' } },
      expect.objectContaining({ id: 3, error: expect.objectContaining({ code: -32601 }) }),
      expect.objectContaining({ id: null, error: expect.objectContaining({ code: -32700 }) }),
    ]),
  );
});

test('when the process ends, calls fail and subscriptions begin anew', async () => {
  const { client, clock, ticks, runProcess } = start();
  const first = runProcess();
  const got: number[] = [];
  const subscription = client.ticks.subscribe(undefined, { onData: (tick) => got.push(tick) });
  await settle();
  ticks.emit(1);
  // This promise never resolves, so the call is still open when the process leaves and has to fail
  // then.
  const lost = client.math.never.query().catch((error: Error) => error.message);
  await settle();
  first.leave();
  expect(await lost).toBe('WebSocket closed prematurely');

  // Asked while no process is there; the next one answers it once the clock has moved.
  const next = client.math.half.query(2);
  const { server } = runProcess();
  clock.advance(50);
  expect(await next).toBe(1);
  ticks.emit(2);
  server.reconnect();
  await settle();
  clock.advance(50);
  await settle();
  ticks.emit(3);
  await settle();
  subscription.dispose();
  await settle();
  ticks.emit(4);
  await settle();
  // 2 and 3 came once each, although the subscription moved to a new process and was then asked to
  // reconnect. 4 was emitted after the dispose.
  expect(got).toEqual([1, 2, 3]);
  expect(server.clients.size).toBe(1);
});
