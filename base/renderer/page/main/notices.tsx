import { useCallback, useEffect, useState } from 'react';
import { AppDispatcher } from '../../../core/common/vocabulary/dispatcher';
import { zoomOf } from '../../../core/page/root';
import type { Notification } from '../../../host/common/settings/msg-center';
import { Icon } from '../../../ui/page/kit/icons';
import { infoTime, type Notice, noticeHeight, stackNotices } from '../../common/main/notice-stack';
import { useServices } from './services';

/** The title bar, the tabs and the status bar. */
const around = 100;

/** What has just come to the message centre, at the bottom of the window until it is closed. */
export function Notices() {
  const { msgCenter } = useServices().host;
  const [messages, setMessages] = useState<readonly Notification[]>([]);
  const close = useCallback((id: string) => {
    setMessages((shown) => shown.filter(({ messageId }) => messageId !== id));
  }, []);
  useEffect(() => {
    const timers = new Set<number>();
    const listening = msgCenter.onNotify((message) => {
      setMessages((shown) => [...shown, message]);
      AppDispatcher.handleViewAction({ type: 'UPDATE_UNREAD' });
      if (message._type !== 'info') return;
      timers.add(window.setTimeout(() => close(message.messageId), infoTime));
    });
    return () => {
      listening.dispose();
      for (const timer of timers) clearTimeout(timer);
    };
  }, [msgCenter, close]);

  // the newest is never out of sight; older ones come back when there is room
  const fitting = Math.max(1, Math.floor((innerHeight / zoomOf(document.documentElement) - around) / noticeHeight));
  const open = ({ stock }: Notice) => {
    if (stock) AppDispatcher.handlePluginAction({ type: 'StockQuote:OPEN_STOCK_DETAIL_LAYER', ...stock });
  };
  return (
    <div className="notices" role="status">
      {stackNotices(messages.slice(-fitting)).map((notice) => (
        <div
          key={notice.messageId}
          className={`notice ${notice.type}`}
          style={{ bottom: notice.bottom }}
          title={notice.text}
          onClick={() => open(notice)}
        >
          <Icon name={notice.icon} size={16} />
          <span className="text">{notice.text}</span>
          <button
            type="button"
            className="tm-icon-button"
            aria-label="关闭"
            onClick={(event) => {
              event.stopPropagation();
              close(notice.messageId);
            }}
          >
            <Icon name="close" size={14} />
          </button>
        </div>
      ))}
    </div>
  );
}
