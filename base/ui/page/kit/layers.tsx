import { Fragment, type ReactNode } from 'react';
import { createRoot, type Root } from 'react-dom/client';

// What code shows without a place for it in any component: questions and messages.

const shown = new Map<number, ReactNode>();
let root: Root | undefined;
let lastId = 0;

/** Shows it until the function that comes back is called. */
export function showLayer(layer: ReactNode): () => void {
  const id = ++lastId;
  shown.set(id, layer);
  render();
  return () => {
    if (shown.delete(id)) render();
  };
}

function render(): void {
  root ??= createRoot(document.body.appendChild(document.createElement('div')));
  root.render([...shown].map(([id, layer]) => <Fragment key={id}>{layer}</Fragment>));
}
