/** Pixels at the top, right, bottom and left. */
export type Padding = readonly [top: number, right: number, bottom: number, left: number];

export interface Area {
  x1: number;
  y1: number;
  x2: number;
  y2: number;
}

export interface KlineLayout {
  price: Area;
  /** Indicator panes below it, from top to bottom. */
  panes: readonly Area[];
  /** Grid lines of the price area. */
  levels: readonly number[];
}

export interface KlineSize {
  width: number;
  height: number;
  padding: Padding;
  /** Above each pane, where its title stands. */
  gap: number;
  /** Bands between the grid lines. */
  levels: number;
}

export function klineLayout({ width, height, padding, gap, levels }: KlineSize, panes: number): KlineLayout {
  const [top, right, bottom, left] = padding;
  const [x1, x2] = [left, Math.max(left, width - right)];
  const weight = panes === 0 ? 1 : panes > 2 ? 2 : 3;
  const unit = Math.max(0, height - top - bottom - gap * panes) / (weight + panes);
  const priceHeight = unit * weight;
  return {
    price: { x1, x2, y1: top, y2: top + priceHeight },
    panes: Array.from({ length: panes }, (_, index) => {
      const y1 = top + (weight + index) * unit + gap * (index + 1);
      return { x1, x2, y1, y2: y1 + unit };
    }),
    levels: Array.from({ length: levels + 1 }, (_, index) => top + (priceHeight / levels) * index),
  };
}

/** From values to pixels and back. */
export interface Scale {
  low: number;
  high: number;
  toY(value: number): number;
  toValue(y: number): number;
}

/** The highest value stands at `y1`. A range without height gets its value into the middle. */
export function linearScale(low: number, high: number, { y1, y2 }: Pick<Area, 'y1' | 'y2'>): Scale {
  const span = high - low;
  return {
    low,
    high,
    toY: (value) => (span ? y2 - ((value - low) / span) * (y2 - y1) : (y1 + y2) / 2),
    toValue: (y) => low + ((y2 - y) / (y2 - y1)) * span,
  };
}
