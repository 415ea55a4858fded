import { useEffect, useEffectEvent, useRef } from 'react';
import { isOwnOrigin } from '../../../shell/common/hosts';
import { KEEPS_WINDOWS } from '../../../shell/page/own-windows';
import { siteFeatures, siteFreedoms } from '../../../shell/page/site-freedoms';
import { messageHub } from './message-hub';

export interface ExternalPageProps {
  url: string;
  /** What would open a window loads in the frame: 'own' only from the site's own host, anything else in the browser. */
  keepsWindows?: boolean | 'own';
  /** By which the page is found among those that are told something. */
  id?: string | number;
  /** What the page says, while the user sees it. */
  onMessage?(message: unknown): void;
  /** A document is there: the first one, and each that the user goes on to. */
  onLoad?(): void;
}

/** A web site as a page. It never gets the terminal's bridge. */
export function ExternalPage({ url, keepsWindows, id = url, onMessage, onLoad }: ExternalPageProps) {
  const frame = useRef<HTMLIFrameElement>(null);
  const hear = useEffectEvent((message: unknown) => onMessage?.(message));
  const isThere = isWebAddress(url);
  useEffect(() => {
    if (!frame.current || !isThere) return;
    const channel = messageHub.addChannel({ id, frame: frame.current, onMessage: (message) => hear(message) });
    return () => channel.dispose();
  }, [id, isThere]);
  const kept = keepsWindows === 'own' && isThere ? `${KEEPS_WINDOWS}:${new URL(url).host}` : KEEPS_WINDOWS;
  return (
    <div className="external">
      <iframe
        ref={frame}
        aria-label="网页"
        name={keepsWindows ? kept : undefined}
        src={isThere ? url : undefined}
        sandbox={siteFreedoms}
        allow={siteFeatures}
        onLoad={onLoad}
      />
    </div>
  );
}

/** The terminal's own pages are none: they belong to its windows. */
export function isWebAddress(url: string): boolean {
  if (!URL.canParse(url)) return false;
  const { protocol, origin } = new URL(url);
  return /^https?:$/.test(protocol) && !isOwnOrigin(origin, location.origin);
}
