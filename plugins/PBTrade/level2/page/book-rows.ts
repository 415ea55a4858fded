import type { PlainLevel } from '@ob/trade';
import { LEVELS } from '../common/panel-settings';
import type { Picture } from '../common/panel-store';
import type { PlainTrade } from '../common/trades';
import type { CanvasRow, Pen } from './row-canvas';

// The book and its trades as rows of a canvas.

export interface Shown extends Picture {
  /** The close before, which tells what has risen; 0 for none. */
  readonly close: number;
  readonly digits: number;
  /** Shares in one of the quantities that are shown. */
  readonly numUnit: number;
}

export const LEVEL_HEIGHT = 26;
export const LAST_HEIGHT = 30;
const TRADE_HEIGHT = 18;
/** From this width on there is room for what has changed; below a mark has to do. */
const WIDE = 250;

const grouped = new Intl.NumberFormat('en-US', { maximumFractionDigits: 0 });
/** What is as large as that is told in 万. */
const [LARGE, LARGE_CHANGE] = [10_000_000, 1_000_000];
function countOf(value: number, large = LARGE): string {
  if (Math.abs(value) >= large) return `${grouped.format(value / 10_000)}万`;
  // a few shares are less than one lot, and not none
  return value < 10 && value % 1 ? value.toFixed(value < 0.05 ? 2 : 1) : grouped.format(value);
}

const priced = new Map<number, Intl.NumberFormat>();
export function priceText(price: number | undefined, digits: number): string {
  if (!price) return '-';
  let format = priced.get(digits);
  if (!format) {
    format = new Intl.NumberFormat('en-US', { minimumFractionDigits: digits, maximumFractionDigits: digits });
    priced.set(digits, format);
  }
  return format.format(price);
}

const lookOf = (price: number, close: number) =>
  !price || !close || price === close ? 'text' : price > close ? 'up' : 'down';

/** Ten levels a side, the best ones in the middle with the last price between them. */
export function bookRows(shown: Shown): CanvasRow[] {
  const { book, close, digits, numUnit } = shown;
  const { asks = [], bids = [], last = 0 } = book ?? {};
  const largest = Math.max(1, ...asks.map(({ volume }) => volume), ...bids.map(({ volume }) => volume));
  const dearest = Math.max(0, ...asks.map(({ price }) => price), ...bids.map(({ price }) => price));
  // prices of bonds are long, and none may run into its quantity; all digits are as wide as the 0 between them
  const widest = `${priceText(dearest, digits)}0${countOf(largest / numUnit)}`.replace(/\d/g, '0');
  const level = (side: 'ask' | 'bid', levels: readonly PlainLevel[], at: number): CanvasRow => {
    const { price = 0, volume = 0, change = 0 } = levels[at] ?? {};
    const share = Math.round((volume / largest) * 100) / 100;
    const texts = [priceText(price, digits), price ? countOf(volume / numUnit) : '-'] as const;
    const [moved, color] = [Math.round(change / numUnit), lookOf(price, close)];
    return {
      height: LEVEL_HEIGHT,
      look: `${texts[0]} ${texts[1]} ${moved} ${share} ${color} ${widest}`,
      label: labels[side][at]!,
      paint: (pen, width) => paintLevel(pen, width, { side, color, share, texts, widest, moved }),
    };
  };
  const now: CanvasRow = {
    height: LAST_HEIGHT,
    look: `${last} ${close} ${digits}`,
    paint(pen, width) {
      const color = lookOf(last, close);
      pen.box('raised', 0, 0, width + 1, LAST_HEIGHT);
      pen.text(priceText(last, digits), { x: 8, y: 16, size: 22, color });
      if (!last || !close) return;
      const change = (last / close - 1) * 100;
      const sign = color === 'up' ? '+' : color === 'down' ? '−' : '';
      pen.text(`${sign}${Math.abs(change).toFixed(2)}%`, { x: width - 8, y: 17, size: 12, color, align: 'right' });
    },
  };
  return [
    ...places.toReversed().map((at) => level('ask', asks, at)),
    now,
    ...places.map((at) => level('bid', bids, at)),
  ];
}

const places = Array.from({ length: LEVELS }, (_, at) => at);
const MIDDLE = LEVEL_HEIGHT / 2 + 1;

const labelsOf = (word: string, color: string) =>
  places.map((at) => ({
    width: 43,
    paint(pen: Pen) {
      const { context } = pen;
      context.globalAlpha = 0.17;
      context.fillStyle = pen.ink(color);
      context.beginPath();
      context.roundRect(25, 5, 16, 16, 3);
      context.fill();
      context.globalAlpha = 1;
      pen.text(word, { x: 5, y: MIDDLE, size: 12, color });
      pen.text(String(at + 1), { x: 33, y: MIDDLE, size: 11, color, align: 'center' });
    },
  }));
const labels = { ask: labelsOf('卖', 'accent'), bid: labelsOf('买', 'buy-text') };

interface PaintedLevel {
  readonly side: 'ask' | 'bid';
  readonly color: string;
  /** Of the largest quantity in the book. */
  readonly share: number;
  readonly texts: readonly [price: string, quantity: string];
  /** As wide as the longest ones of the book, side by side. */
  readonly widest: string;
  readonly moved: number;
}

const PRICE_AT = 45;

function paintLevel(pen: Pen, width: number, { side, color, share, texts, widest, moved }: PaintedLevel): void {
  const { context } = pen;
  const isWide = width >= WIDE;
  const end = width - (isWide ? 81 : 18);
  const length = share * (isWide ? 90 : Math.min(120, width / 2));
  context.globalAlpha = 0.14;
  pen.box(side === 'ask' ? 'down' : 'up', end - length, 4, length, LEVEL_HEIGHT - 8);
  context.globalAlpha = 1;
  const size = pen.sizeFor(widest, end - PRICE_AT);
  pen.text(texts[0], { x: PRICE_AT, y: MIDDLE, size, color });
  pen.text(texts[1], { x: end, y: MIDDLE, size, align: 'right' });
  if (!moved) return;
  const direction = moved > 0 ? 'up' : 'down';
  if (isWide) {
    const text = `${moved > 0 ? '+' : '−'}${countOf(Math.abs(moved), LARGE_CHANGE)}`;
    return pen.text(text, { x: width - 10, y: MIDDLE, color: direction, align: 'right' });
  }
  const [middle, down] = [width - 9, moved > 0 ? 2.5 : -2.5];
  context.fillStyle = pen.ink(direction);
  context.beginPath();
  context.moveTo(middle - 3.5, MIDDLE + down);
  context.lineTo(middle + 3.5, MIDDLE + down);
  context.lineTo(middle, MIDDLE - down);
  context.fill();
}

const tradeLooks: Readonly<Record<string, string>> = { B: 'up', S: 'down' };

/** As many as there is room for, the latest at the bottom. */
export function tradeRows({ trades, close, digits, numUnit }: Shown, height: number): CanvasRow[] {
  const room = Math.floor(height / TRADE_HEIGHT);
  const seen = room > 0 ? trades.slice(-room) : [];
  return seen.map((trade: PlainTrade, at) => {
    const time = seen[at - 1]?.time === trade.time ? '' : trade.time.slice(3);
    const price = priceText(trade.price, digits);
    const volume = countOf(trade.volume / numUnit);
    return {
      height: TRADE_HEIGHT,
      look: `${time} ${price} ${volume} ${trade.side} ${lookOf(trade.price, close)}`,
      paint(pen, width) {
        const y = TRADE_HEIGHT / 2 + 1;
        pen.text(time, { x: 8, y, size: 12, color: 'name' });
        const color = lookOf(trade.price, close);
        pen.text(price, { x: 8 + (width - 16) * 0.62, y, size: 12, color, align: 'right' });
        const side = tradeLooks[trade.side] ?? 'text';
        pen.text(volume, { x: width - 8, y, size: 12, color: side, align: 'right' });
      },
    };
  });
}
