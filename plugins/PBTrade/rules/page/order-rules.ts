/*
 * Joins the order rules to this page's stores and services and exports what comes of it. One host
 * object carries the clock, the record cache, the requests and a set of lookups. The order adapter
 * is made from it first, and the registry then gets the same host with that adapter added. Bond
 * rules need more, such as exchange rates, buyback lists and trade partners, so their host is
 * widened once again. User, posts and system parameters are read through functions, at the moment
 * a rule asks.
 */
import { env } from '@ob/common';
import { CacheStore, firmClock, firmToday, quoteLine, systemDict, User, WorkflowStore } from '@ob/renderer';
import { answerRows, flagAndMarketOf, PB_LBM, SYS_PARAMS, type TradeRow } from '@ob/trade';
import { ask, exchangeRates, priceUnits, tradeCacheStore } from '../../data/page/trade-data';
import { algoManager, tradeRequestService } from '../../data/page/trade-requests';
import { algoAuthFault } from '../../disclosures/page/algo-auth-check';
import { algorithmChecks } from '../common/algorithm-checks';
import { createBondRules } from '../common/bond-registry';
import { TransmissionQuery } from '../common/counter-queries';
import { declarationLimits } from '../common/declaration-limits';
import { OptionBoards } from '../common/option-boards';
import { OrderAdapter } from '../common/order-adapter';
import { createOrderRules } from '../common/registry';

const host = {
  clock: firmClock,
  cache: tradeCacheStore,
  requests: tradeRequestService,
  algorithms: algoManager,
  // The workflow takes a list of accounts, so the one account goes in as a list of one.
  isTrader: (projectid: unknown, bsflag: string, market: string) =>
    WorkflowStore.vaildIsTraderNode([projectid], bsflag, market),
  // A type that the dictionary doesn't know gives empty text, never undefined.
  algorithmName: (algoType: string) => systemDict.QXAlgo_type[algoType] ?? '',
  algorithmAuth: (projectid: unknown, algoType: string) => algoAuthFault({ projectid }, algoType),
  algorithmProviders: () => systemDict.algo_service_providers.raws,
  nextPerson(instr: TradeRow) {
    const [bsflag, market] = flagAndMarketOf(instr);
    return WorkflowStore.getNextId(instr['projectid'], bsflag, market, false, instr['directoperid']);
  },
  userId: () => User.PB_GPARAMS.g_userid,
  posts: () => User.posts(),
};

/** Answers what others have placed. */
export const orderAdapter = new OrderAdapter(host);
/**
 * A copy, since the adapter itself is built from the plain host and can't be part of it
 * beforehand.
 */
const orderHost = { ...host, adapter: orderAdapter };
/**
 * `bond` stands after the spread, so it would win over an entry of the same name in there.
 */
export const orderRulesRegistry = {
  ...createOrderRules(orderHost),
  /** Declarations have ranges of their own where NOVRA_BOND_LIMITS says so. */
  bond: createBondRules({
    ...orderHost,
    isFirst: (projectid, bsflag, market) => WorkflowStore.vaildIsFirst([projectid], bsflag, market),
    today: firmToday,
    isFreeAccountUser: () => User.isFreeAccoutUser(),
    limits: declarationLimits(env['NOVRA_BOND_LIMITS']),
    exchangeRate: (market, stkcode) => exchangeRates.get(market, stkcode),
    loadExchangeRates: () => exchangeRates.queryExchrateFromServer(),
    // Nothing is kept here: each call goes through `ask` again.
    queryBuybackList: async () => answerRows(await ask(PB_LBM.QUERY_BUYBACK_LIST)),
    queryTradePartner: async () => answerRows(await ask(PB_LBM.QUERY_TRADE_PARTNER)),
    tradingInfo: (market, codes, tradingtype) => priceUnits.getBondTradeInfo(market, codes, tradingtype),
    matchesOf: (instrkid) => tradeCacheStore.getMatchByInstrkid(instrkid),
    // Only the text '1' switches the rule on. A parameter that is missing counts as off.
    hasMinimumDeals: () => CacheStore.sysParamValue(SYS_PARAMS.SZBOND_THIRD_RULE) === '1',
  }),
};

/** Whether an algorithm or a chase trades a security. */
export const algorithms = algorithmChecks(host.algorithmName);

export const optionBoards = new OptionBoards(() => quoteLine);

export const counterQueries = new TransmissionQuery({
  cache: tradeCacheStore,
  // Called on its service, so that `this` stays what the method needs. The bare method would come
  // without it.
  commonRquest: (...asked) => tradeRequestService.commonRquest(...asked),
});
