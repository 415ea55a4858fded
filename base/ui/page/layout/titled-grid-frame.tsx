import type { ReactNode } from 'react';
import { classes } from '../kit/classes';

export interface TitledGridFrameProps {
  title: ReactNode;
  className?: string;
  /** At the end of its head. */
  search?: ReactNode;
  children: ReactNode;
}

/** A list with a head of its own. */
export function TitledGridFrame({ title, className, search, children }: TitledGridFrameProps) {
  return (
    <section className={classes('tm-section', className)}>
      <header>
        <b>{title}</b>
        <span className="gap" />
        {search}
      </header>
      {children}
    </section>
  );
}
