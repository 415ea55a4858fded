import { type RefObject, useEffect, useEffectEvent } from 'react';
import { DisposableStore, toDisposable } from '../../../core/common/lifecycle';
import { type KeyPress, shortcutUtil } from '../../../core/page/shortcuts';
import { layerFor } from '../kit/dialog-keys';

export interface LayerPress {
  event: KeyPress;
  /** The name of the field that the key was pressed in; null outside the component. */
  name: string | null;
}

/**
 * Binds a component's keys on the active shortcut layer, or on one of its own, for as long as it is shown. A key that
 * somebody types into a field elsewhere isn't the component's.
 */
export function useKeyboardLayer(
  element: RefObject<Element | null>,
  handlers: Readonly<Record<string, (press: LayerPress) => void>>,
  { createLayer = false } = {},
): void {
  const press = useEffectEvent((key: string, event: KeyPress) => {
    const inside = targetIn(element.current, event);
    handlers[key]?.({ event, name: inside && (inside.getAttribute('data-name') ?? inside.getAttribute('name')) });
  });
  const keys = Object.keys(handlers).join('\n');
  useEffect(() => {
    const owned = new DisposableStore();
    const accepts = (event: KeyPress) =>
      targetIn(element.current, event) !== null || !targetOf(event)?.matches('input, textarea, [tabindex]');
    const layer = createLayer ? shortcutUtil.createLayer() : layerFor(element.current);
    if (createLayer) owned.add(toDisposable(() => shortcutUtil.removeLayer(layer)));
    for (const key of keys ? keys.split('\n') : []) {
      const panel = () => element.current;
      const binding = shortcutUtil.bind({ key, layer, disBubble: true, accepts, panel }, (event) => press(key, event));
      if (binding) owned.add(binding);
    }
    return () => owned.dispose();
  }, [element, keys, createLayer]);
}

function targetOf({ target }: KeyPress): Element | null {
  return target instanceof Element ? target : null;
}

function targetIn(element: Element | null, event: KeyPress): Element | null {
  const target = targetOf(event);
  return target && element?.contains(target) ? target : null;
}
