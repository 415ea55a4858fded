import { host, type MenuPageProps } from '@ob/renderer';
import { textOf } from '@ob/trade';
import { Empty } from '@ob/ui';
import { WebPage } from './web-page';

/** The page of a menu that the firm alone knows. */
export default function ExternalMenuView({ menuid, isShown }: MenuPageProps) {
  const url = textOf(host.menus.find(menuid)?.['targeturl']);
  if (!url) return <Empty title="该页面功能开发中，敬请期待" />;
  return <WebPage menuid={menuid} url={url} isShown={isShown} />;
}
