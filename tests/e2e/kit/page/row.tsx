import type { ReactNode } from 'react';

/** One control of a section, in its states. */
export function Row({ what, children }: { what: string; children: ReactNode }) {
  return (
    <div className="show-row">
      <span className="what">{what}</span>
      {children}
    </div>
  );
}
