import { type CSSProperties, type MouseEvent, type ReactNode, useLayoutEffect, useRef, useState } from 'react';

export interface MarqueeRunnerProps {
  /** In pixels a second. */
  speed?: number;
  onClick?(event: MouseEvent): void;
  /** The pointer is there, or has left. */
  onPoint?(isPointed: boolean): void;
  children: ReactNode;
}

/** A line that runs through once when it doesn't fit, and waits while somebody points at it. What is new has a new key. */
export function MarqueeRunner({ speed = 30, onClick, onPoint, children }: MarqueeRunnerProps) {
  const box = useRef<HTMLButtonElement>(null);
  const [seconds, setSeconds] = useState(0);
  useLayoutEffect(() => {
    const text = box.current!.querySelector('.text')!;
    const measure = () => {
      const [width, room] = [text.getBoundingClientRect().width, box.current!.getBoundingClientRect().width];
      setSeconds(width > room ? Math.round(width / speed) : 0);
    };
    const observer = new ResizeObserver(measure);
    for (const one of [text, box.current!]) observer.observe(one);
    return () => observer.disconnect();
  }, [speed]);
  return (
    <button
      ref={box}
      type="button"
      className="marquee"
      aria-label="查看消息"
      onClick={onClick}
      onPointerEnter={() => onPoint?.(true)}
      onPointerLeave={() => onPoint?.(false)}
    >
      <span className="runner" style={seconds ? run(seconds, speed) : { animation: 'none' }}>
        <span className="text">{children}</span>
        {/* the second one follows, so that the end meets the beginning */}
        {seconds > 0 && (
          <span className="text" aria-hidden="true">
            {children}
          </span>
        )}
      </span>
    </button>
  );
}

/** By whole pixels: in between, the window would be drawn twice for one picture. */
function run(seconds: number, speed: number): CSSProperties {
  return { animationDuration: `${seconds}s`, animationTimingFunction: `steps(${seconds * speed})` };
}
