import { useEffect, useRef } from 'react';
import type { QuoteRecord } from '../../backend/common/quote/quote-record';
import { useShortcuts } from '../../core/page/use-shortcuts';
import { StockRealtime } from '../../renderer/page/market';
import type { TimeStyle } from '../common/intraday-data';
import type { OverlayStock } from '../common/kline-data';
import { inUnits, type TimeSeriesPoint, timePart } from '../common/records';
import { ChartFrame, useChart } from './chart-frame';
import { type IntradayHost, removeOverlay, setupChart } from './controller';
import { CrossBox, type Figure } from './cross-box';
import { userLines } from './drawing/kept-lines';

export interface IntradayPanelProps {
  market: string;
  code: string;
  name: string;
  /** "multi": five days; "little": the small one. */
  type?: string;
  isSmall?: boolean;
  timestyle?: TimeStyle;
  overlays?: readonly OverlayStock[];
  /** Further functions of the chart's host: `delOverlay`, `onData` … */
  callbacks?: Partial<IntradayHost>;
  /** The chart is there. Its host has all that belongs to it. */
  onReady?: (host: IntradayHost) => void;
}

/** An intraday chart that keeps itself up to date, with the day's limits and reach from the live quote. */
export function IntradayPanel(props: IntradayPanelProps) {
  const { market, code, name, type = '', isSmall = false, timestyle = 1 } = props;
  const isLittle = isSmall || type === 'little';
  /** The latest one of this security. */
  const quote = useRef<QuoteRecord>(undefined);
  const shown = useChart<IntradayHost>({
    ...{ market, code, kind: `${type} ${isSmall} ${timestyle}`, callbacks: props.callbacks },
    create(own, ct) {
      const { overlays = [], onReady } = props;
      own.delOverlay ??= (stock) => removeOverlay(own, stock);
      setupChart(own, ct, {
        ...{ type, market, code, name, isSmall: isLittle, timestyle, overlayStock: overlays },
        drawlines: userLines(),
      });
      // outside of trading no other one comes
      if (quote.current) takeQuote(own, quote.current, type);
      onReady?.(own);
    },
  });
  const { cross } = shown;
  const chart = () => shown.host.current?.chart;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the chart is whichever is there
  useEffect(() => {
    const live = new StockRealtime();
    live.onUpdate((heard) => {
      if (Array.isArray(heard)) return;
      const [day, before] = [dayOf(heard), dayOf(quote.current)];
      quote.current = heard;
      // it has begun while the chart was seen
      if (before && day > before) chart()?.beginDay(day);
      takeQuote(shown.host.current, heard, type);
    });
    live.set(market, code);
    return () => {
      quote.current = undefined;
      live.dispose();
    };
  }, [market, code, type]);
  // a small one stands beside what the keys are for
  useShortcuts(
    isLittle
      ? {}
      : {
          left: () => chart()?.crossMoveLeft(),
          right: () => chart()?.crossMoveRight(),
          up: () => chart()?.onKeyDownUp(),
          down: () => chart()?.onKeyDownDown(),
        },
  );
  return (
    <ChartFrame chart={shown}>
      {cross && !isLittle && (
        <CrossBox
          x={cross.x}
          padding={chart()!.cfg.padding}
          rows={figuresOf(cross as unknown as TimeSeriesPoint, chart()?.model.accuracy ?? 2)}
        />
      )}
    </ChartFrame>
  );
}

function takeQuote(host: IntradayHost | undefined, quote: QuoteRecord, type: string): void {
  const { closeprice, maxrisevalue, maxdownvalue, high, low, openprice } = quote;
  host?.chart?.setpclose(closeprice.value, maxrisevalue ?? 0, maxdownvalue ?? 0);
  if (type !== 'multi') host?.chart?.setHighLowPrice(high.value, low.value, openprice.value);
}

const dayOf = (quote?: QuoteRecord) => quote?.time.slice(0, 8) ?? '';

function figuresOf(point: TimeSeriesPoint, accuracy: number): Figure[] {
  const { time, price, avg, change, rise, volume, amount, pclose } = point;
  return [
    ['时间', `${timePart(time, 'MM/dd')} ${timePart(time, 'HH:mm')}`],
    ['价格', price.toFixed(accuracy), price - pclose],
    ['均价', avg.toFixed(accuracy), avg - pclose],
    ['涨跌', `${change.toFixed(accuracy)}　${rise.toFixed(2)}%`, change],
    ['成交量', inUnits(volume)],
    ['成交额', inUnits(amount)],
  ];
}
