/*
 * Draws how the basis of one futures contract has moved, as an SVG line with levels, times and the
 * marks at which waiting hedges will start. BasisChart passes a chosen contract to Chart, which
 * takes its BasisSeries from a map shared by the whole window. Chart measures its own field, and
 * pictureOf turns the series, the plot size and the limits into coordinates. The series changes
 * outside React's sight, so a timer and a listener ask for new renders while the chart has a
 * width.
 */
import { firmClock } from '@ob/renderer';
import { Constants, PBDicts as F, formatDate, numberOf, type TradeRow, textOf, toFixed } from '@ob/trade';
import { Empty, Veil } from '@ob/ui';
import { useEffect, useReducer, useRef, useState } from 'react';
import { quoteWatch } from '../../data/page/trade-data';
import { BasisSeries, pictureOf } from '../common/basis-series';
import { hedgesOfToday } from './hedge-service';

export interface Contract {
  readonly market: string;
  readonly stkcode: string;
}

const { hedgeStrategyStatus: status } = Constants;
/**
 * In milliseconds. A steady beat limits the drawing to about once a second, however often quotes
 * arrive.
 */
const REDRAW = 1000;
/**
 * Pixels kept free around the plot: level labels stand on the left, times below. A field 400 wide
 * leaves 400 - 52 - 10 = 338 for the line.
 */
const [LEFT, RIGHT, TOP, BOTTOM] = [52, 10, 6, 18];

/** For as long as the window lives: who comes back to a contract sees how it has gone meanwhile. */
const known = new Map<string, BasisSeries>();

function seriesOf({ market, stkcode }: Contract): BasisSeries {
  const key = `${market}:${stkcode}`;
  const series = known.get(key) ?? new BasisSeries({ market, stkcode }, quoteWatch, firmClock);
  known.set(key, series);
  return series;
}

/** At which hedges that wait for this contract will start. */
function limitsOf({ market, stkcode }: Contract): number[] {
  // A hedge that doesn't wait for this contract gives an empty list, which flatMap drops. With one
  // waiting hedge at basis 12.5 and one already started, the result is [12.5].
  return Object.values(hedgesOfToday()).flatMap(({ hedgeParams, told, match }) => {
    const isOf = (row: TradeRow) => row[F.FN_MARKET] === market && row[F.FN_STKCODE] === stkcode;
    const isWaiting = hedgeParams['isBasis'] && told < status.start;
    const isMeant = Object.values(match).some((leg) => Object.values(leg.data).some(isOf));
    return isWaiting && isMeant ? [numberOf(hedgeParams['basis'])] : [];
  });
}

/** How far a contract has been above its index since it was first looked at. */
export function BasisChart({ contract }: { contract: Contract | undefined }) {
  if (!contract?.stkcode) return <Empty title="请选择期货合约" />;
  // The key makes React mount a new Chart for another contract. Without it the old series would
  // stay, since Chart fetches its series only on mounting.
  return <Chart key={`${contract.market}:${contract.stkcode}`} contract={contract} />;
}

function Chart({ contract }: { contract: Contract }) {
  const [series] = useState(() => seriesOf(contract));
  // Nobody reads the count. Raising it makes React render again, and that render reads the series
  // afresh.
  const [, draw] = useReducer((count: number) => count + 1, 0);
  const field = useRef<HTMLDivElement>(null);
  const [size, setSize] = useState({ width: 0, height: 0 });
  useEffect(() => {
    const sizes = new ResizeObserver(([entry]) => setSize(entry!.contentRect));
    sizes.observe(field.current!);
    return () => sizes.disconnect();
  }, []);
  // a hidden chart has no size, and draws nothing
  const isSeen = size.width > 0;
  useEffect(() => {
    if (!isSeen) return;
    const timer = setInterval(draw, REDRAW);
    // The first two points are drawn as they come, so that the user needn't wait for the timer.
    // From the third on the timer alone is enough.
    const listening = series.onChange(() => series.points.length < 3 && draw());
    return () => {
      clearInterval(timer);
      listening.dispose();
    };
  }, [isSeen, series]);

  // Negative until the field has been measured: 0 - 52 - 10 = -62. pictureOf is called even then.
  const plot = { width: size.width - LEFT - RIGHT, height: size.height - TOP - BOTTOM };
  // Worked out in each render, so a hedge that has started meanwhile loses its line with the next
  // redraw.
  const picture = pictureOf(series, plot, limitsOf(contract));
  const { last, range, points, fault } = series;
  const since = points[0] && formatDate('hh:mm:ss', new Date(points[0].time));
  return (
    <section className="basis-chart" aria-label="基差走势">
      <header>
        <b>{contract.stkcode}</b>
        <span>
          期现差 <strong>{last === undefined ? '--' : toFixed(last, 2)}</strong>
        </span>
        {range && (
          <span>
            最高 {toFixed(range.high, 2)} 最低 {toFixed(range.low, 2)}
          </span>
        )}
        {since && <span className="weak">{since} 起</span>}
      </header>
      <Veil stale={fault && `${fault}，基差已停止更新`}>
        <div ref={field} className="field">
          {picture ? (
            <svg width={size.width} height={size.height} role="img" aria-label={`${textOf(contract.stkcode)} 基差`}>
              <g transform={`translate(${LEFT} ${TOP})`}>
                {picture.levels.map(({ y, value }) => (
                  <g key={y} className="level">
                    <line x2={plot.width} y1={y} y2={y} />
                    <text x={-6} y={y + 4} textAnchor="end">
                      {toFixed(value, 1)}
                    </text>
                  </g>
                ))}
                {picture.times.map(({ x, time }, index) => (
                  <text
                    key={x}
                    x={x}
                    y={plot.height + 14}
                    textAnchor={index === 0 ? 'start' : index === picture.times.length - 1 ? 'end' : 'middle'}
                  >
                    {formatDate('hh:mm', new Date(time))}
                  </text>
                ))}
                {picture.limits.map((y) => (
                  <line key={y} className="limit" x2={plot.width} y1={y} y2={y} />
                ))}
                <path d={picture.path} />
                {picture.last && <circle cx={picture.last.x} cy={picture.last.y} r={3} />}
              </g>
            </svg>
          ) : (
            <p className="weak">{fault || '正在等待基差行情…'}</p>
          )}
        </div>
      </Veil>
    </section>
  );
}
