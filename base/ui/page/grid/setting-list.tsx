/*
 * Draws a list whose order and visibility belong to the owner: nothing changes on screen until the
 * array given to `onChange` comes back as `settings`. Dragging and the arrow keys both go through
 * `move`, which reorders a copy.
 */
import { type KeyboardEvent, type PointerEvent, useRef } from 'react';
import type { ColumnSetting } from '../../common/grid/column-settings';
import { Switch } from '../kit/checks';

interface SettingListProps {
  caption: string;
  settings: readonly ColumnSetting[];
  onChange(settings: ColumnSetting[]): void;
}

/** Entries to drag into order, by mouse or with the arrow keys, and to show or hide. */
export function SettingList({ caption, settings, onChange }: SettingListProps) {
  const list = useRef<HTMLUListElement>(null);
  // The index of the held entry, which `move` sets to its new place, so that a drag across several
  // rows carries the same entry on.
  const dragged = useRef<number | undefined>(undefined);

  function move(from: number, to: number): void {
    // ArrowUp on the first entry asks for -1 and is ignored. A pointer still over the held row
    // changes nothing either.
    if (to < 0 || to >= settings.length || to === from) return;
    const next = [...settings];
    // The inner `splice` runs first, so `to` counts in the list without the entry: A, B, C from 0
    // to 2 becomes B, C and then B, C, A.
    next.splice(to, 0, ...next.splice(from, 1));
    dragged.current = to;
    onChange(next);
  }
  function drag(event: PointerEvent): void {
    if (dragged.current === undefined || !list.current) return;
    const rows = [...list.current.children].map((row) => row.getBoundingClientRect());
    // Only the height counts, and above or below all rows nothing is found and the order stays.
    const over = rows.findIndex(({ top, bottom }) => event.clientY >= top && event.clientY < bottom);
    if (over >= 0) move(dragged.current, over);
  }
  function press(event: KeyboardEvent, index: number): void {
    const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
    // Other keys leave before `preventDefault`, so Tab, Enter and the like keep their effect.
    if (!step) return;
    event.preventDefault();
    move(index, index + step);
  }

  return (
    <div className="setting-list">
      <header>
        <span>拖动</span>
        <span>{caption}</span>
        <span>操作</span>
      </header>
      <ul ref={list} onPointerMove={drag} onPointerUp={() => (dragged.current = undefined)}>
        {settings.map((setting, index) => (
          <li key={`${setting.label}${setting.title}`} className={setting.hide ? 'hidden' : undefined}>
            <button
              type="button"
              className="drag-handle"
              aria-label={`移动${setting.label}`}
              onPointerDown={(event) => {
                dragged.current = index;
                // With the capture on the list, its move and release handlers still hear a pointer
                // that has left it.
                list.current?.setPointerCapture(event.pointerId);
              }}
              onKeyDown={(event) => press(event, index)}
            />
            <span>{setting.label}</span>
            <Switch
              label={`显示${setting.label}`}
              checked={!setting.hide}
              onChange={(isShown) =>
                onChange(settings.map((one) => (one === setting ? { ...one, hide: !isShown } : one)))
              }
            />
          </li>
        ))}
      </ul>
    </div>
  );
}
