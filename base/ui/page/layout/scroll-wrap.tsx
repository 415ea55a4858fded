import { type ReactNode, useRef } from 'react';
import { useScrollbars } from '../grid/use-scrollbars';
import { classes } from '../kit/classes';

/** A place whose content may be longer or wider than it, with the terminal's own scrollbars. */
export function ScrollWrap({ className, children }: { className?: string; children?: ReactNode }) {
  const panel = useRef<HTMLDivElement>(null);
  useScrollbars(panel);
  return (
    <div className={classes('tm-scroll', className)}>
      <div ref={panel}>{children}</div>
    </div>
  );
}
