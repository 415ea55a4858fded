import { numberOf } from '../../core/common/trade/row';

/** A part as a whole percentage. What has begun is never shown as nothing. */
export function calcProgressBarValue(ratio: unknown): number {
  const part = Number(ratio ?? 0);
  if (!Number.isFinite(part)) return 0;
  return part > 0 && part < 0.01 ? 1 : Math.floor(Number((part * 100).toPrecision(12)));
}

export function progressOf(part: unknown, whole: unknown): number {
  const [done, all] = [numberOf(part), numberOf(whole)];
  return done && all > 0 ? calcProgressBarValue(done / all) : 0;
}
