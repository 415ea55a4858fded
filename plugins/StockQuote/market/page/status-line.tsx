/*
 * Shows short live quotes in two places: the figures of two indices in the window's status line,
 * and a row of securities that open their details on a click. Both draw each quote with `Watched`.
 * The status line figures get a React root of their own, made by `offerIndexFigures`;
 * `StockWatcher` is an ordinary component for others to place.
 */
import { AppDispatcher, Events, host, isWatchingQuotes, useActions } from '@ob/renderer';
import { openStockDetail, type QuotedStock } from '@ob/trade';
import { classes, priceLook } from '@ob/ui';
import { useState } from 'react';
import { createRoot } from 'react-dom/client';
import { useOwnStocks } from '../../own/page/own-stocks';
import { signed } from '../../side/common/signed';
import { useQuote } from '../../side/page/use-quote';
import { indices, shanghai, shenzhen } from '../common/indices';
import './status-line.css';

/**
 * Until a quote arrives the price is `--` and the percentage stays blank; the zeros passed to
 * `priceLook` only stand in for missing values. After a failure the reason is in the tooltip.
 */
function Watched({ stock, caption }: { stock: QuotedStock; caption: string }) {
  const { quote, failure } = useQuote(stock.market, stock.code);
  const { now, closeprice, risepercent } = quote ?? {};
  return (
    <span className={classes('watched', failure && 'old')} title={failure && `行情中断：${failure}`}>
      {caption} <b>{now?.display ?? '--'}</b>{' '}
      <b className={priceLook(now?.value ?? 0, closeprice?.value ?? 0)}>{risepercent && signed(risepercent)}</b>
    </span>
  );
}

/** How both exchanges stand. Leads to the whole market. */
function IndexFigures() {
  const [isWatching, setWatching] = useState(isWatchingQuotes);
  // The first value is read on mount; from then on only this action changes it. While it is off,
  // no `Watched` is mounted, so none of them asks for quotes.
  useActions(({ type, isWatchQuote }) => {
    if (type === Events.SetWatchQuote) setWatching(Boolean(isWatchQuote));
  });
  if (!isWatching) return null;
  return (
    <button
      type="button"
      className="bare index-figures"
      title="查看大盘行情"
      onClick={() => AppDispatcher.handlePluginAction({ type: 'StockQuote:OPEN_MARKET_LAYER' })}
    >
      <Watched stock={shanghai} caption="沪" />
      <Watched stock={shenzhen} caption="深" />
    </button>
  );
}

/** In the place that the window's status line keeps for them. */
export function offerIndexFigures(): void {
  // A window without this element gets no figures, and nothing is registered for it.
  const place = document.getElementById('index-figures');
  if (!place) return;
  const root = createRoot(place);
  root.render(<IndexFigures />);
  // This root hangs outside any other React tree, so nothing else would unmount it; the plugin's
  // store disposes of it together with what else the plugin owns.
  host.pluginStore.ownedBy('StockQuote').add({ dispose: () => root.unmount() });
}

/** There is no room for more. */
const IN_SIGHT = 12;

/** The first of the user's own securities in one line; without any, the indices. */
export function StockWatcher() {
  // With 15 own securities the first 12 are shown. No list at all and an empty list both come out
  // as length 0, which brings the indices instead.
  const own = (useOwnStocks() ?? []).slice(0, IN_SIGHT);
  return (
    <div className="stock-watcher">
      {(own.length ? own : indices).map((stock) => (
        <button
          key={`${stock.market}:${stock.code}`}
          type="button"
          className="bare"
          onClick={() => openStockDetail(stock)}
        >
          <Watched stock={stock} caption={stock.name} />
        </button>
      ))}
    </div>
  );
}
