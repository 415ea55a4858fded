import type { MenuPageProps } from '@ob/renderer';
import { QueryTabs } from '../../page/query-tabs';
import { detailMenus } from './detail-menus';

export default function DetailsPage({ menuid }: MenuPageProps) {
  const { title, tabs } = detailMenus[menuid]!;
  return <QueryTabs key={menuid} id={`details.${menuid}`} label={title} tabs={tabs} />;
}
