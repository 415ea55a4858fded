import { AppDispatcher, Events, host } from '@ob/renderer';
import { Icon } from '@ob/ui';
import { useEffect, useReducer } from 'react';
import { createRoot } from 'react-dom/client';

const lock = () => AppDispatcher.handleViewAction({ type: Events.LockTrade });

function ToolButtons() {
  const [, draw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    const listening = host.loginInfo.onTradeLoginChange(draw);
    return () => listening.dispose();
  }, []);
  if (!host.loginInfo.getTradeLoginId()) return null;
  return (
    <button type="button" className="tm-icon-button" title="锁屏" aria-label="锁屏" onClick={lock}>
      <Icon name="lock" size={16} />
    </button>
  );
}

/** In the place that the window's title bar keeps for them. */
export function offerToolButtons(): void {
  const place = document.getElementById('toolbar');
  if (!place) return;
  place.classList.add('PBToolBtns');
  const root = createRoot(place);
  root.render(<ToolButtons />);
  host.pluginStore.ownedBy('PBTrade').add({
    dispose() {
      root.unmount();
      place.classList.remove('PBToolBtns');
    },
  });
}
