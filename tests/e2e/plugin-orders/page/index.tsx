// A plugin as others write them: a module that knows the terminal by its packages alone. It shows the day's orders.
import {
  CacheStore,
  captionOf,
  Dict,
  getBsflagColor,
  getBsflagName,
  getStkName,
  host,
  MenuTabs,
  PB_MENU,
  PBDicts,
  type PluginPage,
  pagesBelow,
  type TradeRow,
} from '@ob/renderer';
import { extendConfig, type GridColumn, GridData } from '@ob/ui';
import { useEffect, useState } from 'react';
import { onOrders, startFeed } from './order-feed';
import './orders.css';

const columns: GridColumn[] = [
  { title: PBDicts.FN_ORDERTIME, label: '时间', dataType: 'time', width: 84 },
  { title: PBDicts.FN_ORDERSNO, label: '委托号', width: 90 },
  { title: PBDicts.FN_PROJECTNAME, label: '资产单元' },
  { title: PBDicts.FN_STKCODE, label: '代码', width: 84 },
  { title: PBDicts.FN_STKNAME, label: '名称', width: 110 },
  { title: PBDicts.FN_BSFLAG, label: '方向', width: 84 },
  { title: PBDicts.FN_ORDERPRICE, label: '价格', dataType: 'price' },
  { title: PBDicts.FN_ORDERQTY, label: '数量', dataType: 'qty' },
  { title: PBDicts.FN_MATCHQTY, label: '成交数量', dataType: 'qty' },
  { title: PBDicts.FN_ORDERSTATUS, label: '状态', width: 100 },
];

const OrderGrid = extendConfig()({
  dataForRow: (row) => ({
    ...row,
    [PBDicts.FN_PROJECTNAME]: CacheStore.asset(row[PBDicts.FN_PROJECTID])?.projectname,
    [PBDicts.FN_STKNAME]: getStkName(row),
    [PBDicts.FN_BSFLAG]: getBsflagName(row, 'order'),
    [PBDicts.FN_ORDERSTATUS]: statusOf(row)?.text ?? row[PBDicts.FN_ORDERSTATUS],
  }),
  cssClassForCell({ label, cell, row }) {
    if (label === PBDicts.FN_BSFLAG) return getBsflagColor({ ...row, [label]: cell.currentRaw }, 'order');
    if (label === PBDicts.FN_ORDERSTATUS) return statusOf({ [label]: cell.currentRaw })?.color ?? '';
    if (label === PBDicts.FN_STKCODE || label === PBDicts.FN_STKNAME) return 'yellow1';
    return ['price', 'qty'].includes(columns.find(({ title }) => title === label)?.dataType ?? '')
      ? 'data'
      : 'text-left';
  },
});

const statusOf = (row: TradeRow) => captionOf(Dict.order_status, row[PBDicts.FN_ORDERSTATUS]);

const orders = new GridData();
const newestFirst = { sortKey: PBDicts.FN_ORDERSNO, asc: false };
onOrders((rows) => orders.push(rows));
startFeed();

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
      <section>
        <OrderGrid
          name="orders"
          headers={columns}
          data={orders}
          sort={newestFirst}
          flatten
          checkable
          sortable
          keySupport
        />
      </section>
    </div>
  );
};

host.pluginStore.register({ id: 'PBTrade', title: '交易' }, Orders);
host.router.addRoutes([{ moduleId: 'PBTrade', menuid: PB_MENU.PBTrade }]).setReady('PBTrade');
