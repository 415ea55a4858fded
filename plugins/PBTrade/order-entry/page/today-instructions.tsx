/*
 * Shows the instructions of the trade cache in a grid, sorted by their number in descending order.
 * The rows sit in one GridData that is made when the module loads, filled once from the cache and
 * then fed by its change event. It therefore keeps up even while the component isn't mounted.
 */
import { CacheStore } from '@ob/renderer';
import { getBsflagName, getStkName, PBDicts, type StoreEvent, storeEvent, type TradeRow } from '@ob/trade';
import { Empty, extendConfig, type GridColumn, GridData } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { tradeCacheStore } from '../../data/page/trade-data';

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
  // The row is spread first, so that the three names replace what it holds under the same keys. An
  // asset that the cache doesn't know leaves its column empty.
  dataForRow: (row) => ({
    ...row,
    [PBDicts.FN_PROJECTNAME]: CacheStore.asset(row[PBDicts.FN_PROJECTID])?.projectname,
    [PBDicts.FN_STKNAME]: getStkName(row),
    [PBDicts.FN_BSFLAG]: getBsflagName(row, 'instr'),
  }),
});

function keep(event: StoreEvent): GridData {
  const data = new GridData();
  data.push([...tradeCacheStore.getInstr().values()]);
  // Rows that were cached before this line raise no event for it, hence the push above. Nothing
  // here ends the subscription, so `keep` belongs at module level and not in a render.
  tradeCacheStore.on<Map<string, TradeRow>>(event, (rows) => data.push([...rows.values()]));
  return data;
}
const instructions = keep(storeEvent.CalcInstrChange);
const newestFirst = { sortKey: PBDicts.FN_INSTRSNO, asc: false };

/** Plain, until the list panels come. */
export const TodayInstructions = observer(function TodayInstructions() {
  return (
    <section className="today-instructions" aria-label="今日指令">
      <header>
        <b>今日指令</b>
      </header>
      <Grid
        name="instructions"
        headers={columns}
        data={instructions}
        sort={newestFirst}
        flatten
        sortable
        keySupport
        body={instructions.size ? undefined : <Empty title="今日还没有指令" hint="下达的指令会显示在这里。" />}
      />
    </section>
  );
});
