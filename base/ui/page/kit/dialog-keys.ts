import { TempStore } from '../../../backend/common/temp-store';
import { type Disposable, toDisposable } from '../../../core/common/lifecycle';
import { PreferenceSetting } from '../../../core/common/vocabulary/preference-setting';
import { type KeyPress, type LayerId, shortcutUtil } from '../../../core/page/shortcuts';

// Who has the keyboard while dialogs are open. Each takes a layer of shortcuts for as long as it is shown, and the layer
// below has the keys again when it goes. Enter and Escape are heard wherever the focus is, and by the uppermost alone.
// All other keys reach the panels below, which work beside a dialog.

/** The layers of open dialogs, each with the one that was active before. */
const open = new Map<LayerId, LayerId>();
/** Those of them that want an answer before anything else is begun. */
const asking = new Set<LayerId>();

export interface DialogKeys {
  onEnter(): void;
  onEscape(): void;
  /** False leaves the key to whoever is below. */
  accepts?(press: KeyPress): boolean;
  /** It stands beside the user's work, and keeps him from nothing. */
  isAside?: boolean;
}

export function takeKeys({ onEnter, onEscape, accepts, isAside = false }: DialogKeys): Disposable {
  const before = shortcutUtil.getActiveLayerId();
  TempStore.getInstance().setValue(PreferenceSetting.PBPopupPreActiveLayerId, before);
  const layer = shortcutUtil.createLayer();
  const bind = (key: string, run: () => void) =>
    shortcutUtil.bind({ key, layer, disBubble: true, ...(accepts && { accepts }) }, run);
  bind('enter', onEnter);
  bind('esc', onEscape);
  open.set(layer, before);
  if (!isAside) asking.add(layer);
  return toDisposable(() => {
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

/** Whether a dialog is open in this window that has to be answered first. */
export function isHasPopup(): boolean {
  return asking.size > 0;
}
