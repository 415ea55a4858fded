/*
 * Puts three buttons into the window's title bar, as a React root of their own in an element that
 * is already there. Each button only dispatches its event; the work is done by whoever listens for
 * it.
 */
import { AppDispatcher, Events, host, useEvents } from '@ob/renderer';
import { Icon, type IconName } from '@ob/ui';
import { createRoot } from 'react-dom/client';

/**
 * The event type is also the React key, so no two tools may share one.
 */
const tools: readonly (readonly [title: string, icon: IconName, type: string])[] = [
  ['今日提醒', 'bell', Events.ShowSystemTips],
  ['重载数据', 'reload', Events.LoadInfo],
  ['锁屏', 'lock', Events.LockTrade],
];

function ToolButtons() {
  useEvents(host.loginInfo.onTradeLoginChange);
  // No buttons before the trade login. The line above has them drawn again when it changes.
  if (!host.loginInfo.getTradeLoginId()) return null;
  return tools.map(([title, icon, type]) => (
    <button
      key={type}
      type="button"
      className="tm-icon-button"
      title={title}
      aria-label={title}
      onClick={() => AppDispatcher.handleViewAction({ type })}
    >
      <Icon name={icon} size={16} />
    </button>
  ));
}

/** In the place that the window's title bar keeps for them. */
export function offerToolButtons(): void {
  const place = document.getElementById('toolbar');
  if (!place) return;
  place.classList.add('PBToolBtns');
  const root = createRoot(place);
  root.render(<ToolButtons />);
  // Unmounts the root and takes the class back, which leaves the element free for another start.
  host.pluginStore.ownedBy('PBTrade').add({
    dispose() {
      root.unmount();
      place.classList.remove('PBToolBtns');
    },
  });
}
