/*
 * Checks indicator calculations against stored reference values and against small cases whose
 * results can be worked out by hand. A seeded walk makes the same bars on each run, so the stored
 * numbers stay comparable; flat or single bars lead to divisions by zero and to windows that
 * aren't full. Most results pass through `calculate`, and the last test covers the value range
 * used for drawing.
 */
import { readFileSync } from 'node:fs';
import { expect, it } from 'vitest';
import { columnsOf } from './indicator-bars';
import { calculate, findConf, type IndicatorConf, indicatorConf, rangeOf } from './indicators';
import type { KlineBar } from './records';

/**
 * Worked out by another program, which goes bar by bar with lists. For each line: the first bar that has a value, and the
 * values there, at bar 100 and at the last one.
 */
const expected: readonly [type: number, label: string, lines: readonly (readonly [number, ...number[]])[]][] =
  JSON.parse(readFileSync(new URL('indicators.testing.json', import.meta.url), 'utf8'));

/** Some close where the one before did, some have no range. */
function walk(count: number): KlineBar[] {
  // Prices are whole hundredths until a bar is made, so 1000 is 10.00 and the walk gathers no
  // rounding errors.
  let [seed, close] = [7, 1000];
  const random = (below: number) => {
    // The product can exceed 2^53, where a plain number would lose its low digits, hence `BigInt`.
    // The remainder is below 2^31, so the shift by 16 never meets a sign bit.
    seed = Number((BigInt(seed) * 1103515245n + 12345n) % 2147483648n);
    return (seed >> 16) % below;
  };
  return Array.from({ length: count }, (_, index) => {
    const before = close;
    let open = before + random(21) - 10;
    // A bar that keeps its close also skips a draw. Adding, dropping or reordering calls of
    // `random` changes every later bar, and the stored values no longer fit.
    if (index % 13 !== 5) close = Math.max(500, before + random(41) - 20);
    let [high, low] = [Math.max(open, close) + random(12), Math.min(open, close) - random(12)];
    if (index % 17 === 9) open = high = low = close;
    const volume = (1 + random(900)) * 100;
    return bar(open / 100, high / 100, low / 100, close / 100, volume, (volume * (high + low)) / 200);
  });
}
const bar = (open: number, high: number, low: number, close: number, volume = 100, amount = volume): KlineBar => ({
  ...{ time: '', pclose: 0, open, high, low, close, avg: 0, volume, amount },
});
/**
 * Without `params` the built-in periods apply. The copies are plain arrays, which `toEqual` can
 * compare with literals.
 */
const lines = (label: string, bars: readonly KlineBar[], ...params: number[]) => {
  const conf = findConf([], 1, label)!;
  const param = params.length ? params.map((value) => ({ name: '', value })) : conf.param;
  return calculate({ ...conf, param }, columnsOf(bars)).map((line) => [...line]);
};

it('knows 39 indicators for panes besides volume and MACD, with a colour for each line', () => {
  expect(indicatorConf.filter(({ type }) => type === 1)).toHaveLength(41);
  for (const conf of indicatorConf) {
    // The label stands on both sides so that a failure tells which indicator has the wrong number
    // of lines.
    expect([conf.label, calculate(conf, columnsOf(walk(99))).length]).toEqual([conf.label, conf.line.length]);
  }
});

const bars = columnsOf(walk(160));
it.each(expected)('%d %s has the values of the other program', (type, label, expectedLines) => {
  const columns = calculate(findConf([], type, label) as IndicatorConf, bars);
  const found = columns.map((line) => {
    const first = line.findIndex((value) => !Number.isNaN(value));
    // Same layout as a stored line: index of the first value, then the values there, at bar 100
    // and at bar 159.
    return [first, ...[first, 100, line.length - 1].map((index) => Number(line[index]!.toPrecision(6)))];
  });
  // The deviation is relative, but absolute where the expected value is 0, which can't be a
  // divisor.
  const off = expectedLines.flatMap((line, index) =>
    line.map((value, at) => Math.abs(found[index]![at]! - value) / (Math.abs(value) || 1)),
  );
  // Negated so that NaN counts as off too; `share >= 1e-5` would let it pass.
  expect(off.filter((share) => !(share < 1e-5))).toEqual([]);
});

const flat = Array.from({ length: 30 }, () => bar(10, 10, 10, 10));
const empty = Number.NaN;
// Index 13 is the last of 14 bars and has no CCI there, yet has one as soon as a fifteenth bar
// follows. PCNT divides by the new close: 1 / 11, not 1 / 10.
it.each<[what: string, found: readonly (number | undefined)[], expected: readonly number[]]>([
  ['KDJ of bars without range', lines('KDJ', flat).map((line) => line.at(-1)), [50, 50, 50]],
  ['VR of an even market', lines('VR', flat).map((line) => line.at(-1)), [100, 100]],
  ['VR before its average', lines('VR', flat).map((line) => line[3]), [100, 0]],
  ['CCI of exactly as many bars as it needs', lines('CCI', walk(14)).map((line) => line.at(-1)), [empty]],
  ['CCI of one bar more', lines('CCI', walk(15)).map((line) => Number(!!line[13])), [1]],
  ['DKX of 20 bars', lines('DKX', walk(20)).map((line) => line.at(-1)), [empty, empty]],
  ['PCNT of a rise from 10 to 11', lines('PCNT', [bar(10, 10, 10, 10), bar(11, 11, 11, 11)], 1)[0]!, [empty, 100 / 11]],
  ['PSY of a first rise', lines('PSY', [bar(1, 1, 1, 1), bar(2, 2, 2, 2)])[0]!, [empty, 100 / 12]],
  ['ARBR of one bar', lines('ARBR', [bar(10, 12, 9, 11)]).flat(), [200, 50]],
  ['MFI without a rise', lines('MFI', flat).map((line) => line.at(-1)), [empty]],
  ['RSI of the first bar', lines('RSI', flat).map((line) => line[0]), [100, 100, 100]],
  [
    'DMI of equal moves both ways',
    lines('DMI', [bar(5, 6, 4, 5), bar(5, 7, 3, 5)], 1, 1).map((line) => line[1]),
    [0, 25, 100, empty],
  ],
])('%s', (_, found, expected) => {
  // Rounding hides noise in the last digits; a missing value becomes NaN, which `toEqual` takes as
  // equal to NaN.
  const rounded = (value: number | undefined) => Number(value?.toFixed(9));
  expect(found.map(rounded)).toEqual(expected.map(rounded));
});

it('leaves sums of nothing at exactly zero after large ones', () => {
  // The flat bars push the walk out of the sums. A rounding remainder left in a running sum would
  // give a number instead of NaN.
  const after = [...walk(40), ...Array.from({ length: 40 }, () => bar(7.1, 7.1, 7.1, 7.1))];
  expect(lines('CR', after)[0]!.at(-1)).toBeNaN();
  expect(lines('CYW', after)[0]!.at(-1)).toBeNaN();
});

it('counts a missing stick as zero, and no missing line', () => {
  const some = Float64Array.of(empty, 3, 5);
  // Both ends are included. Bar 0 alone has no value, so low stays above high and the range falls
  // back to [0, 0].
  expect([rangeOf('CYW', [some], 0, 2), rangeOf('KDJ', [some], 0, 2), rangeOf('KDJ', [some], 0, 0)]).toEqual([
    [0, 5],
    [3, 5],
    [0, 0],
  ]);
});
