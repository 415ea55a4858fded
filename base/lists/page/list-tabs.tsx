import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { sensorsStat } from '../../../shared/page/usage-stats';
import { User } from '../../backend/page/backend';
import { Panel } from '../../core/page/panel';
import { useShortcuts } from '../../core/page/use-shortcuts';
import { host } from '../../host/page/host';
import { focusRows } from '../../ui/page/grid/panel-grids';
import { RadioGroup } from '../../ui/page/kit/checks';
import { Icon } from '../../ui/page/kit/icons';
import { ToolTip } from '../../ui/page/kit/tooltip';
import './lists.css';

export interface ListTab {
  readonly id: string;
  readonly label: string;
  /** How many of its rows need attention. */
  readonly count?: number;
  /** What its rows are, where the name doesn't tell. */
  readonly tip?: string;
  /** Gets the place for its filters and buttons; null while another tab is open. */
  content(toolbar: Element | null): ReactNode;
}

export interface ListTabsProps {
  label: string;
  /** Where the tabs stand with their tools: above the rows unless given, nowhere when null. */
  toolbar?: Element | null;
  tabs: readonly ListTab[];
  /** Opened by others too. */
  value: string;
  onChange(id: string): void;
  /** Right behind the tabs. */
  more?: ReactNode;
  /** Leads to the rows, and from there to the tabs. */
  hotkey?: string | undefined;
}

/** Lists behind tabs, with the tools of the one that is seen beside them. What was opened lives on behind the others. */
export function ListTabs({ label, toolbar: place, tabs, value, onChange, more, hotkey }: ListTabsProps) {
  const root = useRef<HTMLElement>(null);
  const [toolbar, setToolbar] = useState<Element | null>(null);
  const [opened, setOpened] = useState<readonly string[]>([]);
  if (!opened.includes(value)) setOpened([...opened, value]);
  const rowsOf = () => root.current?.querySelector<HTMLElement>('.list-tab:not([hidden]) .TbodyWrap');
  // biome-ignore lint/correctness/useExhaustiveDependencies: whatever has opened the other tab is gone with its own
  useLayoutEffect(() => {
    if (document.activeElement?.closest('.list-tab[hidden]')?.parentElement === root.current) rowsOf()?.focus();
  }, [value]);
  const goOn = () => {
    const rows = rowsOf();
    const tab = toolbar?.parentElement?.querySelector<HTMLElement>(':scope > [role=radiogroup] :checked');
    if (rows && rows !== document.activeElement) focusRows(root.current);
    else tab?.focus();
  };
  useShortcuts(hotkey ? { [hotkey]: goOn } : {});
  const bar = (
    <>
      <RadioGroup
        joined
        label={label}
        options={tabs.map((tab) => ({ value: tab.id, label: labelOf(tab) }))}
        value={value}
        onChange={(id) => {
          onChange(id);
          trackTab(id);
        }}
      />
      {hotkey && <small className="hotkey">{hotkey}</small>}
      {more}
      <div ref={setToolbar} className="list-toolbar" />
    </>
  );
  return (
    <section ref={root} className="list-tabs" aria-label={label}>
      {place === undefined ? <header className="list-bar">{bar}</header> : place && createPortal(bar, place)}
      {tabs
        .filter(({ id }) => opened.includes(id))
        .map(({ id, content }) => (
          <Panel key={id} className="list-tab" hidden={id !== value}>
            {content(id === value ? toolbar : null)}
          </Panel>
        ))}
    </section>
  );
}

/** For the statistics of use. Pages of a test have no menus. */
function trackTab(tab: string): void {
  const menuOf = (level: number) => host?.menus.findParentMenu(User?.PB_GPARAMS.g_third_menuid, level)?.menuid;
  sensorsStat.trackQueryBoradClick(menuOf(2), menuOf(3), tab);
}

function labelOf({ label, count, tip }: ListTab): ReactNode {
  if (!count && !tip) return label;
  return (
    <>
      {label} {count ? <b className="count">{count}</b> : null}
      {tip && (
        <ToolTip title={tip} placement="bottom">
          <Icon name="info" />
        </ToolTip>
      )}
    </>
  );
}
