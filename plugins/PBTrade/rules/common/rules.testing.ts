/*
 * Builds order rules over plain rows in memory, so that a test can say in a few arrays what
 * accounts, securities and holdings there are. The cache answers its lookups from these arrays,
 * the host carries the cache, and the rules are created from the host. An instruction ends in
 * `sent`, and its callback gets the answer of the world. Whatever a world brings for cache or host
 * is spread last and replaces the default of the same name.
 */
import {
  Asset,
  type Callback,
  type HoldingPart,
  type LbmAnswer,
  type Security,
  type TradeRow,
  textOf,
  userPostsOf,
} from '@ob/trade';
import { dealtHolding } from '../../data/common/record-helpers';
import type { RulesCache } from './order-form';
import type { RulesHost } from './order-rules-base';
import { createOrderRules } from './registry';

/** An account with what it has. It is active, and for shares unless the row says otherwise. */
export class TestAccount extends Asset {
  constructor(
    row: TradeRow,
    readonly detail: TradeRow = {},
  ) {
    super({ busiflag: '0', fundacctstatus: '0', ...row });
  }
}

export interface TestWorld {
  securities?: readonly Security[];
  accounts?: readonly Asset[];
  holdings?: readonly TradeRow[];
  cache?: Partial<RulesCache>;
  host?: Partial<RulesHost>;
  /** What the firm says to an instruction. */
  answer?(params: TradeRow): LbmAnswer;
}

/** Noon of 10 June 2026. */
const TODAY = new Date(2026, 5, 10, 12).getTime();

/** Rules over a few records. What they send is written down. */
export function testRules({ securities = [], accounts = [], holdings = [], ...world }: TestWorld) {
  // The id is compared strictly: a holding of 7 isn't found under '7', though `asset` compares
  // both as text.
  const held = (id: unknown, market: string, code: string) =>
    holdings.filter((row) => row['projectid'] === id && row['market'] === market && row['stkcode'] === code);
  const cache = {
    stock: (market: string, code: string) => securities.find((one) => one.market === market && one.stkcode === code),
    asset: (id: unknown) => accounts.find(({ projectid }) => textOf(projectid) === textOf(id)),
    getAsset: () => accounts,
    holdingsOf: held,
    holding: (id: unknown, market: string, code: string, part?: HoldingPart) =>
      dealtHolding(held(id, market, code), part),
    holdingsIn: (id: unknown) => holdings.filter((row) => row['projectid'] === id),
    ...{ getInstr: () => new Map(), placedInstrs: () => [] },
    getStkhold: () => new Map(holdings.map((row, index) => [`${index}`, row])),
    getStockOption: () => undefined,
    getOptionMarginRate: () => 1.25,
    getAgreementResignList: () => [],
    getHKExchangeRate: () => ({ buy: 0.9, sale: 0.95, mid: 0.925 }),
    isRegistration: () => true,
    quote: () => undefined,
    ...world.cache,
  } as unknown as RulesCache;
  const sent: TradeRow[] = [];
  // The callback runs before the call returns, and by then the row is in `sent`. Without an
  // `answer`, or when that gives nothing, errcode is 0.
  const instrOrderMulti = (params: TradeRow, callback: Callback) => {
    sent.push(params);
    callback(null, world.answer?.(params) ?? { errcode: 0 });
  };
  // A cache in `world.host` reaches the rules, while the `cache` returned below stays the one
  // built above.
  const host: RulesHost = {
    ...{ cache, requests: { instrOrderMulti } as never, adapter: {} as never },
    ...{ userId: () => 7, posts: () => userPostsOf('im'), isTrader: () => false, clock: { now: () => TODAY } },
    ...world.host,
  };
  return { rules: createOrderRules(host), cache, sent, host };
}
