import { useShortcuts } from '../../core/page/use-shortcuts';
import type { IndicatorConf } from '../common/indicators';
import type { OverlayStock } from '../common/kline-data';
import { barTime, inUnits, type KlineBar } from '../common/records';
import { ChartFrame, useChart } from './chart-frame';
import { createKlineChart, type KlineHost, removeOverlay, requestHistory } from './controller';
import { CrossBox, type Figure, inPercent } from './cross-box';
import { userLines } from './drawing/kept-lines';

export interface KlinePanelProps {
  market: string;
  code: string;
  name: string;
  period: string;
  /** What is switched on when the chart begins; later its own functions change it. */
  indexes?: readonly { label: string; type: number }[];
  indexConf?: readonly IndicatorConf[];
  overlays?: readonly OverlayStock[];
  isSmall?: boolean;
  /** Further functions of the chart's host: `indexSet`, `delOverlay`, `funcSection` … */
  callbacks?: Partial<KlineHost>;
  /** The chart is there. Its host has all that belongs to it. */
  onReady?: (host: KlineHost) => void;
}

/** A K-line chart that keeps itself up to date, pages through its history and tells of the bar under the cross line. */
export function KlinePanel(props: KlinePanelProps) {
  const { market, code, name, period, isSmall = false } = props;
  const shown = useChart<KlineHost>({
    ...{ market, code, kind: `${period} ${isSmall}`, callbacks: props.callbacks },
    create(own, ct) {
      const { indexes = [], indexConf = [], overlays = [], onReady } = props;
      own.reqData ??= (request) => requestHistory(own, request);
      own.delOverlay ??= (stock) => removeOverlay(own, stock);
      createKlineChart(own, ct, {
        ...{ period, market, code, name, isSmall, indexConf, indexCharts: indexes, overlayStock: overlays },
        drawlines: userLines(),
      });
      onReady?.(own);
    },
  });
  const { cross } = shown;
  const chart = () => shown.host.current?.chart;
  useShortcuts({
    left: () => chart()?.keyDownLeft(),
    right: () => chart()?.keyDownRight(),
    up: () => chart()?.zoomOut(),
    down: () => chart()?.zoomIn(),
  });
  return (
    <ChartFrame chart={shown}>
      {cross && !isSmall && (
        <CrossBox
          x={cross.x}
          padding={chart()!.cfg.padding}
          rows={figuresOf(cross as unknown as KlineBar, period, chart()?.accuracy ?? 2)}
        />
      )}
    </ChartFrame>
  );
}

function figuresOf(bar: KlineBar, period: string, accuracy: number): Figure[] {
  const { pclose, close, volume, amount } = bar;
  const price = (text: string, value: number): Figure => [text, value.toFixed(accuracy), value - pclose];
  const change = close - pclose;
  return [
    ['时间', barTime(bar.time, period)],
    price('开盘', bar.open),
    price('最高', bar.high),
    price('最低', bar.low),
    price('收盘', close),
    ['涨跌', `${change.toFixed(accuracy)}　${inPercent(change / pclose)}`, change],
    ['成交量', inUnits(volume)],
    ['成交额', inUnits(amount)],
  ];
}
