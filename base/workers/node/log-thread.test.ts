/*
 * Feeds a LogThread the messages that it would get from other threads and reads the files that it
 * writes to a temporary folder, made anew for each test. `start` builds its surroundings: entries
 * are fired on the 'log' channel, requests on the port, and what it posts to its channels is
 * gathered in `answers`. Writing may still be under way when an entry has been taken, so the tests
 * await `flush` before they read.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import type { Channel, Port } from '../../../shell/common/types';
import { ManualClock } from '../../core/common/clock';
import { Emitter, toDisposable } from '../../core/common/lifecycle';
import { LogThread } from './log-thread';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'log-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

function start(data: unknown) {
  const answers: unknown[] = [];
  const entries = new Emitter<unknown>();
  const commands = new Emitter<unknown>();
  const channel = (name: string): Channel => ({
    name,
    postMessage: (message) => void answers.push(message),
    // Just the 'log' channel can be fired from a test; a listener on another one hears nothing.
    onMessage: (listener) => (name === 'log' ? entries.event(listener) : toDisposable(() => {})),
    close() {},
  });
  const port: Port = {
    id: 'port',
    postMessage() {},
    onMessage: (listener) => commands.event((message) => listener(message, [])),
    onClose: new Emitter<void>().event,
    close() {},
  };
  const thread = new LogThread({ data, port, channel }, new ManualClock());
  const request = (subTopic: string, content: unknown) =>
    commands.fire({ type: 'REQUEST', payload: { subTopic, data: content } });
  return { answers, entries, request, thread };
}

it('says that it listens and writes entries with their own time', async () => {
  // The 'sys' folder doesn't exist yet, so the thread has to make it.
  const logPath = join(folder, 'sys', '093000-7.log');
  const { answers, entries, request, thread } = start({ logPath, logLevel: 'info' });
  entries.fire({ type: 'READY' });
  expect(answers).toEqual([{ type: 'READY' }, { type: 'READY' }]);
  // Of these three the first is written: 'debug' lies below the level 'info', and a text is no
  // entry. Neither keeps the rest from being handled.
  entries.fire([
    { type: 'info', time: 1000, msg: ['[main]', { a: 1 }, null] },
    { type: 'debug', time: 1000, msg: ['dropped'] },
    'nonsense',
  ]);
  request('WKBaseInfo.TimeDiff', { timeDiff: 5000 });
  entries.fire([{ type: 'warn', time: 2000, msg: ['late'] }]);
  // Set back before the flush, yet the 'late' line keeps its server time: an entry is stamped with
  // the difference that holds when it comes in.
  request('WKBaseInfo.TimeDiff', { timeDiff: 0 });
  await thread.flush();
  // The server time reads 5 seconds, not 2 + 5 = 7, so it isn't reckoned from the entry's own
  // time. The first line has none, as no difference was known then.
  expect(readFileSync(logPath, 'utf8').split('\n')).toEqual([
    '[lT:01-01T08:00:01.000Z] [info]: [main] {"a":1} null',
    '[lT:01-01T08:00:02.000Z] [sT:01-01T08:00:05.000Z] [warn]: late',
    '',
  ]);
});

it("keeps the trading window's files for its users, one line an entry", async () => {
  const { request, thread } = start({ logPath: join(folder, 'run.log') });
  const file = join(folder, 'user', 'order.log');
  request('WKFoLogInit', { target: 'order', fpath: file, logDir: join(folder, 'user') });
  // The line break in the text is escaped by the JSON, which keeps the entry on one line.
  request('WKFoLog', { target: 'order', msg: { t: '09:30:00.000', m: '开始\n' } });
  request('WKFoLog', { target: 'order', msg: { t: '09:30:01.000', m: '完成', msgType: 'error' } });
  // Here the target is the path itself, with no WKFoLogInit before it, and the text is written as
  // it is, not as JSON.
  request('WKNetLog', { target: join(folder, 'error.log'), msg: '[99999999]网络连接断开' });
  // No file was named for this target, so the entry goes to the thread's own log and isn't lost.
  request('WKFoLog', { target: 'unknown', msg: { m: 'kept in the run log' } });
  await thread.flush();
  expect(readFileSync(file, 'utf8')).toBe(
    '{"t":"09:30:00.000","m":"开始\\n"}\n{"t":"09:30:01.000","m":"完成","msgType":"error"}\n',
  );
  expect(readFileSync(join(folder, 'error.log'), 'utf8')).toBe('[99999999]网络连接断开\n');
  expect(readFileSync(join(folder, 'run.log'), 'utf8')).toContain('kept in the run log');
});
