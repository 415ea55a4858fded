/*
 * Paints one row of `bookRows` with a fake canvas context that notes where each text begins and
 * ends. So it can be checked without a browser that price and quantity keep apart and that less
 * than a lot is still told.
 */
import { expect, test, vi } from 'vitest';
import { bookRows } from './book-rows';
import { Pen } from './row-canvas';

/** Where each text begins and ends, if every character is half as wide as it is high. */
function drawnAt(width: number, price: number, digits: number, volume: number) {
  vi.stubGlobal('document', {});
  vi.stubGlobal('getComputedStyle', () => ({ getPropertyValue: () => 'sans' }));
  const drawn: { text: string; from: number; to: number }[] = [];
  const context = {
    ...{ font: '', textAlign: 'left', fillRect() {}, beginPath() {}, moveTo() {}, lineTo() {}, fill() {} },
    measureText: (text: string) => ({ width: (text.length * Number.parseInt(context.font, 10)) / 2 }),
    fillText(text: string, x: number) {
      const { width } = context.measureText(text);
      const from = context.textAlign === 'right' ? x - width : x;
      drawn.push({ text, from, to: from + width });
    },
  };
  const book = { asks: [{ price, volume }], bids: [] };
  // The asks run from the tenth down to the best, so the best one is at 9. Its label isn't painted
  // here, which leaves the price as the first text and the quantity as the second.
  const best = bookRows({ book, trades: [], close: price, digits, numUnit: 1 })[9]!;
  best.paint(new Pen(context as unknown as CanvasRenderingContext2D), width);
  vi.unstubAllGlobals();
  return drawn;
}

test.each([
  [151, 101.072, 3, 12_280],
  [151, 1486.1, 2, 5403],
  [250, 101.072, 3, 9_123_456],
])('in a panel of %i the price %f never runs into its quantity', (width, price, digits, volume) => {
  const [first, second] = drawnAt(width, price, digits, volume);
  expect(second!.from - first!.to).toBeGreaterThan(4);
});

// With a `numUnit` of 1 the volumes are lots already; 0.03 gets two decimals for being under 0.05.
test('three shares that are left of an order are not none', () => {
  expect([0.03, 0.5, 2.4, 120].map((lots) => drawnAt(250, 21.19, 2, lots)[1]!.text)).toEqual([
    '0.03',
    '0.5',
    '2.4',
    '120',
  ]);
});
