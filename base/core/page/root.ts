import { processLog } from '../common/process-log';

/** What a page draws into. */
export function rootElement(): Element {
  const root = document.querySelector('#main');
  if (!root) processLog.error('[rootElement] the page has no element #main, its document stands in');
  return root ?? document.documentElement;
}

/** 1 is the size that screens are designed in. What is no size is left out, for nobody could set it back. */
export function setZoomFactor(factor: unknown): void {
  const zoom = Number(factor);
  if (zoom > 0 && Number.isFinite(zoom)) document.documentElement.style.zoom = String(zoom);
}

/**
 * What an element is drawn larger by. Pointers and the boxes of elements are told in the window's pixels, sizes and
 * places are set in the element's own.
 */
export function zoomOf(element: Element): number {
  return element.currentCSSZoom || 1;
}
