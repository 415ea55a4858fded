/*
 * Draws a security as an intraday or a bar panel, with the kinds and tools above and the
 * indicators below. The panel hands its host to ready, which keeps it in a ref, and later clicks
 * act on that host directly. The kind and the indicators that are on belong to the caller and go
 * back through onKind and onIndexes; the overlays, the offered indicators and the open dialog are
 * state here. The overlays are read once on mounting, so another security needs a new instance.
 */
import {
  addOverlay,
  type IndicatorKey,
  IndicatorType,
  type IntradayHost,
  IntradayPanel,
  type KlineHost,
  KlinePanel,
  removeOverlay,
  setIndexType,
  setKlineIndexConf,
} from '@ob/charts';
import { isSameStock, type QuotedStock } from '@ob/trade';
import { Button, Icon } from '@ob/ui';
import { type MouseEvent, useRef, useState } from 'react';
import { useDrawing } from '../../drawing/page/use-drawing';
import { isSameIndex } from '../../indicators/common/saved';
import { getIndex, getIndexConf } from '../../indicators/page/preferences';
import { StockIndexMng } from '../../indicators/page/stock-index-mng';
import { StockIndexSet } from '../../indicators/page/stock-index-set';
import { getOverlays, saveOverlays } from '../../overlay/page/overlay-preferences';
import { StockOverlay } from '../../overlay/page/stock-overlay';
import { type ChartKind, chartGroups, chartKinds, isIntraday } from '../common/chart-kinds';
import { useChartMenu } from './use-chart-menu';

export interface StockChartProps {
  stock: QuotedStock;
  kind: ChartKind;
  onKind(kind: ChartKind): void;
  /** The indicators that are on. */
  indexes: readonly IndicatorKey[];
  /**
   * Gets the whole list as the chart has it after a click, not just the indicator that was
   * clicked.
   */
  onIndexes(indexes: readonly IndicatorKey[]): void;
}

const captions = { [IndicatorType.main]: '主图', [IndicatorType.sub]: '副图', [IndicatorType.expert]: '专家' };
/** Whoever clicks a button goes on with the keys of the chart. */
const keepFocus = { onMouseDown: (event: MouseEvent) => event.preventDefault() };

/** The chart with its tabs above and its indicators below. */
export function StockChart({ stock, kind, onKind, indexes, onIndexes }: StockChartProps) {
  const [overlays, setOverlays] = useState(() => getOverlays(stock));
  const [offered, setOffered] = useState(getIndex);
  /** The dialog that is open: overlays, all indicators, or the settings of one. */
  const [asked, setAsked] = useState<'overlays' | 'indexes' | IndicatorKey>();
  // Both panels write their host here, so it changes whenever the other panel takes over. As a ref
  // it can do so without another render.
  const shown = useRef<KlineHost | IntradayHost>(undefined);
  // To be called only while the bar panel is shown: the cast checks nothing, and an intraday host
  // would slip through it.
  const kline = () => shown.current as KlineHost;
  const leave = () => setAsked(undefined);
  // Undefined for several days, which takes away both the button above the chart and the entry in
  // its menu; the intraday panel gets an empty list of overlays then.
  const askForOverlays = kind === 'multi' ? undefined : () => setAsked('overlays');
  // A function instead of the chart itself, since there is no chart yet at the first render and a
  // later one may replace it.
  const drawing = useDrawing(() => shown.current?.chart);
  const menu = useChartMenu({
    ...{ stock, isDay: kind === 'time', onOverlays: askForOverlays },
    onDraw: () => drawing.open(true),
  });

  // Begins with the saved overlays and takes the given one out before adding it, so nothing is in
  // the list twice: adding A to A, B gives B, A. The new list goes to the preferences and to the
  // state.
  const change = (one: QuotedStock, isAdded: boolean) => {
    const others = getOverlays(stock).filter((other) => !isSameStock(other, one));
    const list = isAdded ? [...others, one] : others;
    saveOverlays(stock, list);
    setOverlays(list);
    // The running chart is told as well, through its host. Before a panel is ready there is nobody
    // to tell, and the state alone carries the change to it.
    if (shown.current) (isAdded ? addOverlay : removeOverlay)(shown.current, one);
  };
  const delOverlay = (one: QuotedStock) => change(one, false);
  // Called with the host of each panel that gets ready. A new chart has no listener for the
  // context menu until listen has added one, so this has to happen again after every switch
  // between the panels.
  const ready = (host: KlineHost | IntradayHost) => {
    shown.current = host;
    drawing.callbacks.resetLine?.(undefined);
    menu.listen(host);
  };
  return (
    <section className="stock-chart">
      <header {...keepFocus}>
        {chartGroups.map((group) => (
          <div key={group[0]} className="segments">
            {group.map((one) => (
              <button key={one} type="button" aria-pressed={one === kind} onClick={() => onKind(one)}>
                {chartKinds[one]}
              </button>
            ))}
          </div>
        ))}
        <span className="hint">周期 F8</span>
        {askForOverlays && (
          <button type="button" className="tool" onClick={askForOverlays}>
            <Icon name="quote" size={14} />
            叠加
          </button>
        )}
        <button
          type="button"
          className="tool"
          aria-pressed={drawing.isOpen}
          onClick={() => drawing.open(!drawing.isOpen)}
        >
          <Icon name="edit" size={14} />
          画线
        </button>
      </header>
      <div className="drawn">
        {isIntraday(kind) ? (
          <IntradayPanel
            {...stock}
            timestyle={menu.timestyle}
            type={kind}
            overlays={kind === 'multi' ? [] : overlays}
            callbacks={{ delOverlay, ...drawing.callbacks }}
            onReady={ready}
          />
        ) : (
          <KlinePanel
            {...{ ...stock, indexes, overlays }}
            period={kind}
            indexConf={getIndexConf()}
            callbacks={{
              ...drawing.callbacks,
              delOverlay,
              indexSet: setAsked,
              overlaySet: askForOverlays,
              // The chart is looked up when the callback runs, not when the panel is drawn,
              // because the host arrives only after that.
              funcSection: (section) => kline().chart?.zoomOutSection(section),
            }}
            onReady={ready}
          />
        )}
        {drawing.palette}
      </div>
      {drawing.dialog}
      <footer {...keepFocus}>
        {isIntraday(kind) ? (
          <span className="hint">
            {kind === 'multi' ? '↑↓ 减少/增加天数　' : ''}Tab 分时/五日　Enter K线　←→ 移动光标
          </span>
        ) : (
          <>
            <div className="indexes">
              {Object.values(IndicatorType).map((type) => (
                <div key={type}>
                  <span>{captions[type]}</span>
                  {offered
                    .filter((one) => one.type === type && !one.hide)
                    .map((one) => (
                      <button
                        key={one.label}
                        type="button"
                        title={one.name}
                        aria-pressed={indexes.some((other) => isSameIndex(other, one))}
                        onClick={() => {
                          // The order matters: the list handed on is read back from the chart, so
                          // the chart must have dealt with the click first. Where there is no
                          // chart, the present list goes back unchanged.
                          setIndexType(kline(), one);
                          onIndexes(kline().chart?.indexes ?? indexes);
                        }}
                      >
                        {one.label}
                      </button>
                    ))}
                </div>
              ))}
            </div>
            <Button size="s" onClick={() => setAsked('indexes')}>
              指标管理
            </Button>
            <span className="hint">↑↓ 缩放　←→ 移动光标</span>
          </>
        )}
      </footer>
      {asked === 'overlays' ? (
        <StockOverlay
          {...{ stock }}
          added={overlays}
          onAdd={(one) => change(one, true)}
          onRemove={delOverlay}
          onClose={leave}
        />
      ) : asked === 'indexes' ? (
        <StockIndexMng onSave={() => setOffered(getIndex())} onClose={leave} />
      ) : (
        asked && (
          <StockIndexSet data={asked} onSave={(conf) => setKlineIndexConf(kline(), conf, conf)} onClose={leave} />
        )
      )}
    </section>
  );
}
