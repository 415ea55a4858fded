import { CacheStore, host, MenuTabs, PB_MENU, type PluginPage, pagesBelow } from '@ob/renderer';
import { getBsflagName, getStkName, PBDicts, type StoreEvent, storeEvent, type TradeRow } from '@ob/trade';
import { extendConfig, type GridColumn, GridData } from '@ob/ui';
import { useEffect, useState } from 'react';
import { tradeCacheStore } from '../../data/page/trade-data';
import { InstrOrderPage } from '../../order-entry/page/instr-order-page';
import './root.css';

const columns: GridColumn[] = [
  { title: PBDicts.FN_DIRECTTIME, label: '时间', dataType: 'time', width: 84 },
  { title: PBDicts.FN_INSTRSNO, label: '指令号', width: 90 },
  { title: PBDicts.FN_PROJECTNAME, label: '资产单元' },
  { title: PBDicts.FN_STKCODE, label: '代码', width: 84 },
  { title: PBDicts.FN_STKNAME, label: '名称', width: 110 },
  { title: PBDicts.FN_BSFLAG, label: '方向', width: 84 },
  { title: PBDicts.FN_INSTRPRICE, label: '价格', dataType: 'price' },
  { title: PBDicts.FN_INSTRQTY, label: '数量', dataType: 'qty' },
  { title: PBDicts.FN_MATCHQTY, label: '成交数量', dataType: 'qty' },
];

const Grid = extendConfig()({
  dataForRow: (row) => ({
    ...row,
    [PBDicts.FN_PROJECTNAME]: CacheStore.asset(row[PBDicts.FN_PROJECTID])?.projectname,
    [PBDicts.FN_STKNAME]: getStkName(row),
    [PBDicts.FN_BSFLAG]: getBsflagName(row, 'instr'),
  }),
});

function keep(event: StoreEvent): GridData {
  const data = new GridData();
  tradeCacheStore.on<Map<string, TradeRow>>(event, (rows) => data.push([...rows.values()]));
  return data;
}
const instructions = keep(storeEvent.CalcInstrChange);
const newestFirst = { sortKey: PBDicts.FN_INSTRSNO, asc: false };

/** One tab for each trading menu of the user. */
export const PBTradeIndex: PluginPage = ({ route }) => {
  const menus = pagesBelow(host.menus.findParentMenu(PB_MENU.PBTrade));
  const [current, setCurrent] = useState(menus[0]?.menuid ?? 0);
  useEffect(() => {
    const asked = host.menus.findParentMenu(route.menuid, 2);
    if (asked) setCurrent(asked.menuid);
  }, [route]);
  return (
    <div className="pbtrade">
      <MenuTabs menus={menus} current={current} onChange={(menuid) => void host.router.navigateTo(menuid)} />
      {current === PB_MENU.SINGLE_INST && <InstrOrderPage />}
      <section className="pbtrade-panel">
        <Grid name="instructions" headers={columns} data={instructions} sort={newestFirst} flatten checkable sortable />
      </section>
    </div>
  );
};
