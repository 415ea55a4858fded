// A plugin as others write them: a module that knows the terminal by its packages alone. It shows the day's orders.
import { host, MenuTabs, PB_MENU, type PluginPage, pagesBelow } from '@ob/renderer';
import { GridData } from '@ob/ui';
import { useEffect, useState } from 'react';
import { onOrders, ordersSoFar, startFeed } from './order-feed';
import { OrderList } from './order-list';
import './orders.css';

const orders = new GridData();
onOrders((rows) => orders.push(rows));
startFeed();
// a view that shows them too begins with what is here
host.views.answer(ordersSoFar, () => orders.toArray());

const Orders: PluginPage = ({ route }) => {
  const menus = pagesBelow(host.menus.findParentMenu(PB_MENU.PBTrade));
  const [current, setCurrent] = useState(menus[0]?.menuid ?? 0);
  useEffect(() => {
    const asked = host.menus.findParentMenu(route.menuid, 2);
    if (asked) setCurrent(asked.menuid);
  }, [route]);
  return (
    <div className="orders">
      <MenuTabs menus={menus} current={current} onChange={(menuid) => void host.router.navigateTo(menuid)} />
      <OrderList orders={orders} />
    </div>
  );
};

host.pluginStore.register({ id: 'PBTrade', title: '交易' }, Orders);
host.router.addRoutes([{ moduleId: 'PBTrade', menuid: PB_MENU.PBTrade }]).setReady('PBTrade');
