import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { CachedQuote } from '@ob/trade';
import { type Clock, Emitter, isRecord, ManualClock, type Port, type TradeRow, textOf } from '@ob/trade';
import { openSocket } from '@ob/workers';
import { expect, it, vi } from 'vitest';
import { FuturesQuoteConnectionProxy } from '../../../../base/backend/common/quote/futures-quote-proxy';
import { Securities } from '../../../../practice/common/securities';
import { type Practice, startPractice } from '../../../../practice/node/practice';
import { FuturesMarkets } from '../../data/common/futures-markets';
import { runFuturesWorker } from '../common/futures-worker';

/** The window's way to the quotes: all of it but the screens. */
function openWindow({ origin, sites }: Practice, clock: Clock) {
  const answers = new Emitter<unknown>();
  let hear = (_message: unknown, _ports: Port[]) => {};
  const port = {
    postMessage: (message: unknown) => answers.fire(message),
    onMessage: (listener: typeof hear) => {
      hear = listener;
    },
  } as unknown as Port;
  runFuturesWorker({ clock, openSocket, port, env: {} });
  hear({ type: 'READY', payload: { NOVRA_PRACTICE: JSON.stringify({ origin, sites }) } }, []);
  const postMessage = (payload: unknown) => hear({ type: 'REQUEST', payload }, []);
  const proxy = new FuturesQuoteConnectionProxy({ postMessage, onMessage: answers.event });
  const markets = new FuturesMarkets({
    clock,
    subscribe: (market, onFault) => {
      const held = ['realtime', 'basis'].map((kind) => proxy.subscribe(`quote.${kind}.mkt.${market}`, onFault));
      return { dispose: () => held.forEach((one) => void one.dispose()) };
    },
  });
  proxy.onPush((push) => {
    const rows = isRecord(push) ? (push['data'] as TradeRow[]) : [];
    for (const row of rows) markets.receive(textOf(row['market']), textOf(row['stkcode']), row);
  });
  return { proxy, markets };
}

it('follows a contract, goes on at another site when one is lost or silent, and says when there is none', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'futures-quotes-'));
  const practice = await startPractice({ folder, quotesEvery: 100 });
  const clock = new ManualClock(Date.now());
  const { proxy, markets } = openWindow(practice, clock);
  const contract = new Securities(Date.now()).of(({ code }) => code.startsWith('IF'))[0]!;
  const heard: (CachedQuote | string)[] = [];
  const until = (test: () => boolean) =>
    vi.waitUntil(
      () => {
        // the window's time passes faster than the firm's, and still leaves that time to answer
        clock.advance(100);
        return test();
      },
      { timeout: 60_000, interval: 20 },
    );
  const prices = () => heard.filter((one) => typeof one !== 'string');
  try {
    proxy.initConnection('100001', '', 'northCentre');
    const following = markets.follow(
      'F',
      contract.code,
      (quote) => heard.push(quote),
      (fault) => heard.push(fault),
    );
    await until(() => prices().some(({ basis }) => basis !== undefined));
    const { lastprice = 0, maxrisevalue = 0, maxdownvalue = 0, isvalidbasis, time } = prices().at(-1)!;
    expect(maxrisevalue / contract.close).toBeCloseTo(1.1, 3);
    expect(lastprice > maxdownvalue && lastprice < maxrisevalue).toBe(true);
    expect([isvalidbasis, String(time).length]).toEqual(['1', 17]);

    for (const kind of ['drop', 'silent'] as const) {
      const used = Number(proxy.state!['active_index']);
      const fault = practice.faults.add({ kind, site: practice.sites.northCentre[used]!.NAME, ms: 60_000 });
      await until(() => proxy.state!['active_index'] === 1 - used);
      heard.length = 0;
      await until(() => prices().length > 3);
      fault.dispose();
    }
    practice.faults.add({ kind: 'drop', ms: 500 });
    await until(() => heard.includes('期货行情未连接'));
    heard.length = 0;
    await until(() => prices().length > 3);

    // who comes later sees the price that the others see
    const second: CachedQuote[] = [];
    markets
      .follow(
        'F',
        contract.code,
        (quote) => second.push(quote),
        () => {},
      )
      .dispose();
    expect(second).toEqual([prices().at(-1)]);
    following.dispose();
    heard.length = 0;
    const other = markets.follow(
      'F',
      'IF0001',
      () => {},
      (fault) => heard.push(fault),
    );
    await until(() => heard.includes('没有行情'));
    other.dispose();
  } finally {
    await practice.stop();
    rmSync(folder, { recursive: true });
  }
}, 120_000);
