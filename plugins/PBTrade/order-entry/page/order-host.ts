import { CacheStore, host, vaildNextFlow, WorkflowStore } from '@ob/renderer';
import { marketType, type Stock, systemClock } from '@ob/trade';
import { targetOrders } from '../../confirm-popups/page/send-order';
import { followOrAsk } from '../../data/page/follow-or-ask';
import { tradeCacheStore } from '../../data/page/trade-data';
import { algorithmRefusal } from '../../disclosures/page/algo-auth-check';
import type { AlgoSelection } from '../../rules/common/order-form';
import type { OrderRulesBase } from '../../rules/common/order-rules-base';
import { getSDK } from '../../rules/common/order-sdk';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import type { AccountSelection, SendOrder } from '../common/contracts';
import type { ChosenSecurity, OrderBusiness } from '../common/order-business';
import type { OrderModel } from '../common/order-model';
import type { OrderHost } from '../common/order-price';

// What the order forms of this window stand on.

/** `settings` names the place where the choices of such forms are kept, for each user of the machine his own. */
export function createOrderHost(
  accounts: AccountSelection,
  send: SendOrder,
  settings: string,
  algorithm?: AlgoSelection,
): OrderHost {
  return {
    ...{ clock: systemClock, cache: tradeCacheStore, rules: orderRulesRegistry, accounts, send, algorithm },
    // all algorithms are offered, whatever the accounts may use
    ...(algorithm && { algorithmRefusal }),
    // the trade cache gets each quote first: rules read it there, and others hear of it
    watchQuote: followOrAsk,
    search: searchSecurities,
    settings: host.configs.getInstance(settings, true),
    vaildNextFlow: (projectids, bsflag, market, rows) =>
      vaildNextFlow(rows ?? projectids.map((projectid) => ({ projectid })), bsflag, market),
    placedSince: () => targetOrders.placedSince(),
    mayUseAnyPrice: (projectids, bsflag, market) => WorkflowStore.vaildIsTraderNode(projectids, bsflag, market),
  };
}

/** Whose rules the order of a form for any security follows. */
export function rulesOf({ security, stock, bsflag, funds }: OrderModel): OrderRulesBase {
  const { market = '', stktype = '' } = stock ?? {};
  const projectid = funds[0]?.asset.projectid;
  const order = { market, stktype, stkBlock: security?.['stkblock' as never], bsflag, projectid };
  return getSDK(orderRulesRegistry, tradeCacheStore, order)?.sdk ?? orderRulesRegistry.instr.common;
}

const listed = 50;
/** A whole code has six digits, in Hong Kong five. */
const marketsOf: Readonly<Record<number, readonly string[]>> = {
  5: [marketType.ggt, marketType.szgt],
  6: [marketType.sh, marketType.sz, marketType.NT],
};

/** Users who load no securities at the login have those that they came across. A whole code is asked for. */
export function searchSecurities(
  text: string,
  { admits }: Pick<OrderBusiness, 'admits'>,
): readonly ChosenSecurity[] | Promise<readonly ChosenSecurity[]> {
  const found = CacheStore.searchStocks(text, { limit: listed, filter: admits });
  const markets = /^\d+$/.test(text) ? marketsOf[text.length] : undefined;
  if (found.length || !markets) return found;
  const asked = CacheStore.getStocksAsync(markets.map((market) => ({ market, stkcode: text })));
  return asked.then((stocks) => stocks.filter((stock) => stock !== undefined && admits(stock)) as Stock[]);
}
