import type { Placement } from '@floating-ui/react';
import { type CSSProperties, type ReactNode, useEffect, useEffectEvent, useId, useState } from 'react';
import { classes } from './classes';
import { Floating, type Point } from './floating';

const delay = 350;

export interface ToolTipProps {
  title: ReactNode;
  children?: ReactNode;
  /** What shows it: the mouse or the focus on it, a click, or `open` alone. */
  trigger?: 'hover' | 'click' | 'event';
  placement?: 'top' | 'bottom' | 'bottom-left' | 'bottom-right';
  open?: boolean;
  onOpenChange?(isOpen: boolean): void;
  /** How far it stands from its child, and how far it is moved along it, in pixels. */
  gap?: number;
  complementaryGap?: number;
  hasArrow?: boolean;
  /** Says what is wrong. */
  type?: 'error';
  /** Goes by itself after that many ms. */
  duration?: number;
  /** Stands there instead of beside its child. */
  positionPoint?: Point;
  className?: string;
  style?: CSSProperties;
}

const placements: Readonly<Record<NonNullable<ToolTipProps['placement']>, Placement>> = {
  top: 'top',
  bottom: 'bottom',
  'bottom-left': 'bottom-start',
  'bottom-right': 'bottom-end',
};

/** Explains what it wraps: to the mouse after a moment, to the keyboard at once. */
export function ToolTip(props: ToolTipProps) {
  const { title, children, trigger = 'hover', placement = 'top', open, onOpenChange, type, duration } = props;
  const { positionPoint, className, style, gap, complementaryGap, hasArrow } = props;
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const [isOver, setOver] = useState(false);
  const [isOpen, setOpen] = useState(false);
  const isShown = (open ?? isOpen) && title !== '' && title !== undefined && title !== null && title !== false;
  const id = useId();

  const show = useEffectEvent((isNow: boolean) => {
    if (!isNow) setOver(false);
    if (isNow === (open ?? isOpen)) return;
    setOpen(isNow);
    onOpenChange?.(isNow);
  });
  const hide = () => show(false);

  useEffect(() => {
    if (!isOver) return;
    const timer = setTimeout(() => show(true), delay);
    return () => clearTimeout(timer);
  }, [isOver]);
  useEffect(() => {
    if (!isShown || !duration) return;
    const timer = setTimeout(() => show(false), duration);
    return () => clearTimeout(timer);
  }, [isShown, duration]);
  useEffect(() => {
    if (!isShown || trigger !== 'click') return;
    const press = ({ target }: PointerEvent) => !anchor?.contains(target as Node) && show(false);
    addEventListener('pointerdown', press, true);
    return () => removeEventListener('pointerdown', press, true);
  }, [isShown, trigger, anchor]);

  const heard = {
    hover: {
      onPointerEnter: () => setOver(true),
      onPointerLeave: hide,
      onPointerDown: hide,
      onFocus: (event: { target: Element }) => event.target.matches(':focus-visible') && show(true),
      onBlur: hide,
    },
    click: {
      onClick: () => show(!isShown),
      onKeyDown: (event: React.KeyboardEvent) => {
        if (event.key !== 'Escape' || !isShown) return;
        event.stopPropagation();
        hide();
      },
    },
    event: {},
  }[trigger];
  return (
    <span ref={setAnchor} className="tm-tip-anchor" aria-describedby={isShown ? id : undefined} {...heard}>
      {children}
      {isShown && (
        <Floating
          anchor={positionPoint ?? anchor}
          placement={placements[placement]}
          {...{ gap, hasArrow }}
          shiftBy={complementaryGap}
          id={id}
          role="tooltip"
          className={classes('tm-tip', trigger === 'click' && 'usable', type === 'error' && 'fault', className)}
          style={style}
          onClick={(event) => event.stopPropagation()}
        >
          {title}
        </Floating>
      )}
    </span>
  );
}

export function Tooltip({ text, children }: { text: ReactNode; children: ReactNode }) {
  return <ToolTip title={text}>{children}</ToolTip>;
}
