// What indicators are made of. A column has one number for each bar; NaN where there is none. Windows leave those out: a
// mean divides by the number of values that are there. A window has a value once so many bars have passed since the first.

export type Column = Float64Array;

export function column(length: number, value: (index: number) => number): Column {
  const values = new Float64Array(length);
  for (let index = 0; index < length; index++) values[index] = value(index);
  return values;
}

/** There, and not zero: most steps that combine results leave a zero out. */
export function isPresent(value: number): boolean {
  return value !== 0 && !Number.isNaN(value);
}

type Combine = (one: number, other: number) => number;
const either =
  (combine: Combine): Combine =>
  (one, other) =>
    Number.isNaN(one) ? other : Number.isNaN(other) ? one : combine(one, other);
const plus = either((one, other) => one + other);
const least = either(Math.min);
const most = either(Math.max);

/**
 * Over the last bars of each one, fewer at the beginning. Blocks of that length are summed up from both ends, so that
 * nothing is ever taken away again: what was zero all along is exactly zero.
 */
function slide(input: Column, period: number, combine: Combine): Column {
  const { length } = input;
  const size = Math.max(1, Math.trunc(period) || 1);
  const output = new Float64Array(length);
  const toEnd = new Float64Array(size);
  let fromStart = Number.NaN;
  for (let index = 0; index < length; index++) {
    const at = index % size;
    if (at === 0) {
      // the block that has just ended
      let sum = Number.NaN;
      for (let back = 1; back <= size && index >= back; back++) {
        sum = combine(input[index - back]!, sum);
        toEnd[size - back] = sum;
      }
      fromStart = Number.NaN;
    }
    fromStart = combine(fromStart, input[index]!);
    output[index] = index < size || at === size - 1 ? fromStart : combine(toEnd[at + 1]!, fromStart);
  }
  return output;
}

/** Without what stands before the first full window. */
function whole(input: Column, period: number, output: Column, from = firstOf(input)): Column {
  return output.fill(Number.NaN, 0, Math.max(0, Math.min(output.length, from + period - 1)));
}

function firstOf(input: Column): number {
  const first = input.findIndex((value) => !Number.isNaN(value));
  return first < 0 ? input.length : first;
}

function mean(input: Column, period: number): Column {
  const sums = slide(input, period, plus);
  const counts = slide(
    column(input.length, (index) => (!Number.isNaN(input[index]) ? 1 : 0)),
    period,
    plus,
  );
  return column(input.length, (index) => sums[index]! / counts[index]!);
}

/** Each value has a part in the next one. The first one stands for itself. */
function recur(input: Column, next: (value: number, before: number) => number): Column {
  let before = Number.NaN;
  return column(input.length, (index) => {
    const value = input[index]!;
    if (Number.isNaN(value)) return value;
    before = Number.isNaN(before) ? value : next(value, before);
    return before;
  });
}

export const IndicatorMath = {
  /** Windows that begin with the first bar, however few there are. */
  partial: {
    sum: (x: Column, n: number) => slide(x, n, plus),
    low: (x: Column, n: number) => slide(x, n, least),
    high: (x: Column, n: number) => slide(x, n, most),
    mean,
  },
  /** `from` is the bar with which the windows begin when that one may be empty. */
  Ma: (x: Column, n: number, from?: number) => whole(x, n, mean(x, n), from),
  Sum: (x: Column, n: number) => whole(x, n, slide(x, n, plus)),
  LLV: (x: Column, n: number) => whole(x, n, slide(x, n, least)),
  HHV: (x: Column, n: number) => whole(x, n, slide(x, n, most)),
  /** Of a sample: it divides by one less than there are. */
  Stddev(x: Column, n: number): Column {
    const means = mean(x, n);
    const output = column(x.length, (index) => {
      let [sum, count] = [0, 0];
      for (let at = Math.max(0, index - n + 1); at <= index; at++) {
        const off = x[at]! - means[index]!;
        if (Number.isNaN(off)) continue;
        sum += off * off;
        count++;
      }
      return Math.sqrt(sum / (count - 1));
    });
    return whole(x, n, output);
  },
  Ref: (x: Column, n: number) => column(x.length, (index) => x[index - n] ?? Number.NaN),
  Ema: (x: Column, n: number) => recur(x, (value, before) => (2 * value + (n - 1) * before) / (n + 1)),
  Sma: (x: Column, n: number, m = 1) => recur(x, (value, before) => (m * value + (n - m) * before) / n),
  /** Begins with the mean of the first values. */
  Expmema(x: Column, n: number): Column {
    let [count, before] = [0, 0];
    return column(x.length, (index) => {
      const value = x[index]!;
      if (Number.isNaN(value)) return value;
      count++;
      if (count > n) before = (2 * value + (n - 1) * before) / (n + 1);
      else before += value / n;
      return count < n ? Number.NaN : before;
    });
  },
};
