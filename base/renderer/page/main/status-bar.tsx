/*
 * Draws the strip at the foot of the window, from the left side's toggle to the clock. The toggle
 * holds no state: it shows what the parent passes in and hands the click back. The clock is a
 * component of its own, so its tick redraws the time and not the whole strip.
 */
import { useEffect, useState } from 'react';
import { formatDate } from '../../../core/common/date';
import { Icon } from '../../../ui/page/kit/icons';
import { ConnectionItem } from './connections';
import { useEvents, useServices } from './services';

export function StatusBar({ showTab, toggleTab }: { showTab: boolean; toggleTab(): void }) {
  const { host, user } = useServices();
  // The name and id below are read while rendering, so a change of the login has to bring a
  // redraw.
  useEvents(host.loginInfo.onTradeLoginChange);
  return (
    <footer className="status-line">
      <button
        type="button"
        className="bare bar-toggle"
        title={showTab ? '隐藏左侧栏' : '显示左侧栏'}
        aria-pressed={showTab}
        onClick={toggleTab}
      >
        <Icon name="bar" size={15} />
      </button>
      {/* plugins put their own items here, and below */}
      <div id="status-bar" />
      <span className="gap" />
      <div id="index-figures" />
      <ConnectionItem />
      {user.PB_USERINFO.uname && (
        <span>
          {user.PB_USERINFO.uname} {user.PB_USERINFO.uid}
        </span>
      )}
      <Clock />
    </footer>
  );
}

function Clock() {
  const { now } = useServices();
  const [time, setTime] = useState('');
  useEffect(() => {
    // The first tick comes after a second; until then the text is empty.
    const timer = setInterval(() => setTime(formatDate('hh:mm:ss', now())), 1000);
    return () => clearInterval(timer);
  }, [now]);
  return <time>{time}</time>;
}
