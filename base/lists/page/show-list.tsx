/*
 * A button that toggles a floating checkbox list, drawn entirely from `items`. It holds nothing
 * but the element it was opened from, and reports each tick through `onChange`.
 */
import { useEffect, useState } from 'react';
import { Checkbox } from '../../ui/page/kit/checks';
import { Floating } from '../../ui/page/kit/floating';
import { Icon } from '../../ui/page/kit/icons';

export interface ShowListProps {
  items: readonly { key: string; label: string; isShown: boolean }[];
  /**
   * The ticks aren't kept here: the owner has to pass `items` with the new `isShown`, or the box
   * stays as it was.
   */
  onChange(key: string, isShown: boolean): void;
}

/** Lets users choose which filters stand on a bar. A click beside the list closes it. */
export function ShowList({ items, onChange }: ShowListProps) {
  const [anchor, setAnchor] = useState<Element>();
  useEffect(() => {
    if (!anchor) return;
    const leaving = new AbortController();
    const { signal } = leaving;
    const press = ({ target }: Event) => {
      // The button has to count as inside, because its own click closes the list and would
      // otherwise reopen one that this press had just closed.
      const isInside = (target as Element).closest('.list-filter-menu') || anchor.contains(target as Node);
      if (!isInside) setAnchor(undefined);
    };
    // Capturing lets the window see the press even where an element below stops it from bubbling.
    window.addEventListener('pointerdown', press, { signal, capture: true });
    window.addEventListener('keydown', ({ key }) => key === 'Escape' && setAnchor(undefined), { signal });
    // One abort removes both listeners, on closing and on unmounting.
    return () => leaving.abort();
  }, [anchor]);
  return (
    <>
      <button
        type="button"
        className="tm-icon-button conditionFilterIcon"
        aria-label="筛选条件"
        title="筛选条件"
        aria-expanded={Boolean(anchor)}
        onClick={({ currentTarget }) => setAnchor(anchor ? undefined : currentTarget)}
      >
        <Icon name="filter" />
      </button>
      {anchor && (
        <Floating anchor={anchor} className="list-filter-menu">
          {items.map(({ key, label, isShown }) => (
            <Checkbox key={key} checked={isShown} onChange={(next) => onChange(key, next)}>
              {label}
            </Checkbox>
          ))}
        </Floating>
      )}
    </>
  );
}
