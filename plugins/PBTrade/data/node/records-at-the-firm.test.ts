/*
 * Trades against the running practice exchange on the system clock and compares the page's cache
 * with the books before and after. Orders go out in rounds, while faults cut the line or swallow
 * order pushes at fixed rounds. About halfway the page is closed and a new one, with an empty
 * cache, takes over. The last comparison therefore covers both what was pushed and what had to be
 * loaded again.
 */
import { numTypeConst, PriceMode, type Stock, sleep, systemClock, type TradeRow, userPostsOf } from '@ob/trade';
import { beforeAll, expect, it, vi } from 'vitest';
import { recordsOf, Stock as StockRecord } from '../../../../base/backend/common/base-info/records';
import { stockRows } from '../../../../base/backend/common/base-info/rows';
import { installProcessLog } from '../../../../base/core/common/process-log';
import { assetRow } from '../../../../practice/common/base-info/accounts';
import { isStock, stockTable } from '../../../../practice/common/base-info/securities';
import { Securities } from '../../../../practice/common/securities';
import { projectIds, seedProjects } from '../../../../practice/common/seed-projects';
import { folder, practice, startPracticeFirst } from '../../../../practice/node/practice.testing';
import { instrRowOf } from '../../rules/common/instr-requests';
import type { OrderInput } from '../../rules/common/order-form';
import { createOrderRules } from '../../rules/common/registry';
import { TradeRequestService } from '../common/request-service';
import { type BaseInfo, TradeCacheStore } from '../common/trade-cache-store';
import { differences } from './books.testing';
import { openPageLine } from './page-line.testing';

// What the trading window has of its user's trades, against the exchange's books: whatever happened to the line, the
// server or the page, all of it is there and nothing is old.

const quiet = () => {};
installProcessLog({ error: quiet, warn: quiet, silent: quiet, info: quiet, log: quiet, debug: quiet });

/**
 * Set in beforeAll, and read when `openPage` builds its base info, so a page can't be opened while
 * the module loads.
 */
let stock: (market: string, code: string) => Stock | undefined;
const projects = seedProjects();

startPracticeFirst();
beforeAll(async () => {
  // Markets are strings, so this compares text: '0' and '1' pass, '2' does not.
  const { keys, rows } = stockTable(new Securities(Date.now()).of((one) => isStock(one) && one.market < '2'));
  const stocks = recordsOf(StockRecord, stockRows({ columns: keys, rows: rows as unknown[][] }));
  const byKey = new Map(stocks.map((one) => [`${one.market}:${one.stkcode}`, one]));
  stock = (market, code) => byKey.get(`${market}:${code}`);
});

/** A page that has just begun, with a user who logs in. */
async function openPage(account: string, asset: TradeRow[]) {
  const line = await openPageLine(practice, folder, account, systemClock);
  const { api, user } = line;

  const none = () => undefined;
  const baseInfo: BaseInfo = {
    data: { asset, fund: [] },
    ...{ stock, getStockInfo: stock, futures: none, bond: none, isContinuousAuction: () => true, isOn: () => true },
  };
  // The cache starts with the seeded assets; `load` then replaces them with the rows that the
  // login query brought.
  const cache = new TradeCacheStore(baseInfo);
  line.load(cache);
  const requests = new TradeRequestService({
    ...{ clock: systemClock, cache, api, userId: () => Number(user.PB_GPARAMS.g_userid) },
    ...{ anyFlag: { bsflag: '@', market: '@' }, nextOperator: () => '', machine: () => ({ ip: '', mac: '' }) },
    sendNotice: quiet,
  });
  // The adapter is an empty object, so an order path that calls one of its methods would throw
  // here.
  const rules = createOrderRules({
    ...{ cache, requests, userId: () => Number(user.PB_GPARAMS.g_userid) },
    ...{ adapter: {} as never, posts: () => userPostsOf('im'), isTrader: () => true, clock: systemClock },
  });
  return { cache, rules, dispose: () => line.close() };
}

/**
 * Recovery takes time, so the comparison is repeated every second for up to a minute. On failure
 * the message shows, for each kind that differs, the count and the first difference.
 */
const agree = (cache: TradeCacheStore, own: readonly number[]) =>
  vi.waitFor(() => expect(differences(practice, cache, own)).toEqual({}), { timeout: 60_000, interval: 1000 });

/** RECORDS_ORDERS=10000 makes it a whole day. */
const ORDERS = Number(process.env['RECORDS_ORDERS']) || 1500;

it('has all that the books have, with lines that drop, pushes that are lost and a page that starts anew', async () => {
  const all = projectIds(300);
  const assets = projects.map(assetRow);
  let page = await openPage('100001', assets);
  await agree(page.cache, all);
  // Agreeing with the books is not enough to begin: the cache must also have stopped loading,
  // within 5 seconds.
  await vi.waitFor(() => expect(page.cache.isLoading).toBe(false), 5000);
  const traders = projects.filter(
    ({ isActive, isFrozen, busiflag, flowtype }) => isActive && !isFrozen && busiflag === '0' && flowtype === '0',
  );

  // Reads `page` anew in each round, so that orders go through the new page once the old one is
  // replaced.
  const place = async (round: number) => {
    const { cache, rules } = page;
    const input: OrderInput = {
      ...{ market: '1', stkcode: String(600_100 + (round % 50)), price: 60, num: 100, numType: numTypeConst.NUM_TYPE },
      ...{ opType: 'Buy', bsflag: '0B', priceMode: PriceMode.MARKET_PRICE, priceTypeSH: 'f' },
      funds: traders.map(({ projectid }) => ({ asset: cache.asset(projectid)! })),
    };
    // Codes run from 600100 to 600149 and then repeat: round 57 orders 600107 again. The remark
    // carries the round.
    const datas = rules.instr.common.calcOrderData(input).map((row) => instrRowOf(row, `{"round":${round}}`));
    // The catch is attached at once, because a rejection that comes after the 400 ms below would
    // otherwise be unhandled.
    const answers = rules.instr.common.instrOrderMulti({ datas, params: {} }).catch(quiet);
    // an answer that was lost with its line is waited for by nobody here
    await Promise.race([answers, sleep(systemClock, 400)]);
  };
  let isFirst = true;
  // Counts the orders that reached the exchange, not those sent, so rounds whose orders were lost
  // are made up for by further ones.
  for (let round = 0; practice.exchange.orders.size < ORDERS; round++) {
    const placed = place(round);
    // Lines drop in rounds 3, 15, 27 and so on, pushes are lost in rounds 6, 18, 30. The fault is
    // added after `place` has begun and before it is awaited, so it falls among orders under way.
    if (round % 12 === 3) practice.faults.add({ kind: 'drop', ms: 300 });
    if (round % 12 === 6) practice.faults.add({ kind: 'losePush', topic: 'order', times: 3 });
    await placed;
    // With 1500 orders the page is replaced once, after the first round that finds at least 750 in
    // the books.
    if (!isFirst || practice.exchange.orders.size < ORDERS / 2) continue;
    isFirst = false;
    page.dispose();
    page = await openPage('100001', assets);
  }
  await agree(page.cache, all);
  page.dispose();
}, 300_000);
