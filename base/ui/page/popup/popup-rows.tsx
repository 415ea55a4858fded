import type { CSSProperties, ReactNode } from 'react';

const MOST = 14;

/** Around a grid in a popup: as high as its captions and rows, up to fourteen of these. `sums`: with a line for what they come to. */
export function PopupRows({ count, sums, children }: { count: number; sums?: boolean; children: ReactNode }) {
  const lines = Math.min(count, MOST) + 1 + Number(sums ?? false);
  return (
    <div className="popup-rows" style={{ '--lines': lines } as CSSProperties}>
      {children}
    </div>
  );
}
