import { type ComponentType, useState } from 'react';
import { AppConstants, Events } from '../../../core/common/vocabulary/app-constants';
import { AppDispatcher } from '../../../core/common/vocabulary/dispatcher';
import { useActions } from '../../../core/page/use-actions';
import { ErrorBoundary } from '../../../ui/page/kit/error-boundary';

interface Layer {
  number: number;
  Component: ComponentType<Record<string, unknown>>;
  props: Record<string, unknown>;
}

/** Closes one of the layers that plugins have put over the window's pages, or all of them. */
export function removeExtraLayer(layer = -1): void {
  AppDispatcher.handleViewAction({ type: Events.RemoveExtraLayer, layer });
}

export function hasExtraLayer(): boolean {
  return document.querySelector('.extra-layer') !== null;
}

export function ExtraLayers() {
  const [layers, setLayers] = useState<readonly Layer[]>([]);
  const [stock, setStock] = useState<{ add?: unknown; stock?: unknown }>({});
  useActions((action) => {
    if (action.type === AppConstants.ActionTypes.RELOAD_PLUGIN_TASK) setLayers((shown) => [...shown]);
    if (action.type === Events.NotifyAddMyStock) setStock({ add: action['add'], stock: action['stock'] });
    if (action.type === Events.RemoveExtraLayer) {
      const closed = Number(action['layer'] ?? -1);
      setLayers((shown) => (closed === -1 ? [] : shown.filter(({ number }) => number !== closed)));
    }
    if (action.type === Events.ShowExtraLayer) {
      const { component, props } = action as unknown as { component: Layer['Component']; props?: Layer['props'] };
      setLayers((shown) => [
        ...shown,
        { number: (shown.at(-1)?.number ?? -1) + 1, Component: component, props: props ?? {} },
      ]);
    }
  });
  return layers.map(({ number, Component, props }) => (
    <div key={number} className="extra-layer">
      <ErrorBoundary name="ExtraLayer">
        <Component {...props} {...stock} layer={number} />
      </ErrorBoundary>
    </div>
  ));
}
