/*
 * Draws the trend as SVG: a grid with its scale, day labels, a line for each entry, and a tip for
 * the day under the pointer. `xOf` and `yOf` turn a place in `days` and a change into pixels, and
 * everything drawn goes through them. The pointer handler goes the other way, from pixels to a
 * day, and keeps that day as the only state. `Change` writes a line's last figure and is used
 * outside the chart too.
 */
import { type PointerEvent, useState } from 'react';
import { writeDay } from '../../core/common/calendar';
import { formatPercent } from '../../core/common/format';
import { assetTrendTooltip, changeClass, changeText, scaleOf, type Trend, type TrendLine } from '../common/trend';

// Lines in per cent since their first days. What is looked at is the strong one, the index the dashed one.

const ROOM = { top: 14, right: 18, bottom: 24, left: 50 };
/**
 * Width in pixels that is reckoned for each day label.
 */
const LABEL = 64;
const TIP = { width: 190, gap: 12 };

export interface TrendChartProps extends Trend {
  /** The line that is looked at, and the index. */
  main: string;
  benchmark: string;
  width: number;
  height: number;
}

export function TrendChart({ days, lines, main, benchmark, width, height }: TrendChartProps) {
  // Place in `days` that the pointer is nearest to; undefined when it is not over the chart.
  const [at, setAt] = useState<number>();
  const scale = scaleOf(lines);
  // The scale has to rise and have at least two steps: `yOf` divides by `high - low`, and the step
  // between the first two decides the decimals of the labels.
  const [low, high] = [scale[0]!, scale.at(-1)!];
  // At least 1, so that a place smaller than its margins gives no zero or negative sizes to divide
  // by.
  const [wide, tall] = [Math.max(1, width - ROOM.left - ROOM.right), Math.max(1, height - ROOM.top - ROOM.bottom)];
  // Spreads the days from edge to edge: at a width of 568, `wide` is 500, and the fourth of 11
  // days stands at 50 + 3 / 10 * 500 = 200. A single day stands in the middle, as there would be a
  // division by zero.
  const xOf = (index: number) => ROOM.left + (days.length > 1 ? (index / (days.length - 1)) * wide : wide / 2);
  // SVG counts downwards, so the highest change gets the smallest y.
  const yOf = (change: number) => ROOM.top + ((high - change) / (high - low)) * tall;
  // The reverse of `xOf`: with the same sizes, x = 198 gives 2.96 and so place 3. Pointers in the
  // margins are held to the first or last day.
  const point = (event: PointerEvent<SVGSVGElement>) => {
    const x = event.clientX - event.currentTarget.getBoundingClientRect().left;
    const index = Math.round(((x - ROOM.left) / wide) * (days.length - 1));
    setAt(days.length ? Math.min(days.length - 1, Math.max(0, index || 0)) : undefined);
  };
  // The days can become fewer while the pointer rests, so a place kept from a longer period is
  // dropped here before anything is looked up by it.
  const place = at !== undefined && at < days.length ? at : undefined;
  // Either is undefined if there is no such line; circles and tip then do without it.
  const [product, index] = [main, benchmark].map((id) => lines.find((line) => line.id === id));
  // Labels every so many days: 500 pixels hold 7 labels, so 60 days give ceil(60 / 7) = 9.
  const step = Math.max(1, Math.ceil(days.length / Math.max(1, Math.floor(wide / LABEL))));
  return (
    <div className="trend-chart">
      <svg
        {...{ width, height, role: 'img', 'aria-label': '资产走势' }}
        onPointerMove={point}
        onPointerLeave={() => setAt(undefined)}
      >
        {scale.map((change) => (
          <g key={change}>
            <path className={change ? 'grid' : 'zero'} d={`M${ROOM.left} ${half(yOf(change))}H${width - ROOM.right}`} />
            <text x={ROOM.left - 8} y={yOf(change) + 4} textAnchor="end">
              {formatPercent(change, scale[1]! - scale[0]! < 0.01 ? 2 : 0).replace('%', '')}
            </text>
          </g>
        ))}
        {days.map((day, number) => {
          // the last day has its label, and the one before it leaves room
          const isLast = number === days.length - 1;
          // With 60 days and a step of 9, place 54 would have a label but lies beyond 59 - 6.3 =
          // 52.7, too near to the last one; 45 stays.
          if (!isLast && (number % step || number > days.length - 1 - step * 0.7)) return null;
          return (
            <text key={day} x={xOf(number)} y={height - 7} textAnchor={isLast && number ? 'end' : 'middle'}>
              {writeDay(day, 'MM-DD')}
            </text>
          );
        })}
        {lines.map((line) => (
          <path
            key={line.id}
            className={line.id === main ? 'line main' : line.id === benchmark ? 'line index' : 'line'}
            stroke={line.colour}
            d={pathOf(line, xOf, yOf)}
          />
        ))}
        {place !== undefined && (
          <path className="cross" d={`M${half(xOf(place))} ${ROOM.top}V${height - ROOM.bottom}`} />
        )}
        {[product, index].map((line) => {
          // a line of one day is no line
          const number = place ?? (days.length === 1 ? 0 : undefined);
          // A line may have no value on a day, and then gets no circle there.
          const change = number === undefined ? undefined : line?.changes[number];
          return line && change !== undefined ? (
            <circle key={line.id} cx={xOf(number!)} cy={yOf(change)} r={3.5} fill={line.colour} />
          ) : null;
        })}
      </svg>
      {place !== undefined && (product || index) && (
        <div
          className="trend-tip"
          style={{
            width: TIP.width,
            left: xOf(place) > width / 2 ? xOf(place) - TIP.width - TIP.gap : xOf(place) + TIP.gap,
          }}
        >
          <b>{writeDay(days[place]!)}</b>
          {product && <b style={{ color: product.colour }}>{product.name}</b>}
          {assetTrendTooltip(place, product, index).map(({ label, text, style, colour }) => (
            <div key={label}>
              <span>
                {colour && <i style={{ background: colour }} />}
                {label}
              </span>
              <span className={style ?? 'strong'}>{text}</span>
            </div>
          ))}
        </div>
      )}
    </div>
  );
}

/** Of what a line has come to. */
export function Change({ line }: { line: TrendLine | undefined }) {
  // The class is made from the written text, so colour and figure rest on the same value.
  const text = changeText(line?.last);
  return <em className={text === '--' ? undefined : changeClass(text)}>{text}</em>;
}

/**
 * Puts a line on the middle of a pixel, 113.6 becoming 114.5, so that a stroke one pixel wide does
 * not blur over two.
 */
const half = (value: number) => Math.round(value) + 0.5;

/**
 * Days without a value are left out, and the line runs straight between their neighbours. `at`
 * still counts them, so the other points keep their places.
 */
function pathOf({ changes }: TrendLine, xOf: (at: number) => number, yOf: (change: number) => number): string {
  const points = changes.flatMap((change, at) =>
    change === undefined ? [] : [`${xOf(at).toFixed(1)} ${yOf(change).toFixed(1)}`],
  );
  return points.length ? `M${points.join('L')}` : '';
}
