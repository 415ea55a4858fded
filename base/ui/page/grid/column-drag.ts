/*
 * Turns a press on a column header into a new width or a new place for that column. Both gestures
 * run through `follow`, which captures the pointer, reports the horizontal distance from the press
 * and ends when the capture is lost. A width is applied on each move and stored at the end, while
 * a new place is only marked until the drop.
 */
import { DisposableStore } from '../../../core/common/lifecycle';
import { zoomOf } from '../../../core/page/root';
import type { GridStore } from '../../common/grid/grid-store';
import type { GridColumn } from '../../common/grid/types';
import { element, listen } from './dom';

type Press = { clientX: number; pointerId: number; currentTarget: EventTarget & HTMLElement; button: number };

const LEAST_WIDTH = 32;
/** Pixels until a press on a header is a drag and no click. */
const DRAG_START = 5;

/** Drags the edge of a column. */
export function dragWidth(press: Press, store: GridStore, column: GridColumn): void {
  const start = store.columns.placed.find((placed) => placed.column === column)?.width ?? 0;
  const root = press.currentTarget.closest('.RollTreeGrid');
  const zoom = zoomOf(press.currentTarget);
  follow(press, {
    move(distance) {
      // The pointer's distance is divided by the zoom to match the column's own pixels: from 100,
      // a pull of 30 at zoom 1.5 gives 120. A pull of -150 would give 0 and is held at 32.
      store.columns.setWidth(column.title, Math.max(LEAST_WIDTH, Math.round(start + distance / zoom)));
    },
    end(distance) {
      // A press that didn't move, or came back to where it began, has no new width to store.
      if (!distance) return;
      root?.classList.add('resize');
      store.columns.saveWidths();
    },
  });
}

/** Drags a column to another place. `dragged` is called once it is no click any more. */
export function dragColumn(press: Press, store: GridStore, column: GridColumn, dragged: () => void): void {
  const header = press.currentTarget;
  const bar = header.closest<HTMLElement>('.TheadWrap')!;
  const mark = element('column-place');
  const cells = [...bar.querySelectorAll<HTMLElement>('th[data-title]')];
  let before: string | undefined;
  let isDragging = false;
  follow(press, {
    move(distance) {
      // The threshold counts only until the drag has begun; after that the mark follows the
      // pointer back across the starting point too.
      if (!isDragging && Math.abs(distance) < DRAG_START) return;
      if (!isDragging) {
        isDragging = true;
        dragged();
        header.classList.add('dragged');
        bar.append(mark);
      }
      const x = press.clientX + distance;
      // The column goes before the first header whose middle is right of the pointer. With headers
      // at 0 to 100 and 100 to 200, x = 120 finds the second and x = 160 finds none: `before` is
      // then undefined and the mark stands at the right edge of the last.
      const next = cells.find((cell) => {
        const { left, width } = cell.getBoundingClientRect();
        return x < left + width / 2;
      });
      before = next?.dataset['title'];
      const edge = next ? next.getBoundingClientRect().left : cells.at(-1)!.getBoundingClientRect().right;
      mark.style.left = `${(edge - bar.getBoundingClientRect().left) / zoomOf(bar)}px`;
    },
    end() {
      mark.remove();
      header.classList.remove('dragged');
      if (isDragging) store.columns.move(column.title, before);
    },
  });
}

function follow(press: Press, drag: { move(distance: number): void; end(distance: number): void }): void {
  // Only the main button, which is 0, starts a gesture.
  if (press.button) return;
  const target = press.currentTarget;
  const owned = new DisposableStore();
  let distance = 0;
  target.setPointerCapture(press.pointerId);
  owned.add(
    listen(target, 'pointermove', ({ clientX }) => {
      distance = clientX - press.clientX;
      drag.move(distance);
    }),
  );
  // The capture is lost on a release and on a cancelled pointer alike, so one listener ends both.
  // The listeners go before `end` runs, so no move can follow it.
  owned.add(
    listen(target, 'lostpointercapture', () => {
      owned.dispose();
      drag.end(distance);
    }),
  );
}
