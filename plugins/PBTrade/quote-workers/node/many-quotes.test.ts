/*
 * Runs the quote worker with 500 subscribers against a practice whose quote sites can be made to
 * fail. A made-up port takes the place of the page: requests enter through the listener that the
 * worker registers, and what comes out of postMessage is sorted into one list per subscriber. The
 * test waits on these lists and empties them between faults, so that each wait judges only what
 * was heard since.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Port, systemClock } from '@ob/trade';
import { openSocket, pack, quoteCodec } from '@ob/workers';
import { expect, it } from 'vitest';
import { type Practice, startPractice } from '../../../../practice/node/practice';
import { runQuoteWorker } from '../common/quote-worker';

const SECURITIES = 500;

/** What one subscriber has heard: times of quotes, and "old" for each time that it was told so. */
type Heard = string[];

async function watchMany(practice: Practice): Promise<Heard[]> {
  const heard: Heard[] = Array.from({ length: SECURITIES }, () => []);
  // Does nothing until the worker registers its listener through onMessage. That has to happen
  // within runQuoteWorker, or READY and the requests below would be lost here.
  let hear = (_message: unknown, _ports: Port[]) => {};
  const port = {
    postMessage(data: { toJSON(): { type: string; payload: { error?: object; data: { time: string } } }[] }) {
      for (const { type, payload } of data.toJSON()) {
        // The id of a request is the position of its list: "rt-response-42" goes to heard[42].
        // Other types give no index. "0" is a text and so truthy, which keeps the first
        // subscriber.
        const [, index] = /^rt-response-(\d+)$/.exec(type) ?? [];
        if (index) heard[Number(index)]?.push(payload.error ? 'old' : payload.data.time);
      }
    },
    onMessage: (listener: typeof hear) => {
      hear = listener;
    },
  } as unknown as Port;
  const file = { written: () => undefined, read: () => '', write() {} };
  runQuoteWorker({ clock: systemClock, openSocket, codec: quoteCodec, pack, port, file });
  const start = { codeListUpdatePath: '', cloudSiteAddress: { site: practice.quoteSites } };
  hear({ type: 'READY', payload: start }, []);
  for (let at = 0; at < SECURITIES; at++) {
    const payload = { id: String(at), exchange: 101, code: String(600_000 + at) };
    hear({ type: 'REQUEST', payload: { type: 'rt-request', payload } }, []);
  }
  return heard;
}

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

it('500 securities, five times a second each: a site fails, then all, and everybody hears of it and goes on', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'many-quotes-'));
  const practice = await startPractice({ folder, quotesEvery: 200 });
  const heard = await watchMany(practice);
  const [active] = practice.quoteSites;
  // Empties the lists in place, because the port goes on pushing into these same arrays.
  const state = () => heard.map((events) => events.splice(0));
  const all = async (test: (events: Heard) => boolean) => {
    for (let tries = 0; !heard.every(test); tries++) {
      // About 600 waits of 50 ms are 30 seconds. Three such waits still fit into the test's 120
      // seconds, so this message comes before the general timeout.
      if (tries > 600) throw new Error(`${heard.filter((events) => !test(events)).length} subscribers hear nothing`);
      await wait(50);
    }
  };
  try {
    // there are some that are seldom traded
    await all((events) => events.length >= 2);
    practice.faults.add({ kind: 'drop', site: active!.NAME });
    state();
    await all((events) => events.filter((event) => event !== 'old').length >= 2);
    state();
    practice.faults.add({ kind: 'drop', site: '仿真行情1', ms: 1000 });
    practice.faults.add({ kind: 'drop', site: '仿真行情2', ms: 1000 });
    // At least two quotes after the last "old": for [t1, old, t2, t3] it is 4 - 1 = 3.
    await all((events) => events.includes('old') && events.length - events.lastIndexOf('old') > 2);
    for (const events of state()) {
      const times = events.filter((event) => event !== 'old');
      // Two sites fail together, yet a subscriber must be told only once.
      expect(events.filter((event) => event === 'old')).toHaveLength(1);
      // nothing comes twice, and nothing late
      expect(times).toEqual([...new Set(times)].sort());
    }
  } finally {
    await practice.stop();
    rmSync(folder, { recursive: true });
  }
}, 120_000);
