import { EMPTY, type Formula } from './indicator-bars';
import { type Column, column, IndicatorMath } from './indicator-math';

// Lines over the bars, and the one indicator below them that belongs to them.

const { Ma, Stddev, Ema } = IndicatorMath;

export const mainLines = {
  MA: ({ close }, periods) => periods.map((n) => Ma(close, n)),
  BOLL({ count, close }, [n, width]) {
    const [middle, off] = [Ma(close, n), Stddev(close, n)];
    const band = (sign: number) => column(count, (index) => middle[index]! + sign * width * off[index]!);
    return [middle, band(1), band(-1)];
  },
  EXPMA: ({ close }, periods) => periods.map((n) => Ema(close, n)),
  /** Step and limit come in per cent. It begins below or above the first bars, as they go. */
  SAR({ count, high, low, close }, [n, step, limit]) {
    const sar = column(count, () => EMPTY);
    if (count <= n) return [sar];
    let isRising = close[n - 1]! >= close[0]!;
    let [factor, extreme, value] = [step, 0, 0];
    const turn = (index: number) => {
      const [lows, highs] = [low, high].map((all) => all.subarray(index - n + 1, index + 1));
      const [bottom, top] = [Math.min(...lows!), Math.max(...highs!)];
      factor = step;
      value = isRising ? bottom : top;
      extreme = isRising ? high[index]! : low[index]!;
    };
    turn(n);
    sar[n] = value;
    for (let index = n + 1; index < count; index++) {
      value += (factor / 100) * (extreme - value);
      if (isRising ? low[index]! < value : high[index]! > value) {
        isRising = !isRising;
        turn(index);
      } else if (isRising ? high[index]! > extreme : low[index]! < extreme) {
        extreme = isRising ? high[index]! : low[index]!;
        factor = Math.min(limit, factor + step);
      }
      sar[index] = value;
    }
    return [sar];
  },
} satisfies Record<string, Formula>;

/** Twice the distance between the two lines stands as sticks. */
export const macd: Formula = ({ count, close }, [short, long, m]) => {
  const [quick, slow] = [Ema(close, short), Ema(close, long)];
  const dif: Column = column(count, (index) => quick[index]! - slow[index]!);
  const dea = Ema(dif, m);
  return [dif, dea, column(count, (index) => 2 * (dif[index]! - dea[index]!))];
};
