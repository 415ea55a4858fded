// The administration of the back office. Each of its entries in the plugin bar has a component of its own.
import { host, MenuPages, type PluginPage, pagesBelow } from '@ob/renderer';
import { Empty } from '@ob/ui';
import { AdminTopToolbar } from './admin-top-toolbar';
import { pagesOf } from './menu-pages';
// all of its pages are made of these
import '../forms/page/forms.css';

const pluginId = 'QXPBAdmin';

for (const { id, title, menuId, ...entry } of host.market.getPlugins()) {
  if (entry.pluginId !== pluginId || !menuId) continue;
  const AdminPage: PluginPage = ({ route, isShown }) => {
    const top = host.menus.find(menuId);
    if (!top || !pagesBelow(top).length) return <Empty title="没有子菜单权限" />;
    return <MenuPages {...{ top, route, isShown }} pages={pagesOf(top)} tools={<AdminTopToolbar />} />;
  };
  host.pluginStore.register({ id: `${pluginId}:${id}`, title }, AdminPage);
  host.router.addRoutes([{ moduleId: id, pluginId, menuid: menuId }]);
}
host.router.setReady(pluginId);
