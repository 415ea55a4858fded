import { host } from '@ob/renderer';
import { type Disposable, DisposableStore, systemClock } from '@ob/trade';
import { type Place, TapGesture } from '../common/tap-gesture';

// Taps for the whole page: "tap", "dbltap" and "sgltap" on the element under the mouse or the finger.

/** So long a press must last before what is pressed shows it. */
const SHOWN_AFTER = 50;
const PRESSED = 'a, .activeWatcher';
/** So long after a touch the browser makes a mouse of it, which is no second tap. */
const ECHO = 1000;

let isInstalled = false;

/** For as long as the plugin is there. */
export function installTaps(): void {
  if (isInstalled) return;
  isInstalled = true;
  const owned = host.pluginStore.ownedBy('StockQuote');
  owned.add({ dispose: () => (isInstalled = false) });
  const gesture = new TapGesture({
    clock: systemClock,
    tell(name, target) {
      return !(target as Element).dispatchEvent(
        new CustomEvent(name, { bubbles: true, cancelable: true, detail: keys }),
      );
    },
  });
  let keys = { altKey: false, shiftKey: false };
  let moves: DisposableStore | undefined;
  let pressing: Disposable | undefined;
  let touchedAt = Number.NEGATIVE_INFINITY;
  const letGo = () => pressing?.dispose();

  const start = (event: MouseEvent | TouchEvent) => {
    const place = placeOf(event);
    const now = systemClock.passed();
    if (event instanceof TouchEvent) touchedAt = now;
    else if (now - touchedAt < ECHO) return;
    if (!place) return;
    gesture.start(place);
    letGo();
    pressing = showPressed((event.target as Element).closest(PRESSED));
    if (event instanceof TouchEvent) return;
    moves?.dispose();
    moves = new DisposableStore();
    moves.add(hear('mousemove', letGo));
    moves.add(hear('mouseup', end));
  };
  const end = (event: MouseEvent | TouchEvent) => {
    const place = placeOf(event);
    // another button, while the left one is still down
    if (!place) return;
    moves?.dispose();
    letGo();
    keys = { altKey: event.altKey, shiftKey: event.shiftKey };
    if (event instanceof TouchEvent) touchedAt = systemClock.passed();
    if (event.target && gesture.end(place, event.target)) event.preventDefault();
  };
  owned.add(hear('touchstart', start));
  owned.add(hear('mousedown', start));
  owned.add(hear('touchmove', letGo));
  owned.add(hear('touchend', end));
  owned.add(hear('touchcancel', end));
  owned.add({ dispose: () => moves?.dispose() });
}

function showPressed(element: Element | null): Disposable {
  const timer = setTimeout(() => element?.classList.add('active'), SHOWN_AFTER);
  return {
    dispose() {
      clearTimeout(timer);
      element?.classList.remove('active');
    },
  };
}

/** Of the first finger, or of the one that goes up; of the mouse when its left button is meant. */
function placeOf(event: MouseEvent | TouchEvent): Place | undefined {
  const finger = (touch: TouchEvent) => (touch.type === 'touchstart' ? touch.touches[0] : touch.changedTouches[0]);
  const point = event instanceof TouchEvent ? finger(event) : event.button ? undefined : event;
  return point && { x: point.clientX, y: point.clientY };
}

/** Wherever in the page it happens. */
export function hear<K extends keyof DocumentEventMap>(name: K, run: (event: DocumentEventMap[K]) => void): Disposable {
  document.addEventListener(name, run);
  return { dispose: () => document.removeEventListener(name, run) };
}
