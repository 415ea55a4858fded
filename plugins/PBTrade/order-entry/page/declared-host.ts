/*
 * Connects the forms for agreed trades to this window's clock, cache, rules, quotes, search and
 * workflow checks. The forms reach these services through `declaredHost`; `canAnswer` separately
 * tells which accounts may respond to a declaration.
 */
import { User, vaildNextFlow, WorkflowStore } from '@ob/renderer';
import { type Account, accountBusiFlag, canTrade, systemClock } from '@ob/trade';
import { askToDeclare } from '../../confirm-popups/page/declared-question';
import { orderHost } from '../../confirm-popups/page/send-order';
import { quoteWatch, tradeCacheStore } from '../../data/page/trade-data';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import type { DeclaredHost } from '../common/declared-order';
import { searchSecurities } from './order-host';

/** What forms for agreed trades stand on in this window. */
export const declaredHost: DeclaredHost = {
  ...{ clock: systemClock, cache: tradeCacheStore, rules: orderRulesRegistry, ask: askToDeclare },
  // `day` is looked up at the moment of the call, and `orderHost` must have one by then.
  day: () => orderHost.day!(),
  watchQuote: (stock, onQuote, onFault) => quoteWatch.follow(stock, onQuote, onFault),
  search: (text, admits) => searchSecurities(text, { admits }),
  isTrader: (projectid, bsflag, market) => WorkflowStore.vaildIsTraderNode([projectid], bsflag, market),
  // The name inside the arrow is the imported function, not this property, so it doesn't call
  // itself. The import takes rows, hence each id is wrapped in an object.
  vaildNextFlow: (projectids, bsflag, market) =>
    vaildNextFlow(
      projectids.map((projectid) => ({ projectid })),
      bsflag,
      market,
    ),
};

/** Whether the user can answer with it what others declare. */
export const canAnswer = (account: Account): boolean =>
  account.busiflag === accountBusiFlag.stock && canTrade(account as never, { isAgency: User.isFreeAccoutUser() });
