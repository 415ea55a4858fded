import type { ReactNode } from 'react';
import './run-state.css';

/** Whether something runs in the background, or is held up. */
export function RunState({ state, children }: { state: 'on' | 'held' | 'off'; children: ReactNode }) {
  return (
    <span className={`run-state ${state}`} role="status">
      <i className="dot" />
      {children}
    </span>
  );
}
