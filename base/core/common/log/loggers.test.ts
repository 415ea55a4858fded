import { beforeEach, describe, expect, it } from 'vitest';
import type { Channel } from '../../../../shell/common/types';
import { ManualClock } from '../clock';
import { Emitter, toDisposable } from '../lifecycle';
import { GONE, READY } from './entries';
import { IntervalTimer } from './interval-timer';
import { DB } from './levels';
import { PageLoggers } from './page-logger';
import { WkLogger } from './worker-logger';

let clock: ManualClock;
let printed: unknown[][];
let posted: { channel: string; data: unknown }[];
let listeners: Map<string, (data: unknown) => void>;

beforeEach(() => {
  clock = new ManualClock(1000);
  printed = [];
  posted = [];
  listeners = new Map();
});

function host(env: Record<string, string> = {}) {
  const print = (...args: unknown[]) => void printed.push(args);
  const channel = (name: string): Channel => ({
    name,
    postMessage: (data) => void posted.push({ channel: name, data }),
    onMessage(listener) {
      listeners.set(name, listener);
      return toDisposable(() => listeners.delete(name));
    },
    close() {},
  });
  const console = { error: print, warn: print, info: print, log: print, debug: print };
  return { clock, env, console, runEnvId: 'main', ipc: { channel } };
}

function logThreads() {
  const threads: Emitter<void>[] = [];
  const startLogThread = () => {
    const closed = new Emitter<void>();
    threads.push(closed);
    return { onClose: closed.event };
  };
  return { threads, startLogThread };
}

function entry(type: string, ...msg: string[]) {
  return { type, time: 1000, msg };
}

describe('the loggers of a page', () => {
  it('keep entries in order until the log thread listens', () => {
    const { getLogger } = new PageLoggers(host({ APP_START_SN: '7' }));
    expect(posted.splice(0)).toEqual([{ channel: 'log', data: READY }]);
    getLogger('main').info('first', { a: 1 });
    getLogger('Orders').debug('below the threshold');
    getLogger('Orders').error('second');
    expect(posted).toEqual([]);

    listeners.get('log:sync')?.(READY);
    getLogger('main').silent('third');
    expect(posted.map(({ data }) => data)).toEqual([
      [
        entry('info', '[main]', '[APP_START_SN:7][tag:main]'),
        entry('info', '[main]', 'first', '{"a":1}'),
        entry('info', '[main][Orders]', '[APP_START_SN:7][tag:Orders]'),
        entry('error', '[main][Orders]', 'second'),
      ],
      [entry('silent', '[main]', 'third')],
    ]);
  });

  it('gather lines where that is wanted, and let none wait behind a warning', () => {
    const { getLogger } = new PageLoggers({ ...host(), gathers: 50 });
    const logger = getLogger('main');
    listeners.get('log:sync')?.(READY);
    posted = [];
    for (const line of ['call', 'answer']) logger.info(line);
    expect(posted).toEqual([]);
    clock.advance(50);
    logger.info('before it');
    logger.warn('late');
    clock.advance(1000);
    const lines = posted.map(({ data }) => (data as { msg: string[] }[]).map(({ msg }) => msg[1]));
    expect(lines).toEqual([
      ['call', 'answer'],
      ['before it', 'late'],
    ]);
  });

  it('say on the console that nobody listens, and how much was dropped', () => {
    const { getLogger } = new PageLoggers(host());
    const logger = getLogger('main');
    for (let n = 0; n < 20_010; n++) logger.log(n);
    clock.advance(3000);
    expect(printed).toEqual([['[log][timeout] send to ready', 'main']]);
    listeners.get('log:sync')?.(READY);
    const entries = posted.at(-1)?.data as { msg: string[] }[];
    expect(entries).toHaveLength(20_001);
    expect(entries[0]?.msg[1]).toMatch(/^11 earlier entries/);
    expect(entries.at(-1)?.msg[1]).toBe('20009');
  });

  it('start the log thread where it starts on demand, and pass on what it says', () => {
    const { threads, startLogThread } = logThreads();
    const loggers = new PageLoggers({ ...host(), startLogThread });
    const heard: string[] = [];
    loggers.onMessage(({ name }) => heard.push(name));
    listeners.get('log:sync')?.({ topic: 'rotated', type: 'file' });
    listeners.get('log:sync')?.({ type: 'file' });
    expect([threads.length, posted, heard]).toEqual([1, [], ['rotated', 'file']]);
    expect(() => loggers.getLogger('--')).toThrow('Logger tag expected');
  });

  it('follow a log thread that died with another, which gets what was logged meanwhile', () => {
    const { threads, startLogThread } = logThreads();
    const logger = new PageLoggers({ ...host(), startLogThread }).getLogger('main');
    listeners.get('log:sync')?.(READY);
    clock.advance(60_000);
    posted = [];
    threads[0]?.fire();
    logger.info('nobody listens');
    expect(posted).toEqual([{ channel: 'log:sync', data: GONE }]);
    clock.advance(200);
    expect(threads).toHaveLength(2);
    listeners.get('log:sync')?.(READY);
    expect(posted.at(-1)?.data).toMatchObject([{ msg: ['[main]', 'nobody listens'] }]);
    // one that dies at its start
    threads[1]?.fire();
    clock.advance(9999);
    expect(threads).toHaveLength(2);
    // everyone else hears it on the channel
    const other = new PageLoggers(host()).getLogger('main');
    listeners.get('log:sync')?.(READY);
    listeners.get('log:sync')?.(GONE);
    posted = [];
    other.info('waits too');
    expect(posted).toEqual([]);
  });

  it('hand traces to whoever can store them, else say that nobody can', () => {
    const logger = new PageLoggers(host({ OB_DEBUG: '1' })).getLogger('main');
    printed = [];
    expect(logger.writeToDB(DB.SYSTEM_ERROR_TRACE, 'lost')).toBe(false);
    expect(printed).toEqual([['[main]', '[writeToDB][error] 没有注册事件处理逻辑', 'lost', '1']]);
    const traces: unknown[] = [];
    logger.onTrace((trace) => traces.push(trace));
    expect(logger.writeToDB(DB.SYSTEM_ERROR_TRACE, { a: 1 })).toBe(true);
    expect(traces).toEqual([{ type: '1', text: '{"a":1}' }]);
  });
});

describe('the logger of a worker thread', () => {
  it('names the thread and shows everything but silent entries on the console', () => {
    const logger = new WkLogger('quote', host({ OB_DEBUG: '1' }));
    logger.debug('seen');
    logger.silent('written', null);
    expect(printed).toEqual([['[[WK][quote]]', 'seen']]);
    expect(posted).toEqual([{ channel: 'log', data: [entry('silent', '[[WK][quote]]', 'written', '')] }]);
  });
});

describe('the interval timer', () => {
  it('tells by how much a tick came late', () => {
    const lines: unknown[] = [];
    let now = 0;
    const time = { now: () => now, passed: () => now, counted: () => now };
    const slow = { ...time, after: clock.after.bind(clock), every: clock.every.bind(clock) };
    const timer = new IntervalTimer('quote', slow, { log: (text) => lines.push(text) });
    timer.start(1000);
    for (const at of [1100, 2250]) {
      now = at;
      clock.advance(1000);
    }
    timer.stop();
    clock.advance(5000);
    expect(lines).toEqual([
      '[心跳][quote] start, time: 1000',
      '[心跳][quote]',
      '[心跳][quote] delayTime: 150',
      '[心跳][quote] stop',
    ]);
  });
});
