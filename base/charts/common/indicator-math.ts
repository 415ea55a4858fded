// What indicators are made of. A column has one number for each bar; NaN where there is none. Windows leave those out: a
// mean divides by the number of values that are there. A window has a value once so many bars have passed since the first.
// All of it runs with every pushed price, over thousands of bars: the loops here are plain ones.

export type Column = Float64Array;

let pad: Column[] | undefined;
let used = 0;

/** All of it is written by whoever gets it. */
export function newColumn(length: number): Column {
  if (!pad) return new Float64Array(length);
  const known = pad[used];
  const given = known?.length === length ? known : new Float64Array(length);
  pad[used++] = given;
  return given;
}

/**
 * What is worked out with every pushed price needs the same columns each time. Those of the last time are written anew,
 * results among them.
 */
export function onPad<T>(columns: Column[], work: () => T): T {
  pad = columns;
  used = 0;
  try {
    return work();
  } finally {
    pad = undefined;
  }
}

export function column(length: number, value: (index: number) => number): Column {
  const values = newColumn(length);
  for (let index = 0; index < length; index++) values[index] = value(index);
  return values;
}

export function each(values: Column, change: (value: number) => number): Column {
  return column(values.length, (index) => change(values[index]!));
}

/** There, and not zero: most steps that combine results leave a zero out. */
export function isPresent(value: number): boolean {
  return value !== 0 && !Number.isNaN(value);
}

// Windows over the last bars of each one, fewer at the beginning. Blocks of a window's length are worked out from both
// ends, and each window is the end of one with the begin of the next. So nothing is ever taken away again, and what was
// zero all along adds up to exactly zero.

const sizeOf = (period: number) => Math.max(1, Math.trunc(period) || 1);

/** Sums; with `isMean` divided by how many values there are. NaN where there is none. */
function sums(input: Column, period: number, isMean: boolean): Column {
  const { length } = input;
  const size = sizeOf(period);
  const output = newColumn(length);
  const [endSums, endCounts] = [new Float64Array(size + 1), new Float64Array(size + 1)];
  let [sum, count] = [0, 0];
  for (let index = 0, at = 0; index < length; index++, at++) {
    if (at === size) {
      at = 0;
      [sum, count] = [0, 0];
      for (let back = 1; back <= size; back++) {
        const value = input[index - back]!;
        if (!Number.isNaN(value)) {
          sum += value;
          count++;
        }
        endSums[size - back] = sum;
        endCounts[size - back] = count;
      }
      [sum, count] = [0, 0];
    }
    const value = input[index]!;
    if (!Number.isNaN(value)) {
      sum += value;
      count++;
    }
    const all = count + endCounts[at + 1]!;
    if (all === 0) output[index] = Number.NaN;
    else output[index] = (sum + endSums[at + 1]!) / (isMean ? all : 1);
  }
  return output;
}

/** The highest values, or with `sign` -1 the lowest. */
function extremes(input: Column, period: number, sign: 1 | -1): Column {
  const { length } = input;
  const size = sizeOf(period);
  const output = newColumn(length);
  const ends = new Float64Array(size + 1).fill(Number.NEGATIVE_INFINITY);
  let most = Number.NEGATIVE_INFINITY;
  for (let index = 0, at = 0; index < length; index++, at++) {
    if (at === size) {
      at = 0;
      most = Number.NEGATIVE_INFINITY;
      for (let back = 1; back <= size; back++) {
        const value = sign * input[index - back]!;
        if (value > most) most = value;
        ends[size - back] = most;
      }
      most = Number.NEGATIVE_INFINITY;
    }
    const value = sign * input[index]!;
    if (value > most) most = value;
    const end = ends[at + 1]!;
    const found = Math.max(most, end);
    output[index] = found === Number.NEGATIVE_INFINITY ? Number.NaN : sign * found;
  }
  return output;
}

/** Without what stands before the first full window. */
function whole(input: Column, period: number, output: Column, from = firstOf(input)): Column {
  return output.fill(Number.NaN, 0, Math.max(0, Math.min(output.length, from + period - 1)));
}

function firstOf(input: Column): number {
  for (let index = 0; index < input.length; index++) if (!Number.isNaN(input[index]!)) return index;
  return input.length;
}

/** Each result has so many parts of the value, and for the rest those of the result before. The first value stands for itself. */
function smooth(input: Column, parts: number, total: number): Column {
  const output = newColumn(input.length);
  let before = Number.NaN;
  for (let index = 0; index < input.length; index++) {
    const value = input[index]!;
    if (!Number.isNaN(value)) {
      before = Number.isNaN(before) ? value : (parts * value + (total - parts) * before) / total;
      output[index] = before;
    } else output[index] = value;
  }
  return output;
}

export const IndicatorMath = {
  /** Windows that begin with the first bar, however few there are. */
  partial: {
    sum: (x: Column, n: number) => sums(x, n, false),
    mean: (x: Column, n: number) => sums(x, n, true),
    low: (x: Column, n: number) => extremes(x, n, -1),
    high: (x: Column, n: number) => extremes(x, n, 1),
  },
  /** `from` is the bar with which the windows begin when that one may be empty. */
  Ma: (x: Column, n: number, from?: number) => whole(x, n, sums(x, n, true), from),
  Sum: (x: Column, n: number) => whole(x, n, sums(x, n, false)),
  LLV: (x: Column, n: number) => whole(x, n, extremes(x, n, -1)),
  HHV: (x: Column, n: number) => whole(x, n, extremes(x, n, 1)),
  /** Of a sample: it divides by one less than there are. */
  Stddev(x: Column, n: number): Column {
    const means = sums(x, n, true);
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
  Ema: (x: Column, n: number) => smooth(x, 2, n + 1),
  Sma: (x: Column, n: number, m = 1) => smooth(x, m, n),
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
