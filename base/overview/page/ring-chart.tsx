import { formatMoneyDefault, formatPercent } from '../../core/common/format';
import type { AssetShare } from '../common/asset-classes';
import { totalText } from '../common/trend';

// A ring from 40 to 55 per cent of the radius, each slice with its label at a line.

const TURN = 2 * Math.PI;
const [INNER, OUTER] = [0.4, 0.55];
const LINE = 17;
const ROOMY = 180;
/** What is said in the middle needs so much room around it. */
const WORDS = 34;

interface Slice extends AssetShare {
  from: number;
  to: number;
}

export interface RingChartProps {
  assets: readonly AssetShare[];
  total: number | undefined;
  width: number;
  height: number;
}

export function RingChart({ assets, total, width, height }: RingChartProps) {
  // without room for labels the table below says what is what
  const hasLabels = height >= ROOMY;
  const radius = Math.min(height * (hasLabels ? 1 : 1.3), width * 0.75) / 2;
  const [x, y] = [width / 2, height / 2];
  const [inner, outer] = [radius * INNER * 1.25, radius * OUTER * 1.25];
  const slices = slicesOf(assets);
  const point = (angle: number, distance: number) =>
    `${(x + Math.sin(angle) * distance).toFixed(1)} ${(y - Math.cos(angle) * distance).toFixed(1)}`;
  return (
    <svg className="ring-chart" width={width} height={height} role="img" aria-label="资产分布">
      {slices.map(({ field, colour, label, amount, share, from, to }) => {
        const isLarge = to - from > Math.PI ? 1 : 0;
        const outside = `M${point(from, outer)}A${outer} ${outer} 0 ${isLarge} 1 ${point(to, outer)}`;
        const inside = `L${point(to, inner)}A${inner} ${inner} 0 ${isLarge} 0 ${point(from, inner)}Z`;
        return (
          <path key={field} fill={colour} d={outside + inside}>
            <title>{`${label} : ${formatMoneyDefault(amount)}(${formatPercent(share)})`}</title>
          </path>
        );
      })}
      {(hasLabels ? labelsOf(slices, y, outer) : []).map(({ field, label, middle, at, isRight }) => {
        const side = isRight ? 1 : -1;
        const end = x + side * (outer + 22);
        return (
          <g key={field}>
            <path
              className="line"
              d={`M${point(middle, outer + 2)}L${x + Math.sin(middle) * (outer + 10)} ${at}H${end}`}
            />
            <text x={end + side * 5} y={at + 4} textAnchor={isRight ? 'start' : 'end'}>
              {label}
            </text>
          </g>
        );
      })}
      {inner > WORDS && (
        <>
          <text className="weak" x={x} y={y - 4} textAnchor="middle">
            总资产
          </text>
          <text className="strong" x={x} y={y + 13} textAnchor="middle">
            {totalText(total)}
          </text>
        </>
      )}
    </svg>
  );
}

/** What is owed has no slice. */
function slicesOf(assets: readonly AssetShare[]): Slice[] {
  const owned = assets.filter(({ amount }) => amount > 0);
  const sum = owned.reduce((all, { amount }) => all + amount, 0);
  let from = 0;
  return owned.map((asset) => {
    // a whole turn would begin where it ends, and draw nothing
    const to = from + Math.min(asset.amount / sum, 0.9999) * TURN;
    const slice = { ...asset, from, to };
    from = to;
    return slice;
  });
}

/** Beside their slices, as far as there is room between them. */
function labelsOf(slices: readonly Slice[], y: number, outer: number) {
  const all = slices.map((slice) => {
    const middle = (slice.from + slice.to) / 2;
    return { ...slice, middle, isRight: Math.sin(middle) >= 0, at: y - Math.cos(middle) * (outer + 12) };
  });
  for (const isRight of [true, false]) {
    const side = all.filter((one) => one.isRight === isRight).sort((one, other) => other.at - one.at);
    const lowest = y + outer + 14;
    for (const [index, label] of side.entries()) {
      label.at = Math.min(label.at, index ? side[index - 1]!.at - LINE : lowest);
    }
    // too many below one another stand above the ring: they move down together as far as they can
    const above = y - outer - 14 - (side.at(-1)?.at ?? 0);
    if (above > 0) for (const label of side) label.at += Math.min(above, lowest - side[0]!.at);
  }
  return all;
}
