import { host, StockRealtime } from '@ob/renderer';
import { quoteSubKeys } from '@ob/trade';
import { Level1Quotes } from '../common/level1-quotes';

/** Offers live quotes to the window. Once, by the plugin's root. */
export function startQuotes(): Level1Quotes {
  const level1 = new Level1Quotes(() => new StockRealtime());
  host.pluginStore.register({ id: quoteSubKeys.l1QuoteSubKey }, { getInstance: () => level1 });
  return level1;
}
