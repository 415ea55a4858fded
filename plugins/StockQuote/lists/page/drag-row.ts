/*
 * Carries a copy of a row with the mouse while the row itself is marked as held. The dataset is
 * reordered at each place passed, and the whole way is committed once, on release. A timer repeats
 * the same step, so that the list goes on scrolling while the mouse rests beyond an edge.
 */
import type { Dataset } from '../common/dataset';
import { getKey, type QuoteRow } from '../common/quote-rows';
import { followMouse, zoomOf } from './drag-column';

export interface RowDrag {
  readonly row: QuoteRow;
  readonly body: HTMLElement;
  readonly itemHeight: number;
  readonly dataset: Dataset;
  /** The row as it is drawn now. */
  elements(): readonly HTMLElement[];
  /** How far the list is scrolled. */
  place(): number;
  scrollBy(distance: number): void;
  chosen(): void;
}

/** Pixels until a press is no click any more. */
const DRAG_START = 3;
const STEP = 10;
const STEP_EVERY = 30;
const GLIDE = 300;

/** Drags a row to another place of its list. */
export function dragRow(start: MouseEvent, drag: RowDrag): void {
  const { row, body, itemHeight, dataset } = drag;
  const zoom = zoomOf(body);
  const from = dataset.getIndex(getKey(row));
  let to = from;
  let copy: HTMLElement | undefined;
  let pointer = start.clientY;
  let scrolling: ReturnType<typeof setInterval> | undefined;
  const hide = (isHidden: boolean) => {
    for (const element of drag.elements()) element.classList.toggle('held', isHidden);
  };
  const topOf = (place: number) => place * itemHeight - drag.place();
  // How far below the row's top it was pressed. Keeping this distance stops the copy from jumping
  // to the pointer.
  const grip = (start.clientY - body.getBoundingClientRect().top) / zoom - topOf(from);

  const follow = () => {
    const top = (pointer - body.getBoundingClientRect().top) / zoom - grip;
    const most = body.clientHeight - itemHeight;
    // beyond its edges the list goes on
    if (top < 0 || top > most) drag.scrollBy(top < 0 ? -STEP : STEP);
    const shown = Math.min(Math.max(0, top), most);
    // Read after the scrolling above, so it counts from the new position: shown at 60 and scrolled
    // by 100, rows of 25 give 6.4, which is place 6.
    const place = Math.min(Math.round((shown + drag.place()) / itemHeight), dataset.total - 1);
    copy!.style.top = `${shown}px`;
    copy!.firstElementChild!.textContent = String(place + 1);
    if (place !== to) dataset.reorder(row, to, place);
    to = place;
    // Repeated at each step, because reordering or scrolling may have drawn the row with new
    // elements.
    hide(true);
  };
  followMouse(
    ({ clientY }) => {
      pointer = clientY;
      if (!copy) {
        // A smaller move makes no copy, and the release then commits nothing.
        if (Math.abs(clientY - start.clientY) < DRAG_START) return;
        copy = copyOf(drag.elements(), body);
        scrolling = setInterval(follow, STEP_EVERY);
      }
      follow();
    },
    () => {
      clearInterval(scrolling);
      if (!copy) return;
      const held = copy;
      held.classList.add('gliding');
      held.style.top = `${topOf(to)}px`;
      setTimeout(() => {
        held.remove();
        hide(false);
      }, GLIDE);
      // From the first place to the last; the steps between were only reorders. It doesn't wait
      // for the glide.
      dataset.commitReorder(row, from, to);
      drag.chosen();
    },
  );
}

function copyOf(rows: readonly HTMLElement[], body: HTMLElement): HTMLElement {
  const copy = body.appendChild(document.createElement('div'));
  copy.className = 'row-copy';
  for (const cell of rows.flatMap((row) => [...row.children] as HTMLElement[])) {
    const part = copy.appendChild(document.createElement('span'));
    part.className = cell.className;
    part.style.width = `${cell.offsetWidth}px`;
    part.textContent = cell.textContent;
  }
  return copy;
}
