/*
 * Draws a long list as a short run of rows inside an element sized for all of them, so that the
 * box scrolls as if every row were there. Scrolling stores the offset in `top`, and each render
 * works out from it which rows to draw. The mark and the choice belong to the owner; a mark to be
 * followed moves the box, and the scroll event then brings the new rows.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { classes } from './classes';
import type { Option } from './list-field';

/** As `--tm-row`. */
const rowHeight = 27;
/**
 * One row more than this is drawn, since a box scrolled by half a row shows parts of 13.
 */
const inSight = 12;

export interface OptionRowsProps<T> {
  id: string;
  options: readonly Option<T>[];
  isChosen(option: Option<T>): boolean;
  /** Where the keys are, -1 for nowhere. */
  marked: number;
  /** The marked one is brought into sight, unless the mouse has marked it. */
  follow: boolean;
  onPoint(index: number): void;
  onPick(option: Option<T>): void;
  several?: boolean;
  children(option: Option<T>): ReactNode;
}

/** A list of any length, of which no more is drawn than is in sight. */
export function OptionRows<T extends string | number>(props: OptionRowsProps<T>) {
  const { id, options, isChosen, marked, follow, onPoint, onPick, several, children } = props;
  const list = useRef<HTMLDivElement>(null);
  const [top, setTop] = useState(0);
  useEffect(() => {
    const box = list.current;
    if (!box || marked < 0 || !follow) return;
    const start = marked * rowHeight;
    // Moves no further than needed. From offset 0, row 20 starts at 540, and a box 324 high goes
    // to 540 + 27 - 324 = 243.
    if (start < box.scrollTop) box.scrollTop = start;
    else box.scrollTop = Math.max(box.scrollTop, start + rowHeight - box.clientHeight);
  }, [marked, follow]);
  // At the end of 100 rows `top` is 2376, which gives 88; the limit of 87 draws rows 87 to 99. It
  // also keeps rows drawn when the list has become shorter than an old `top`.
  const first = Math.max(0, Math.min(Math.floor(top / rowHeight), options.length - inSight - 1));
  return (
    <div
      ref={list}
      id={id}
      role="listbox"
      aria-multiselectable={several}
      className="rows"
      style={{ height: Math.min(options.length, inSight) * rowHeight }}
      onScroll={(event) => setTop(event.currentTarget.scrollTop)}
    >
      <div style={{ height: options.length * rowHeight, paddingTop: first * rowHeight }}>
        {options.slice(first, first + inSight + 1).map((option, offset) => {
          const index = first + offset;
          return (
            <div
              key={index}
              id={`${id}-${index}`}
              role="option"
              aria-selected={isChosen(option)}
              aria-disabled={option.disabled}
              aria-posinset={index + 1}
              aria-setsize={options.length}
              title={option.title}
              className={classes(index === marked && 'marked')}
              onPointerMove={() => index !== marked && onPoint(index)}
              onClick={() => onPick(option)}
            >
              {children(option)}
            </div>
          );
        })}
      </div>
    </div>
  );
}
