import { processLog } from '../../core/common/process-log';
import { env } from '../../core/page/env';
import { WebTerminal } from '../../host/common/web-terminal';
import { host } from '../../host/page/host';
import { CacheStore } from './market';

/** The pages of the firm's web terminal, for who is logged in here. */
export const webTerminal = new WebTerminal({
  env,
  sysParam: (id) => CacheStore.sysParamValue(id),
  tradeLoginId: () => host.loginInfo.getTradeLoginId() ?? undefined,
});

/** Has the browser fetch pages ahead of use: some of the web terminal's, or one by its address. */
export function prefetchWebPages(pages: readonly string[] | string): void {
  const addresses = typeof pages === 'string' ? [pages] : pages.map((page) => webTerminal.address(page));
  for (const href of addresses) {
    const links = [...document.querySelectorAll('link')];
    if (!href || links.some((link) => link.getAttribute('href') === href)) continue;
    processLog.info('[prefetch]', href);
    try {
      document.head.append(Object.assign(document.createElement('link'), { rel: 'prefetch', href }));
    } catch (error) {
      processLog.error('[prefetch error]', error);
    }
  }
}
