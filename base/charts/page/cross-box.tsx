import { useLayoutEffect, useRef, useState } from 'react';
import type { Padding } from '../common/kline-layout';

const GAP = 8;

/** A name, its text, and for those that rise or fall how. */
export type Figure = readonly [name: string, text: string, change?: number];

export const inPercent = (share: number) => `${(share * 100).toFixed(2)}%`;

/** The bar or minute under the cross line, in figures. It stands on the side where the line isn't. */
export function CrossBox({ x, padding, rows }: { x: number; padding: Padding; rows: readonly Figure[] }) {
  const element = useRef<HTMLDivElement>(null);
  const [isRight, setRight] = useState(false);
  useLayoutEffect(() => {
    const { left = 0, width = 0 } = element.current?.parentElement?.getBoundingClientRect() ?? {};
    setRight(x - left < width / 2);
  });
  return (
    <div
      ref={element}
      className="chart-cross-box"
      style={isRight ? { right: padding[1] + GAP } : { left: padding[3] + GAP }}
    >
      {rows.map(([name, text, change]) => (
        <span key={name}>
          {name}
          <b className={change ? (change > 0 ? 'is-up' : 'is-down') : undefined}>{text}</b>
        </span>
      ))}
    </div>
  );
}
