import { host, StockRealtime } from '@ob/renderer';
import { quoteSubKeys } from '@ob/trade';
import { Level1SubscriptionManager } from '../common/level1-subscription-manager';

/** Offers live quotes to the window. Once, by the plugin's root. */
export function startQuotes(): Level1SubscriptionManager {
  const level1 = new Level1SubscriptionManager(() => new StockRealtime());
  host.pluginStore.register({ id: quoteSubKeys.l1QuoteSubKey }, { getInstance: () => level1 });
  return level1;
}
