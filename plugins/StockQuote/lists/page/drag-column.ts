/*
 * Follows the mouse after a press on a column head, either to report a distance for a new width or
 * to carry copies of the column to another place. The columns themselves are changed by the
 * callbacks, not here. Both ways rest on followMouse and divide pointer distances by the zoom,
 * since the mouse counts in zoomed pixels and styles in unzoomed ones.
 */
import { DisposableStore } from '@ob/trade';
import { hear } from './taps';

// What the mouse does with the columns of a quote list.

/** The terminal may be shown larger than it is. */
export const zoomOf = (element: Element) => element.currentCSSZoom || 1;

/** Until the button is let go, wherever the mouse is. */
export function followMouse(move: (event: MouseEvent) => void, end: (event: MouseEvent) => void): void {
  const owned = new DisposableStore();
  owned.add(hear('mousemove', move));
  owned.add(
    hear('mouseup', (event) => {
      // Both listeners go before the end is told, so that no later move or second release can
      // reach this drag.
      owned.dispose();
      end(event);
    }),
  );
}

export function dragWidth(start: MouseEvent, drag: { move(distance: number): void; end(): void }): void {
  if (start.button) return;
  start.preventDefault();
  const zoom = zoomOf((start.target as HTMLElement).closest('th')!);
  followMouse(
    ({ clientX }) => drag.move((clientX - start.clientX) / zoom),
    () => drag.end(),
  );
}

export interface ColumnDrag {
  readonly cell: HTMLElement;
  /** The whole list. */
  readonly list: HTMLElement;
  begins(): void;
  /** With the id of the column in whose place it was let go. */
  ends(target: string): void;
}

const GLIDE = 1000;
const MOVED_AFTER = 500;

export function dragColumn(start: MouseEvent, { cell, list, begins, ends }: ColumnDrag): void {
  if (start.button) return;
  start.preventDefault();
  const zoom = zoomOf(list);
  const outer = list.getBoundingClientRect();
  const box = cell.getBoundingClientRect();
  const left = (box.left - outer.left) / zoom;
  // Stays empty until the mouse has moved sideways, and so tells a drag from a mere click.
  let copies: readonly HTMLElement[] = [];
  const place = (at: number) => {
    for (const copy of copies) copy.style.left = `${at}px`;
  };
  followMouse(
    ({ clientX }) => {
      if (clientX === start.clientX && !copies.length) return;
      if (!copies.length) {
        copies = copiesOf(cell, list, box.width / zoom);
        begins();
      }
      place(left + (clientX - start.clientX) / zoom);
    },
    ({ clientX }) => {
      if (!copies.length) return;
      // In client pixels: a head at 300, 80 wide and moved by 100 has its centre at 440. With
      // right edges at 380, 460 and 540 the second head is the target; beyond the last edge it is
      // the last.
      const centre = box.left + box.width / 2 + clientX - start.clientX;
      const cells = [...cell.parentElement!.children] as HTMLElement[];
      const target =
        cells.find((one) => centre < one.getBoundingClientRect().right) ?? (cells.at(-1) as HTMLElement | undefined);
      for (const copy of copies) copy.classList.add('gliding');
      if (target) place((target.getBoundingClientRect().left - outer.left) / zoom);
      // The copies outlast this call by half a second and cover the list while it is redrawn.
      setTimeout(() => target && ends(target.dataset['colName'] ?? ''), MOVED_AFTER);
      setTimeout(() => {
        for (const copy of copies) copy.remove();
      }, GLIDE);
    },
  );
}

/** The head of the column, and its cells. */
function copiesOf(cell: HTMLElement, list: HTMLElement, width: number): readonly HTMLElement[] {
  const own = [...list.querySelectorAll(`.list-body td.${CSS.escape(cell.dataset['colName'] ?? '')}`)];
  return [[cell], own].map((cells, at) => {
    const copy = list.appendChild(document.createElement('div'));
    copy.className = at ? 'column-copy cells' : 'column-copy';
    copy.style.width = `${width}px`;
    for (const one of cells) copy.appendChild(document.createElement('span')).textContent = one.textContent;
    return copy;
  });
}
