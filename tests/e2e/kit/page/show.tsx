/*
 * Renders the given sections into the page's #root, each under its title and in an error boundary
 * of its own, so one that fails to render leaves the others standing.
 */
import type { ComponentType } from 'react';
import { createRoot } from 'react-dom/client';
import { ErrorBoundary } from '../../../../base/ui/page/kit';
import '../../../../base/ui/page/grid/grid.css';
import '../../../../base/ui/page/kit/kit.css';
import '../../../../base/ui/page/tokens.css';
import './show.css';

/** A file of `sections/`: controls of one kind, in every state. */
export interface Section {
  title: string;
  default: ComponentType;
}

/** `?skin=light` shows the light skin, `?section=dialogs` one file alone. */
export function show(sections: Record<string, Section>): void {
  const asked = new URLSearchParams(location.search);
  document.documentElement.dataset['theme'] = asked.get('skin') ?? 'dark';
  // Compared with the keys of sections, which also become the element ids. A name that isn't among
  // them leaves the page empty.
  const only = asked.get('section');
  createRoot(document.querySelector('#root')!).render(
    <main className="show">
      {Object.entries(sections).map(([name, { title, default: Content }]) =>
        only && name !== only ? null : (
          <section key={name} id={name} className="show-section">
            <h2>{title}</h2>
            <ErrorBoundary name={title}>
              <Content />
            </ErrorBoundary>
          </section>
        ),
      )}
    </main>,
  );
}
