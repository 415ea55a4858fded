import { type ReactNode, useEffect, useRef, useState } from 'react';
import { classes } from '../kit/classes';

/** As `--tm-row`. */
const rowHeight = 27;
const rowsInSight = 12;

export interface OptionRowsProps<T> {
  id: string;
  items: readonly T[];
  /** Where the keys are, -1 for nowhere. */
  marked: number;
  onMark(index: number): void;
  onPick(item: T): void;
  isChosen(item: T): boolean;
  isDisabled(item: T): boolean;
  draw(item: T): ReactNode;
  several?: boolean;
}

/** A list of any length, of which only the rows in sight are drawn. */
export function OptionRows<T>(props: OptionRowsProps<T>) {
  const { id, items, marked, onMark, onPick, isChosen, isDisabled, draw, several } = props;
  const list = useRef<HTMLDivElement>(null);
  const [top, setTop] = useState(0);
  // the pointer marks only what is in sight already
  useEffect(() => {
    const { current: box } = list;
    if (!box || marked < 0) return;
    const start = marked * rowHeight;
    if (start < box.scrollTop) box.scrollTop = start;
    else if (start + rowHeight > box.scrollTop + box.clientHeight) box.scrollTop = start + rowHeight - box.clientHeight;
  }, [marked]);
  const first = Math.max(0, Math.min(Math.floor(top / rowHeight), items.length - rowsInSight));
  return (
    <div
      ref={list}
      id={id}
      role="listbox"
      aria-multiselectable={several}
      className="tm-list tm-rows"
      style={{ height: Math.min(items.length, rowsInSight) * rowHeight }}
      onScroll={(event) => setTop(event.currentTarget.scrollTop)}
    >
      <div style={{ height: items.length * rowHeight }}>
        {items.slice(first, first + rowsInSight + 1).map((item, offset) => {
          const index = first + offset;
          return (
            <div
              key={index}
              id={`${id}-${index}`}
              role="option"
              aria-selected={isChosen(item)}
              aria-disabled={isDisabled(item)}
              aria-posinset={index + 1}
              aria-setsize={items.length}
              className={classes(index === marked && 'marked')}
              style={{ top: index * rowHeight }}
              onPointerMove={() => index !== marked && onMark(index)}
              onClick={() => onPick(item)}
            >
              {draw(item)}
            </div>
          );
        })}
      </div>
    </div>
  );
}
