// The panel. It runs in the window and in a view of its own, and knows of neither.
import {
  api,
  CacheStore,
  captionOf,
  Dict,
  getBsflagColor,
  getBsflagName,
  getStkName,
  PBDicts,
  type TradeRow,
  User,
} from '@ob/renderer';
import { PB_LBM, toDataset } from '@ob/trade';
import { Button, extendConfig, type GridColumn, type GridData, toast } from '@ob/ui';

/**
 * The data types here also choose the class of a cell further down, so a price or quantity column
 * needs its dataType.
 */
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
  // The whole row is copied first, so the four keys below put readable text over codes and the
  // other fields stay as they came. A status that the dictionary has no caption for is shown as
  // its raw code.
  dataForRow: (row) => ({
    ...row,
    [PBDicts.FN_PROJECTNAME]: CacheStore.asset(row[PBDicts.FN_PROJECTID])?.projectname,
    [PBDicts.FN_STKNAME]: getStkName(row),
    [PBDicts.FN_BSFLAG]: getBsflagName(row, 'order'),
    [PBDicts.FN_ORDERSTATUS]: statusOf(row)?.text ?? row[PBDicts.FN_ORDERSTATUS],
  }),
  cssClassForCell({ label, cell, row }) {
    // Colour is chosen by the raw value of the cell, put back under its key, whatever text the row
    // holds there by now.
    if (label === PBDicts.FN_BSFLAG) return getBsflagColor({ ...row, [label]: cell.currentRaw }, 'order');
    if (label === PBDicts.FN_ORDERSTATUS) return statusOf({ [label]: cell.currentRaw })?.color ?? '';
    if (label === PBDicts.FN_STKCODE || label === PBDicts.FN_STKNAME) return 'yellow1';
    // A quantity column finds 'qty' and gets 'data'; the time column, or one without a dataType,
    // ends as 'text-left'.
    return ['price', 'qty'].includes(columns.find(({ title }) => title === label)?.dataType ?? '')
      ? 'data'
      : 'text-left';
  },
});

const statusOf = (row: TradeRow) => captionOf(Dict.order_status, row[PBDicts.FN_ORDERSTATUS]);

const newestFirst = { sortKey: PBDicts.FN_ORDERSNO, asc: false };
const WAITING = '已报';

export function OrderList({ orders }: { orders: GridData }) {
  const cancelAll = async () => {
    // Compared by caption, not by code: an order whose status has another caption, or none, is
    // left alone.
    const waiting = orders.filter((row) => statusOf(row)?.text === WAITING);
    // The pair has to keep the order of the column names given to toDataset.
    const rows = waiting.map((row) => [row[PBDicts.FN_ORDERSNO], row[PBDicts.FN_PROJECTID]]);
    const { errcode, errmsg } = await api.callLBMAsync(PB_LBM.ORDER_CANCEL, {
      instrs: toDataset(['ordersno', 'projectid'], rows),
    });
    // The number told is that of the orders sent in this one request, not a count that the answer
    // brings.
    toast({ type: errcode ? 'error' : 'success', content: errcode ? errmsg : `已撤销 ${rows.length} 笔委托` });
  };
  return (
    <section className="order-list">
      <header>
        <span>{User.PB_USERINFO.uname}的委托</span>
        <Button size="s" onClick={() => void cancelAll()}>
          全部撤单
        </Button>
      </header>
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
  );
}
