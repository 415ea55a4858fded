import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';

export interface SizeTrackerProps {
  className?: string;
  children(size: { width: number; height: number }): ReactNode;
}

/** For what is drawn by its size: empty until that is known, and drawn anew when it changes. */
export function SizeTracker({ className, children }: SizeTrackerProps) {
  const place = useRef<HTMLDivElement>(null);
  const [size, setSize] = useState({ width: 0, height: 0 });
  useLayoutEffect(() => {
    const observer = new ResizeObserver(() => {
      const { clientWidth: width, clientHeight: height } = place.current!;
      setSize((known) => (known.width === width && known.height === height ? known : { width, height }));
    });
    observer.observe(place.current!);
    return () => observer.disconnect();
  }, []);
  return (
    <div ref={place} className={className}>
      {size.width > 0 && size.height > 0 && children(size)}
    </div>
  );
}
