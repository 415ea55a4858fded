/*
 * Shows one security over the whole window and holds what outlasts a change of chart: the kind,
 * the period of the bars, the indicators and the width. The keys that change the chart lead to
 * show, which sets the kind and remembers it if it is one of bars. An indicator that is passed in
 * is taken up during rendering. StockView fetches the quote once and shares it between head and
 * side.
 */
import type { IndicatorKey } from '@ob/charts';
import { CacheStore, host } from '@ob/renderer';
import { marketToOutMarket, openStockDetail, textOf } from '@ob/trade';
import { Empty } from '@ob/ui';
import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { isSameIndex } from '../../indicators/common/saved';
import { getShown, saveShown } from '../../indicators/page/preferences';
import { shanghai, shenzhen } from '../../market/common/indices';
import { useQuoteKeys } from '../../own/page/quote-keys';
import { StockSide } from '../../side/page/stock-side';
import { useQuote } from '../../side/page/use-quote';
import { type ChartKind, firstKind, isIntraday, nextPeriod } from '../common/chart-kinds';
import { StockChart, type StockChartProps } from './stock-chart';
import { StockHead } from './stock-head';
import './stock-detail.css';

export interface StockDetailProps {
  market: string;
  code: string;
  name: string;
  /** Is to be seen. */
  indicator?: IndicatorKey;
  close(): void;
}

/** One security over the window: its charts, and beside them its best prices and latest trades. */
export function StockDetail({ market, code, name, indicator, close }: StockDetailProps) {
  // Worked out on mounting only, so neither a changed preference nor the opening of the market
  // takes the user away from the chart he is looking at.
  const [kind, setKind] = useState(() => firstKind(host.prefs.getPref('stockquote'), isTrading(market)));
  /** The period to come back to. */
  const [bars, setBars] = useState<ChartKind>(isIntraday(kind) ? 'day' : kind);
  const [indexes, setIndexes] = useState<readonly IndicatorKey[]>(getShown);
  const [isWide, setWide] = useState(false);
  const [known, setKnown] = useState<{ indicator?: IndicatorKey | undefined; turn: number }>({ turn: 0 });
  const root = useRef<HTMLDivElement>(null);
  // The handler for Tab and Enter takes only events on the root itself, so the focus has to begin
  // there.
  useEffect(() => root.current?.focus(), []);

  // State is set while rendering, and React renders again at once; known then equals the
  // indicator, which ends it. The comparison is by identity: an equal object that was newly built
  // counts as another one, raises turn and mounts the view anew.
  if (indicator !== known.indicator) {
    setKnown({ indicator, turn: known.turn + 1 });
    if (indicator) {
      setKind(bars);
      // An indicator that is on already moves to the end instead of being there twice. Nothing is
      // saved here, unlike in changeIndexes.
      setIndexes([...indexes.filter((one) => !isSameIndex(one, indicator)), indicator]);
    }
  }
  const show = (next: ChartKind) => {
    setKind(next);
    if (!isIntraday(next)) setBars(next);
  };
  const changeIndexes = (chosen: readonly IndicatorKey[]) => {
    setIndexes(chosen);
    saveShown(chosen);
  };
  // With bars at 'week', both 'time' and 'multi' lead to 'week', and from there the way back is to
  // 'time'.
  const switchKind = () => show(isIntraday(kind) ? bars : 'time');
  const keys = host.prefs.getPref('shortcuts');
  const keyOf = (action: string) => textOf(keys[action]);
  useQuoteKeys({
    [keyOf('back')]: close,
    [keyOf('index_switch1')]: switchKind,
    [keyOf('kline_switch_span')]: () => show(nextPeriod(kind)),
    [keyOf('zoom_cell')]: () => setWide(!isWide),
    [keyOf('sh_stock')]: () => openStockDetail(shanghai),
    [keyOf('sz_stock')]: () => openStockDetail(shenzhen),
  });
  /** On a button these keys are the button's. */
  const press = (event: KeyboardEvent) => {
    const { key, target, currentTarget, repeat, shiftKey } = event;
    const isSpan = key === 'Tab' && isIntraday(kind);
    if (target !== currentTarget || shiftKey || !(isSpan || key === 'Enter')) return;
    event.preventDefault();
    // A key held down switches only once. The default is prevented before this, or a repeated Tab
    // would carry the focus away.
    if (repeat) return;
    if (isSpan) show(kind === 'time' ? 'multi' : 'time');
    else switchKind();
  };
  return (
    <div ref={root} className="stock-detail" tabIndex={-1} onKeyDown={press}>
      <StockView
        // nothing of another security stays
        key={`${market}:${code}:${known.turn}`}
        {...{ stock: { market, code, name }, kind, indexes, isWide, close }}
        onKind={show}
        onIndexes={changeIndexes}
      />
    </div>
  );
}

interface StockViewProps extends StockChartProps {
  isWide: boolean;
  close(): void;
}

function StockView({ isWide, close, ...chart }: StockViewProps) {
  const { stock, kind } = chart;
  const quoted = useQuote(stock.market, stock.code);
  return (
    <>
      <StockHead {...{ ...stock, quoted, close }} />
      {quoted.failure && !quoted.quote ? (
        <Empty title="没有行情" hint={quoted.failure} />
      ) : (
        <div className="stock-parts">
          <StockChart {...chart} />
          {!isWide && <StockSide {...{ ...stock, quoted }} hasChart={!isIntraday(kind)} />}
        </div>
      )}
    </>
  );
}

/**
 * Decides which first chart applies. A market that the table doesn't know is judged by the hours
 * of Shanghai.
 */
function isTrading(market: string): boolean {
  const { sh } = marketToOutMarket;
  return CacheStore.isContinuousAuction(marketToOutMarket[market as keyof typeof marketToOutMarket] ?? sh);
}
