import { CacheStore, host, QuoteSub, WorkflowStore } from '@ob/renderer';
import {
  type Disposable,
  isAGpStkType,
  isBuyBackStkType,
  isReitsStkType,
  type QuoteRecord,
  type Security,
  systemClock,
  textOf,
  toDisposable,
} from '@ob/trade';
import { tradeCacheStore } from '../../data/page/trade-data';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import type { AccountSelection, SendOrder } from '../common/contracts';
import type { ChosenSecurity, OrderBusiness } from '../common/order-business';
import type { OrderHost } from '../common/order-model';
import { type OrderQuote, orderQuoteOf } from '../common/order-quote';

// What the order forms of this window stand on.

/** `settings` names the place where the choices of such forms are kept. */
export function createOrderHost(accounts: AccountSelection, send: SendOrder, settings: string): OrderHost {
  return {
    ...{ clock: systemClock, cache: tradeCacheStore, rules: orderRulesRegistry, accounts, send, watchQuote },
    search: searchSecurities,
    settings: host.configs.getInstance(settings),
    mayUseAnyPrice: (projectids, bsflag, market) => WorkflowStore.vaildIsTraderNode(projectids, bsflag, market),
  };
}

/** The trade cache gets each quote first: rules read it there, and others hear of it. */
function watchQuote(
  { market, stkcode: code }: ChosenSecurity,
  onQuote: (quote: OrderQuote) => void,
  onFault: (fault: string) => void,
): Disposable {
  let hasLeft = false;
  const subscribing = QuoteSub.sub(
    { market, code, type: 'order' },
    ({ data }) => {
      if (hasLeft) return;
      const quote = orderQuoteOf(data as QuoteRecord, market, code);
      tradeCacheStore.updateStock(market, code, quote);
      onQuote(quote);
    },
    ({ errno, errmsg }) => !hasLeft && onFault(Number(errno) ? textOf(errmsg) || '行情中断' : ''),
  );
  void subscribing.then(({ subId }) => {
    if (!subId && !hasLeft) onFault('没有行情');
  });
  return toDisposable(() => {
    hasLeft = true;
    void subscribing.then(({ subId }) => subId && QuoteSub.unsub(subId));
  });
}

const listed = 50;

function searchSecurities(text: string, { admits = isStock }: OrderBusiness): readonly ChosenSecurity[] {
  return CacheStore.searchStocks(text, { limit: listed, filter: admits });
}

/** Shares, what trades like them, and repos. Funds and bonds have forms of their own. */
function isStock(security: Security): boolean {
  const { stktype, market } = security;
  return isAGpStkType(stktype, market) || isBuyBackStkType(stktype) || isReitsStkType(stktype) || security.isCDR();
}
