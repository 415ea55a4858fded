import { type CSSProperties, type KeyboardEvent, type ReactNode, useRef, useState } from 'react';
import { zoomOf } from '../../../core/page/root';
import { followPointer } from '../follow-pointer';
import { classes } from '../kit/classes';

export interface ResizePanelProps {
  width?: number | string;
  height?: number | string;
  /** The edge that is dragged. */
  position?: 'right' | 'bottom';
  minWidth?: number;
  maxWidth?: number;
  minHeight?: number;
  maxHeight?: number;
  callbackDragInfo?(size: { width: number | string; height: number | string }): void;
  className?: string;
  style?: CSSProperties;
  children?: ReactNode;
}

/** A panel whose user says how wide, or how high, it is. */
export function ResizePanel(props: ResizePanelProps) {
  const { position = 'right', callbackDragInfo, className, style, children } = props;
  const isRow = position === 'right';
  const panel = useRef<HTMLDivElement>(null);
  const [size, setSize] = useState({ width: props.width ?? '100%', height: props.height ?? '100%' });

  function begin(): (distance: number) => void {
    const element = panel.current!;
    const { width, height } = element.getBoundingClientRect();
    const zoom = zoomOf(element);
    const length = (isRow ? width : height) / zoom;
    const room = (isRow ? innerWidth : innerHeight) / zoom;
    const [least = 40, most = room] = isRow ? [props.minWidth, props.maxWidth] : [props.minHeight, props.maxHeight];
    return (distance) => {
      const next = Math.max(least, Math.min(length + distance, most, room));
      const changed = isRow ? { width: next, height: '100%' } : { width: '100%', height: next };
      setSize(changed);
      callbackDragInfo?.(changed);
    };
  }
  function press(event: KeyboardEvent): void {
    const step = { [isRow ? 'ArrowLeft' : 'ArrowUp']: -10, [isRow ? 'ArrowRight' : 'ArrowDown']: 10 }[event.key];
    if (!step) return;
    event.preventDefault();
    begin()(step);
  }
  return (
    <div ref={panel} className={classes('tm-resize', position, className)} style={{ ...style, ...size }}>
      {children}
      <span
        className={classes('tm-gutter', isRow ? 'columns' : 'rows')}
        role="separator"
        aria-orientation={isRow ? 'vertical' : 'horizontal'}
        tabIndex={0}
        onKeyDown={press}
        onPointerDown={(event) => {
          const move = begin();
          followPointer(event, { move: (x, y) => move(isRow ? x : y) });
        }}
      />
    </div>
  );
}
