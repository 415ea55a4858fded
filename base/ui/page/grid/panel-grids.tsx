import type { RefObject } from 'react';
import { showColumnDialog } from './column-dialog';
import { gridsOnPage, type TreeGrid } from './tree-grid';

/** The element that a panel is drawn in. */
export type Panel = Element | RefObject<Element | null> | null;

/** The grids that a panel shows, in the order of the page. */
export function store(panel: Panel): TreeGrid[] {
  const element = panel && 'current' in panel ? panel.current : panel;
  const hosts = element ? [element, ...element.querySelectorAll('.component-namespace-grid')] : [];
  return hosts.flatMap((host) => gridsOnPage.get(host) ?? []);
}

/** Leads the keys to the rows that are seen in a panel, and to one of them. */
export function focusRows(panel: Panel): void {
  store(panel)
    .find((grid) => grid.isSeen)
    ?.focusRows();
}

/** Lets the user choose the columns of the panel's grids. Grids of one type share their settings. */
export function openSetting(panel: Panel, options: { configFilter?: boolean; configColumns?: boolean } = {}): void {
  const settings = new Set(store(panel).map((grid) => grid.store.columns.settings));
  const [next, ...others] = settings;
  if (!next) return;
  const open = (settingsStore = next): void => {
    const configFilter = options.configFilter ?? settingsStore.getFilterDefaults().length > 0;
    showColumnDialog({ ...options, settingsStore, configFilter }, () => {
      const following = others.shift();
      if (following) open(following);
    });
  };
  open();
}
