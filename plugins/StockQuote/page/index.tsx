// Quotes: a security's charts, which open over whatever the user is doing.
import { AppDispatcher, Events, host } from '@ob/renderer';
import { processLog } from '@ob/trade';

host.pluginStore.ownedBy('StockQuote').add(
  AppDispatcher.register(({ action }) => {
    if (action.type !== 'StockQuote:OPEN_STOCK_DETAIL_LAYER') return;
    const { market, code, name } = action;
    import('../detail/page/stock-detail').then(
      ({ StockDetail: component }) =>
        AppDispatcher.handleViewAction({ type: Events.ShowExtraLayer, component, props: { market, code, name } }),
      (error: unknown) => processLog.error('[StockQuote] the detail layer does not load:', error),
    );
  }),
);
