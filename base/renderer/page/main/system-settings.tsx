/*
 * Offers the settings button and the dialog behind it. Requests from the settings menu, from
 * `SysSettingsModal` and from dispatched actions all end in one `place` state, and the dialog
 * exists only while that is set. The button goes through the settings menu as well instead of
 * setting the state itself. The place then travels down: the dialog picks the entry from it, and
 * the entry's pages pick the tab, which the menu is told to remember.
 */
import { type KeyboardEvent, type ReactNode, useEffect, useId, useState } from 'react';
import { Events } from '../../../core/common/vocabulary/app-constants';
import { useActions } from '../../../core/page/use-actions';
import { type SettingsEntry, type SettingsPlace, settingsPlaceOf } from '../../../host/common/settings-menu';
import { DialogFrame } from '../../../ui/page/kit/dialog-frame';
import { ErrorBoundary } from '../../../ui/page/kit/error-boundary';
import { Icon, type IconName } from '../../../ui/page/kit/icons';
import { TabStrip } from '../../../ui/page/kit/tab-strip';
import { SysSettingsModal } from '../settings-window';
import type { Guide } from './guide-tip';
import { useEvents, useServices } from './services';
import './system-settings.css';

type Entry = SettingsEntry<ReactNode, IconName>;

/** The button for the settings and their dialog, which other pages may open too. */
export function SystemSettings({ guide }: { guide: Guide }) {
  const { settingsMenu, loginInfo } = useServices().host;
  // The entries are read from the menu on each render, so a change there or of the login has to
  // cause one.
  useEvents(settingsMenu.onChange, loginInfo.onTradeLoginChange);
  const [place, setPlace] = useState<SettingsPlace | undefined>();
  useEffect(() => {
    // An undefined place means that the dialog is closed. A request that names none becomes an
    // empty `menuId` instead, for which the dialog falls back to its first entry.
    const open = (next?: SettingsPlace) => setPlace(next ?? { menuId: '' });
    const listening = [settingsMenu.onOpen(open), SysSettingsModal.onSysSettings(open)];
    return () => {
      for (const one of listening) one.dispose();
    };
  }, [settingsMenu]);
  useActions(({ type, ...action }) => {
    if (type === Events.ShowSystemSettings) setPlace(settingsPlaceOf(action['menuId'] ?? ''));
  });
  /** Until the user knows where they are now, it leads to what used to stand elsewhere. */
  async function open(): Promise<void> {
    // Asked before the tip is settled, because settling may change the answer.
    const isNews = await guide.isNews('tradeSetting');
    guide.settle('tradeSetting');
    settingsMenu.open(isNews ? { menuId: 'PBTradeSettingsIcon' } : undefined);
  }
  const { entries } = settingsMenu;
  // Stands after the hooks, which have to run in the same order on every render. It also assures
  // the dialog of at least one entry, on which its `entries[0]!` relies.
  if (!entries.length) return null;
  return (
    <span className="panel-button">
      <button type="button" className="bare" title="系统设置" aria-label="系统设置" onClick={() => void open()}>
        <Icon name="settings" size={16} />
      </button>
      {place && (
        <SettingsDialog
          key={`${place.menuId}.${place.subMenuId}`}
          {...{ entries, place }}
          onClose={() => setPlace(undefined)}
        />
      )}
    </span>
  );
}

interface DialogProps {
  entries: readonly Entry[];
  place: SettingsPlace;
  onClose(): void;
}

function SettingsDialog({ entries, place, onClose }: DialogProps) {
  const title = useId();
  // Only the first render reads `place`. The parent builds the dialog's key from both ids, so a
  // request for another place mounts a new dialog and this starts afresh.
  const [chosen, setChosen] = useState(place.menuId);
  // The chosen entry may be unknown, or may go away while the dialog is open; then the first one
  // stands in.
  const entry = entries.find(({ id }) => id === chosen) ?? entries[0]!;
  return (
    <DialogFrame
      className="tm-dialog system-settings"
      style={{ width: 760, height: 560 }}
      aria-labelledby={title}
      onEscape={onClose}
    >
      <header>
        <h2 id={title}>系统设置</h2>
        <button type="button" className="tm-icon-button" aria-label="关闭" onClick={onClose}>
          <Icon name="close" />
        </button>
      </header>
      <TabStrip
        label="系统设置"
        tabs={entries.map(({ id, label, icon }) => ({
          ...{ id, label, title: label },
          icon: <Icon name={icon} size={16} />,
        }))}
        value={entry.id}
        onChange={setChosen}
      >
        <EntryPages
          key={entry.id}
          entry={entry}
          asked={entry.id === place.menuId ? place.subMenuId : undefined}
          onClose={onClose}
        />
      </TabStrip>
    </DialogFrame>
  );
}

/** The tabs of an entry, one below the other, and what stands in the one that is open. */
function EntryPages({ entry, asked, onClose }: { entry: Entry; asked: string | undefined; onClose(): void }) {
  const { settingsMenu } = useServices().host;
  const name = useId();
  // Runs once per mount. The dialog keys these pages by entry, so changing to another entry looks
  // up its tab anew; `asked` is set only for the entry that the request named.
  const [current, setCurrent] = useState(() => settingsMenu.tabOf(entry, asked));
  const { tabs } = entry;
  // `findIndex` gives -1 for a tab that isn't in the list, which becomes 0, the first tab. The
  // list must not be empty, since `tabs[at]!` is read below.
  const at = Math.max(
    0,
    tabs.findIndex(({ id }) => id === current),
  );
  function choose(id: string): void {
    settingsMenu.rememberTab(entry.id, id);
    setCurrent(id);
  }
  function press(event: KeyboardEvent<HTMLElement>): void {
    // With three tabs, ArrowDown on the last gives (2 + 1) % 3 = 0, the first. ArrowUp on the
    // first gives -1, which `tabs.at` reads as the last, as it does for End.
    const next = { ArrowDown: (at + 1) % tabs.length, ArrowUp: at - 1, Home: 0, End: -1 }[event.key];
    const tab = next === undefined ? undefined : tabs.at(next);
    // Other keys keep what the browser does with them.
    if (!tab) return;
    event.preventDefault();
    choose(tab.id);
    // Only the selected tab can be reached with the Tab key, so the focus has to move along with
    // the choice. All the buttons are already in the page, so this needn't wait for the redraw.
    document.getElementById(`${name}-${tab.id}`)?.focus();
  }
  return (
    <>
      <div
        className="settings-tabs"
        role="tablist"
        aria-orientation="vertical"
        aria-label={entry.label}
        onKeyDown={press}
      >
        {tabs.map(({ id, label }, index) => (
          <button
            key={id}
            type="button"
            role="tab"
            id={`${name}-${id}`}
            aria-selected={index === at}
            aria-controls={name}
            tabIndex={index === at ? 0 : -1}
            onClick={() => choose(id)}
          >
            {label}
          </button>
        ))}
      </div>
      <div className="settings-panel" role="tabpanel" id={name} aria-labelledby={`${name}-${tabs[at]!.id}`}>
        <ErrorBoundary key={tabs[at]!.id} name={tabs[at]!.label}>
          {tabs[at]!.content(onClose)}
        </ErrorBoundary>
      </div>
    </>
  );
}
