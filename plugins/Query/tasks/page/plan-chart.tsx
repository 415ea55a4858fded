/*
 * Asks for the plan of one task and draws it as an SVG: a bar for what was planned, a stacked bar
 * beside it for what was traded, and a line for how much of the task is done. `PlanChart` owns the
 * question, with waiting, failure and retry; `Drawing` is plain geometry over the steps, the two
 * axis limits and the size measured by `SizeTracker`. Bars are read on the left axis and the line
 * on the right one, in per cent.
 */
import { errorText, formatQty, type TradeRow } from '@ob/trade';
import { Button, Empty, Loader, SizeTracker } from '@ob/ui';
import { useEffect, useState } from 'react';
import { queryHost } from '../../page/query-host';
import { type PlanProgress, type PlanStep, queryPlanProgress, taskOf } from '../common/trade-tasks';

/**
 * Pixels around the plot: the left side holds quantities, the right one percentages, the bottom
 * the names of the steps.
 */
const ROOM = { top: 12, right: 52, bottom: 24, left: 84 };
/**
 * Spaces between the grid lines, so one line more than this is drawn.
 */
const LINES = 4;
/** Pixels, at most. */
const BAR = 28;

/** Each part of the time with what was planned and what was traded in it, and how much of the task was done by then. */
export function PlanChart({ row }: { row: TradeRow }) {
  // The answer is kept with the row it was asked for, so an answer for another row can be told
  // apart.
  const [known, setKnown] = useState<{ of: TradeRow; plan?: PlanProgress; fault?: string }>();
  const [tries, setTries] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each try asks again
  useEffect(() => {
    // Each run has its own flag: an answer that arrives after the row changed or the chart was
    // closed is dropped, and can't replace a newer one.
    let isLeft = false;
    const tell = (told: { plan: PlanProgress } | { fault: string }) => isLeft || setKnown({ of: row, ...told });
    queryPlanProgress(queryHost, taskOf(row)).then(
      (plan) => tell({ plan }),
      (error: unknown) => tell({ fault: errorText(error) }),
    );
    return () => {
      isLeft = true;
    };
  }, [row, tries]);
  // Covers the first wait and the render right after a change of row. During a retry the row is
  // the same, so the failure stays in view until the new answer comes.
  if (known?.of !== row) return <Loader tip="查询中..." />;
  const { plan, fault } = known;
  if (!plan) {
    return (
      <Empty title={`计划进度查询失败：${fault}`}>
        <Button size="s" onClick={() => setTries(tries + 1)}>
          重试
        </Button>
      </Empty>
    );
  }
  // `Drawing` divides by the number of steps, so an empty plan must end here.
  if (!plan.steps.length) return <Empty title="没有找到匹配的结果" />;
  return (
    <div className="plan-chart">
      <ul>
        <li className="planned">计划数量</li>
        <li className="bid">竞价成交</li>
        <li className="by-algorithm">算法成交</li>
        <li className="block">大宗成交</li>
        <li className="line">任务完成率</li>
      </ul>
      <SizeTracker className="drawing">{(size) => <Drawing {...plan} {...size} />}</SizeTracker>
    </div>
  );
}

function Drawing({ steps, barMax, lineMax, width, height }: PlanProgress & { width: number; height: number }) {
  const [wide, tall] = [width - ROOM.left - ROOM.right, height - ROOM.top - ROOM.bottom];
  // Too small for the margins alone, so there is no plot to draw.
  if (wide <= 0 || tall <= 0) return null;
  // The right axis ends at 100% or higher: a task done to 120% raises it to 120, and the line
  // stays inside.
  const top = Math.max(100, lineMax);
  const bottom = ROOM.top + tall;
  // If nothing is to be measured, bars are flat and there is no division by zero.
  const heightOf = (qty: number) => (barMax ? (qty / barMax) * tall : 0);
  const room = wide / steps.length;
  // Two bars stand side by side in each step, so a third of its room leaves a gap between steps.
  // With 60 pixels a step a bar has 20; from 84 on it stays at 28.
  const bar = Math.min(BAR, room / 3);
  const middle = (at: number) => ROOM.left + (at + 0.5) * room;
  const lineY = (percent: number) => bottom - (percent / top) * tall;
  return (
    <svg width={width} height={height} role="img" aria-label="计划进度">
      {Array.from({ length: LINES + 1 }, (_, line) => {
        // The half pixel puts a line one pixel wide squarely on a row of pixels, which keeps it
        // sharp.
        const y = Math.round(bottom - (line / LINES) * tall) + 0.5;
        return (
          <g key={y}>
            <path className="grid" d={`M${ROOM.left} ${y}H${width - ROOM.right}`} />
            <text x={ROOM.left - 8} y={y + 4} textAnchor="end">
              {formatQty(Math.round((barMax * line) / LINES))}
            </text>
            <text x={width - ROOM.right + 8} y={y + 4}>
              {Math.round((top * line) / LINES)}%
            </text>
          </g>
        );
      })}
      {steps.map((step, at) => (
        <g key={step.name}>
          <title>{textOfStep(step)}</title>
          <rect
            className="planned"
            x={middle(at) - bar - 1}
            y={bottom - heightOf(step.planned)}
            width={bar}
            height={heightOf(step.planned)}
          />
          {stacked(step).map(({ kind, from, qty }) => (
            <rect
              key={kind}
              className={kind}
              x={middle(at) + 1}
              y={bottom - heightOf(from + qty)}
              width={bar}
              height={heightOf(qty)}
            />
          ))}
          <text x={middle(at)} y={height - 8} textAnchor="middle">
            {step.name}
          </text>
        </g>
      ))}
      <path className="line" d={`M${steps.map(({ ofTask }, at) => `${middle(at)} ${lineY(ofTask)}`).join('L')}`} />
      {steps.map(({ name, ofTask }, at) => (
        <circle key={name} className="line" cx={middle(at)} cy={lineY(ofTask)} r={3} />
      ))}
    </svg>
  );
}

/** One on top of the other. */
const stacked = ({ bid, algorithm, block }: PlanStep) => [
  { kind: 'bid', from: 0, qty: bid },
  { kind: 'by-algorithm', from: bid, qty: algorithm },
  { kind: 'block', from: bid + algorithm, qty: block },
];

/**
 * The text of the tooltip, with the figures that the bars and the line show only by height.
 */
const textOfStep = ({ name, planned, matched, ofPlan, ofTask }: PlanStep) =>
  `${name}\n计划 ${formatQty(planned)}，成交 ${formatQty(matched)}\n完成计划 ${ofPlan}%，累计完成任务 ${ofTask}%`;
