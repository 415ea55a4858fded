import { type ReactNode, useEffect, useId, useState } from 'react';
import { Floating } from './floating';

const delay = 350;

/** Explains what it wraps, to the mouse after a moment and to the keyboard at once. */
export function Tooltip({ text, children }: { text: ReactNode; children: ReactNode }) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const [isOver, setOver] = useState(false);
  const [isShown, setShown] = useState(false);
  const id = useId();
  useEffect(() => {
    if (!isOver) return;
    const timer = setTimeout(() => setShown(true), delay);
    return () => clearTimeout(timer);
  }, [isOver]);
  const hide = () => {
    setOver(false);
    setShown(false);
  };
  return (
    <span
      ref={setAnchor}
      className="tm-tip-anchor"
      aria-describedby={isShown ? id : undefined}
      onPointerEnter={() => setOver(true)}
      onPointerLeave={hide}
      onPointerDown={hide}
      onFocus={(event) => event.target.matches(':focus-visible') && setShown(true)}
      onBlur={hide}
    >
      {children}
      {isShown && text && (
        <Floating anchor={anchor} placement="top" id={id} role="tooltip" className="tm-tip">
          {text}
        </Floating>
      )}
    </span>
  );
}
