import type { ReactNode } from 'react';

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
