import { toDisposable } from '../../../core/common/lifecycle';
import type { Frames } from '../../common/grid/types';

/** A page that isn't painted gets no frames: nobody sees its grids, and who reads their rows has them made up then. */
export const pageFrames: Frames = {
  next(run) {
    const frame = requestAnimationFrame(run);
    return toDisposable(() => cancelAnimationFrame(frame));
  },
};
