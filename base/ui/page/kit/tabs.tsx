/*
 * Shows a row of tabs and, below it, the page of the open one. The owner holds the value: clicks
 * and arrow keys only report the wanted id. Just the open tab is in the Tab order, and the arrows
 * lead to the others.
 */
import { type KeyboardEvent, type ReactNode, useId } from 'react';

export interface TabsProps<T> {
  label: string;
  tabs: readonly { id: T; label: ReactNode }[];
  value: T;
  onChange(id: NoInfer<T>): void;
  /** The page of the tab that is open. */
  children?: ReactNode;
}

export function Tabs<T extends string | number>({ label, tabs, value, onChange, children }: TabsProps<T>) {
  const name = useId();

  function press(event: KeyboardEvent<HTMLElement>): void {
    const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key];
    if (!step) return;
    event.preventDefault();
    // Wraps at both ends: of three tabs, right from the last gives 3 % 3 = 0, and left from the
    // first gives -1, which `at` counts from the end. Without tabs it finds nothing.
    const next = tabs.at((tabs.findIndex((tab) => tab.id === value) + step) % tabs.length);
    if (!next) return;
    onChange(next.id);
    // The button is there already, as all tabs are drawn, so the focus needn't wait for the new
    // value.
    document.getElementById(`${name}-${next.id}`)?.focus();
  }

  return (
    <>
      <div className="tm-tabs" role="tablist" aria-label={label} onKeyDown={press}>
        {tabs.map((tab) => (
          <button
            key={tab.id}
            type="button"
            role="tab"
            id={`${name}-${tab.id}`}
            aria-selected={tab.id === value}
            aria-controls={children ? name : undefined}
            tabIndex={tab.id === value ? 0 : -1}
            onClick={() => onChange(tab.id)}
          >
            {tab.label}
          </button>
        ))}
      </div>
      {children && (
        <div className="tm-tab-page" role="tabpanel" id={name} aria-labelledby={`${name}-${value}`}>
          {children}
        </div>
      )}
    </>
  );
}
