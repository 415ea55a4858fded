/*
 * Loads 5000 computed daily bars into one chart with four indicators and hangs `runs` on the
 * window, so that a caller outside can start a load and await it. The whole series goes in once;
 * after that each run sends only the last bar again and waits for animation frames. The runs share
 * the chart, its range and the running price, so they have to be awaited one after the other.
 */
import { IndicatorType } from '../../../base/charts/common/indicators';
import type { KlineBar } from '../../../base/charts/common/records';
import { KlineChart } from '../../../base/charts/page/kline-chart';
import '../../../base/charts/page/charts.css';
import '../../../base/ui/page/tokens.css';

const COUNT = 5000;
const FIRST = Date.UTC(2010, 0, 4, 15);
const timeOf = (index: number) =>
  new Date(FIRST + index * 86_400_000).toISOString().replace(/\D/g, '').padEnd(17, '0').slice(0, 17);

/**
 * Only a push gives `close`; high and low lie 1 outside open and close, so the bar stays
 * consistent at each price.
 */
function barAt(index: number, close = 100 + 30 * Math.sin(index / 90) + 4 * Math.sin(index / 7)): KlineBar {
  const open = close + 2 * Math.sin(index);
  const [high, low] = [Math.max(open, close) + 1, Math.min(open, close) - 1];
  const volume = 1000 + 900 * Math.sin(index * 1.7);
  return { time: timeOf(index), pclose: open, open, close, high, low, avg: close, volume, amount: volume * close };
}

const sub = (label: string) => ({ label, type: IndicatorType.sub });
const ct = document.querySelector<HTMLElement>('#chart')!;
const chart = new KlineChart({
  ...{ ct, market: 'sh', code: '600000', name: '', type: 'day', padding: [25, 55, 30, 20] },
  index_charts_arr: [{ label: 'MA', type: IndicatorType.main }, sub('VOL'), sub('MACD'), sub('KDJ')],
});
chart.refresh(Array.from({ length: COUNT }, (_, index) => barAt(index)));

const frame = () => new Promise((resolve) => requestAnimationFrame(resolve));
/**
 * Not reset between runs: each goes on from where the one before stopped.
 */
let price = 100;
/** The last bar moves a little, as a push has it. */
const push = () => {
  price += Math.sin(price * 997) / 100;
  chart.refresh([barAt(COUNT - 1, price)]);
};

const runs = {
  /** So many of the bars are seen. */
  async show(shown: number) {
    const { range } = chart.data;
    range.end = COUNT - 1;
    range.fit(0, shown);
    chart.resize();
    push();
    await frame();
  },
  /** One push a frame; with `isWhole` the whole picture is drawn each time. */
  async push(frames: number, isWhole = false) {
    for (let count = 0; count < frames; count++) {
      push();
      if (isWhole) chart.data.changedFrom = 0;
      await frame();
    }
  },
  /** The cross line is taken through the chart while a quote arrives with each fifth frame. */
  async follow(frames: number) {
    const surface = ct.firstElementChild!;
    const point = (type: string, clientX: number) =>
      surface.dispatchEvent(new PointerEvent(type, { clientX, clientY: 200 + (clientX % 90), button: 0 }));
    for (const type of ['pointerdown', 'pointerup']) point(type, 100);
    const begin = performance.now();
    for (let count = 0; count < frames; count++) {
      if (count % 5 === 0) push();
      // Steps of 7 from x = 100 that start over before 1000: frame 128 is at 996, frame 129 at
      // 103.
      point('pointermove', 100 + ((count * 7) % 900));
      await frame();
    }
    const rate = (frames * 1000) / (performance.now() - begin);
    // The second click comes after the rate is taken, so its cost is not counted.
    for (const type of ['pointerdown', 'pointerup']) point(type, 100);
    return rate;
  },
};
Object.assign(window, { runs });
