/*
 * Turns the order data of a bond form into rows for a preview list and describes that list.
 * hasPreview decides whether a form has one, previewRowsOf makes the rows, and bondPreview picks
 * the columns by the type of business. The rows carry the same fields for each kind, so it is the
 * columns alone that decide which of them are seen.
 */
import {
  accountNameOf,
  businessProps,
  captionText,
  Dict,
  PBDicts as F,
  formatPercent,
  getInterest,
  type ListDescription,
  type ListSource,
  mul,
  numberOf,
  PriceMode,
  type RowHost,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { SearchFilterKey } from '../../lists/common/filters';
import type { OrderModel } from '../../order-entry/common/order-model';
import type { RepoAvailability } from '../../rules/common/bond-repo';

// What a form of the bond page would send, a row for each account.

type Column = ListDescription['columns'][number];
/**
 * These names are the business types of the forms and the keys of columns. A further kind needs
 * its columns there, or hasPreview turns it down.
 */
type Kind = 'bond_trade' | 'bond_buyback' | 'bond_pledge';

/**
 * What is given in more comes last and wins, as with the remark, which is not sortable.
 */
const column = (title: string, label: string, width: number, more: Partial<Column> = {}): Column => ({
  ...{ title, label, width, sortable: true, ...more },
});
const count = { dataType: 'number', dataTypeParam: 0 } as const;
const priced = [column(F.FN_EX_PRICEMODE_S, '价格模式', 80), column(F.FN_EX_PRICETYPE_S, '价格盘口', 80)];

const security = [
  column(F.FN_FUNDNAME_PROJECTNAME, '产品/账户', 190, { brief: true }),
  column(F.FN_STKCODE, '代码', 80, { brief: true }),
  column(F.FN_STKNAME, '名称', 100, { brief: true }),
  column(F.FN_MARKET_S, '交易市场', 80),
  column(F.FN_BSFLAG_S, '买卖方向', 84, { sortMapping: F.FN_BSFLAG }),
];
const quantity = column(F.FN_INSTRQTY, '指令数量', 100, count);
const amount = column(F.FN_EX_INSTRAMOUNT, '指令金额', 130, { dataType: 'money' });
const remark = column(F.FN_REMARK, '备注', 300, { sortable: false, minWidth: 200 });

const columns: Readonly<Record<Kind, readonly Column[]>> = {
  bond_trade: [
    ...[...security, ...priced],
    column(F.FN_INSTRPRICE, '指令价格', 90, { dataType: 'price' }),
    ...[quantity, amount, remark],
  ],
  bond_buyback: [
    ...[...security, ...priced],
    column(F.FN_INSTRPRICE, '年化利率', 90, { dataType: 'price' }),
    ...[quantity, amount, column(F.FN_BOND_BUYBACK_RATE, '利息', 100, { dataType: 'money' }), remark],
  ],
  bond_pledge: [
    ...[...security, quantity],
    column(F.FN_BOND_EXCHANGE_RATE, '折算率', 80),
    column(F.FN_BOND_AVL_PLEDGE_QRY, '可用标准券', 110, count),
    remark,
  ],
};

export const hasPreview = (order: OrderModel | undefined): order is OrderModel =>
  order !== undefined && order.business.type in columns;

/**
 * The project id serves as the kid, so the rows are told apart by account.
 */
export function previewRowsOf(order: OrderModel, accountOf: RowHost['account']): TradeRow[] {
  return order.orderData.map((row) => {
    // A missing or unreadable rate becomes 0, which leaves the rate cell empty and the standard
    // bonds at 0. Otherwise it is a fraction multiplied by the quantity and rounded down: 0.8 on
    // 101 gives 80.8, shown as 80.
    const rate = numberOf(row['exchrate']) || 0;
    // With a limit price the user gives the price, so the price type is left empty.
    const isTyped = row.pricemode === PriceMode.LIMIT_PRICE;
    // Only the repo rules' data has these days. For the other kinds the default of 0 keeps the
    // interest calculation supplied with a number.
    const { takeUpDay = 0 } = order.preValidData as RepoAvailability;
    return {
      ...{ kid: textOf(row.projectid), [F.FN_PROJECTID]: row.projectid, [F.FN_BSFLAG]: row.bsflag },
      [F.FN_FUNDNAME_PROJECTNAME]: accountNameOf(accountOf(row.projectid)),
      ...{ [F.FN_STKCODE]: row.stkcode, [F.FN_STKNAME]: row['stkName'], [F.FN_MARKET]: row.market },
      [F.FN_MARKET_S]: captionText(Dict.MarketCn, row.market),
      [F.FN_BSFLAG_S]: businessProps[row.bsflag]?.text ?? '',
      [F.FN_EX_PRICEMODE_S]: captionText(Dict.price_mode, row.pricemode),
      [F.FN_EX_PRICETYPE_S]: isTyped ? '' : captionText(Dict.price_type, row.pricetype),
      [F.FN_BOND_BUYBACK_RATE]: getInterest(row.money, takeUpDay, row.price),
      // nobody names the price that the market makes
      ...{
        [F.FN_INSTRPRICE]: order.isUnpriced ? 0 : row.price,
        [F.FN_INSTRQTY]: row.qty,
        [F.FN_EX_INSTRAMOUNT]: row.money,
      },
      [F.FN_BOND_EXCHANGE_RATE]: rate ? formatPercent(rate, 0) : '',
      [F.FN_BOND_AVL_PLEDGE_QRY]: Math.floor(mul(rate, row.qty)),
      [F.FN_REMARK]: row.remark,
    };
  });
}

const yellow = new Set<string>([F.FN_STKNAME, F.FN_INSTRPRICE, F.FN_INSTRQTY, F.FN_EX_INSTRAMOUNT]);

export function bondPreview(order: OrderModel, source: ListSource): ListDescription<SearchFilterKey> {
  // The cast holds only for an order that hasPreview has accepted. With another type there would
  // be no columns, and the filter below would throw.
  const shown = columns[order.business.type as Kind];
  // Columns with a data type (number, money or price) get the class 'data', the others are aligned
  // left.
  const numeric = new Set(shown.filter(({ dataType }) => dataType).map(({ title }) => title));
  return {
    ...{ name: `InstrPreview_${order.business.type}`, source, columns: shown, values: {}, filters: [] },
    cellClass(field, row) {
      const side = numeric.has(field) ? 'data' : 'text-left';
      // The cell shows the caption of the side, so its colour is looked up by the raw flag kept in
      // the same row, with white when there is none.
      if (field === F.FN_BSFLAG_S) return `${businessProps[textOf(row[F.FN_BSFLAG])]?.color || 'white'} text-left`;
      // A remark is red as soon as it has any text.
      if (field === F.FN_REMARK) return row[F.FN_REMARK] ? 'red text-left' : 'text-left';
      return `${yellow.has(field) ? 'yellow1' : 'white'} ${side}`;
    },
    sort: { sortKey: F.FN_FUNDNAME_PROJECTNAME, asc: true },
    ...{ empty: '填写委托并勾选账户后，在此预览', exportName: '指令预览' },
  };
}
