import { systemClock } from '../../core/common/clock';
import { type TapName, Taps } from '../common/taps';

/** What is lit while it is held: links, and what says that it wants to be. */
const LIT = 'a, .activeWatcher';
const LIT_AFTER = 50;

let isListening = false;

/**
 * From now on elements of this page hear "tap", "dbltap" and "sgltap", whether a finger or the mouse has made them. Who
 * takes one (`preventDefault`) keeps the click from the others.
 */
export function listenToTaps(): void {
  if (isListening) return;
  isListening = true;
  const taps = new Taps(systemClock);
  let unlight = () => {};
  const placeOf = ({ clientX: x, clientY: y }: MouseEvent) => ({ x, y });
  const isMeant = ({ isPrimary, button }: PointerEvent) => isPrimary && !button;
  const listen = (names: string, listener: (event: PointerEvent) => void) => {
    for (const name of names.split(' ')) {
      document.addEventListener(name, (event) => listener(event as PointerEvent), { capture: true, passive: true });
    }
  };
  listen('pointerdown', (event) => {
    if (!isMeant(event)) return;
    taps.start(placeOf(event));
    unlight();
    unlight = light(event.target);
  });
  listen('pointermove pointercancel', () => unlight());
  listen('pointerup', (event) => {
    unlight();
    const { target } = event;
    if (!isMeant(event) || !target) return;
    taps.end(placeOf(event), (name: TapName) => {
      return !target.dispatchEvent(new CustomEvent(name, { bubbles: true, cancelable: true, detail: placeOf(event) }));
    });
  });
  document.addEventListener(
    'click',
    (event) => {
      // Enter on a button is a click without a place
      if (!event.detail || !taps.isTaken(placeOf(event))) return;
      event.preventDefault();
      event.stopPropagation();
    },
    { capture: true },
  );
}

function light(target: EventTarget | null): () => void {
  const element = target instanceof Element ? target.closest(LIT) : null;
  if (!element) return () => {};
  const waiting = systemClock.after(LIT_AFTER, () => element.classList.add('active'));
  return () => {
    waiting.dispose();
    element.classList.remove('active');
  };
}
