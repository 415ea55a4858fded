/*
 * Compares the worth and profit that a list shows for its holdings with what the practice exchange
 * has in its books. The exchange publishes each change into the trade cache, `HoldingValues` reads
 * the holdings from there and asks for prices, and a valued source fills a Map with the listed
 * rows. Two times run apart: the manual clock drives timers, and `market.time` is what prices go
 * by. A test has to move the market first and then let the clock run, so that the new prices are
 * fetched before sums are compared.
 */
import {
  add,
  HoldingValues,
  holdingTest,
  isFtMarket,
  ManualClock,
  round,
  standardBonds,
  storeEvent,
  type TradeRow,
  valuedSource,
} from '@ob/trade';
import { expect, test } from 'vitest';
import { valuationOf } from '../../../../practice/common/bonds/terms';
import { Exchange } from '../../../../practice/common/exchange/exchange';
import { Prices } from '../../../../practice/common/prices';
import { Securities } from '../../../../practice/common/securities';
import { seedProjects } from '../../../../practice/common/seed-projects';
import { FirmWorkflows } from '../../../../practice/common/workflows';
import { CalcFlow } from '../../data/common/calc-flow';
import { type BaseInfo, TradeCacheStore } from '../../data/common/trade-cache-store';

// What lists say that holdings are worth, against the exchange's books, while prices move and others trade.

const START = new Date(2024, 0, 5, 10, 0, 0).getTime();
/**
 * Every account's project id, for asking the exchange for the records of all of them.
 */
const ALL = new Set(seedProjects().map(({ projectid }) => projectid));

/**
 * Wires the whole chain in the order it needs: the cache and its calculation first, then the
 * exchange that publishes into them, then the holdings, and last the records and a first
 * calculation over them.
 */
function open() {
  const clock = new ManualClock(START);
  const securities = new Securities(START);
  // the market moves when the test says so: what is compared must be of one moment
  const market = { now: () => market.time, time: START };
  // `now` reads `market.time` at each call, so assigning to that property is enough to move the
  // market.
  const prices = new Prices(market);
  const projects = seedProjects();
  const baseInfo = {
    data: { asset: [], fund: [] },
    stock: (market: string, code: string) => securities.get(market, code) && { stktype: '', trdid: '0' },
    bond(market: string, code: string) {
      const value = valuationOf(securities.get(market, code)!);
      return value && { netpriceflag: '0', b_anal_netprice_cnbd: value.net, b_anal_fullprice_cnbd: value.full };
    },
    isOn: () => false,
  } as unknown as BaseInfo;
  const cache = new TradeCacheStore(baseInfo);
  const calcFlow = new CalcFlow({ clock, cache, instructionProjects: {}, mustRestart() {} });
  cache.feed(calcFlow);
  // `random` is a constant, so each run of the test takes the same course.
  const exchange = new Exchange({
    ...{ clock, securities, prices, projects, random: () => 0.9, workflows: new FirmWorkflows(projects) },
    // Changes arrive one row at a time, by the same `receive` that takes the opening records
    // below.
    publish: (changes) => {
      for (const { topic, row } of changes) cache.receive({ topic, data: [row] });
    },
  });
  // The codes have equal length, so comparing them as text orders them like numbers. At most 95
  // codes lie in the range, which for 300 accounts makes up to 28,500 holdings.
  const shares = securities.of(({ market, code }) => market === '1' && code >= '600400' && code < '600495');
  for (const account of exchange.accounts.values()) for (const share of shares) account.hold(share, 1200);
  // `hold` is called on the accounts directly, so the cache is given the complete records here,
  // before the calculation runs over them.
  for (const { topic, row } of exchange.records(ALL)) cache.receive({ topic, data: [row] });
  calcFlow.runInstrCalcInterval();

  // An object and not a bare number, because the caller takes it out once and has to see later
  // counts.
  const asked = { looks: 0 };
  const values = new HoldingValues({
    ...{ clock, cache, query: async () => [], loadBonds: async () => {}, loadFutures: async () => {} },
    records: {
      all: () => cache.getStkhold().values(),
      onChange: (listener) =>
        cache.on<ReadonlyMap<string, TradeRow>>(storeEvent.CalcStkholdChange, (all) => listener(all.values())),
    },
    onQuote: (listener) => cache.on(storeEvent.StockChange, listener),
    // Answers from the same `prices` that the exchange was given, so a difference in the sums
    // can't come from two sets of quotes. The count shows whether a hidden list still asks.
    async look(listed) {
      asked.looks++;
      return listed.map(({ market, stkcode }) => ({
        ...{ market, stkcode, lastprice: prices.quote(securities.get(market, stkcode)!).last },
      }));
    },
  });
  return { clock, market, exchange, cache, values, asked };
}

/** Lets the clock run while what was asked for is answered. */
async function pass(clock: ManualClock, seconds: number): Promise<void> {
  // 50 steps of 20 ms make a second, so 4 seconds are 200 steps. The `await` after each lets
  // answered promises go on before the clock moves again; a single jump would fire timers without
  // giving the answers their turn.
  for (let step = 0; step < seconds * 50; step++) {
    clock.advance(20);
    await Promise.resolve();
  }
}

// standard bonds stand for bonds in pledge, and add nothing to what an account is worth
const ofStocks = (row: TradeRow) => !isFtMarket(String(row['market'])) && !standardBonds.has(String(row['stkcode']));

test('30,000 holdings of 300 accounts come to what the books have; a hidden list asks for nothing, and is right again', async () => {
  const { clock, market, exchange, cache, values, asked } = open();
  const accepts = holdingTest({ stock: cache.stock.bind(cache), filter: ofStocks }, false);
  const rows = new Map<string, TradeRow>();
  // A Map by `kid` takes the part of the grid's rows, with just the operations given here, hence
  // the cast. A row that is pushed again overwrites its earlier self and so is counted once.
  const source = valuedSource(values, { all: () => cache.getStkhold().values() }).open({
    rows: {
      replace: (all: TradeRow[], test: typeof accepts) => {
        for (const row of all) if (test(row)) rows.set(String(row['kid']), row);
      },
      push: (all: TradeRow[], test = accepts) => {
        for (const row of all) if (test(row)) rows.set(String(row['kid']), row);
      },
      get: (kid: string) => rows.get(kid),
      remove: (kid: string) => rows.delete(kid),
    } as never,
    ...{ accepts, tell() {} },
  });
  // Both sides pass through the same `accepts`, so the counts can be compared as well as the
  // totals. Totals are rounded to whole units, which keeps the last decimals of a long addition
  // out of the comparison.
  const sums = () => {
    const booked = exchange.records(ALL, ['stkhold']).filter(({ row }) => accepts(row));
    const all = (of: readonly unknown[]) => round(add(0, ...(of as number[])), 0);
    const shown = [...rows.values()].map((row) => values.of(row));
    return {
      listed: [shown.length, all(shown.map(({ value }) => value)), all(shown.map(({ profit }) => profit))],
      booked: [
        booked.length,
        all(booked.map(({ row }) => row['stkmktvalue'])),
        all(booked.map(({ row }) => row['floatprofit'])),
      ],
    };
  };
  /** After the market has moved, and its prices were looked at. */
  const agree = async () => {
    // Five minutes of market time in one step, then four seconds of the clock for the list to ask
    // for prices and get them.
    market.time += 300_000;
    await pass(clock, 4);
    const { listed, booked } = sums();
    expect(listed).toEqual(booked);
  };
  await agree();
  const buy = {
    market: '1',
    stkcode: '600100',
    bsflag: '0B',
    pricemode: '1',
    price: 0,
    qty: 1000,
    amount: 0,
    more: {},
  };
  // Three accounts buy a share outside the range that was handed out above, so the list has to
  // follow trades while it is open.
  exchange.place(
    [1001, 1002, 1013].map((projectid) => ({ ...buy, projectid })),
    { uid: 1, name: '' },
  );
  await pass(clock, 3);
  expect(rows.size).toBeGreaterThan(29_900);
  await agree();

  // A minute passes without a single look. After `see(true)` the market is moved once more, so
  // values kept from before the pause wouldn't do.
  source.see!(false);
  const before = asked.looks;
  await pass(clock, 60);
  expect(asked.looks).toBe(before);
  source.see!(true);
  await agree();
  source.dispose();
}, 60_000);
