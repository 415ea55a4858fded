import { type CSSProperties, Fragment, type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { zoomOf } from '../../../core/page/root';
import { type BarWidths, lowestOffset, needsArrows, scrollBar } from '../../common/display/data-bar';
import { classes } from '../kit/classes';
import { Icon } from '../kit/icons';
import { ToolTip } from '../kit/tooltip';

export interface DataBarItem {
  label: ReactNode;
  value: ReactNode;
  className?: string;
  addSplitLine?: boolean;
  /** Explains the label. */
  tips?: ReactNode;
}

export interface ScrollDataBarProps {
  title?: ReactNode;
  /** Lists in it are blocks that belong together. */
  data?: readonly (DataBarItem | readonly DataBarItem[])[];
  /** How far an arrow leads; as far as can be seen unless given. */
  step?: number;
  customComponent?: ReactNode;
  footer?: ReactNode;
  className?: string;
  style?: CSSProperties;
}

const ARROWS = 40;

/** Sums in one line. What doesn't fit is reached by arrows. */
export function ScrollDataBar(props: ScrollDataBarProps) {
  const { title, data = [], step, customComponent, footer, className, style } = props;
  const bar = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const [widths, setWidths] = useState<BarWidths>({ bar: 0, content: 0, arrows: ARROWS });
  const [offset, setOffset] = useState(0);

  useLayoutEffect(() => {
    const measure = () => {
      const [box, inside] = [bar.current!, content.current!];
      const zoom = zoomOf(box);
      const now = { bar: box.getBoundingClientRect().width / zoom, content: inside.scrollWidth, arrows: ARROWS };
      setWidths((before) => {
        if (before.bar === now.bar && before.content === now.content) return before;
        // a number that has grown is no reason to lose one's place
        setOffset((was) => (needsArrows(now) && before.bar === now.bar ? Math.max(lowestOffset(now), was) : 0));
        return now;
      });
    };
    measure();
    const observer = new ResizeObserver(measure);
    for (const element of [bar.current!, content.current!]) observer.observe(element);
    return () => observer.disconnect();
  }, []);

  const hasArrows = needsArrows(widths);
  const arrow = (to: 'left' | 'right', isActive: boolean) => (
    <button
      type="button"
      className={classes('arrow', to, isActive && 'active')}
      aria-label={to === 'left' ? '向左' : '向右'}
      disabled={!isActive}
      onClick={() => setOffset(scrollBar(widths, offset, to, step))}
    >
      <Icon name="down" />
    </button>
  );
  return (
    <div ref={bar} className={classes('OBScrollDataBar', className)} style={style}>
      {hasArrows && arrow('left', offset < 0)}
      <div className="view">
        <div ref={content} className="content" style={{ translate: offset }}>
          {title}
          {customComponent}
          {data.map((entry, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: what stands there changes its values, not its place
            <Fragment key={index}>
              {index > 0 && <hr />}
              {[entry].flat().map((item, at) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: as above
                <Item key={at} {...(item as DataBarItem)} />
              ))}
            </Fragment>
          ))}
          {footer}
        </div>
      </div>
      {hasArrows && arrow('right', offset > lowestOffset(widths))}
    </div>
  );
}

function Item({ label, value, className, addSplitLine, tips }: DataBarItem) {
  return (
    <>
      <span className={classes('item', className)}>
        {tips && (
          <ToolTip title={tips}>
            <Icon name="info" size={12} />
          </ToolTip>
        )}
        {label}：<b>{value}</b>
      </span>
      {addSplitLine && <hr />}
    </>
  );
}
