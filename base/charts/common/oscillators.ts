/*
 * Turns bars into the lines of oscillators, one column for each line, in the order in which they
 * are returned. Most formulas first derive a raw value for each bar, such as a place within a
 * range or a rise, then sum or smooth it over a period and put the result in proportion. Periods
 * come as the second argument and are taken by position. Where a ratio has no meaning a formula
 * may leave `EMPTY`, and later steps have to cope with such gaps. The formulas keep nothing
 * between calls.
 */
import { type Bars, EMPTY, type Formula, moves } from './indicator-bars';
import { type Column, column, each, IndicatorMath, isPresent, newColumn } from './indicator-math';

// Stochastic and strength oscillators.

const { Ma, Sum, LLV, HHV, Ema, Sma, Expmema, partial } = IndicatorMath;

/** Where the price stands between the lowest and the highest, in per cent. */
function stochastic({ count, close }: Bars, low: Column, high: Column, from: 'low' | 'high' = 'low'): Column {
  // With a range from 10 to 15 and a close of 12, counting from the low gives 40 and from the high
  // 60. A range without height would divide by zero, so it stays empty.
  return column(count, (index) => {
    const [least, most] = [low[index]!, high[index]!];
    if (most === least) return EMPTY;
    return ((from === 'low' ? close[index]! - least : most - close[index]!) / (most - least)) * 100;
  });
}

/** The share of rises in all moves, with the first value as a rise of its own. */
function strength(values: Column, periods: readonly number[]): Column[] {
  // Before the first value stands 0, so closes of 10, 11 and 9 give rises of 10, 1 and 0 and moves
  // of 10, 1 and 2. Without a move at all, as with volumes of nothing but 0, the share is 0
  // instead of 0 / 0.
  const before = (index: number) => (index ? values[index - 1]! : 0);
  const up = column(values.length, (index) => Math.max(values[index]! - before(index), 0));
  const all = column(values.length, (index) => Math.abs(values[index]! - before(index)));
  return periods.map((period) => {
    const [rises, changes] = [Sma(up, period), Sma(all, period)];
    return column(values.length, (index) => (changes[index] === 0 ? 0 : (rises[index]! / changes[index]!) * 100));
  });
}

export const oscillators = {
  // Both averages start at 50, and the first bar shows just that. A bar without a value repeats
  // the last state, so one gap does not spoil all later bars. D has to come after K because it
  // takes in the new K: with both periods at 3, a value of 80 gives K 60, D 53.3 and J 73.3.
  KDJ(bars, [n, m1, m2]) {
    const rsv = stochastic(bars, partial.low(bars.low, n), partial.high(bars.high, n));
    const [k, d, j] = [newColumn(bars.count), newColumn(bars.count), newColumn(bars.count)];
    let [ofK, ofD] = [50, 50];
    for (let index = 0; index < bars.count; index++) {
      const value = rsv[index]!;
      if (index && !Number.isNaN(value)) {
        ofK = ((m1 - 1) / m1) * ofK + value / m1;
        ofD = ((m2 - 1) / m2) * ofD + ofK / m2;
      }
      k[index] = ofK;
      d[index] = ofD;
      j[index] = 3 * ofK - 2 * ofD;
    }
    return [k, d, j];
  },
  SKDJ(bars, [n, m]) {
    const k = Ema(Ema(stochastic(bars, LLV(bars.low, n), HHV(bars.high, n)), m), m);
    return [k, Ma(k, m)];
  },
  LWR(bars, [n, m1, m2]) {
    const first = Sma(stochastic(bars, LLV(bars.low, n), HHV(bars.high, n), 'high'), m1);
    return [first, Sma(first, m2)];
  },
  // Bars whose window has no height show 0 here, not a gap.
  WR(bars, periods) {
    return periods.map((n) => {
      const values = stochastic(bars, partial.low(bars.low, n), partial.high(bars.high, n), 'high');
      return each(values, (value) => (!Number.isNaN(value) ? value : 0));
    });
  },
  RSI: ({ close }, periods) => strength(close, periods),
  VRSI: ({ volume }, periods) => strength(volume, periods),
  // Falls are kept as positive amounts, so a smoothed rise of 3 and fall of 1 give 75. The share
  // is then averaged once more over the same period.
  MARSI({ count, close }, periods) {
    const up = moves(count, (index) => Math.max(close[index]! - close[index - 1]!, 0));
    const down = moves(count, (index) => Math.max(close[index - 1]! - close[index]!, 0));
    return periods.map((n) => {
      const [rises, falls] = [Sma(up, n), Sma(down, n)];
      const share = column(count, (index) => {
        const [rise, fall] = [rises[index]!, falls[index]!];
        return isPresent(rise) && isPresent(fall) ? (100 * rise) / (rise + fall) : EMPTY;
      });
      return Ma(share, n);
    });
  },
  // Takes no periods from outside. `apart` adds twice the lead of one share over the other: 60
  // against 55 becomes 70, so the lines can leave the range from 0 to 100.
  ZLMM({ count, close }) {
    const up = moves(count, (index) => Math.max(close[index]! - close[index - 1]!, 0));
    const all = moves(count, (index) => Math.abs(close[index]! - close[index - 1]!));
    const share = (n: number) => {
      const [rises, changes] = [Sma(up, n), Sma(all, n)];
      return column(count, (index) => {
        const [rise, change] = [rises[index]!, changes[index]!];
        return isPresent(rise) && isPresent(change) ? (rise / change) * 100 : EMPTY;
      });
    };
    const [short, middle, long] = [share(12), share(16), share(18)];
    const apart = (one: Column, other: Column) => column(count, (index) => 3 * one[index]! - 2 * other[index]!);
    const quick = Ma(apart(short, middle), 3);
    return [quick, Ema(quick, 8), Ma(apart(long, short), 5)];
  },
  /** The deviation of the first full window is known with the bar after it, so exactly that many bars have no value. */
  CCI({ count, high, low, close }, [n]) {
    // Too few bars still give one column of full length, so the line exists and is merely empty.
    if (n < 1 || count <= n) return [column(count, () => EMPTY)];
    const typical = column(count, (index) => (high[index]! + low[index]! + close[index]!) / 3);
    const means = Ma(typical, n);
    return [
      column(count, (index) => {
        if (index < n - 1) return EMPTY;
        const mean = means[index]!;
        // The distances are summed anew for each bar, because the mean they are taken from moves
        // with the window. For 10, 11 and 12 with a period of 3 the mean is 11 and the distances
        // add up to 2, so the last bar gets 1 / (0.015 * 2 / 3) = 100. A flat window has no
        // distance to divide by and stays empty.
        let off = 0;
        for (let at = index - n + 1; at <= index; at++) off += Math.abs(typical[at]! - mean);
        return off ? (typical[index]! - mean) / (0.015 * (off / n)) : EMPTY;
      }),
    ];
  },
  // An unchanged close is no rise. Seven rises with a period of 12 give 58.3.
  PSY({ count, close }, [n, m]) {
    const rises = partial.sum(
      moves(count, (index) => (close[index]! > close[index - 1]! ? 1 : 0)),
      n,
    );
    const share = each(rises, (value) => (value / n) * 100);
    return [share, Ma(share, m)];
  },
  MFI({ count, high, low, close, volume }, [n]) {
    const typical = column(count, (index) => (high[index]! + low[index]! + close[index]!) / 3);
    const flow = (sign: 1 | -1) =>
      moves(count, (index) =>
        sign * (typical[index]! - typical[index - 1]!) > 0 ? typical[index]! * volume[index]! : 0,
      );
    // An unchanged typical price goes into neither sum. Flows of 300 in and 100 out give 100 - 100
    // / 4 = 75; with inflow only, the quotient is infinite and the result 100.
    const [ins, outs] = [Sum(flow(1), n), Sum(flow(-1), n)];
    return [
      column(count, (index) => {
        const [into, out] = [ins[index]!, outs[index]!];
        return isPresent(into) && isPresent(out) ? 100 - 100 / (1 + into / out) : EMPTY;
      }),
    ];
  },
  UOS({ count, high, low, close }, [n1, n2, n3, m]) {
    // The close before counts as part of the bar, so a jump between bars is not lost: after a
    // close of 10, a bar from 11 to 13 that closes at 12 has gained 2 out of 3.
    const bottom = (index: number) => Math.min(low[index]!, close[index - 1]!);
    const gained = moves(count, (index) => close[index]! - bottom(index));
    const range = moves(count, (index) => Math.max(high[index]!, close[index - 1]!) - bottom(index));
    const [short, middle, long] = [n1, n2, n3].map((n) => {
      const [gains, ranges] = [Sum(gained, n), Sum(range, n)];
      return column(count, (index) => {
        const [gain, all] = [gains[index]!, ranges[index]!];
        return isPresent(gain) && isPresent(all) ? gain / all : EMPTY;
      });
    }) as [Column, Column, Column];
    // Each share is weighted with the product of the other two periods, so the shortest period
    // weighs most: 7, 14 and 28 give 392, 196 and 98, as 4 to 2 to 1. Dividing by their sum keeps
    // the result in per cent.
    const weights = n1 * n2 + n1 * n3 + n2 * n3;
    const uos = column(count, (index) => {
      const sum = short[index]! * n2 * n3 + middle[index]! * n1 * n3 + long[index]! * n1 * n2;
      return (sum * 100) / weights;
    });
    return [uos, Expmema(uos, m)];
  },
} satisfies Record<string, Formula>;
