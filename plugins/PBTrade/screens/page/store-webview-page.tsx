import { CacheStore, ExternalPage, isWebAddress } from '@ob/renderer';
import { SYS_PARAMS } from '@ob/trade';
import { Empty, Loader } from '@ob/ui';
import { useRef, useState } from 'react';

const over = { position: 'absolute', inset: 0 } as const;
const unseen = { position: 'absolute', height: 0, padding: 0, border: 0, opacity: 0 } as const;

/** A vendor's strategies. What it opens from its own host stays in the page, everything else is for the system's browser. */
export default function StoreWebviewPage() {
  const keys = useRef<HTMLInputElement>(null);
  const [isLoaded, setLoaded] = useState(false);
  const url = CacheStore.sysParamValue(SYS_PARAMS.JKGO_T0_STRATEGY_SRC);
  if (!isWebAddress(url)) return <Empty title="页面地址未配置" hint="请联系您的客户经理" />;
  const load = () => {
    setLoaded(true);
    // a page that is loaded takes the keys, and the window's own would not be heard; who types elsewhere goes on
    if (document.activeElement instanceof HTMLIFrameElement) keys.current?.focus();
  };
  return (
    <>
      <input ref={keys} style={unseen} aria-hidden tabIndex={-1} readOnly />
      <ExternalPage url={url} keepsWindows="own" onLoad={load} />
      {!isLoaded && <Loader style={over} tip="加载中..." />}
    </>
  );
}
