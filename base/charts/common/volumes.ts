/*
 * Builds indicator lines from bars, mostly by setting one windowed total or average against
 * another. An entry of `volumes` gets the bars and its parameters and returns columns in a fixed
 * order, without keeping state. `share` and `cost` hold the divisions that several entries have in
 * common. Divisors that may be zero or missing are mostly caught before or right after dividing,
 * and whether such a bar becomes `EMPTY`, 0 or 100 differs by indicator.
 */
import { type Bars, EMPTY, type Formula, moves } from './indicator-bars';
import { type Column, column, each, IndicatorMath, isPresent } from './indicator-math';

// Indicators that weigh prices against each other or with what was traded.

const { Ma, Sum, Ema, partial } = IndicatorMath;

/**
 * 30 against 40 gives 75. A divisor that is zero or NaN gives `EMPTY`, as both are falsy.
 */
const share = (some: Column, others: Column): Column =>
  column(some.length, (index) => (others[index] ? (some[index]! / others[index]!) * 100 : EMPTY));

/** What was paid for a share on average, by smoothed amounts and volumes: the firm counts shares, not lots. */
function cost({ count, amount, volume }: Bars, n: number): Column {
  // Amounts and volumes are smoothed apart and divided afterwards, so bars with much trade weigh
  // more than they would in an average of single prices.
  const [paid, traded] = [Ema(amount, n), Ema(volume, n)];
  return column(count, (index) =>
    isPresent(paid[index]!) && isPresent(traded[index]!) ? paid[index]! / traded[index]! : EMPTY,
  );
}

export const volumes = {
  ARBR({ count, open, high, low, close }, [n]) {
    const { sum } = partial;
    // the first bar has its own close for the one before
    const before = (index: number) => close[Math.max(0, index - 1)]!;
    const above = column(count, (index) => high[index]! - open[index]!);
    const below = column(count, (index) => open[index]! - low[index]!);
    // Moves to the wrong side count as 0: with 10 as the close before and a high of 9, nothing is
    // taken off the sum.
    const rises = column(count, (index) => Math.max(0, high[index]! - before(index)));
    const falls = column(count, (index) => Math.max(0, before(index) - low[index]!));
    return [share(sum(above, n), sum(below, n)), share(sum(rises, n), sum(falls, n))];
  },
  /** The averages are those of so many values before: bars without a value take no part. */
  CR({ count, high, low }, [n, ...averages]) {
    // The middle of the bar before. It reads `index - 1`, so it is called only from within
    // `moves`.
    const middle = (index: number) => (high[index - 1]! + low[index - 1]!) / 2;
    const rises = moves(count, (index) => Math.max(high[index]! - middle(index), 0));
    const falls = moves(count, (index) => Math.max(middle(index) - low[index]!, 0));
    const cr = share(partial.sum(rises, n), partial.sum(falls, n));
    // `places` maps a position among the values to its bar. Averages are taken over the packed
    // `values` and then written back to these bars, so gaps neither fill a window nor shift the
    // distance.
    const places = [...cr.keys()].filter((index) => !Number.isNaN(cr[index]));
    const values = column(places.length, (at) => cr[places[at]!]!);
    const lines = averages.map((m) => {
      // With `m` = 10 the distance is 5: the sixth value gets the first entry of `means`, and the
      // five before it stay `EMPTY`.
      const [means, distance] = [Ma(values, m), Math.floor(m / 2.5 + 1)];
      const line = column(count, () => EMPTY);
      for (const [at, place] of places.entries()) line[place] = means[at - distance] ?? EMPTY;
      return line;
    });
    return [cr, ...lines];
  },
  VR({ count, close, volume }, [n, m]) {
    // Sums the volume of just those bars whose close went the way of `sign`; the others add 0, so
    // the three sums share the same window.
    const when = (sign: number) => {
      const some = moves(count, (index) =>
        Math.sign(close[index]! - close[index - 1]!) === sign ? Math.round(volume[index]!) : 0,
      );
      return partial.sum(some, n);
    };
    const [rising, falling, even] = [when(1), when(-1), when(0)];
    const vr = column(count, (index) => {
      const below = 2 * falling[index]! + even[index]!;
      // Even bars count half on each side, with both sides doubled. Rising 300, falling 100 and
      // even 100 give 100 * 700 / 300, about 233.
      return isPresent(below) ? (100 * (2 * rising[index]! + even[index]!)) / below : 100;
    });
    const means = Ma(
      moves(count, (index) => vr[index]!),
      m,
    );
    // Here a missing mean is given as 0, not as a gap.
    return [vr, each(means, (value) => (!Number.isNaN(value) ? value : 0))];
  },
  /** A bar without volume, or a window without any range, has no value. */
  EMV({ count, high, low, volume }, [n, m]) {
    const traded = Ma(volume, n);
    const ranges = Ma(
      column(count, (index) => high[index]! - low[index]!),
      n,
    );
    const raw = moves(count, (index) => {
      const [top, bottom] = [high[index]!, low[index]!];
      const middle = (100 * (top + bottom - (high[index - 1]! + low[index - 1]!))) / (top + bottom);
      // The move of the middle in per cent grows when the bar's volume is below average and its
      // range above. A move of 10, with half the average volume and half the average range, stays
      // 10.
      const value = (middle * (traded[index]! / volume[index]!) * (top - bottom)) / ranges[index]!;
      return Number.isFinite(value) ? value : EMPTY;
    });
    // `Math.max` keeps the third argument at 1 or more when `n` is 1. With `n` = 14 the two calls
    // pass 13 and 26.
    const emv = Ma(raw, n, Math.max(1, n - 1));
    return [emv, Ma(emv, m, Math.max(1, 2 * n - 2))];
  },
  WVAD({ count, open, high, low, close, volume }, [n, m]) {
    const force = column(count, (index) => {
      const range = high[index]! - low[index]!;
      // A bar without range adds 0, so it doesn't spoil the sums it is part of. Open 10, close 11,
      // range 4 and volume 1000 give 250.
      return range ? ((close[index]! - open[index]!) / range) * volume[index]! : 0;
    });
    const wvad = each(Sum(force, n), (value) => value / 10_000);
    return [wvad, Ma(wvad, m)];
  },
  VPT({ count, close, volume }, [n, m]) {
    const force = moves(count, (index) => {
      const before = close[index - 1]!;
      // Volume times relative change: 1000 traded while the price goes from 10 to 10.5 gives 50.
      return before ? (volume[index]! * (close[index]! - before)) / before : EMPTY;
    });
    const vpt = Sum(force, n);
    return [vpt, Ma(vpt, m)];
  },
  AMV({ count, open, close, volume }, periods) {
    // An estimate of the money traded, at the middle of open and close. Volumes of 100 at 10 and
    // 300 at 12 then average 4600 / 400, so 11.5.
    const paid = column(count, (index) => (volume[index]! * (open[index]! + close[index]!)) / 2);
    return periods.map((n) => {
      const [money, traded] = [Sum(paid, n), Sum(volume, n)];
      return column(count, (index) =>
        isPresent(money[index]!) && isPresent(traded[index]!) ? money[index]! / traded[index]! : EMPTY,
      );
    });
  },
  CYS(bars) {
    // The window is fixed at 13 bars. A close of 10.5 over a cost of 10 gives 5.
    const average = cost(bars, 13);
    return [
      column(bars.count, (index) =>
        average[index] ? ((bars.close[index]! - average[index]!) / average[index]!) * 100 : EMPTY,
      ),
    ];
  },
  CYR(bars, [n, m]) {
    const average = cost(bars, n);
    const cyr = moves(bars.count, (index) => {
      const [now, before] = [average[index]!, average[index - 1]!];
      return isPresent(now) && isPresent(before) ? (now / before - 1) * 100 : EMPTY;
    });
    return [cyr, Ma(cyr, m)];
  },
  CYW({ count, high, low, close, volume }) {
    const force = column(count, (index) => {
      const [top, bottom, last] = [high[index]!, low[index]!, close[index]!];
      // The factor runs from -1 for a close at the low to 1 for one at the high. High 12, low 8
      // and close 11 give 0.5, so half the volume counts as positive.
      return top > bottom ? ((last - bottom + (last - top)) / (top - bottom)) * volume[index]! : 0;
    });
    return [each(Sum(force, 10), (value) => (isPresent(value) ? value / 10_000 : EMPTY))];
  },
  // The volume itself comes first, then one average for each period.
  VOL: ({ volume }, averages) => [volume, ...averages.map((n) => Ma(volume, n))],
} satisfies Record<string, Formula>;
