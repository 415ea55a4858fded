import { host } from '@ob/renderer';
import { processLog } from '@ob/trade';
import { Empty, Loader } from '@ob/ui';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import './web.css';

export interface SharedPageProps {
  /** Of the frame, one for all places that show it. */
  id: string;
  url: string;
  isShown: boolean;
  /** With another one it is loaded from its beginning. */
  turn?: number;
  /** The page is there, each time that the user comes to see it. */
  onShow?(frame: HTMLIFrameElement): void;
}

/**
 * The place of a page that several menus show. A frame that is moved in the document loads anew, so this one stays where it
 * is, and lies over whichever of its places is seen.
 */
export function SharedPage({ id, url, isShown, turn = 0, onShow }: SharedPageProps) {
  const place = useRef<HTMLDivElement>(null);
  const loadedTurn = useRef(turn);
  const [isFailed, setFailed] = useState(false);
  const tell = useEffectEvent((frame: HTMLIFrameElement) => onShow?.(frame));
  useEffect(() => {
    const element = place.current;
    if (!isShown || !element) return;
    let viewId = 0;
    let isLeft = false;
    const bounds = () => {
      const { x, y, width, height } = element.getBoundingClientRect();
      // the frame is drawn as large as everything else
      const zoom = document.documentElement.currentCSSZoom ?? 1;
      return { x: x / zoom, y: y / zoom, width: width / zoom, height: height / zoom };
    };
    const follow = new ResizeObserver(() => viewId && void host.views.show(viewId, { focus: false, bounds: bounds() }));
    const open = async () => {
      const isAnew = loadedTurn.current !== turn;
      loadedTurn.current = turn;
      ({ viewId } = await host.views.create({ url, bizId: id, active: false, getBounds: bounds }, isAnew));
      if (isLeft) return;
      await host.views.show(viewId, { bounds: bounds() });
      follow.observe(element);
      const frame = document.querySelector<HTMLIFrameElement>(`#${id} iframe`);
      if (frame) tell(frame);
    };
    open().catch((error: unknown) => {
      processLog.error('[SharedPage] the page did not open', url, error);
      setFailed(true);
    });
    return () => {
      isLeft = true;
      follow.disconnect();
      if (viewId) void host.views.hide(viewId);
    };
  }, [id, url, isShown, turn]);
  return (
    <div ref={place} className="shared-page">
      {isFailed ? <Empty title="页面加载失败，请稍后重试" /> : <Loader tip="Loading..." />}
    </div>
  );
}
