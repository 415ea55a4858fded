import { TempStore } from '../../../backend/common/temp-store';
import { type Disposable, toDisposable } from '../../../core/common/lifecycle';
import { PreferenceSetting } from '../../../core/common/vocabulary/preference-setting';
import { type KeyPress, shortcutUtil } from '../../../core/page/shortcuts';

// Who has the keyboard while dialogs are open. Each takes a layer of shortcuts for as long as it is shown, and the layer
// below has the keys again when it goes. Enter and Escape are heard wherever the focus is, and by the uppermost alone.
// All other keys reach the panels below, which work beside a dialog.

const open = new Set<number>();

export interface DialogKeys {
  onEnter(): void;
  onEscape(): void;
  /** False leaves the key to whoever is below. */
  accepts?(press: KeyPress): boolean;
}

export function takeKeys({ onEnter, onEscape, accepts }: DialogKeys): Disposable {
  // panels that come to life meanwhile bind their keys there
  TempStore.getInstance().setValue(PreferenceSetting.PBPopupPreActiveLayerId, shortcutUtil.getActiveLayerId());
  const layer = shortcutUtil.createLayer();
  const bind = (key: string, run: () => void) =>
    // a key that is held down since before answers nothing
    shortcutUtil.bind({ key, layer, disBubble: true, ...(accepts && { accepts }) }, ({ repeat }) => !repeat && run());
  bind('enter', onEnter);
  bind('esc', onEscape);
  open.add(layer);
  return toDisposable(() => {
    open.delete(layer);
    shortcutUtil.removeLayer(layer);
  });
}

/** Whether a dialog of any kind is open in this window. */
export function isHasPopup(): boolean {
  return open.size > 0;
}
