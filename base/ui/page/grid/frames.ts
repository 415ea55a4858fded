import { toDisposable } from '../../../core/common/lifecycle';
import type { Frames } from '../../common/grid/types';

/** Longer than any frame takes. A page that isn't painted gets no frames, but its grids must know their rows. */
const LATEST = 200;

export const pageFrames: Frames = {
  next(run) {
    const end = () => {
      cancelAnimationFrame(frame);
      clearTimeout(timer);
    };
    const start = () => {
      end();
      run();
    };
    const frame = requestAnimationFrame(start);
    const timer = setTimeout(start, LATEST);
    return toDisposable(end);
  },
};
