import type { CSSProperties, ReactNode } from 'react';
import { classes } from './classes';

/** `value` from 0 to 1; without one it only says that something goes on. */
export function Progress({ value, label }: { value?: number; label: string }) {
  const part = value === undefined ? undefined : Math.min(1, Math.max(0, value));
  return (
    <div
      className={part === undefined ? 'tm-progress endless' : 'tm-progress'}
      role="progressbar"
      aria-label={label}
      aria-valuenow={part === undefined ? undefined : Math.round(part * 100)}
    >
      <i style={{ width: part === undefined ? undefined : `${part * 100}%` }} />
    </div>
  );
}

export interface ProgressBarProps {
  /** In percent. */
  progress?: number;
  /** What failed is drawn full. */
  type?: 'blue' | 'green' | 'yellow' | 'error' | (string & {});
  decimalNumber?: number;
  showLabel?: boolean;
  hiddenText?: boolean;
  label?: string;
  className?: string;
  style?: CSSProperties;
}

/** How far something has come, with the number beside it. */
export function ProgressBar(props: ProgressBarProps) {
  const { progress = 0, type = 'blue', decimalNumber = 0, showLabel = true, hiddenText, label = '进度' } = props;
  const percent = type === 'error' ? 100 : Math.min(100, Math.max(0, Number(progress.toFixed(decimalNumber)) || 0));
  return (
    <div className={classes('tm-progress-bar', type, props.className)} style={props.style}>
      <Progress value={percent / 100} label={label} />
      {showLabel && !hiddenText && <span>{percent}%</span>}
    </div>
  );
}

/** Where nothing is yet: what would be there, and perhaps how to get it. */
export function Empty({ title, hint, children }: { title: ReactNode; hint?: ReactNode; children?: ReactNode }) {
  return (
    <div className="tm-empty">
      <b>{title}</b>
      {hint && <p>{hint}</p>}
      {children}
    </div>
  );
}

/** How many there are of what needs attention, on the corner of what leads there. Nothing at 0. */
export function Badge({ count, max = 99, children }: { count: number; max?: number; children?: ReactNode }) {
  return (
    <span className="tm-badge">
      {children}
      {count > 0 && <b>{count > max ? `${max}+` : count}</b>}
    </span>
  );
}
