/*
 * Shows the query tabs that detailMenus holds for the menu id, after calling useSecurities with
 * the kind of security listed for that menu, if there is one.
 */
import { type MenuPageProps, PB_MENU } from '@ob/renderer';
import { QueryTabs } from '../../page/query-tabs';
import { useSecurities } from '../../page/use-securities';
import { detailMenus } from './detail-menus';

const traded: Readonly<Record<number, Parameters<typeof useSecurities>[0]>> = {
  [PB_MENU.DATAQUERY_DETAILINFO_FUTURES]: 'futures',
  [PB_MENU.DATAQUERY_DETAILINFO_OPTIONS]: 'options',
  [PB_MENU.DATAQUERY_DETAILINFO_OTCFUND]: 'funds',
};

export default function DetailsPage({ menuid }: MenuPageProps) {
  useSecurities(traded[menuid]);
  const { title, tabs } = detailMenus[menuid]!;
  // With the id as key, a change of menu mounts the tabs anew.
  return <QueryTabs key={menuid} id={`details.${menuid}`} label={title} tabs={tabs} />;
}
