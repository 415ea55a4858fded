import { type ReactNode, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { systemClock } from '../../../core/common/clock';
import { Button } from './button';
import { classes } from './classes';
import { showLayer } from './layers';

export interface GuidingCardProps {
  title: ReactNode;
  content: ReactNode;
  visible?: boolean;
  /** Steps after which it goes by itself. Without them it stays. */
  duration?: number;
  millisecondePerStep?: number;
  /** What it points at: a place in the window, or an element by its selector. */
  coordinate?: { readonly x: number; readonly y: number };
  anchor?: string;
  className?: string;
  confirmText?: string;
  showConfirmBtn?: boolean;
  onClose?(): void;
}

/** Below the card, with the mark at which it points. */
const MARK = 29;
const GAP = 15;

/** Shows users something that they wouldn't find by themselves. */
export function GuidingCard(props: GuidingCardProps) {
  const { title, content, visible = true, duration, millisecondePerStep = 1000, coordinate, anchor } = props;
  const { className, confirmText = '确定', showConfirmBtn = true, onClose } = props;
  const card = useRef<HTMLElement>(null);
  const [place, setPlace] = useState<{ left: number; top: number }>();
  const isOver = useRef(false);
  useLayoutEffect(() => {
    // its place depends on its size
    if (!visible) return;
    const element = anchor ? document.querySelector(anchor) : null;
    const stand = () => {
      const { offsetWidth: width = 0, offsetHeight: height = 0 } = card.current ?? {};
      const box = element?.getBoundingClientRect();
      if (coordinate) setPlace({ left: coordinate.x - width / 2, top: coordinate.y - height + MARK });
      // on another page there is nothing to point at
      else setPlace(box?.width ? { left: box.left + (box.width - width) / 2, top: box.top - height - GAP } : undefined);
    };
    stand();
    // also when it is hidden, and comes back
    const watching = new ResizeObserver(stand);
    if (element) watching.observe(element);
    addEventListener('resize', stand);
    return () => {
      watching.disconnect();
      removeEventListener('resize', stand);
    };
  }, [visible, anchor, coordinate]);
  const close = useEffectEvent(() => onClose?.());
  useEffect(() => {
    if (!duration || !visible) return;
    let left = duration;
    const counting = systemClock.every(millisecondePerStep, () => {
      // who reads it has time
      if (!isOver.current && --left <= 0) close();
    });
    return () => counting.dispose();
  }, [duration, visible, millisecondePerStep]);
  if (!visible) return null;
  return (
    <aside
      ref={card}
      className={classes('tm-guiding-card', className)}
      style={place ?? { left: -9999 }}
      onPointerEnter={() => (isOver.current = true)}
      onPointerLeave={() => (isOver.current = false)}
      onDoubleClick={() => onClose?.()}
    >
      <b>{title}</b>
      <div>{content}</div>
      {showConfirmBtn && (
        <Button size="s" kind="main" onClick={() => onClose?.()}>
          {confirmText}
        </Button>
      )}
      <i aria-hidden="true" />
    </aside>
  );
}

let hideLast = () => {};

/** One at a time. Gives what takes it away. */
export function showGuidingCard({ onClose, ...props }: GuidingCardProps): () => void {
  hideLast();
  const remove = showLayer(
    <GuidingCard
      {...props}
      onClose={() => {
        remove();
        onClose?.();
      }}
    />,
  );
  hideLast = remove;
  return remove;
}
