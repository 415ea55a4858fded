import { TempStore } from '../../../backend/common/temp-store';
import { type Disposable, toDisposable } from '../../../core/common/lifecycle';
import { BOUNCE } from '../../../core/common/presses';
import { PreferenceSetting } from '../../../core/common/vocabulary/preference-setting';
import { type KeyPress, type LayerId, shortcutUtil } from '../../../core/page/shortcuts';

// Who has the keyboard while dialogs are open. Each takes a layer of shortcuts for as long as it is shown, and the layer
// below has the keys again when it goes. Enter and Escape are heard wherever the focus is, and by the uppermost alone.
// All other keys reach the panels below, which work beside a dialog.

/** The layers of open dialogs, each with the one that was active before. */
const open = new Map<LayerId, LayerId>();
/** Those of them that want an answer before anything else is begun, each with its box, which is drawn later. */
const asking = new Map<LayerId, (() => Element | null) | undefined>();

let enteredAt = Number.NEGATIVE_INFINITY;
let closedAt = Number.NEGATIVE_INFINITY;
let isSame = false;
globalThis.addEventListener?.(
  'keydown',
  (event) => {
    const { key, repeat, timeStamp } = event;
    if (key !== 'Enter' || repeat) return;
    isSame = timeStamp - enteredAt < BOUNCE;
    enteredAt = timeStamp;
    if (!isSame || timeStamp - closedAt >= BOUNCE) return;
    // it was meant for the dialog that has just closed: the form below would send its order
    event.preventDefault();
    event.stopImmediatePropagation();
  },
  true,
);
/** Whether the latest Enter is a key that bounced: it was meant for what stood there before, and answers no question. */
export const hasBounced = (): boolean => isSame;

export interface DialogKeys {
  onEnter(): void;
  onEscape(): void;
  /** False leaves the key to whoever is below. */
  accepts?(press: KeyPress): boolean;
  /** It stands beside the user's work, and keeps him from nothing. */
  isAside?: boolean;
  box?(): Element | null;
}

export function takeKeys({ onEnter, onEscape, accepts, isAside = false, box }: DialogKeys): Disposable {
  const before = shortcutUtil.getActiveLayerId();
  TempStore.getInstance().setValue(PreferenceSetting.PBPopupPreActiveLayerId, before);
  const layer = shortcutUtil.createLayer();
  // the very Enter that has asked for it is still on its way: it would answer a question that nobody has seen
  const cause = enteredAt;
  const isCause = () => enteredAt === cause && cause > Number.NEGATIVE_INFINITY;
  const bind = (key: string, run: () => void) =>
    shortcutUtil.bind({ key, layer, disBubble: true, ...(accepts && { accepts }) }, run);
  bind('enter', () => {
    if (!hasBounced() && !isCause()) onEnter();
  });
  bind('esc', onEscape);
  open.set(layer, before);
  if (!isAside) asking.set(layer, box);
  return toDisposable(() => {
    closedAt = performance.now();
    open.delete(layer);
    asking.delete(layer);
    for (const [other, below] of open) if (below === layer) open.set(other, before);
    shortcutUtil.removeLayer(layer);
  });
}

/** Where a component binds its keys: one that comes to life behind a dialog binds them below it, or they would go with it. */
export function layerFor(element: Element | null): LayerId {
  const [below] = open.values();
  return below === undefined || element?.closest('dialog') ? shortcutUtil.getActiveLayerId() : below;
}

/** Whether a dialog is open in this window that has to be answered first. What stands in the uppermost one has its turn. */
export function isHasPopup(from?: Element | null): boolean {
  if (!asking.size) return false;
  const uppermost = [...asking.values()].at(-1);
  return !from || !uppermost?.()?.contains(from);
}
