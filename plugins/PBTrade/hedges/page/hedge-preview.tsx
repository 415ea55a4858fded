/*
 * Lists the shares that the current hedge form would order, in a sortable grid. The rows follow
 * the shared hedge store through useFollowedRows, and shown gives each a key and the security's
 * name from the cache. The columns are built from field names, which also serve to look up the
 * header texts and the cell styles.
 */
import { PBDicts as F, LangUtil, numberOf, type TradeRow, textOf } from '@ob/trade';
import { extendConfig, type GridColumn } from '@ob/ui';
import { tradeCacheStore } from '../../data/page/trade-data';
import { useFollowedRows } from '../../order-entry/page/followed-rows';
import type { HedgeOrderStore } from '../common/hedge-store';
import { hedgeOrders } from './hedge-orders';

const { Lang } = LangUtil;
/**
 * What is passed in `more` comes last and wins, which is how the remark column turns sorting off.
 */
const labelled = (title: string, more: Partial<GridColumn> = {}): GridColumn => ({
  ...{ title, label: Lang(title), sortable: true, ...more },
});

const columns: readonly GridColumn[] = [
  labelled(F.FN_STKCODE, { width: 60 }),
  labelled(F.FN_STKNAME, { width: 80 }),
  labelled(F.FN_INSTRPRICE, { dataType: 'price', width: 70 }),
  labelled(F.FN_INSTRQTY, { dataType: 'number', width: 80 }),
  labelled(F.FN_INSTRAMT, { dataType: 'money', width: 100 }),
  labelled(F.FN_REMARK, { sortable: false, minWidth: 90 }),
];

/**
 * Cell styles by column title. A title that isn't listed, such as the code, falls back to plain
 * left-aligned text.
 */
const looks: Readonly<Record<string, string>> = {
  [F.FN_STKNAME]: 'yellow1 text-left',
  ...{ [F.FN_INSTRPRICE]: 'data', [F.FN_INSTRQTY]: 'data', [F.FN_INSTRAMT]: 'data', [F.FN_REMARK]: 'red text-left' },
};
const PreviewGrid = extendConfig()({ cssClassForCell: ({ label }) => looks[label] ?? 'white text-left' });

/** The shares that the form would order. */
export function HedgePreview() {
  const data = useFollowedRows(hedgeOrders(), rowsOf);
  return (
    <section className="tm-section" aria-label="现货预览">
      <header>
        <b>现货预览</b>
      </header>
      <PreviewGrid
        {...{ headers: [...columns], data, flatten: true, sortable: true, paginationVisible: false }}
        empty="填写现货委托后，在此预览"
      />
    </section>
  );
}

/**
 * Defined outside the component, so its identity stays the same between renders.
 */
const rowsOf = ({ stockOrderData }: HedgeOrderStore) => stockOrderData.list.map(shown);

/**
 * Market and code together make the key, because the same code can exist on two markets. A
 * security that the cache doesn't know gets an empty name rather than dropping out of the list.
 */
function shown(row: TradeRow) {
  const [market, stkcode] = [textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])];
  const security = tradeCacheStore.stock(market, stkcode);
  return { ...row, kid: `${market}:${stkcode}`, [F.FN_STKNAME]: security?.name ?? '', qty: numberOf(row['qty']) };
}
