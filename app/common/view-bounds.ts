import type { ViewPlace } from '../../shell/common/view';

/** Where a view stands in its window: distances from the window's edges, or a size of its own. */
export interface ViewBounds {
  x?: number;
  y?: number;
  right?: number;
  bottom?: number;
  /** Other names for x and y; given ones win. */
  left?: number;
  top?: number;
  width?: number;
  height?: number;
  maxWidth?: number;
  maxHeight?: number;
}

export interface Size {
  width: number;
  height: number;
}

/** Later layers win. The mix is kept unscaled, the place is in the window's pixels. */
export function fitView(content: Size, zoom: number, layers: (ViewBounds | undefined)[], own?: ViewBounds) {
  const mix: ViewBounds = Object.assign({}, ...layers, own, { maxWidth: content.width, maxHeight: content.height });
  if (mix.left) mix.x = mix.left;
  if (mix.top) mix.y = mix.top;
  const [x, y, right, bottom] = [mix.x, mix.y, mix.right, mix.bottom].map((inset) => (inset ?? 0) * zoom) as [
    number,
    number,
    number,
    number,
  ];
  const place: ViewPlace = {
    x: Math.round(x),
    y: Math.round(y),
    width: Math.round(own?.width ?? content.width - right - x),
    height: Math.round(own?.height ?? content.height - bottom - y),
    zoom,
  };
  return { mix, place };
}
