/*
 * Lists the futures orders that the current hedge form would make, with their sums below. The rows
 * come from the shared hedge store through useFollowedRows, and shown dresses each of them up for
 * the grid with an id, a side in words and an account name. The sums are read from the store's
 * summary, not added up from the rows shown.
 */
import {
  accountNameOf,
  PBDicts as F,
  formatMoneyDefault,
  formatQty,
  getBsflagName,
  LangUtil,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { extendConfig, type GridColumn } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { tradeCacheStore } from '../../data/page/trade-data';
import { useFollowedRows } from '../../order-entry/page/followed-rows';
import type { HedgeOrderStore } from '../common/hedge-store';
import { hedgeOrders } from './hedge-orders';
import './hedge-board.css';

const { Lang } = LangUtil;
const columns: readonly GridColumn[] = [
  { title: 'projectname', label: Lang(F.FN_FUNDNAME_PROJECTNAME), minWidth: 150 },
  { title: F.FN_STKCODE, label: '合约', width: 76 },
  { title: F.FN_BSFLAG_S, label: Lang(F.FN_BSFLAG_S), width: 84 },
  { title: 'price', label: '指令价格', width: 84, dataType: 'price' },
  { title: 'qty', label: '手数', width: 60, dataType: 'number' },
  { title: 'contrVal', label: '合约价值', width: 110, dataType: 'money' },
];
/**
 * Column titles whose cells get the number style; the other columns are left-aligned text.
 */
const numbers = new Set(['price', 'qty', 'contrVal']);
const PreviewGrid = extendConfig()({
  cssClassForCell: ({ label }) => (numbers.has(label) ? 'data' : 'white text-left'),
});

/** The futures that the form would order. */
export const HedgeFuturesPreview = observer(function HedgeFuturesPreview() {
  const data = useFollowedRows(hedgeOrders(), rowsOf);
  // An empty name or a zero sum shows as a dash in the footer.
  const { name, num, count } = hedgeOrders().futuresOrderData.summary;
  return (
    <section className="tm-section" aria-label="期货预览">
      <header>
        <b>期货预览</b>
      </header>
      <PreviewGrid
        {...{ name: 'hedge.preview.futures', headers: [...columns], data }}
        {...{ flatten: true, paginationVisible: false, empty: '填写期货委托后，在此预览' }}
      />
      <footer className="hedge-sums">
        <span>期货合约：{name || '-'}</span>
        <span>期货数量：{num ? formatQty(num) : '-'}</span>
        <span>期货总合约价值：{count ? formatMoneyDefault(count) : '-'}</span>
      </footer>
    </section>
  );
});

/**
 * Kept outside the component, so that each render passes the same function.
 */
const rowsOf = ({ futuresOrderData }: HedgeOrderStore) => futuresOrderData.list.map(shown);

/**
 * The project id serves as the row's key, so rows are told apart by account. The original fields
 * stay, except those set here.
 */
function shown(row: TradeRow): TradeRow {
  return {
    ...{ ...row, kid: textOf(row[F.FN_PROJECTID]), [F.FN_BSFLAG_S]: getBsflagName(row, 'instr') },
    projectname: accountNameOf(tradeCacheStore.asset(row[F.FN_PROJECTID])),
  };
}
