import { CacheStore, host, isWebAddress, type MenuPageProps, messageHub, webTerminal } from '@ob/renderer';
import { type Disposable, Emitter, processLog, SYS_PARAMS } from '@ob/trade';
import { Empty } from '@ob/ui';
import { useEffect, useEffectEvent, useRef } from 'react';
import { WebRoutes } from '../common/web-routes';
import { hearNavigation } from './fund-research';
import { exportForPage } from './page-exports';
import { SharedPage } from './shared-page';

// The firm's web terminal is one application in one frame. Its menus show that frame, and tell the application where to go.

const ID = 'webiframe';
const webRouteCache = new WebRoutes();
let channel: Disposable | undefined;
const begun = new Emitter<void>();

// who repairs the page empties the frame and fills it again
host.router.setIframeSrcChangeListener((url) => {
  const frame = document.querySelector<HTMLIFrameElement>(`#${ID} iframe`);
  if (!frame) return;
  frame.src = url;
  if (isWebAddress(url)) frame.addEventListener('load', () => begun.fire(), { once: true });
});

/** The application, by way of the proxy that logs the user in there. */
function WebLoginProxyFrame({ isShown, onShow }: { isShown: boolean; onShow(): void }) {
  const url = useRef('');
  url.current ||= loginProxyAddress();
  const hear = (message: unknown) => {
    if (!exportForPage(message)) hearNavigation(message);
  };
  const join = (frame: HTMLIFrameElement) => {
    channel?.dispose();
    channel = messageHub.addChannel({ id: ID, frame, onMessage: hear });
    onShow();
  };
  if (!isWebAddress(url.current)) return <Empty title="页面地址未配置" hint="请联系您的客户经理" />;
  return <SharedPage id={ID} url={url.current} isShown={isShown} onShow={join} />;
}

export default function WebIframe({ menuid, isShown }: MenuPageProps) {
  const isThere = useRef(false);
  const navigate = useEffectEvent(() => {
    isThere.current = true;
    const payload = webRouteCache.placeOf(menuid, host.router.current);
    processLog.info('[WebIframe][navigate]', '[payload]', payload);
    messageHub.postMessage({ topic: 'pc-navigate', payload }, ID);
  });
  useEffect(() => {
    if (!isShown) return;
    // somebody leads to another place in the menu that is on show
    const moving = host.router.onChange(({ config }) => {
      if (isThere.current && config.paths.includes(String(menuid))) navigate();
    });
    const beginning = begun.event(() => isThere.current && navigate());
    return () => {
      isThere.current = false;
      moving.dispose();
      beginning.dispose();
    };
  }, [isShown, menuid]);
  return <WebLoginProxyFrame isShown={isShown} onShow={() => navigate()} />;
}

function loginProxyAddress(): string {
  const base = webTerminal.baseUrl();
  const client = CacheStore.sysParamValue(SYS_PARAMS.TONG_LINK_CLIENT_ID) ?? '';
  const target = encodeURIComponent(`${base}Result#/QXTResult`);
  return base && `${base}LoginProxy?target_client_id=${encodeURIComponent(client)}&code=temp_code&target=${target}`;
}
