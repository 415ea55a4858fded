/*
 * Connects the hedge form's logic to this window's data, requests and services. createHedge builds
 * one HedgeOrder for a mode from an ordinary order host plus what a hedge needs besides:
 * constituents, quotes, accounts, contract search and sending. hedgeOrders keeps the store of
 * these per user and disposes it when that user's turn is over, so panels and previews that call
 * it share the same forms.
 */
import { User, vaildNextFlow } from '@ob/renderer';
import {
  ALL_BSFLAG,
  ALL_MARKET,
  accountOption,
  canTrade,
  isFrozen,
  marketFt,
  PB_LBM,
  systemClock,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { Asset } from '../../data/common/account';
import { onDay } from '../../data/page/day-lists';
import { followOrAsk } from '../../data/page/follow-or-ask';
import { ask, tradeCacheStore } from '../../data/page/trade-data';
import { tradeRequestService } from '../../data/page/trade-requests';
import { tradedAccounts } from '../../data/page/traded-accounts';
import { perUser } from '../../data/page/user';
import { searchFutures } from '../../futures/page/search-futures';
import { createOrderHost } from '../../order-entry/page/order-host';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { HedgeOrder } from '../common/hedge-order';
import { HedgeOrderStore } from '../common/hedge-store';
import { sendHedge } from './hedge-send';
import { explainHedge } from './hedge-trial';

// The hedges that this window fills in. One of each mode, whatever shows them.

const nobody = { accounts: [], onChange: () => ({ dispose() {} }), untick() {} };

/**
 * The constituents of an ETF or of a basket; any kind but 'etf' is looked up as an index. A basket
 * query that fails throws, so it can't pass for an empty basket.
 */
async function membersOf(kind: string, code: { market: string; stkcode: string; data: object }): Promise<TradeRow[]> {
  if (kind === 'etf') return tradeRequestService.queryETFDetail(code);
  const { errcode, errmsg, data } = await ask(PB_LBM.QUERY_INDEX_DETAIL_INFO_SIMPLE, { indexid: code.stkcode });
  if (errcode) throw new Error(`篮子成分加载失败：${errmsg}`);
  return data;
}

function createHedge(mode: string): HedgeOrder {
  // These three are taken out of the ordinary host because the hedge supplies its own below, for
  // two accounts instead of one. The underscored names are just there to leave them out of
  // `order`.
  const {
    accounts: _,
    send: _own,
    vaildNextFlow: _both,
    ...order
  } = createOrderHost(nobody, () => Promise.resolve([]), 'hedge');
  return new HedgeOrder(mode, {
    order,
    stocks: {
      ...{ clock: systemClock, cache: tradeCacheStore, rules: orderRulesRegistry.minstr, membersOf },
      onDay,
      loadQuotes: (stocks) => tradeRequestService.queryQuote(stocks),
      watchQuote: followOrAsk,
    },
    cache: tradeCacheStore,
    accounts(busiflag) {
      const who = { isAgency: User.isFreeAccoutUser() };
      // An account must be of the asked business kind, open to trading for this user, and not
      // frozen.
      const isFit = (asset: Asset) => asset.busiflag === busiflag && canTrade(asset, who) && !isFrozen(asset);
      return tradedAccounts().filter(isFit).map(accountOption);
    },
    // Contracts of other futures markets than CFFX are not offered.
    searchContracts: (text) => searchFutures(text, ({ market }) => market === marketFt.CFFX),
    // Ids are compared as text, so a number matches the same digits in a string. An account in no
    // group gives undefined.
    serverGroup: (projectid) =>
      User.VELTA_SERVER_GROUP.find((group) => textOf(group.projectid) === textOf(projectid))?.servergroup,
    vaildNextFlow: (projectids) =>
      vaildNextFlow(
        projectids.map((projectid) => ({ projectid })),
        ALL_BSFLAG,
        ALL_MARKET,
      ),
    ...{ send: sendHedge, explain: explainHedge },
  });
}

export const hedgeOrders = perUser(
  () => new HedgeOrderStore(createHedge),
  (left) => left.dispose(),
);
