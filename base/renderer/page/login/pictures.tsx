/*
 * Draws the built-in pictures as SVG, without any file to load, so they can stand in when others
 * are missing. BuiltInPicture picks a drawing by its index and sets the shared frame and size; the
 * drawings count upwards from a base line at 300, while SVG counts downwards, hence the many
 * subtractions.
 */
import { useId } from 'react';

// The login window's own pictures: a closing price, its candles and the depth of a book, drawn with numbers like theirs.

const closes = [80, 95, 86, 120, 110, 150, 132, 160, 152, 192, 176, 210, 196, 238, 220, 260];
const width = 625;

export const builtInPictures = [PriceLine, Candles, Depth];

export function BuiltInPicture({ index }: { index: number }) {
  // Wraps round, so any index from 0 up finds a picture: 4 % 3 is 1, the candles.
  const Picture = builtInPictures[index % builtInPictures.length] ?? PriceLine;
  return (
    <div className={`own own-${index % builtInPictures.length}`}>
      <h1>Ombrel</h1>
      <p>机构交易终端</p>
      <svg viewBox={`0 0 ${width} 300`} aria-hidden="true">
        <Picture />
      </svg>
    </div>
  );
}

function PriceLine() {
  // A gradient is found by its id across the whole page, so each drawing needs one of its own.
  const id = useId();
  // Sixteen closes have fifteen gaps, so a step is about 41.7 and the last point lands on the
  // right edge.
  const step = width / (closes.length - 1);
  // A close of 80 lies at 220 and one of 260 at 40. The joined text lacks its leading M, so that
  // line and filled area can share it.
  const line = closes.map((close, index) => `${index * step} ${300 - close}`).join('L');
  return (
    <>
      <linearGradient id={id} x2="0" y2="1">
        <stop stopColor="#599bff" stopOpacity=".38" />
        <stop offset="1" stopColor="#599bff" stopOpacity="0" />
      </linearGradient>
      <path d={`M${line}V300H0z`} fill={`url(#${id})`} />
      <path d={`M${line}`} fill="none" stroke="#7fb2ff" strokeWidth="1.6" strokeLinejoin="round" />
    </>
  );
}

function Candles() {
  const count = 34;
  const step = width / count;
  const at = (index: number) => 60 + index * 4.6 + Math.sin(index * 0.62) * 26 + Math.sin(index * 1.9) * 12;
  return Array.from({ length: count }, (_, index) => {
    // A candle opens where the one before it closed, as both come from the same formula.
    const [open, close] = [at(index), at(index + 1)];
    const [low, high] = [Math.min(open, close), Math.max(open, close)];
    const x = index * step + step / 2;
    return (
      <g key={x} className={close >= open ? 'up' : 'down'}>
        <path d={`M${x} ${300 - high - 9}V${300 - low + 8}`} />
        <rect x={x - 5} y={300 - high} width="10" height={Math.max(2, high - low)} />
      </g>
    );
  });
}

/** What stands in the book on each side of the price, added up. */
function Depth() {
  const steps = 13;
  const middle = width * 0.52;
  const side = (sign: 1 | -1) => {
    // Begins 5 units off the middle, which leaves a gap of 10 between the two sides.
    let [height, path] = [12, `M${middle + sign * 5} 300`];
    for (let step = 1; step <= steps; step++) {
      // One stair: up to the height, then outwards. The thirteenth ends 337.8 from the middle at
      // 325, just past either edge of the picture.
      path += `V${300 - height}H${middle + sign * (5 + step * 25.6)}`;
      height += 9 + Math.abs(Math.sin(step * (sign + 2.6))) * 17;
    }
    return `${path}V300z`;
  };
  return (
    <>
      <path className="up" d={side(-1)} />
      <path className="down" d={side(1)} />
    </>
  );
}
