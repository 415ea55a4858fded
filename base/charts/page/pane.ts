/*
 * Works out one indicator from a chart's bars and paints it. The calculated columns feed the
 * scale, the drawing and the title alike, so the three agree. They are kept until the data's
 * version or the settings object changes, and the bar columns beneath them are shared by panes
 * that read the same data. `fit` has to run before a `draw` that relies on the pane's own scale.
 */
import { type Bars, columnsOf, setBar } from '../common/indicator-bars';
import { type Column, onPad } from '../common/indicator-math';
import { calculate, type IndicatorConf, IndicatorType, lookOf, rangeOf } from '../common/indicators';
import type { KlineData } from '../common/kline-data';
import { type Area, linearScale, type Scale } from '../common/kline-layout';
import { inUnits } from '../common/records';
import { lineInk } from './ink';
import { drawDots, drawMarks, drawVolumes, type Slots, strokeLine, strokeSticks } from './strokes';
import type { Ink, TitleLine, TitlePart } from './surface';

/** One indicator: its lines are worked out anew when the bars or its settings have changed, and only when they are drawn. */
export class Pane {
  scale: Scale = linearScale(0, 0, { y1: 0, y2: 0 });
  private columns: readonly Column[] = [];
  private readonly pad: Column[] = [];
  /**
   * What `columns` was calculated from. It is undefined at first, so the first reading calculates.
   */
  private madeOf: { version: number; conf: IndicatorConf } | undefined;

  constructor(
    public conf: IndicatorConf,
    /** One over the bars has none of its own. */
    readonly title?: TitleLine,
    /** Leads to its settings. */
    private readonly gear?: HTMLElement,
  ) {}

  place({ x, y }: { x: number; y: number }): void {
    if (this.gear) Object.assign(this.gear.style, { left: `${x}px`, top: `${y}px` });
  }

  dispose(): void {
    this.title?.element.remove();
    this.gear?.remove();
  }

  get label(): string {
    return this.conf.label;
  }

  values(data: KlineData): readonly Column[] {
    const { conf, madeOf } = this;
    // Settings are compared by identity: changed ones must come as a new object, since an object
    // edited in place would keep the old columns.
    if (madeOf?.version !== data.version || madeOf.conf !== conf) {
      this.columns = onPad(this.pad, () => calculate(conf, barsOf(data)));
      this.madeOf = { version: data.version, conf };
    }
    return this.columns;
  }

  /** The range of values that are seen. */
  fit(data: KlineData, area: Area): Scale {
    const { begin, end } = data.range;
    const [low, high] = rangeOf(this.label, this.values(data), begin, end);
    this.scale = linearScale(low, high, area);
    return this.scale;
  }

  /**
   * Without a `scale` argument the one from the last `fit` is used; passing another leaves the
   * pane's own as it is.
   */
  draw(context: CanvasRenderingContext2D, ink: Ink, data: KlineData, slots: Slots, scale = this.scale): void {
    for (const [index, values] of this.values(data).entries()) {
      const line = this.conf.line[index];
      // Columns and lines are paired by index, so settings with an empty `line` draw nothing.
      if (!line || line.hide) continue;
      const look = lookOf(this.label, index);
      const color = lineInk(ink, line.color);
      // The type is asked before the look, so an expert's columns become marks whatever `lookOf`
      // says. Column 0 points up from below, the others down from above.
      if (this.conf.type === IndicatorType.expert) drawMarks(context, slots, values, scale, color, index === 0);
      else if (look === 'volume') drawVolumes(context, slots, data.bars, scale, ink);
      else if (look === 'sticks') strokeSticks(context, slots, values, scale, ink);
      else if (look === 'dots') drawDots(context, slots, values, scale, color);
      else strokeLine(context, slots, values, scale, color);
    }
  }

  /** The indicator's name and what its lines are worth at this bar. */
  titleParts(data: KlineData, index: number, ink: Ink, decimals = 2, most = 6): TitlePart[] {
    const { label, param, line } = this.conf;
    const params = param.map(({ value }) => value);
    const columns = this.values(data);
    const parts: TitlePart[] = [{ text: params.length ? `${label}(${params.join(',')})` : label }];
    // The cut comes before hidden lines are dropped, so those count towards `most` too.
    for (const [at, { name, color, hide }] of line.slice(0, most).entries()) {
      const value = columns[at]?.[index];
      if (hide || !columns[at]) continue;
      const shown = label === 'MA' ? `MA${params[at]}` : label === 'VOL' && at ? `MA${params[at - 1]}` : name;
      const look = lookOf(label, at);
      const bar = data.bars[index];
      const isUp = look === 'volume' ? bar && bar.close >= bar.open : (value ?? 0) >= 0;
      // An index outside the column gives undefined, a bar without a result NaN; both are shown as
      // "-".
      const isKnown = value !== undefined && !Number.isNaN(value);
      const text = !isKnown ? '-' : label === 'VOL' ? inUnits(value) : value.toFixed(decimals);
      const isColored = look === 'volume' || look === 'sticks';
      parts.push({ text: `${shown}: ${text}`, color: isColored ? ink(isUp ? 'up' : 'down') : lineInk(ink, color) });
    }
    return parts;
  }
}

/**
 * Weak keys, so that the columns can go when their data does.
 */
const known = new WeakMap<KlineData, { version: number; shape: number; bars: Bars }>();

/** All indicators of a chart read the same columns. A pushed price changes the end of them. */
function barsOf(data: KlineData): Bars {
  const { version, shape } = data;
  const found = known.get(data);
  if (found?.version === version) return found.bars;
  // An equal shape under a new version is taken to mean that only the last bar differs, so one row
  // is rewritten in place: index 499 of 500 bars. Whatever alters earlier bars or their number has
  // to change `shape`, or old values stay in the columns.
  if (found?.shape === shape) setBar(found.bars, data.bars.length - 1, data.bars.at(-1)!);
  const bars = found?.shape === shape ? found.bars : columnsOf(data.bars);
  known.set(data, { version, shape, bars });
  return bars;
}
