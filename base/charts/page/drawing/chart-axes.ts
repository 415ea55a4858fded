import type { LineAxes } from '../../common/drawing/line-axes';
import type { IntradayData } from '../../common/intraday-data';
import type { Area } from '../../common/kline-layout';
import type { KlineView } from '../kline-picture';

// Where the bars and prices of a chart are, for the lines that users draw on it.

const nowhere: Area = { x1: 0, y1: 0, x2: 0, y2: 0 };

/** Lines keep off the edge of their pane. */
const inside = ({ x1, y1, x2, y2 }: Area): Area => ({ x1: x1 + 2, y1: y1 + 2, x2: x2 - 2, y2: y2 - 2 });

/** "kline" is where the bars are, all others are panes by the labels of their indicators. */
export function klineAxes({ data, layout, panes, priceScale, accuracy }: KlineView): LineAxes {
  const { bars, range } = data;
  const paneOf = (area: string) => panes.below.findIndex(({ label }) => label === area);
  return {
    ...{ accuracy, count: bars.length, areas: ['kline', ...panes.below.map(({ label }) => label)] },
    getItemNoFromX(x) {
      const item = range.begin + Math.floor((x - layout.price.x1) / range.step);
      return Math.max(0, Math.min(item, bars.length - 1));
    },
    getItemPosX: (item) => layout.price.x1 + range.centre(item),
    timeOf: (item) => bars[item]!.time,
    reachOf: (item) => bars[item]!,
    getLineRect(area) {
      const rect = area === 'kline' ? layout.price : layout.panes[paneOf(area)];
      return rect ? inside(rect) : nowhere;
    },
    scaleOf: (area) => panes.below[paneOf(area)]?.scale ?? priceScale,
  };
}

/** "timeseries" is where the price is, "volume" below it. */
export function intradayAxes(model: IntradayData): LineAxes {
  const { data, areas, accuracy, priceScale, volumeScale } = model;
  return {
    ...{ accuracy, count: data.length, areas: ['timeseries', 'volume'] },
    getItemNoFromX: (x) => model.nearestTo(x),
    getItemPosX: (item) => model.xOf(model.slotOf(item)),
    timeOf: (item) => data[item]!.time,
    reachOf: (item) => ({ close: data[item]!.price, high: data[item]!.price, low: data[item]!.price }),
    getLineRect: (area) =>
      area === 'volume' ? inside(areas.volume) : area === 'timeseries' ? inside(areas.price) : nowhere,
    scaleOf: (area) => (area === 'volume' ? volumeScale : priceScale),
  };
}
