/*
 * Keeps the stack of layers shown over the window's pages. Layers are opened and closed through
 * dispatcher actions, so any code can do it without a reference to the component. Each gets its
 * number and a close function as props, and takes the focus while it is there. The root element is
 * marked as long as one layer remains.
 */
import { type ComponentType, type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { AppConstants, Events } from '../../../core/common/vocabulary/app-constants';
import { AppDispatcher } from '../../../core/common/vocabulary/dispatcher';
import { Panel } from '../../../core/page/panel';
import { useActions } from '../../../core/page/use-actions';
import { ErrorBoundary } from '../../../ui/page/kit/error-boundary';
import './extra-layers.css';

interface Layer {
  /**
   * Serves as the React key and as the handle for closing, so it must be unique within the stack.
   */
  number: number;
  Component: ComponentType<Record<string, unknown>>;
  props: Record<string, unknown>;
}

/** Closes one of the layers that plugins have put over the window's pages, or all of them. */
export function removeExtraLayer(layer = -1): void {
  AppDispatcher.handleViewAction({ type: Events.RemoveExtraLayer, layer });
}

/**
 * Asks the document and not the state, so it works outside React but knows only layers already
 * drawn.
 */
export function hasExtraLayer(): boolean {
  return document.querySelector('.extra-layer') !== null;
}

export function ExtraLayers() {
  const [layers, setLayers] = useState<readonly Layer[]>([]);
  const [stock, setStock] = useState<{ add?: unknown; stock?: unknown }>({});
  useActions((action) => {
    // The copy holds the same layers; a new array is what makes React draw them again.
    if (action.type === AppConstants.ActionTypes.RELOAD_PLUGIN_TASK) setLayers((shown) => [...shown]);
    // Passed to every layer after its own props, and so overrides those of the same name.
    if (action.type === Events.NotifyAddMyStock) setStock({ add: action['add'], stock: action['stock'] });
    if (action.type === Events.RemoveExtraLayer) {
      const closed = Number(action['layer'] ?? -1);
      setLayers((shown) => (closed === -1 ? [] : shown.filter(({ number }) => number !== closed)));
    }
    if (action.type === Events.ShowExtraLayer) {
      const { component, props } = action as unknown as { component: Layer['Component']; props?: Layer['props'] };
      const layer = { Component: component, props: props ?? {} };
      setLayers((shown) => {
        // what is shown already shows the other thing instead
        const at = layer.props['newLayer'] ? -1 : shown.findIndex((one) => one.Component === component);
        // With A0, B1, C2 shown, asking for B again leaves A0 and B1: C goes, and B keeps its
        // number and thus its state, but gets the new props. With newLayer set, the result is A0,
        // B1, C2, B3.
        const below = at < 0 ? shown : shown.slice(0, at);
        // An empty stack starts at 0, from -1 + 1.
        return [...below, { ...layer, number: shown[at]?.number ?? (shown.at(-1)?.number ?? -1) + 1 }];
      });
    }
  });
  const isCovering = layers.length > 0;
  // Runs before the browser paints. The void keeps the boolean result from being returned to React
  // as a cleanup.
  useLayoutEffect(() => void document.documentElement.toggleAttribute('data-covered', isCovering), [isCovering]);
  return layers.map(({ number, Component, props }) => (
    <Panel key={number} className="extra-layer">
      <Focus>
        <ErrorBoundary name="ExtraLayer">
          <Component {...props} {...stock} layer={number} close={() => removeExtraLayer(number)} />
        </ErrorBoundary>
      </Focus>
    </Panel>
  ));
}

/** The keys are the layer's as long as it is there. Then the user goes on where he was. */
function Focus({ children }: { children: ReactNode }) {
  // Taken at the first drawing, before anything in the layer can receive the focus.
  const [before] = useState(() => document.activeElement as HTMLElement | null);
  const element = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // Content that has focused itself keeps the focus.
    if (!element.current?.contains(document.activeElement)) element.current?.focus();
    return () => before?.focus({ preventScroll: true });
  }, [before]);
  return (
    <div ref={element} tabIndex={-1}>
      {children}
    </div>
  );
}
