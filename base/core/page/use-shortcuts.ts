import { useEffect, useEffectEvent, useReducer } from 'react';
import { DisposableStore, toDisposable } from '../common/lifecycle';
import { Events } from '../common/vocabulary/app-constants';
import { usePanel } from './panel';
import { BASE_LAYER, type KeyHandler, type LayerId, shortcutUtil } from './shortcuts';
import { useActions } from './use-actions';

/** Handlers by key: `{ [prefs.cancell_order]: cancel, enter: confirm }`. */
export type Shortcuts = Readonly<Record<string, KeyHandler>>;

/**
 * Binds keys for as long as the component is there. They count while its `Panel` is seen (a pane of `Tabs` is one), also
 * beside an open dialog. With `newLayer` the keys are those of the dialog that the component stands in, or it gets a
 * layer of its own. When the user changes the keys in the settings, the component renders again and binds the new ones.
 */
export function useShortcuts(shortcuts: Shortcuts, newLayer = false): void {
  const [, renderAgain] = useReducer((count: number) => count + 1, 0);
  useActions(({ type }) => {
    if (type === Events.SetPBTradeShortcuts) renderAgain();
  });

  const panel = usePanel();
  const press = useEffectEvent((key: string, ...args: Parameters<KeyHandler>) => shortcuts[key]?.(...args));
  const keys = Object.keys(shortcuts).join('\n');
  useEffect(() => {
    if (!keys) return;
    const bindings = new DisposableStore();
    const layer = newLayer ? ownLayer(bindings) : BASE_LAYER;
    for (const key of keys.split('\n')) {
      // a dialog is seen wherever the component that opened it stands
      const options = newLayer || !panel ? { key, layer } : { key, layer, panel: () => panel.current };
      const binding = shortcutUtil.bind(options, (event) => press(key, event));
      if (binding) bindings.add(binding);
    }
    return () => bindings.dispose();
  }, [keys, newLayer, panel]);
}

function ownLayer(bindings: DisposableStore): LayerId {
  const active = shortcutUtil.getActiveLayerId();
  if (active !== BASE_LAYER) return active;
  const layer = shortcutUtil.createLayer();
  bindings.add(toDisposable(() => shortcutUtil.removeLayer(layer)));
  return layer;
}
