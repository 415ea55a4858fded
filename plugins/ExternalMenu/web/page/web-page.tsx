/*
 * Shows the web page of one menu, either in a frame of its own or in the single frame that pages
 * of the shared host use. Messages go to the export first, and only those it doesn't take reach
 * `onMessage`.
 */
import { ExternalPage, isWebAddress, messageHub } from '@ob/renderer';
import type { Disposable } from '@ob/trade';
import { Empty, Loader } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { externalMenuLoader } from './external-menu-loader';
import { exportForPage } from './page-exports';
import { SharedPage } from './shared-page';
import './web.css';

export interface WebPageProps {
  menuid: number;
  url: string;
  isShown: boolean;
  onMessage?(message: unknown): void;
}

/** To the page that several menus share: it speaks for the one that is on show. */
let shared: Disposable | undefined;

/** The web page of a menu. */
export const WebPage = observer(({ menuid, url, isShown, onMessage }: WebPageProps) => {
  const turn = externalMenuLoader.turnOf(menuid);
  // Below the first turn, 0, so the loader shows until the page has loaded; a reload raises the
  // turn above it again.
  const [loaded, setLoaded] = useState(-1);
  useEffect(() => {
    if (isShown) externalMenuLoader.visit(menuid);
  }, [isShown, menuid]);
  if (!isWebAddress(url)) return <Empty title="页面地址未配置" hint="请联系您的客户经理" />;
  const hear = (message: unknown) => {
    if (!exportForPage(message)) onMessage?.(message);
  };
  if (externalMenuLoader.isShared(url)) {
    const join = (frame: HTMLIFrameElement) => {
      // The frame has one channel at a time: the menu shown last replaces the one before.
      shared?.dispose();
      shared = messageHub.addChannel({ id: menuid, frame, onMessage: hear });
    };
    return <SharedPage id="singleFrame" {...{ url, isShown, turn }} onShow={join} />;
  }
  // A menu has no frame before its first visit, and loses it once ten others have been visited
  // since.
  if (!externalMenuLoader.isKept(menuid)) return null;
  return (
    <>
      <ExternalPage key={turn} id={menuid} url={url} onMessage={hear} onLoad={() => setLoaded(turn)} />
      {loaded < turn && <Loader className="web-page-loader" tip="Loading..." />}
    </>
  );
});
