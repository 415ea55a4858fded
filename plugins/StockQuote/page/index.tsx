// Quotes: a security's charts and the whole market, which open over whatever the user is doing.
import { AppDispatcher, Events, host } from '@ob/renderer';
import { isRecord, processLog, type QuotedStock, textOf } from '@ob/trade';
import type { ComponentType } from 'react';
import { lookedAt } from '../lists/page/recent-stocks';
import { shanghai } from '../market/common/indices';
import { MarketPage, MyStockPage } from '../market/page/market-page';
import { offerIndexFigures } from '../market/page/status-line';
import { offerPanels } from './panels';

offerPanels();
offerIndexFigures();
host.pluginStore.register({ id: 'PBTrade:LEVEL2', title: '行情' }, MarketPage);
host.pluginStore.register({ id: 'StockQuote:MyStockPage', title: '自选' }, MyStockPage);

/** The last one that was looked at: an indicator that is asked for is shown of it, unless somebody says of which. */
let stock: QuotedStock = shanghai;

/**
 * The views are imported when they are first asked for, which keeps their code out of the plugin's
 * start. Later calls get the same module again.
 */
const detail = () => import('../detail/page/stock-detail').then(({ StockDetail }) => StockDetail);
const market = () => import('../market/page/market-view').then(({ MarketView }) => MarketView);

// Registered under the plugin's ownership, so that the listener goes when the plugin's things are
// disposed of.
host.pluginStore.ownedBy('StockQuote').add(
  AppDispatcher.register(({ action }) => {
    const { type, label, zbtype } = action;
    if (type === 'StockQuote:OPEN_STOCK_DETAIL_LAYER') {
      // Remembered before the view is loaded, so an indicator asked for next is shown of this
      // security even while the import is still running.
      stock = stockOf(action);
      lookedAt(stock);
      show(detail, stock);
    } else if (type === 'StockQuote:OPEN_STOCK_KLINE_ZB') {
      // A security named in the action also becomes the remembered one; without it the last one
      // stays, at the start `shanghai`. Unlike the branch above, this one does not call
      // `lookedAt`.
      if (isRecord(action['stock'])) stock = stockOf(action['stock']);
      show(detail, { ...stock, indicator: { label: textOf(label), type: Number(zbtype) } });
    } else if (type === 'StockQuote:OPEN_MARKET_LAYER') show(market);
  }),
);

const stockOf = ({ market, code, name }: Readonly<Record<string, unknown>>): QuotedStock => {
  return { market: textOf(market), code: textOf(code), name: textOf(name) };
};

/**
 * The layer appears only after the import has resolved, with the props as they were at the call: a
 * later change of `stock` assigns a new object and does not touch them. If the import fails, the
 * error is logged and no layer is shown.
 */
function show<Props>(load: () => Promise<ComponentType<Props>>, props: object = {}): void {
  load().then(
    (component) => AppDispatcher.handleViewAction({ type: Events.ShowExtraLayer, component, props }),
    (error: unknown) => processLog.error('[StockQuote] the layer does not load:', error),
  );
}
