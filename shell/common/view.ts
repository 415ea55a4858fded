import type { ContentsId } from './types';

/** Where a view stands in its window, in the window's own pixels. */
export interface ViewPlace {
  x: number;
  y: number;
  width: number;
  height: number;
  /** What the view's page is enlarged by. */
  zoom: number;
}

/** What the main process tells a window's page to do with its embedded views. */
export type ViewCommand =
  /** Loads the page out of sight. */
  | { do: 'create'; id: ContentsId; url: string }
  | { do: 'load'; id: ContentsId; url: string }
  | { do: 'place'; id: ContentsId; place: ViewPlace }
  | { do: 'show' | 'hide' | 'focus' | 'reload' | 'remove'; id: ContentsId };

export const viewCommand = 'shell:view';
/** The window's page says that the site in a view, which has no part in the bus, is there. */
export const frameLoaded = 'shell:frame-loaded';
/** Heard on the frame of a view when its user has pressed Enter there. `detail`: so many ms ago. */
export const enterInView = 'shell:enter-in-view';
