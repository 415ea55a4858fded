import { ExternalPage, isWebAddress, type MenuPageProps, PB_MENU, type PluginPage, User } from '@ob/renderer';
import { textOf } from '@ob/trade';
import { Empty } from '@ob/ui';

// Pages of the firm's own services. Their addresses come with the user's menus; they live on behind the tab that is seen.

function WebPanel({ menuid, keepsWindows }: { menuid: number; keepsWindows?: boolean }) {
  const url = textOf(User.PB_USERMENU[menuid]?.['targeturl']);
  if (!isWebAddress(url)) return <Empty title="页面地址未配置" hint="请联系您的客户经理" />;
  return <ExternalPage url={url} keepsWindows={keepsWindows} />;
}

export const QuantWebPanel: PluginPage = () => <WebPanel menuid={PB_MENU.QUANTID} keepsWindows />;

export default function ResearchWebPanel({ menuid }: MenuPageProps) {
  return <WebPanel menuid={menuid} />;
}
