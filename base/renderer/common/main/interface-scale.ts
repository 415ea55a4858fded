import { add } from '../../../core/common/decimal';

// How large the terminal is drawn: the user's own ratio times a basic zoom that fits the screen.

const least = 0.5;
const most = 2;

export function clampScale(ratio: number): number {
  return Math.min(most, Math.max(least, ratio));
}

/** A tenth more or less, without the rest that sums of tenths leave. */
export function stepScale(ratio: number, step: 1 | -1): number {
  return clampScale(add(ratio, step / 10));
}

/** What was typed, as "120%" or "120"; undefined when it is no number. */
export function parseScale(text: string): number | undefined {
  const percent = Number(text.replace('%', '').trim() || Number.NaN);
  return Number.isFinite(percent) ? clampScale(percent / 100) : undefined;
}

export function formatScale(ratio: number): string {
  return `${Math.round(ratio * 100)}%`;
}

/** For a screen that is so wide, in its own pixels and without what the system enlarges everything by. */
export function basicZoomFor(workAreaWidth: number): number {
  if (workAreaWidth < 1280) return 0.85;
  return workAreaWidth < 2560 ? 1 : 1.3;
}
