/*
 * Runs a practice firm in a temporary folder and opens windows on it that tests can trade through.
 * `startFirm` comes first and builds the securities once, and every window reads the same maps.
 * `open` then connects a line, lets pushes fill a new cache, waits until the records are there and
 * sets up the rules on top. How a line is made and how to wait for it is left to the `Road`, so
 * the same windows can work over another way to the firm. `stop` ends the firm and removes its
 * folder.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import {
  type Clock,
  formatDate,
  type Notice,
  PB_LBM,
  type Stock,
  type TradeRow,
  toDataset,
  userPostsOf,
} from '@ob/trade';
import { expect, vi } from 'vitest';
import {
  BondInfo,
  StockOption as OptionRecord,
  recordsOf,
  Stock as StockRecord,
} from '../../../../base/backend/common/base-info/records';
import { bondRows, optionRows, stockRows } from '../../../../base/backend/common/base-info/rows';
import { completeRows } from '../../../../base/backend/common/push/instr-fields';
import type { Securities as Names } from '../../../../base/backend/common/push/securities';
import { assetRow } from '../../../../practice/common/base-info/accounts';
import {
  bondTable,
  isOption,
  isStock,
  optionTable,
  stockTable,
} from '../../../../practice/common/base-info/securities';
import { exchangeRateOf, hasBondInfo } from '../../../../practice/common/bonds/terms';
import { Securities } from '../../../../practice/common/securities';
import { seedProjects } from '../../../../practice/common/seed-projects';
import { type Practice, type PracticeOptions, startPractice } from '../../../../practice/node/practice';
import { connectApi } from '../../../../practice/node/test-api';
import { TradeRequestService } from '../../data/common/request-service';
import { type BaseInfo, TradeCacheStore } from '../../data/common/trade-cache-store';
import type { PageLine } from '../../data/node/page-line.testing';
import { createBondRules } from '../common/bond-registry';
import { declarationLimits } from '../common/declaration-limits';
import { OrderAdapter } from '../common/order-adapter';
import { createOrderRules } from '../common/registry';

// The practice firm, and windows on it as the terminal has them: a real line, the cache that its pushes fill, and all
// rules.

export type TestFirm = Awaited<ReturnType<typeof startFirm>>;

const HONG_KONG = '8';
/** Has its records when all accounts that tests use have theirs. */
const LAST = 1009;

/** How windows reach the firm. */
export interface Road {
  readonly practice?: Pick<PracticeOptions, 'clock' | 'securities'>;
  connect(practice: Practice, account: string | undefined, folder: string): Promise<Reached>;
  /** Whether the cache hears from it that the records are whole. */
  readonly tellsState?: boolean;
  /** Waits for what has to come. */
  until(check: () => void): Promise<void>;
}

export interface Reached extends Pick<Awaited<ReturnType<typeof connectApi>>, 'api' | 'user' | 'close'> {
  /** Has the records of the day come, and stay true. Answers who sees to that, where there is somebody. */
  load(cache: TradeCacheStore): ReturnType<PageLine['load']> | undefined;
  /** What pages hear besides, where somebody hears it. */
  readonly messages?: PageLine['messages'];
}

/** A line of its own, on which real time passes. The window goes by `clock`, which stands still. */
const bareLine = (clock: Clock): Road => ({
  async connect(practice, account) {
    const line = await connectApi(practice, account, clock);
    const names = { nameOf: () => '' } as unknown as Names;
    return {
      ...line,
      load(cache) {
        // The listener has to be in place before the request below goes out, or the first rows
        // could arrive with nobody to put them into the cache.
        line.onPush(
          ({ topic, data, sno }) => void cache.receive({ topic, data: completeRows(topic, data, names), sno }),
        );
        line.api.callPBBiz(PB_LBM.LOAD_INFO_SUB, { reportsno: toDataset(['projectid'], []) });
        return undefined;
      },
    };
  },
  until: (check) => vi.waitFor(check, 5000),
});

/** `projects`: two of each kind, unless a test needs more. Each window loads them all. */
export async function startFirm(clock: Clock, projects = 24, road = bareLine(clock)) {
  const folder = mkdtempSync(join(tmpdir(), 'orders-'));
  const practice = await startPractice({ ...road.practice, folder, projects });
  // Made from the same number of projects as the firm gets, so that the accounts a window knows
  // are those the firm has.
  const accounts = seedProjects(projects).map(assetRow);
  const all = new Securities(clock.now());
  // Keys look like '1:600010'. The code alone would not do, since markets may share one, and of
  // two rows with the same key the later one stays.
  const keyed = <T extends { market: string; stkcode: string }>(rows: readonly T[]) =>
    new Map(rows.map((row) => [`${row.market}:${row.stkcode}`, row]));
  // The securities take the steps of the real base data, from table to rows to records, so the
  // rules meet the same fields here as in the terminal.
  const contracts = optionTable(all.of(isOption));
  const options = keyed(
    recordsOf(OptionRecord, optionRows({ columns: contracts.keys, rows: contracts.rows as unknown[][] })),
  );
  const interests = bondTable(all.of(hasBondInfo));
  const bonds: Map<string, BondInfo> = keyed(
    recordsOf(BondInfo, bondRows({ columns: interests.keys, rows: interests.rows as unknown[][] })),
  );
  // Markets are compared as text: '0' and '1' lie below '2', and Hong Kong is let in by name. A
  // future of market 'F' stays out and is answered by `futures` below.
  const { keys, rows } = stockTable(
    all.of((security) => isStock(security) && (security.market < '2' || security.market === HONG_KONG)),
  );
  const securities: Map<string, Stock> = keyed(
    recordsOf(StockRecord, stockRows({ columns: keys, rows: rows as unknown[][] })),
  );

  async function open(account?: string, post = 'im', next: { person?: number } = {}) {
    const line = await road.connect(practice, account, folder);
    const stock = (market: string, code: string) => securities.get(`${market}:${code}`);
    const baseInfo: BaseInfo = {
      data: { asset: accounts, fund: [], hkExchangeRate: [{ buyrate: '0.9120', salerate: '0.9280' }] },
      stockOption: { get: (market, code) => options.get(`${market}:${code}`) },
      futures(market, code) {
        const contract = all.get(market, code);
        // The upper limit is ten percent above the close, so 4000 gives about 4400. For an unknown
        // contract the answer is undefined.
        return contract && { convertunit: contract.multiplier, maxrisevalue: contract.close * 1.1 };
      },
      ...{
        stock,
        getStockInfo: stock,
        bond: (market, code) => bonds.get(`${market}:${code}`),
        // Fixed, so that the outcome of a test does not hang on the hour at which it runs.
        isContinuousAuction: () => true,
        isOn: () => true,
      },
    };
    const cache = new TradeCacheStore(baseInfo);
    const notices: Notice[] = [];
    const userId = () => Number(line.user.PB_GPARAMS.g_userid);
    const requests = new TradeRequestService({
      ...{ clock, cache, api: line.api, userId, anyFlag: { bsflag: '@', market: '@' } },
      ...{ nextOperator: () => '', machine: () => ({ ip: '', mac: '' }), sendNotice: (notice) => notices.push(notice) },
    });
    const records = line.load(cache);
    // the holdings come behind the balances
    await road.until(() => expect(cache.holdingsIn(LAST)).not.toEqual([]));
    // On such a road nobody tells the cache that its records are whole, so it is told here. This
    // comes after the wait, as the records would otherwise count as complete while holdings are
    // still missing.
    if (!road.tellsState) cache.setRecordsState('complete');
    const parts = {
      clock,
      cache,
      requests,
      userId,
      posts: () => userPostsOf(post),
      isTrader: () => true,
      nextPerson: () => next.person,
    };
    // The adapter is built from the same parts as the rules, so both work on one cache and one
    // request service. Its algorithms are an empty object, so tests can't use them.
    const host = { ...parts, adapter: new OrderAdapter({ ...parts, algorithms: {} as never }) };
    const bond = createBondRules({
      ...host,
      ...{
        isFirst: () => true,
        today: () => formatDate('yyyyMMdd', new Date(clock.now())),
        isFreeAccountUser: () => false,
      },
      ...{ limits: declarationLimits(undefined), hasMinimumDeals: () => true },
      matchesOf: (instrkid: unknown) => cache.getMatchByInstrkid(instrkid),
      ...{
        // Worked out from the list of securities, which is why `loadExchangeRates` has nothing to
        // do.
        exchangeRate: (market: string, code: string) => {
          const one = all.get(market, code);
          return one && exchangeRateOf(one);
        },
        loadExchangeRates: async () => {},
        tradingInfo: async () => new Map(),
      },
      ...{ queryBuybackList: async () => [], queryTradePartner: async () => [] },
    });
    return { cache, requests, notices, line, records, rules: createOrderRules(host), bond, adapter: host.adapter };
  }

  return {
    ...{ practice, securities, options, open },
    /** What the exchange has of an instruction that was answered. */
    bookedBy(answer: { results?: unknown }, stkcode = '600000', market = '1') {
      // Reads the first row of the first result, so it needs an answer that was accepted and
      // carries an instruction number.
      const [[row]] = answer.results as [[TradeRow]];
      return practice.exchange.findInstr(Number(row['instrsno']), market, stkcode);
    },
    async stop() {
      // The firm has to be down before its folder goes, since it may still be using the files
      // there.
      await practice.stop();
      rmSync(folder, { recursive: true });
    },
  };
}
