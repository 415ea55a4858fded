/*
 * Drives `TaskWorkers` with workers that exist only in memory, so a test plays both the page and
 * the worker. `open` wires them up and keeps what was started, in order, with the messages that
 * each one got. A worker gets nothing until the test lets it say READY; up to then its messages
 * wait in `TaskWorkers`.
 */
import { expect, it } from 'vitest';
import type { Port } from '../../../shell/common/types';
import { ManualClock } from '../../core/common/clock';
import { Emitter } from '../../core/common/lifecycle';
import { ServerClock } from '../../core/common/server-clock';
import { TaskWorkers } from './task-workers';

function open() {
  const started: { program: string; got: unknown[]; says(message: unknown): void; ends(): void }[] = [];
  const server = new ServerClock(new ManualClock());
  const startWorker = (program: string) => {
    const [messages, closed, got] = [new Emitter<unknown>(), new Emitter<void>(), [] as unknown[]];
    const port = { postMessage: (one: unknown) => got.push(one), onMessage: messages.event, onClose: closed.event };
    started.push({ program, got, says: (message) => messages.fire(message), ends: () => closed.fire() });
    // Ending a worker on purpose fires the same close event as a worker that ends by itself, so
    // the code under test has to tell the two apart.
    return { port: port as unknown as Port, terminate: () => closed.fire() };
  };
  const workers = new TaskWorkers({ WKTest: { program: 'test', description: '测试' } }, startWorker, server);
  return { workers, started, server };
}

const sent = (subTopic: string, data: unknown) => ({ type: 'REQUEST', payload: { subTopic, data } });

it('starts a worker with its first message, and tells it nothing before it listens', () => {
  const { workers, started, server } = open();
  // No worker runs yet, so nobody is told this difference now. The worker learns it when it says
  // READY.
  server.timeDiff = 60_000;
  const heard: unknown[] = [];
  workers.on('answer', (data) => heard.push(data));
  workers.send('WKTest', 'one', 1);
  const [worker] = started;
  expect([started.length, worker!.got]).toEqual([1, []]);
  worker!.says({ topic: 'READY' });
  worker!.says({ topic: 'Push.wk_to_main', subTopic: 'answer', data: 2 });
  workers.send('WKTest', 'two', 2);
  server.timeDiff = -5000;
  const time = (timeDiff: number) => sent('WKBaseInfo.TimeDiff', { timeDiff });
  const start = [time(60_000), sent('WKInit', { description: '测试' })];
  // The time and `WKInit` come before the message that started the worker, though that one was
  // sent first. The later change of `timeDiff` reaches the running worker as a message of its own.
  expect(worker!.got).toEqual([...start, sent('one', 1), sent('two', 2), time(-5000)]);
  expect(heard).toEqual([2]);
});

it('brings answers to who asked, and says so when none can come any more', async () => {
  const { workers, started } = open();
  const [one, two] = [workers.ask('WKTest', 'sum', [1, 2]), workers.ask('WKTest', 'sum', [3, 4])];
  const [worker] = started;
  worker!.says({ topic: 'READY' });
  // The first two messages are the time and `WKInit`, which precede whatever was waiting.
  const asked = worker!.got.slice(2) as { topic: string; subTopic: string; msgID: string; data: unknown }[];
  expect(asked).toMatchObject(
    [1, 3].map((first) => ({ topic: 'Req.main_to_wk', subTopic: 'sum', data: [first, first + 1] })),
  );
  // Answers the second question first: `msgID` decides who gets the 7, not the order of asking.
  // The first question is still open when the worker ends, so it resolves to undefined.
  worker!.says({ topic: 'Ans.main_to_wk', msgID: asked[1]!.msgID, data: 7 });
  worker!.ends();
  expect([await one, await two]).toEqual([undefined, 7]);
});

it('says when a worker has ended by itself, and not when it was ended', () => {
  const { workers, started } = open();
  const lost: string[] = [];
  workers.onLost((name) => lost.push(name));
  workers.send('WKTest', 'one', 1);
  started[0]!.ends();
  workers.send('WKTest', 'two', 2);
  workers.dispose();
  // The second message starts a second worker. `dispose` forgets its workers before it terminates
  // them, so that worker's close event is not taken for a loss.
  expect([lost, started.length]).toEqual([['WKTest'], 2]);
});

it('says once that a worker does not start, however often it is tried', () => {
  const { workers, started } = open();
  const failed: string[] = [];
  workers.onFailed((name) => failed.push(name));
  const tryOnce = (isStarting: boolean) => {
    workers.send('WKTest', 'one', 1);
    if (isStarting) started.at(-1)!.says({ topic: 'READY' });
    started.at(-1)!.ends();
    return failed.length;
  };
  // The first end before READY is reported and the second is not. The third worker says READY,
  // which clears the mark, and its end is a loss but no failure to start. So the fourth is
  // reported again, which makes 2.
  expect([false, false, true, false].map(tryOnce)).toEqual([1, 1, 1, 2]);
});

it('hands on what workers have for the firm’s log', () => {
  const { workers, started } = open();
  const written: unknown[] = [];
  workers.onLogRows((rows) => written.push(rows));
  workers.send('WKTest', 'one', 1);
  const says = (subTopic: string, data: unknown) => started[0]!.says({ topic: 'Push.wk_to_main', subTopic, data });
  says('writeErrorLogToDB', 'broken');
  says('writeOBLog', { id: '1' });
  says('writeOBLogBatch', [{ id: '2' }]);
  // A single row arrives wrapped in a list, while a batch and an error text are handed on
  // unchanged.
  expect(written).toEqual(['broken', [{ id: '1' }], [{ id: '2' }]]);
});
