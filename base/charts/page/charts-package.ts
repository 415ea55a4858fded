// The package `@ob/charts`, as plugins import it. What it exports is an interface: nothing may be taken away.

export { drawingTools } from '../common/drawing/drawing-tools';
export type { LineText, UserLine } from '../common/drawing/user-line';
export * from '../common/indicators';
export type { HistoryRequest, OverlayStock } from '../common/kline-data';
export { type Period, periods, type QuoteTick, type SeriesUpdate } from '../common/quote-watcher';
export { type KlineBar, type TimeSeriesPoint, timePart } from '../common/records';
export type { ChartEventMap, CrossPlace, Section } from './chart-events';
export * from './controller';
export { userLines } from './drawing/kept-lines';
export { lineColor } from './ink';
export { IntradayChart } from './intraday-chart';
export { IntradayPanel, type IntradayPanelProps } from './intraday-panel';
export { KlineChart } from './kline-chart';
export { KlinePanel, type KlinePanelProps } from './kline-panel';
export type { IndicatorKey } from './panes';
export * from './quote-models';
