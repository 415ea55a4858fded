import { siteFeatures, siteFreedoms } from '../../../../shell/page/site-freedoms';

export interface WebFrameProps {
  target: string;
  /** A "webview" fills its place, whatever size is asked for. */
  type?: 'iframe' | 'webview';
  id?: string;
  className?: string;
  width?: string;
  height?: string;
}

/** A web page inside a panel. It never gets the terminal's bridge, and its pop-ups open outside. */
export function WebFrame({ target, type = 'iframe', width = '100%', height = '100%', ...named }: WebFrameProps) {
  const size = type === 'webview' ? { width: '100%', height: '100%' } : { width, height };
  const freedoms = { sandbox: siteFreedoms, allow: siteFeatures };
  return <iframe title={target} src={target} {...freedoms} style={{ border: 0 }} {...size} {...named} />;
}
