// Quotes: a security's charts, which open over whatever the user is doing.
import { AppDispatcher, Events, host } from '@ob/renderer';
import { processLog, type QuotedStock, textOf } from '@ob/trade';
import { StockTickFive } from '../side/page/stock-tick-five';

host.pluginStore.register({ id: 'StockQuote:StockTickFive', title: '五档盘口' }, StockTickFive);

/** The last one that was looked at: an indicator that is asked for is shown of it. */
let stock: QuotedStock = { market: 'sh', code: '000001', name: '上证指数' };

host.pluginStore.ownedBy('StockQuote').add(
  AppDispatcher.register(({ action }) => {
    const { type, label, zbtype } = action;
    if (type === 'StockQuote:OPEN_STOCK_DETAIL_LAYER') {
      stock = { market: textOf(action['market']), code: textOf(action['code']), name: textOf(action['name']) };
      show();
    } else if (type === 'StockQuote:OPEN_STOCK_KLINE_ZB') {
      show({ indicator: { label: textOf(label), type: Number(zbtype) } });
    }
  }),
);

function show(more?: object): void {
  import('../detail/page/stock-detail').then(
    ({ StockDetail: component }) =>
      AppDispatcher.handleViewAction({ type: Events.ShowExtraLayer, component, props: { ...stock, ...more } }),
    (error: unknown) => processLog.error('[StockQuote] the detail layer does not load:', error),
  );
}
