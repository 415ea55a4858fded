import type { CSSProperties, ReactNode } from 'react';
import { classes } from '../kit/classes';
import { Icon } from '../kit/icons';

export interface CardProps {
  /** Which corners are round; all unless given. */
  radiusPlace?: 'all' | 'top' | 'bottom' | 'none';
  headerProps?: { visible?: boolean; title?: ReactNode; extra?: ReactNode };
  bottomChildren?: ReactNode;
  className?: string;
  style?: CSSProperties;
  children?: ReactNode;
}

export function Card({ radiusPlace = 'all', headerProps, bottomChildren, className, style, children }: CardProps) {
  const { visible = true, title, extra } = headerProps ?? {};
  return (
    <section className={classes('tm-card', radiusPlace, className)} style={style}>
      {visible && (
        <header>
          <h3>{title}</h3>
          {extra}
        </header>
      )}
      <div className="body">{children}</div>
      {bottomChildren && <footer>{bottomChildren}</footer>}
    </section>
  );
}

export interface NarrowPanelProps {
  isShow: boolean;
  toggleShowFN(): void;
  /** What the strip says that is left of it. */
  thumbnailText?: ReactNode;
  className?: string;
  style?: CSSProperties;
  children?: ReactNode;
}

/** A panel beside the others, of which only a strip is left while it isn't needed. */
export function NarrowPanel({ isShow, toggleShowFN, thumbnailText, className, style, children }: NarrowPanelProps) {
  if (isShow) return children;
  return (
    <button
      type="button"
      className={classes('tm-narrow', className)}
      style={style}
      aria-expanded={false}
      onClick={toggleShowFN}
    >
      <Icon name="down" />
      <span>{thumbnailText}</span>
    </button>
  );
}
