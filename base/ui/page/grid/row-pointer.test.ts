/*
 * Checks that a click with Shift ticks nothing when its row has left the data but its view is
 * still there. Clock and frames are driven by hand, so that painting can be halted between the
 * removal and the click.
 */
import { expect, test, vi } from 'vitest';
import { ManualClock } from '../../../core/common/clock';
import { GridControl } from '../../common/grid/grid-control';
import { GridStore } from '../../common/grid/grid-store';
import { GridData } from '../../common/grid/row-store';
import { RowPointer } from './row-pointer';
import type { RowView } from './row-view';

/** The row under the mouse, whatever the grid holds by now. */
class Pane extends EventTarget {
  /**
   * Stands for the row element itself; other selectors find nothing.
   */
  closest(selector: string): Pane | null {
    return selector === '.GridRow' ? this : null;
  }
}

test('a click with Shift on a row that has just gone ticks no others', () => {
  vi.stubGlobal('getSelection', () => null);
  vi.stubGlobal('Element', class {});
  const clock = new ManualClock(1000);
  let isPainting = true;
  // While painting is off the callback is dropped, not kept for later.
  const frames = { next: (run: () => void) => (isPainting ? clock.after(16, run) : { dispose() {} }) };
  const data = new GridData(
    [0, 1, 2, 3, 4, 5].map((at) => ({ kid: `r${at}` })),
    { noRenderLazy: true },
  );
  const props = { name: 'clicked', headers: [], data, flatten: true, checkable: true };
  const grid = new GridStore({}, props, { clock, frames });
  grid.start();
  clock.advance(200);
  const control = new GridControl(grid);
  control.setSelection('r3');
  const pane = new Pane();
  // Taken before the removal, because the view goes on holding them afterwards.
  const [entry, record] = [grid.index.get('r5')!, grid.recordAt(5)!];
  const view = { entry, record, host: pane } as unknown as RowView;
  const pointer = new RowPointer(
    grid,
    control,
    pane as unknown as HTMLElement,
    () => view,
    () => {},
  );
  // Has to come before the removal, or a frame could still paint it.
  isPainting = false;
  data.remove('r5');
  clock.advance(300);
  pane.dispatchEvent(Object.assign(new Event('click'), { shiftKey: true }));
  expect(grid.selected.keys).toEqual([]);
  pointer.dispose();
});
