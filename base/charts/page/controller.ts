import type { Disposable } from '../../core/common/lifecycle';
import { CodeList } from '../../renderer/page/market';
import type { DrawLines } from '../common/drawing/user-lines';
import type { IndicatorConf } from '../common/indicators';
import {
  intradayPadding,
  isIndexCode as isIndexByCode,
  isIndexLike,
  isShare,
  klinePadding,
  pricePrecision,
} from '../common/instruments';
import type { TimeStyle } from '../common/intraday-data';
import type { HistoryRequest, OverlayStock } from '../common/kline-data';
import { KLINE_COUNT, type QuoteWatcher, type SeriesUpdate } from '../common/quote-watcher';
import { barsOf, pointsOf } from '../common/records';
import type { ChartEventMap, ChartEvents } from './chart-events';
import { IntradayChart } from './intraday-chart';
import { KlineChart } from './kline-chart';
import { StockKline, TimeSeriesModel } from './quote-models';
import type { KlineStyle } from './strokes';

// Whoever shows a chart gets it here: built, fed with quotes, and with its events led to the functions that the host has.

const callbacks = {
  cross_move: 'showCrossModal',
  cross_close: 'closeCrossModal',
  section: 'funcSection',
  indexset: 'indexSet',
  overlayset: 'overlaySet',
  deloverlay: 'delOverlay',
  showdrawlinetool: 'showDrawlineTool',
  resetline: 'resetLine',
  adddrawline: 'addDrawline',
  deldrawline: 'delDrawline',
  clearcurlines: 'clearCurLines',
  refreshdrawline: 'refreshDrawline',
  gettext: 'getText',
  maxline_over: 'overRange',
  killreq: 'killReq',
  reqdata: 'reqData',
} as const satisfies Partial<Record<keyof ChartEventMap, string>>;

type Model = Pick<QuoteWatcher<SeriesUpdate>, 'destroy'>;

/** Shows a chart. All that belongs to the chart stands here; `destroyChart` ends it. */
export type ChartHost<Chart> = {
  chart?: Chart;
  /** Feeds it. */
  model?: Model | undefined;
  /** Feeds what lies over it: by market and code, "sh_000001". */
  readonly overlaymodel: Record<string, Model>;
  /** Fetches older history. */
  model_more?: Model | undefined;
  overlaymodel_more?: Record<string, Model>;
  /** The chart has taken in what came, if it was anything. */
  onData?(update: SeriesUpdate): void;
  /** Nothing new comes for now: the quote service says why. */
  onFailure?(text: string): void;
} & {
  -readonly [Name in keyof typeof callbacks as (typeof callbacks)[Name]]?: (value: ChartEventMap[Name]) => void;
};

export type KlineHost = ChartHost<KlineChart>;
export type IntradayHost = ChartHost<IntradayChart>;

export interface KlineSetup {
  /** "day", "5min" … */
  period: string;
  market: string;
  code: string;
  name: string;
  /** What is switched on. */
  indexCharts?: readonly { label: string; type: number }[];
  /** The user's own settings of indicators. */
  indexConf?: readonly IndicatorConf[];
  direction?: number;
  isSmall?: boolean;
  klinestyle?: KlineStyle;
  overlayStock?: readonly OverlayStock[];
  /** The user's lines: `userLines()` are kept for him. */
  drawlines?: DrawLines;
}

const SMALL_COUNT = 120;
/** How many bars an overlay gets where the chart has more than it began with. */
const MORE = 500;
export const overlayKey = ({ market, code }: Pick<OverlayStock, 'market' | 'code'>) => `${market}_${code}`;

/** Resolves when the kind of the security is known: its decimals and the room beside its chart depend on it. */
export async function securityKnown(market: string, code: string): Promise<void> {
  if (!CodeList.get(market, code)) await CodeList.getFromSearch(market, code);
}

export function createKlineChart(host: KlineHost, ct: HTMLElement, setup: KlineSetup): KlineChart {
  const { period, market, code, indexCharts, direction = 0, isSmall, overlayStock: stocks = [], ...options } = setup;
  const padding = klinePadding(CodeList.get(market, code), market);
  const chart = new KlineChart({
    ...{ ...options, ct, market, code, padding, isSmall, type: period, overlayStock: stocks },
    index_charts_arr: indexCharts,
  });
  wire(host, chart);
  const model = new StockKline(period);
  model.onUpdate((update) => {
    const bars = barsOf(update.items);
    if (bars.length) {
      chart.setAccuracy(update.pricebase);
      chart.refresh(bars);
    }
    host.onData?.(update);
  });
  model.onFailure((text) => {
    chart.data.fallBehind();
    host.onFailure?.(text);
  });
  if (isSmall) model.set(market, code, direction, SMALL_COUNT);
  else model.set(market, code, direction);
  Object.assign(host, { chart, model });
  for (const stock of stocks) overlayStock(host, stock, period, direction);
  return chart;
}

/** Feeds a security that the chart lays over its own. `more`: the chart holds more than it began with. */
export function overlayStock(
  host: KlineHost,
  stock: Pick<OverlayStock, 'market' | 'code'>,
  period: string,
  direction = 0,
  more = false,
): void {
  const { chart } = host;
  if (!chart) return;
  const { market, code } = stock;
  const model = new StockKline(period);
  model.onUpdate(({ items }) => {
    const bars = barsOf(items);
    if (bars.length) chart.refreshOverlayStock(market, code, bars);
  });
  model.onFailure(() => chart.data.fallBehind(stock));
  if (more) model.set(market, code, direction, MORE);
  else model.set(market, code, direction);
  host.overlaymodel[overlayKey(stock)]?.destroy();
  host.overlaymodel[overlayKey(stock)] = model;
}

export interface ChartSetup {
  /** "multi": five days; "little": the small one; anything else: one day. */
  type?: string;
  market: string;
  code: string;
  name: string;
  isSmall?: boolean;
  timestyle?: TimeStyle;
  overlayStock?: readonly OverlayStock[];
  drawlines?: DrawLines;
}

/** The intraday chart. */
export function setupChart(host: IntradayHost, ct: HTMLElement, setup: ChartSetup): IntradayChart {
  const { type, market, code, overlayStock: stocks = [], ...options } = setup;
  const known = CodeList.get(market, code);
  const isMulti = type === 'multi';
  const chart = new IntradayChart({
    ...{ ...options, ct, market, code, padding: intradayPadding(known, market, code), overlayStock: stocks },
    ...{ is_multi: isMulti, is_ggt: market === 'ggt' || market === 'szgt' },
  });
  // until the first minute is over nothing else tells the decimals
  chart.setAccuracy(pricePrecision(known, market));
  wire(host, chart);
  const model = new TimeSeriesModel(isMulti);
  model.onUpdate((update) => {
    const points = pointsOf(update.items);
    const [first] = points;
    if (first) {
      chart.setAccuracy(update.pricebase);
      chart.refresh(points, first.pclose, isIndexLike(known, market, code));
    }
    host.onData?.(update);
  });
  model.onFailure((text) => host.onFailure?.(text));
  model.set(market, code);
  Object.assign(host, { chart, model });
  for (const stock of stocks) overlayStock_chart(host, stock);
  return chart;
}

/** Feeds a security that an intraday chart lays over its own. */
export function overlayStock_chart(host: IntradayHost, stock: Pick<OverlayStock, 'market' | 'code'>): void {
  const { market, code } = stock;
  const model = new TimeSeriesModel();
  model.onUpdate(({ items }) => {
    const points = pointsOf(items);
    const [first] = points;
    if (first) host.chart?.refreshOverlayStock(market, code, points, first.pclose);
  });
  model.set(market, code);
  host.overlaymodel[overlayKey(stock)]?.destroy();
  host.overlaymodel[overlayKey(stock)] = model;
}

/** Lays a security over the chart that the host shows. */
export function addOverlay(host: KlineHost | IntradayHost, stock: OverlayStock): void {
  const { chart } = host;
  chart?.addOverlayStock(stock);
  if (chart instanceof KlineChart) {
    overlayStock(host as KlineHost, stock, chart.cfg.type, 0, chart.data.bars.length > KLINE_COUNT);
  } else if (chart) overlayStock_chart(host as IntradayHost, stock);
}

/** Answers the chart's "deloverlay". */
export function removeOverlay(host: KlineHost | IntradayHost, stock: Pick<OverlayStock, 'market' | 'code'>): void {
  host.chart?.delOverlayStock(stock);
  host.overlaymodel[overlayKey(stock)]?.destroy();
  delete host.overlaymodel[overlayKey(stock)];
}

/** Answers the chart's "reqdata": the page ends with the oldest bar that the chart holds. */
export function requestHistory(host: KlineHost, { id, count }: HistoryRequest): void {
  const { chart } = host;
  const stock = id ? chart?.data.overlays[id - 1] : chart;
  if (!chart || !stock) return;
  const { market, code } = stock;
  const held = id ? chart.data.overlays[id - 1]!.bars : chart.data.bars;
  const model = new StockKline(chart.cfg.type);
  model.onUpdate(({ items }) => {
    model.destroy();
    if (id) chart.refreshOverlayStock(market, code, barsOf(items), true);
    else chart.refresh(barsOf(items), true);
  });
  model.onFailure(() => {
    model.destroy();
    chart.data.endRequest(id);
  });
  if (id) {
    host.overlaymodel_more ??= {};
    host.overlaymodel_more[overlayKey(stock)]?.destroy();
    host.overlaymodel_more[overlayKey(stock)] = model;
  } else {
    host.model_more?.destroy();
    host.model_more = model;
  }
  model.set(market, code, 0, count, Math.max(0, held.length - 1), false);
}

/** The chart and all that feeds it. */
export function destroyChart(host: ChartHost<{ destroy(): void }>): void {
  if (!host.chart) return;
  destroyMainChart(host);
  host.model_more?.destroy();
  host.model_more = undefined;
  for (const model of Object.values(host.overlaymodel_more ?? {})) model.destroy();
}

/** Without what fetches history. */
export function destroyMainChart(host: ChartHost<{ destroy(): void }>): void {
  if (!host.chart) return;
  host.chart.destroy();
  host.model?.destroy();
  host.model = undefined;
  for (const model of Object.values(host.overlaymodel)) model.destroy();
}

export function setKlineIndexConf(host: KlineHost, conf: { type: number; label: string }, values: IndicatorConf): void {
  host.chart?.setKlineIndexConf(conf, values);
}

export function setIndexType(host: KlineHost, type: { type: number; label: string }): void {
  host.chart?.setIndexType(type);
}

export function getPricePrecision(market: string, code: string): number {
  return pricePrecision(CodeList.get(market, code), market);
}

type Named = { market?: string; code?: string; type1?: unknown; type2?: unknown };

const kindOf = (one: string | Named, code?: string) => (typeof one === 'string' ? CodeList.get(one, code ?? '') : one);
export const isABShare = (one: string | Named, code?: string) => isShare(kindOf(one, code) ?? {}, 'AB');
export const isAShare = (one: string | Named, code?: string) => isShare(kindOf(one, code) ?? {}, 'A');
export function isIndexCode(one: string | Named, code?: string): boolean {
  return typeof one === 'string' ? isIndexByCode(one, code ?? '') : isIndexByCode(one.market ?? '', one.code ?? '');
}

function wire(host: ChartHost<unknown>, chart: ChartEvents): Disposable[] {
  return Object.entries(callbacks).flatMap(([event, name]) => {
    if (typeof host[name] !== 'function') return [];
    // a host may be a record whose functions change
    return chart.on(event as keyof typeof callbacks, (value) => (host[name] as (value: unknown) => void)(value));
  });
}
