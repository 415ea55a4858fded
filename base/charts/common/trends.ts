/*
 * Turns columns of prices into indicator lines. An entry of `trends` takes the bars and a list of
 * numeric parameters, and gives back columns whose order is part of its result: the raw line
 * first, lines derived from it after. Nothing is kept between calls. Steps that look at the bar
 * before go through `moves`, the others through `column`, and `EMPTY` stands where a value can't
 * be had.
 */
import { EMPTY, type Formula, moves } from './indicator-bars';
import { type Column, column, each, IndicatorMath, isPresent } from './indicator-math';

// Trend, momentum and averages.

const { Ma, Sum, Stddev, Ref, Ema, Expmema, partial } = IndicatorMath;

/** In per cent of the value before. */
const growth = (values: Column): Column =>
  moves(values.length, (index) => {
    // From 50 to 51 this gives 2. Both values have to be present, or the bar gets `EMPTY`.
    const [value, before] = [values[index]!, values[index - 1]!];
    return isPresent(value) && isPresent(before) ? ((value - before) / before) * 100 : EMPTY;
  });

/**
 * A gap in either column stays a gap in the result.
 */
const difference = (one: Column, other: Column): Column =>
  column(one.length, (index) =>
    isPresent(one[index]!) && isPresent(other[index]!) ? one[index]! - other[index]! : EMPTY,
  );

/**
 * `satisfies` checks the entries against `Formula` and still keeps their exact names in the type.
 */
export const trends = {
  DMA({ count, close }, [n1, n2, m]) {
    const [short, long] = [partial.mean(close, n1), Ma(close, n2)];
    const dif = column(count, (index) => short[index]! - long[index]!);
    return [dif, Ma(dif, m)];
  },
  DMI({ count, high, low, close }, [n, m]) {
    // The close before is part of the range, so a gap counts: after a close of 10, a bar from 12
    // to 13 has the range 3, not 1.
    const range = moves(count, (index) => {
      const before = close[index - 1]!;
      return Math.max(high[index]! - low[index]!, Math.abs(high[index]! - before), Math.abs(before - low[index]!));
    });
    const up = (index: number) => high[index]! - high[index - 1]!;
    const down = (index: number) => low[index - 1]! - low[index]!;
    const rises = moves(count, (index) => (up(index) > 0 && up(index) > down(index) ? up(index) : 0));
    // Compares with `rises`, which therefore comes first. A bar counts on one side at most: with
    // up 2 and down 1 it is a rise of 2 and no fall; with both at 2 it is a fall.
    const falls = moves(count, (index) => (down(index) > 0 && down(index) > rises[index]! ? down(index) : 0));
    const ranges = Sum(range, n);
    const [pdi, mdi] = [rises, falls].map((moved) => {
      const sums = Sum(moved, n);
      return column(count, (index) => (sums[index]! * 100) / ranges[index]!);
    }) as [Column, Column];
    // With 30 and 10 this gives 20 / 40, so 50. Two zeros would divide zero by zero, hence the
    // case of its own.
    const dx = column(count, (index) => {
      const [rise, fall] = [pdi[index]!, mdi[index]!];
      return rise + fall === 0 ? 0 : (Math.abs(fall - rise) / (fall + rise)) * 100;
    });
    const adx = Ma(dx, m, n);
    // The last line is the mean of `adx` now and `m` bars earlier; the first `m` bars have no such
    // partner and fall back to `EMPTY`.
    return [pdi, mdi, adx, column(count, (index) => (adx[index]! + (adx[index - m] ?? EMPTY)) / 2)];
  },
  MTM({ count, close }, [n, m]) {
    const mtm = column(count, (index) => close[index]! - (close[index - n] ?? EMPTY));
    return [mtm, Ma(mtm, m)];
  },
  OSC({ count, close }, [n, m]) {
    const means = Ma(close, n);
    // A plain distance times 100, not a percentage: a close of 10.2 over a mean of 10 gives 20.
    const osc = column(count, (index) => 100 * (close[index]! - means[index]!));
    return [osc, Expmema(osc, m)];
  },
  ROC({ count, close }, [n, m]) {
    const roc = column(count, (index) => {
      const before = close[index - n] ?? EMPTY;
      return (100 * (close[index]! - before)) / before;
    });
    return [roc, Ma(roc, m)];
  },
  TRIX({ close, count }, [n, m]) {
    const smooth = Ema(Ema(Ema(close, n), n), n);
    const trix = moves(count, (index) => ((smooth[index]! - smooth[index - 1]!) / smooth[index - 1]!) * 100);
    return [trix, Ma(trix, m)];
  },
  JS({ count, close }, [n, ...averages]) {
    const js = column(count, (index) => {
      const before = close[index - n] ?? EMPTY;
      // Growth in per cent, spread over the `n` bars: from 10 to 11 in 5 bars gives 2.
      return (100 * (close[index]! - before)) / (n * before);
    });
    return [js, ...averages.map((m) => Ma(js, m))];
  },
  DPO({ count, close }, [n, m]) {
    // With `n` = 20 the offset is 11, a little more than half the window.
    const before = Ref(Ma(close, n), Math.floor(n / 2 + 1));
    const dpo = column(count, (index) => close[index]! - before[index]!);
    return [dpo, Ma(dpo, m)];
  },
  /** The weights fall from 20 to 2; the last one, 1, is that of 20 bars before, and the bar 19 before has none. */
  DKX({ count, open, high, low, close }, [m]) {
    // The close has three of the six parts: close 12, low 10, open 11 and high 13 give 70 / 6,
    // about 11.67.
    const middle = column(count, (index) => (3 * close[index]! + low[index]! + open[index]! + high[index]!) / 6);
    const dkx = column(count, (index) => {
      if (index < 20) return EMPTY;
      let sum = middle[index - 20]!;
      for (let back = 0; back < 19; back++) sum += (20 - back) * middle[index - back]!;
      // The weights 20 down to 2 add up to 209, and the oldest bar adds 1. Dividing by 210 leaves
      // a price that never changes as it is.
      return sum / 210;
    });
    return [dkx, Ma(dkx, m)];
  },
  QACD({ close }, [n1, n2, m]) {
    const dif = difference(Ema(close, n1), Ema(close, n2));
    const macd = Ema(dif, m);
    return [dif, macd, difference(dif, macd)];
  },
  BIAS({ count, close }, periods) {
    // One line for each period, in the order given. A close of 10.5 over a mean of 10 gives 5.
    return periods.map((n) => {
      const means = Ma(close, n);
      return column(count, (index) => ((close[index]! - means[index]!) / means[index]!) * 100);
    });
  },
  UDL({ count, close }, [n1, n2, n3, n4, m]) {
    const means = [n1, n2, n3, n4].map((n) => Ma(close, n));
    const udl = column(count, (index) => {
      const values = means.map((mean) => mean[index]!);
      // All four means must be present, so the line can't begin before the slowest of them. The
      // divisor is fixed at 4, as is the number of periods taken.
      return values.every(isPresent) ? values.reduce((sum, value) => sum + value) / 4 : EMPTY;
    });
    return [udl, Ma(udl, m)];
  },
  /** In per cent of the bar's own close. */
  PCNT({ count, close }, [m]) {
    // From 10 to 12.5 this gives 20, where a division by the close before would give 25.
    const pcnt = moves(count, (index) => ((close[index]! - close[index - 1]!) / close[index]!) * 100);
    return [pcnt, Expmema(pcnt, m)];
  },
  // Takes no parameters: the windows are fixed at 5 bars, and at 20 smoothed by another 5.
  CYE: ({ close }) => [growth(Ma(close, 5)), growth(Ma(Ma(close, 20), 5))],
  ATR({ count, high, low, close }, [n]) {
    const range = moves(count, (index) => {
      const before = close[index - 1]!;
      return Math.max(high[index]! - low[index]!, Math.abs(before - high[index]!), Math.abs(before - low[index]!));
    });
    return [range, Ma(range, n)];
  },
  MASS({ count, high, low }, [n1, n2, m]) {
    const first = Ma(
      column(count, (index) => high[index]! - low[index]!),
      n1,
    );
    const second = Ma(first, n1);
    // A zero divisor gives `EMPTY` instead of an infinite share. While ranges are steady a share
    // is about 1, so the sum stays near `n2`.
    const shares = column(count, (index) => (second[index] ? first[index]! / second[index]! : EMPTY));
    const mass = Sum(shares, n2);
    return [mass, Ma(mass, m)];
  },
  PRICEV({ close }, [n, m]) {
    const vr = each(Stddev(close, n), (value) => (isPresent(value) ? value * 100 : EMPTY));
    return [vr, Ma(vr, m)];
  },
} satisfies Record<string, Formula>;
