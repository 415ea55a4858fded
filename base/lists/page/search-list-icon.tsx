/*
 * A filter button opens a floating list with one checkbox for each key in `config`. The clicked
 * button element is the only open state: while it is set it anchors the list, and window listeners
 * wait for a press elsewhere or Escape to clear it. A tick hands the catalog a new visibility map,
 * copied from the shown one with a single key changed.
 */
import { useEffect, useState } from 'react';
import { Checkbox } from '../../ui/page/kit/checks';
import { Floating } from '../../ui/page/kit/floating';
import { Icon } from '../../ui/page/kit/icons';
import type { FilterCatalog } from '../common/filter-catalog';

/** Lets the user choose which filters are on the bar. */
export function SearchListIcon({ catalog, config }: { catalog: FilterCatalog; config: readonly string[] }) {
  const [anchor, setAnchor] = useState<Element>();
  const { searchConfShow: shown } = catalog;
  useEffect(() => {
    if (!anchor) return;
    const close = ({ target, key }: { target: EventTarget | null; key?: string }) => {
      // A press on the button counts as inside. If it closed the list here, the click that follows
      // would find no anchor and open it again.
      const isOutside = !(target as Element | null)?.closest('.list-filter-menu') && !anchor.contains(target as Node);
      // A pointer event has no `key`, so it is judged by its place, and a key press by its name
      // alone.
      if (key ? key === 'Escape' : isOutside) setAnchor(undefined);
    };
    const leaving = new AbortController();
    window.addEventListener('pointerdown', close, { signal: leaving.signal, capture: true });
    window.addEventListener('keydown', close, { signal: leaving.signal });
    return () => leaving.abort();
  }, [anchor]);
  return (
    <>
      <button
        type="button"
        className="tm-icon-button"
        aria-label="筛选条件"
        title="筛选条件"
        aria-expanded={Boolean(anchor)}
        onClick={({ currentTarget }) => setAnchor(anchor ? undefined : currentTarget)}
      >
        <Icon name="filter" />
      </button>
      {anchor && (
        <Floating anchor={anchor} className="list-filter-menu">
          {config.map((key) => (
            <Checkbox
              key={key}
              checked={Boolean(shown[key])}
              onChange={(isShown) => catalog.changeSearchConfShow({ ...shown, [key]: isShown })}
            >
              {catalog.filters[key]?.name}
            </Checkbox>
          ))}
        </Floating>
      )}
    </>
  );
}
