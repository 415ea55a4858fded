/*
 * Shows the Hong Kong orders that the form would send as a grid, with the exchange rate and the
 * amount in yuan. HongKongPreview gets its data from useFollowedRows, which is given rowsOf to
 * turn the order model into rows. These rows use the field names of the columns as keys, so a new
 * column needs a value in rowsOf as well. Captions are worked out there, while the cell colours go
 * by the raw side flag and the remark.
 */
import {
  accountNameOf,
  businessProps,
  captionText,
  Dict,
  PBDicts as F,
  LangUtil,
  numberOf,
  PriceMode,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { extendConfig, type GridColumn } from '@ob/ui';
import { tradeCacheStore } from '../../data/page/trade-data';
import { exchangeRateOf } from '../common/hong-kong-orders';
import type { OrderModel } from '../common/order-model';
import { useFollowedRows } from './followed-rows';
import './contract-picker.css';

const { Lang } = LangUtil;
/**
 * What stands in more is spread last and wins over the defaults: the remark column turns sorting
 * off this way, and others replace the translated label.
 */
const labelled = (title: string, more: Partial<GridColumn> = {}): GridColumn => ({
  ...{ title, label: Lang(title), sortable: true, ...more },
});

/**
 * The account column shows a name but sorts by project id, so rowsOf has to put FN_PROJECTID in
 * the row although no column shows it.
 */
const columns: readonly GridColumn[] = [
  labelled(F.FN_FUNDNAME_PROJECTNAME, { sortMapping: F.FN_PROJECTID, brief: true, width: 138 }),
  labelled(F.FN_STKCODE, { brief: true, width: 66 }),
  labelled(F.FN_STKNAME, { brief: true, width: 88 }),
  labelled(F.FN_MARKET_S, { width: 52 }),
  labelled(F.FN_BSFLAG_S, { sortMapping: F.FN_BSFLAG, sortable: false, width: 66 }),
  labelled(F.FN_EX_PRICEMODE_S, { width: 66 }),
  labelled(F.FN_EX_PRICETYPE_S, { label: '价格盘口', width: 66 }),
  labelled(F.FN_INSTRPRICE, { dataType: 'price', width: 72 }),
  labelled(F.FN_INSTRQTY, { dataType: 'number', width: 72 }),
  labelled(F.FN_EX_EXCHANGE_RATE, { label: '参考汇率', width: 66 }),
  labelled(F.FN_EX_INSTRAMOUNT, { label: '指令金额（人民币）', dataType: 'money', width: 116 }),
  labelled(F.FN_REMARK, { sortable: false, minWidth: 90 }),
];

const looks: Readonly<Record<string, string>> = {
  [F.FN_STKNAME]: 'yellow1 text-left',
  [F.FN_INSTRPRICE]: 'yellow1 data',
  [F.FN_INSTRQTY]: 'yellow1 data',
  [F.FN_EX_INSTRAMOUNT]: 'yellow1 data',
  [F.FN_EX_EXCHANGE_RATE]: 'white data',
};

const HkOrderPreviewGrid = extendConfig()({
  // The side and the remark depend on the row and are decided first; the other columns take their
  // class from looks, or plain white. A side flag without a known colour is white too.
  cssClassForCell({ label, row }) {
    if (label === F.FN_BSFLAG_S) return `${businessProps[textOf(row[F.FN_BSFLAG])]?.color || 'white'} text-left`;
    if (label === F.FN_REMARK) return row[F.FN_REMARK] ? 'red text-left' : 'text-left';
    return looks[label] ?? 'white text-left';
  },
});

/** What the form would send, in yuan too. */
export function HongKongPreview({ order }: { order: OrderModel }) {
  const data = useFollowedRows(order, rowsOf);
  return (
    <section className="order-preview tm-section" aria-label="指令预览">
      <header>
        <b>指令预览</b>
      </header>
      <HkOrderPreviewGrid
        name="HkOrderPreview"
        headers={columns}
        data={data}
        empty="填写委托并勾选账户后，在此预览"
        paginationVisible={false}
        {...{ flatten: true, selectable: true, sortable: true, keySupport: true }}
      />
    </section>
  );
}

function rowsOf(order: OrderModel): TradeRow[] {
  // The rate can be '--' instead of a number. The amount then shows '--' as well, since no sum in
  // yuan can be told. Otherwise row.money is taken as it is, without being multiplied here.
  const rate = exchangeRateOf(order);
  // The project id is the row's key, so this counts on one entry for each account.
  return order.orderData.map((row) => {
    return {
      ...{ kid: textOf(row.projectid), [F.FN_PROJECTID]: row.projectid, [F.FN_BSFLAG]: row.bsflag },
      [F.FN_FUNDNAME_PROJECTNAME]: accountNameOf(tradeCacheStore.asset(row.projectid)),
      ...{ [F.FN_STKCODE]: row.stkcode, [F.FN_STKNAME]: row['stkName'] },
      [F.FN_MARKET_S]: captionText(Dict.MarketCn, row.market),
      [F.FN_BSFLAG_S]: businessProps[row.bsflag]?.text ?? '',
      [F.FN_EX_PRICEMODE_S]: captionText(Dict.price_mode, row.pricemode),
      [F.FN_EX_PRICETYPE_S]:
        row.pricemode === PriceMode.FOLLOW_PRICE ? captionText(Dict.price_type, row.pricetype) : '',
      ...{ [F.FN_INSTRPRICE]: row.price, [F.FN_INSTRQTY]: row.qty, [F.FN_EX_EXCHANGE_RATE]: rate },
      ...{ [F.FN_EX_INSTRAMOUNT]: rate === '--' ? rate : numberOf(row.money), [F.FN_REMARK]: row.remark },
    };
  });
}
